import { inject, Injectable, InjectionToken } from '@angular/core';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import { ConnectivityStore } from '@orvend/core-data-access';
import type { RunEvent } from '@orvend/core-utils';
import { cleanErrorText, normalizeExecutionMode, RunEventType } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';
import type { RunBadgePhase } from '@orvend/shared-utils';
import { WorkflowManagerService, WorkflowRunStatusService } from '@orvend/shared-utils';
import type { ReviewDecision, RunStatus } from '@orvend/workflow-utils';
import { createWorkflowRunner } from '@orvend/workflow-utils';
import { WorkflowStore } from '../workflow-store';
import { HiddenRows } from './hidden-rows';
import { InTurns } from './in-turns';
import type { WorkflowRunSnapshot } from './run-snapshot';
import { LiveRun } from './live-run';
import type { RunRecordedListener } from './run-recorder';
import { RunRecorder } from './run-recorder';

export type RunnerFactory = typeof createWorkflowRunner;
export const RUNNER_FACTORY = new InjectionToken<RunnerFactory>('RUNNER_FACTORY', {
  providedIn: 'root',
  factory: () => createWorkflowRunner,
});

/** A run that ended with issues is finished, so its badge doesn't tell. */
const BADGE_PHASES: Readonly<Record<RunStatus, RunBadgePhase>> = {
  idle: 'running',
  starting: 'running',
  running: 'running',
  reviewPaused: 'paused',
  cancelling: 'cancelling',
  cancelled: 'cancelled',
  completed: 'completed',
  completedWithIssues: 'completed',
  failed: 'failed',
};

const NO_MORE: ReviewDecision = { action: 'cancel', excludedPaths: [] };

/**
 * Owns every run of the window: at most one for each workflow, any number of workflows at once. A caller reserves the
 * workflow before its first wait, checks what it has to, and then calls exactly one of `releaseReservation`,
 * `failReservation` and `start`.
 */
@Injectable({ providedIn: 'root' })
export class WorkflowRunService {
  private readonly store = inject(WorkflowStore);
  private readonly badges = inject(WorkflowRunStatusService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly settings = inject(SettingsStore);
  private readonly bridge = inject(BridgeService);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly analytics = inject(AnalyticsService);
  private readonly recorder = inject(RunRecorder);
  private readonly hiddenRows = inject(HiddenRows);
  private readonly createRunner = inject(RUNNER_FACTORY);

  /** In the order of their reservation. */
  private readonly runs = new Map<string, LiveRun>();
  /** Runs that have ended and still clean up, by workflow. The next run is there at once, and begins after them. */
  private readonly cleaningUp = new Map<string, Promise<void>>();
  private readonly finishedListeners = new Set<(workflowId: string) => void>();

  /** From the reservation until the run has reported its end, also while it waits or is being stopped. */
  isLive(workflowId: string): boolean {
    return this.runs.has(workflowId);
  }

  /**
   * False when the workflow has a run already; the caller must then not go on. `onStop` is called when somebody stops
   * the run before it has started: the caller then gives the reservation up.
   */
  reserveStart(workflowId: string, onStop?: () => void): boolean {
    if (this.isLive(workflowId)) return false;
    const run = new LiveRun(workflowId, this.bridge, this.connectivity, this.analytics);
    run.before = this.store.runs().get(workflowId);
    run.onStop = onStop;
    this.runs.set(workflowId, run);
    this.store.reserveStart(workflowId);
    return true;
  }

  /** Gives a reservation up without a message; the workflow shows its run before this one again. */
  releaseReservation(workflowId: string): void {
    const run = this.runs.get(workflowId);
    if (!run || run.snapshot) return;
    this.store.releaseReservation(workflowId, run.before);
    // A reservation has a badge only after a Stop. Otherwise, a badge that the person has already seen would come back.
    if (this.badges.isRunning(workflowId)) this.mirrorBadge(workflowId);
    this.finish(run);
  }

  /** Gives a reservation up; the message becomes the last line of the run's log. */
  failReservation(workflowId: string, message: string): void {
    const run = this.runs.get(workflowId);
    if (!run || run.snapshot) return;
    this.store.failReservation(workflowId, message, run.before);
    this.mirrorBadge(workflowId);
    this.finish(run);
  }

  /** The name of another workflow whose run saves into this folder. */
  destFolderInUseBy(destFolder: string, exceptWorkflowId: string): string | undefined {
    for (const { workflowId, snapshot } of this.runs.values()) {
      if (workflowId === exceptWorkflowId || snapshot?.destFolder !== destFolder) continue;
      return this.workflows.names().get(workflowId) ?? snapshot.workflowName;
    }
    return undefined;
  }

  destFolderInUse(destFolder: string, exceptWorkflowId: string): boolean {
    return this.destFolderInUseBy(destFolder, exceptWorkflowId) !== undefined;
  }

  /** Runs a reserved workflow; ignored without a reservation. */
  start(snapshot: WorkflowRunSnapshot): void {
    const { workflowId, steps, sourceFiles, sourceFolder, destFolder } = snapshot;
    const run = this.runs.get(workflowId);
    if (!run || run.snapshot) return;
    run.snapshot = snapshot;
    run.rowId = snapshot.rowId ?? run.rowId;
    this.hiddenRows.begin(run, snapshot);
    this.store.startRun(workflowId, {
      stepCount: steps.length,
      fileCount: sourceFiles.length,
      firstStepName: steps[0]?.block.name ?? '',
      sourceFolder,
      outputFolder: destFolder,
      startedAt: snapshot.startedAt,
    });
    // Somebody may have pressed Stop before there was anything to stop.
    if (run.cancelToken.cancelled) this.store.markCancelling(workflowId);
    this.mirrorBadge(workflowId);

    const former = this.cleaningUp.get(workflowId);
    if (former) void former.then(() => this.begin(run, snapshot));
    else this.begin(run, snapshot);
  }

  private begin(run: LiveRun, snapshot: WorkflowRunSnapshot): void {
    const { workflowId, transport } = run;
    const runner = this.createRunner(
      transport.apiCall,
      transport.fileRead,
      transport.fileWrite,
      transport.createTempDir,
      transport.cleanupDir,
      transport.fileDelete,
      transport.fileSize,
      transport.apiCallAsync,
      transport.listDir,
      transport.localExec,
      transport.pathOps,
    );
    const events = runner.run({
      steps: snapshot.steps,
      sourceFiles: snapshot.sourceFiles,
      destDir: snapshot.destFolder,
      baseUrl: snapshot.baseUrl,
      // The main process adds the person's token itself.
      accessToken: '',
      namingTemplate: snapshot.namingTemplate,
      concurrency: snapshot.concurrency,
      dataRows: snapshot.dataRows?.rows,
      reviewCallback: () => this.waitForReview(run),
      onLocalFallback: (info) => run.analytics.reportFallback(info),
      cancelToken: run.cancelToken,
      // The run's only look at the setting: a change of it concerns the next run.
      executionMode: normalizeExecutionMode(this.settings.settings().executionMode),
    });
    // Never unsubscribed: a stopped run's last event is what History needs.
    const turns = new InTurns();
    const gone = new Promise<void>((resolve) => {
      const end = (last: () => void) => {
        this.cleaningUp.delete(workflowId);
        turns.do(last);
        resolve();
      };
      events.subscribe({
        next: (event) => turns.do(() => this.takeEvent(run, event)),
        error: (error: unknown) => end(() => this.takeDeath(run, error)),
        complete: () => end(() => this.finish(run)),
      });
    });
    this.cleaningUp.set(workflowId, gone);
  }

  /** Stops a run: it ends at its next step, with its last event. */
  cancel(workflowId: string): void {
    const run = this.runs.get(workflowId);
    if (!run) return;
    const isFirst = !run.cancelToken.cancelled;
    run.cancelToken.cancelled = true;
    if (run.onStop && !run.snapshot) {
      if (isFirst) run.analytics.reportStop();
      run.onStop();
      return;
    }
    run.transport.cancelInFlight();
    if (run.settleReview) {
      run.analytics.reportReviewStopped();
      this.settle(run, NO_MORE);
    }
    if (isFirst) {
      run.analytics.reportStop();
      this.hiddenRows.noteStop(run);
    }
    this.store.markCancelling(workflowId);
    this.mirrorBadge(workflowId);
  }

  /** Lets a run go on that waits for a review, or ends it. */
  resolveReview(workflowId: string, decision: ReviewDecision): void {
    const run = this.runs.get(workflowId);
    if (!run?.settleReview) return;
    run.analytics.reportReviewDecision(decision);
    this.settle(run, decision);
  }

  /** Called with a run's row in History, while the run is still live. Returns what removes the listener. */
  onRunRecorded(listener: RunRecordedListener): () => void {
    return this.recorder.onRunRecorded(listener);
  }

  /**
   * Called when a workflow is free again, whatever became of its run, which may still clean up. Returns what removes the
   * listener.
   */
  onRunFinished(listener: (workflowId: string) => void): () => void {
    this.finishedListeners.add(listener);
    return () => this.finishedListeners.delete(listener);
  }

  private waitForReview(run: LiveRun): Promise<ReviewDecision> {
    // After a Stop nobody would answer any more.
    if (run.cancelToken.cancelled) return Promise.resolve(NO_MORE);
    return new Promise((resolve) => (run.settleReview = resolve));
  }

  private settle(run: LiveRun, decision: ReviewDecision): void {
    run.settleReview?.(decision);
    run.settleReview = undefined;
  }

  private takeEvent(run: LiveRun, event: RunEvent): void {
    this.store.addEvent(run.workflowId, event);
    this.mirrorBadge(run.workflowId);
    run.take(event);
    this.hiddenRows.take(run, event);
    run.analytics.report(event);
    if (event.type !== RunEventType.RUN_COMPLETED) return;
    this.recorder.record(run);
    this.finish(run);
  }

  /** The runner failed instead of ending. */
  private takeDeath(run: LiveRun, error: unknown): void {
    const { workflowId } = run;
    // After its end, only the cleaning up can fail.
    if (this.runs.get(workflowId) !== run) return;
    const message = (error instanceof Error && cleanErrorText(error)) || 'The run failed unexpectedly.';
    this.store.failRun(workflowId, message);
    this.mirrorBadge(workflowId);
    this.recorder.record(run);
    run.analytics.reportDeath(this.store.runs().get(workflowId)?.summary);
    this.finish(run);
  }

  /** Once for each run, which may have made room for the next one before it has cleaned up. */
  private finish(run: LiveRun): void {
    const { workflowId } = run;
    if (this.runs.get(workflowId) !== run) return;
    this.runs.delete(workflowId);
    for (const listener of this.finishedListeners) listener(workflowId);
  }

  private mirrorBadge(workflowId: string): void {
    const run = this.store.runs().get(workflowId);
    if (!run) {
      this.badges.clear(workflowId);
      return;
    }
    const phase = BADGE_PHASES[run.status];
    const { stepIndex, stepCount } = run.progress;
    const shown = this.badges.badgeFor(workflowId);
    // Every list of workflows follows the badge, and most events change nothing that it shows.
    if (shown?.phase === phase && shown.stepIndex === stepIndex && shown.stepCount === stepCount) return;
    this.badges.set(workflowId, { phase, stepIndex, stepCount });
  }
}
