import { Injectable, effect, inject, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunFixAction } from '@orvend/core-utils';
import { AuthStore } from '@orvend/settings-data-access';
import { KeyboardShortcutsService } from '@orvend/shared-utils';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import { OpenWorkflow } from './open-workflow';
import { RecordedRuns } from './recorded-runs';
import { RunAnswers } from './run-answers';
import { RunPreflight } from './run-preflight';
import { RunReadiness } from './run-readiness';
import { WorkflowFacts } from './workflow-facts';

type RunTheRest = Extract<RunFixAction, { readonly kind: 'run-the-rest' }>;

/** Starts and stops the open workflow's runs, in all the ways in which a person asks for it. */
@Injectable()
export class RunControl {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly answers = inject(RunAnswers);
  private readonly recorded = inject(RecordedRuns);
  private readonly readiness = inject(RunReadiness);
  private readonly preflight = inject(RunPreflight);
  private readonly runs = inject(WorkflowRunService);
  private readonly auth = inject(AuthStore);
  private readonly notifications = inject(NotificationStore);

  constructor() {
    inject(KeyboardShortcutsService)
      .shortcuts.pipe(takeUntilDestroyed())
      .subscribe((action) => {
        if (action === 'run' && this.readiness.canRun()) this.run('keyboard');
      });
    // Starts the run that was refused because nobody was signed in. Closing its banner cancels this.
    effect(() => {
      const trigger = this.facts.runStop() === 'signed-out' ? this.answers.waitsForSignIn() : undefined;
      if (!trigger || !this.auth.isSignedIn() || !this.workflow.isLoaded()) return;
      untracked(() => {
        this.answers.waitsForSignIn.set(undefined);
        void this.preflight.start(trigger);
      });
    });
  }

  /** Runs the whole documents folder. Answers and skipped files from the checklist still apply. */
  run(trigger: 'toolbar' | 'keyboard' = 'toolbar'): void {
    if (!this.workflow.isLoaded()) return;
    this.answers.onlyFiles.set(undefined);
    void this.preflight.start(trigger);
  }

  /** Runs the given documents or, without names, those that the last run couldn't finish. */
  runTheRest({ fileNames, sourceFolder, dataRows }: Omit<RunTheRest, 'kind' | 'label'> = {}): void {
    if (!this.workflow.mayChange()) return;
    const last = this.workflow.run();
    const names = fileNames ?? last.unfinishedFiles;
    if (names.length === 0) {
      const message = "There's no record of which files to run. Press Run to run them all.";
      this.notifications.notify('warning', message);
      return;
    }
    const folder = sourceFolder || last.sourceFolder || this.workflow.sourceFolder();
    const merged = this.recorded.mergedWithout(names, folder);
    this.answers.onlyFiles.set({
      folder,
      names: new Set([...names, ...merged]),
      dataRows: fileNames ? dataRows : last.unfinishedDataRows,
    });
    void this.preflight.start('run_again');
  }

  skipFiles(fileNames: readonly string[]): void {
    this.answers.skippedFiles.set(new Set(fileNames));
    this.accept('files-over-limit');
  }

  /** Stores an answer from the checklist. The last answer starts the run that waits for it, if there is one. */
  accept(choice: string): void {
    this.answers.accepted.update((accepted) => new Set(accepted).add(choice));
    if (!this.answers.holdsRun() || this.workflow.isLocked() || this.readiness.checklist().choices.length > 0) return;
    this.answers.holdsRun.set(false);
    void this.preflight.start('toolbar');
  }

  stop(): void {
    this.runs.cancel(this.workflow.id());
  }
}
