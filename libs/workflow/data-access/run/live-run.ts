import type { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import type { ConnectivityStore } from '@orvend/core-data-access';
import type { RunCompletedEvent, RunEvent } from '@orvend/core-utils';
import { RunDigest, RunEventType } from '@orvend/core-utils';
import type { ReviewDecision, RunnerState } from '@orvend/workflow-utils';
import { MainProcessTransport } from './main-process-transport';
import { RunAnalytics } from './run-analytics';
import type { WorkflowRunSnapshot } from './run-snapshot';

/** What the service knows of a run from its reservation to its end. */
export class LiveRun {
  /** For usage events; the row in History has an id of its own. */
  readonly runId = crypto.randomUUID();
  /** The runner looks at it before whatever it does next. */
  readonly cancelToken = { cancelled: false };
  readonly transport: MainProcessTransport;
  readonly analytics: RunAnalytics;
  /** Its row in History, hidden as long as the run is at work. */
  rowId: string = crypto.randomUUID();
  /** Absent until the run has started. */
  snapshot?: WorkflowRunSnapshot;
  /** What the workflow's run before this one came to. */
  before?: RunnerState | undefined;
  /** Ends the preparations for the run. */
  onStop?: (() => void) | undefined;
  /** There while the run waits for a review. */
  settleReview?: ((decision: ReviewDecision) => void) | undefined;
  /** What its row in History is made from. */
  readonly digest = new RunDigest();
  /** Whether History has the row that tells how the run ended. */
  recorded = false;
  /** The run's last event; absent for a run that fails instead of ending. */
  outcome?: RunCompletedEvent;
  completedFiles = 0;
  /** A step counts once for each file. */
  completedSteps = 0;
  /** Completed steps that ran on this computer. */
  localSteps = 0;

  constructor(
    readonly workflowId: string,
    bridge: BridgeService,
    connectivity: ConnectivityStore,
    analytics: AnalyticsService,
  ) {
    this.transport = new MainProcessTransport(bridge, connectivity, this.cancelToken, () => this.rowId);
    this.analytics = new RunAnalytics(analytics, this);
  }

  take(event: RunEvent): void {
    this.digest.take(event);
    if (event.type === RunEventType.RUN_COMPLETED) this.outcome = event;
    if (event.type === RunEventType.FILE_COMPLETED) this.completedFiles++;
    if (event.type !== RunEventType.STEP_COMPLETED) return;
    this.completedSteps++;
    if (event.executedLocally) this.localSteps++;
  }

  /** Where the steps really ran; the setting only said where they might. */
  get executionMode(): 'cloud' | 'local' | 'mixed' {
    if (this.localSteps === 0) return 'cloud';
    return this.localSteps === this.completedSteps ? 'local' : 'mixed';
  }
}
