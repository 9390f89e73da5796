import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { normalizeExecutionMode } from '@orvend/core-utils';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import { deriveWorkflowStatus } from '@orvend/shared-utils';
import { WorkflowStore } from '@orvend/workflow-data-access';
import type { RunCheckWorkflow, RunChecks, ValidationContext } from '@orvend/workflow-utils';
import {
  checks,
  estimateCredits,
  firstBlockerLine,
  hasRunBlockers,
  stepFixCallouts,
  stepIssues,
  validateForRun,
  workflowHasCloudOnlySteps,
} from '@orvend/workflow-utils';
import { LastRunsService } from '../workflows/last-runs.service';
import { OpenWorkflow } from './open-workflow';
import { RunAnswers } from './run-answers';
import { limitedTo } from './run-attempt';
import { WorkflowFacts } from './workflow-facts';

/** Nobody has looked into the documents when the estimate is made. */
const ESTIMATED_PAGES = 10;

/** Decides whether the open workflow can run. Header, step cards and runs all use this service. */
@Injectable()
export class RunReadiness {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly answers = inject(RunAnswers);
  private readonly store = inject(WorkflowStore);
  private readonly settings = inject(SettingsStore);
  private readonly auth = inject(AuthStore);
  private readonly lastRuns = inject(LastRunsService);

  readonly executionMode = computed(() => normalizeExecutionMode(this.settings.settings().executionMode));

  /** The input for the run checklist. */
  readonly checked = computed<RunCheckWorkflow>(() => ({
    steps: this.workflow.steps(),
    sourceFolder: this.workflow.sourceFolder(),
    destFolder: this.workflow.destFolder(),
    ...this.facts.folders(),
    ...this.facts.run(),
    unreadableDataFile: this.facts.dataFile().unreadable,
  }));
  readonly checks = computed(() => checks(this.checked(), this.workflow.isAutomatic()));
  readonly hasBlockers = computed(() => hasRunBlockers(this.checks()));
  /** The same for the next run, which may be limited to some files, also of another folder. */
  readonly nextRunChecks = computed(() =>
    checks(limitedTo(this.answers.onlyFiles(), this.checked()), this.workflow.isAutomatic()),
  );
  /** What the person reads, without the choices that were answered. While a run waits for it, it is about that run. */
  readonly checklist = computed<RunChecks>(() => {
    const found = this.answers.holdsRun() ? this.nextRunChecks() : this.checks();
    return { ...found, choices: found.choices.filter(({ id }) => !this.answers.accepted().has(id)) };
  });

  readonly canRun = computed(() => !this.workflow.isAutomatic() && !this.hasBlockers() && !this.workflow.isLocked());
  /** Whether the workflow could run automatically, even if it is manual at the moment. */
  readonly canWatch = computed(
    () => !hasRunBlockers(this.workflow.isAutomatic() ? this.checks() : checks(this.checked(), true)),
  );
  /** Watching is on, and every run would be refused for a step that needs the cloud. */
  readonly isWatchPaused = computed(
    () =>
      this.workflow.isWatching() &&
      this.executionMode() === 'local' &&
      workflowHasCloudOnlySteps(this.workflow.steps().map(({ block }) => block?.method)),
  );

  readonly stepIssues = computed(() => stepIssues(this.checks().blockers));
  readonly stepFixCallouts = computed(() => stepFixCallouts(this.checks().blockers));
  /** The documents folder was looked at, and is gone or holds nothing for a run by hand. */
  readonly isSourceUnreadable = computed(() =>
    this.checks().blockers.some(({ id }) => id === 'documents-folder-missing' || id === 'no-files-to-process'),
  );
  readonly status = computed(() =>
    deriveWorkflowStatus({
      entry: {
        ...this.workflow.entry(),
        sourceFolder: this.workflow.sourceFolder(),
        destFolder: this.workflow.destFolder(),
        stepCount: this.workflow.steps().length,
      },
      running: this.workflow.isRunning(),
      watchPaused: this.isWatchPaused(),
      signedOut: this.auth.isSignedOut(),
      lastRunFailed: this.lastRuns.of({ id: this.workflow.id(), name: this.workflow.name() })?.failed ?? false,
      sourceUnreadable: this.isSourceUnreadable(),
      hasBlockers: this.hasBlockers(),
    }),
  );

  /** The first problem in the words of the checklist or, if it isn't listed there, of the validation. */
  readonly blockerHint = computed(() => {
    const row = this.checks().blockers.find(({ stepIndex }) => stepIndex !== undefined);
    if (row) return `${row.title}: ${row.explanation}`;
    return firstBlockerLine(this.workflow.steps(), this.store.validation.issues());
  });

  /** Counts one document for each row of the data file, or a single one without a data file. */
  readonly creditsEstimate = computed(() => {
    const rows = this.facts.dataFile().preview?.totalRowCount ?? 0;
    return estimateCredits(this.workflow.steps(), ESTIMATED_PAGES, Math.max(rows, 1), this.executionMode()).total;
  });

  constructor() {
    effect(() => {
      const issues = validateForRun(this.workflow.steps(), this.validationContext(), this.workflow.isAutomatic());
      untracked(() => this.store.setValidationResults(issues));
    });
  }

  /** `sourceFileNames` stays empty until the documents folder was listed. */
  validationContext(sourceFileNames: readonly string[] = []): ValidationContext {
    const { preview } = this.facts.dataFile();
    return {
      sourceFileNames,
      executionMode: this.executionMode(),
      ...(preview && { dataColumns: preview.columns, dataRowCount: preview.totalRowCount }),
    };
  }
}
