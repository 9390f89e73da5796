import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { normalizeExecutionMode } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';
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
import { WorkflowFacts } from './workflow-facts';

/** Nobody has looked into the documents when the estimate is made. */
const ESTIMATED_PAGES = 10;

/** Whether the open workflow can run; the one answer for header, step cards and run. */
@Injectable()
export class RunReadiness {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly answers = inject(RunAnswers);
  private readonly store = inject(WorkflowStore);
  private readonly settings = inject(SettingsStore);
  private readonly lastRuns = inject(LastRunsService);

  readonly executionMode = computed(() => normalizeExecutionMode(this.settings.settings().executionMode));

  /** What the checklist judges, whatever the workflow's mode. */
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
  /** The checklist without the choices that were answered. */
  readonly checklist = computed<RunChecks>(() => ({
    ...this.checks(),
    choices: this.checks().choices.filter(({ id }) => !this.answers.accepted().has(id)),
  }));

  readonly canRun = computed(() => !this.workflow.isAutomatic() && !this.hasBlockers() && !this.workflow.isLocked());
  /** Whether the workflow may be left to itself, also while it still runs by hand. */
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
      lastRunFailed: this.lastRuns.of({ id: this.workflow.id(), name: this.workflow.name() })?.failed ?? false,
      sourceUnreadable: this.isSourceUnreadable(),
      hasBlockers: this.hasBlockers(),
    }),
  );

  /** In the checklist's words, as far as it knows of the problem. */
  readonly blockerHint = computed(() => {
    const row = this.checks().blockers.find(({ stepIndex }) => stepIndex !== undefined);
    if (row) return `${row.title}: ${row.explanation}`;
    return firstBlockerLine(this.workflow.steps(), this.store.validation.issues());
  });

  /** A document for each row of the data file, or just one. */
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

  /** Without names, as long as nobody has listed the documents. */
  validationContext(sourceFileNames: readonly string[] = []): ValidationContext {
    const { preview } = this.facts.dataFile();
    return {
      sourceFileNames,
      executionMode: this.executionMode(),
      ...(preview && { dataColumns: preview.columns, dataRowCount: preview.totalRowCount }),
    };
  }
}
