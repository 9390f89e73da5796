/*
 * Translates the events of a run into usage events and hands them to the analytics service. Starts
 * of steps and the review on show are remembered until their ends arrive, because an end needs the
 * start for its duration and a review's end needs its identity. Whatever is still open when a run
 * is cancelled or dies is closed before the run's own end goes out. Counts and snapshot are read
 * from the run at the moment of each report, so the run must have taken an event before it is
 * reported for that event to be counted. Everything leaves through one method, which adds the ids
 * of run and workflow.
 */
import type { AnalyticsProperties, AnalyticsService } from '@orvend/bridge-data-access';
import type {
  AnalyticsEventStatus,
  ReviewPausedEvent,
  RunCompletedEvent,
  RunEvent,
  RunStartedEvent,
  RunSummary,
  StepStartedEvent,
} from '@orvend/core-utils';
import { AnalyticsEventName, phaseOfCompletedRun, RunEventType } from '@orvend/core-utils';
import type { LocalFallbackInfo, ReviewDecision } from '@orvend/workflow-utils';
import type { MainProcessTransport } from './main-process-transport';
import type { WorkflowRunSnapshot } from './run-snapshot';

/**
 * LiveRun hands itself over in its constructor, when it has no snapshot yet. So these are read at
 * each report and must not be copied early.
 */
interface ReportedRun {
  readonly runId: string;
  readonly workflowId: string;
  readonly snapshot?: WorkflowRunSnapshot;
  readonly completedFiles: number;
  readonly completedSteps: number;
  readonly executionMode: 'cloud' | 'local' | 'mixed';
  readonly transport: Pick<MainProcessTransport, 'inFlight'>;
}

type StepReference = Pick<StepStartedEvent, 'fileIndex' | 'stepIndex' | 'blockId'>;

/**
 * The usage events of one run. They name workflows and blocks by their ids and failures by their codes; no name, path
 * or sentence goes along. Every started step and every run gets exactly one end.
 */
export class RunAnalytics {
  /**
   * Steps without an end so far, by file and step index. Each way of ending a step removes its
   * entry, or the step could be ended a second time.
   */
  private readonly startedSteps = new Map<string, StepStartedEvent>();
  /**
   * Set when a review pauses the run and cleared when that review ends; a stop reports a cancelled
   * review only while it is set.
   */
  private pausedReview: ReviewPausedEvent | undefined;

  constructor(
    private readonly analytics: Pick<AnalyticsService, 'track'>,
    private readonly run: ReportedRun,
  ) {}

  report(event: RunEvent): void {
    switch (event.type) {
      case RunEventType.RUN_STARTED:
        this.runStarted(event);
        break;
      case RunEventType.STEP_STARTED:
        // The whole event is kept: its time gives the duration later, and its indexes and block
        // identify the step if the run ends first.
        this.startedSteps.set(keyOf(event), event);
        this.step('requested', this.stepIdentity(event));
        break;
      case RunEventType.STEP_SKIPPED:
        // Sent as cancelled, like a step cut off by a stop; the skipped flag tells the two apart.
        this.startedSteps.delete(keyOf(event));
        this.step('cancelled', { ...this.stepIdentity(event), skipped: true, skip_reason: event.reasonKind });
        break;
      case RunEventType.STEP_COMPLETED:
        this.step('succeeded', {
          ...this.endedStep(event),
          output_bytes: event.outputBytes ?? undefined,
          executed_locally: event.executedLocally ?? false,
        });
        break;
      case RunEventType.STEP_FAILED:
        this.step('failed', { ...this.endedStep(event), error_code: event.failureKind });
        break;
      case RunEventType.REVIEW_PAUSED:
        // Has to come before the next line, which builds its properties from this field.
        this.pausedReview = event;
        this.track(AnalyticsEventName.RunReview, this.reviewIdentity(), 'requested');
        break;
      case RunEventType.RUN_COMPLETED:
        this.runCompleted(event);
        break;
    }
  }

  /** The run died instead of ending. */
  reportDeath(summary: RunSummary | undefined): void {
    // No event brings a time for this end, so the current time closes the open steps.
    this.endAbandonedSteps('failed', new Date().toISOString(), { error_code: 'run_errored' });
    const properties = {
      succeeded_files: summary?.succeededFiles ?? 0,
      failed_files: summary?.failedFiles ?? 0,
      skipped_files: summary?.skippedFiles ?? 0,
      excluded_files: summary?.excludedFiles ?? 0,
      steps_completed: this.run.completedSteps,
      errored: true,
    };
    this.track(AnalyticsEventName.Run, properties, 'failed');
  }

  /** Before the run unwinds, while the counts are still those that the person saw. */
  reportStop(): void {
    // Calls leave the in-flight sets as they settle, so a later report would show too few aborted
    // operations and jobs.
    const { snapshot, completedFiles, completedSteps, transport } = this.run;
    this.track(AnalyticsEventName.RunStopped, {
      elapsed_ms: elapsedMs(snapshot?.startedAt, new Date().toISOString()),
      files_done: completedFiles,
      steps_done: completedSteps,
      local_ops_aborted: transport.inFlight.localOperations,
      cloud_jobs_aborted: transport.inFlight.cloudJobs,
    });
  }

  /** Nothing when no review was shown. */
  reportReviewStopped(): void {
    if (this.pausedReview) this.reviewEnded('cancelled', { cancel_source: 'run_stop' });
  }

  reportReviewDecision({ action, excludedPaths }: ReviewDecision): void {
    if (action === 'cancel') {
      this.reviewEnded('cancelled', { cancel_source: 'dialog' });
      return;
    }
    // With 5 files offered and 2 excluded, 3 are included. If no review is remembered, the
    // included count stays undefined instead of turning negative.
    const excluded = excludedPaths?.length ?? 0;
    const offered = this.pausedReview?.outputFiles.length;
    const included = offered === undefined ? undefined : offered - excluded;
    this.reviewEnded('succeeded', { included_count: included, excluded_count: excluded });
  }

  /** One for each time that the cloud took over, so that their number is that of the extra cloud calls. */
  reportFallback({ stepIndex, blockId, localErrorCode }: LocalFallbackInfo): void {
    const properties = { step_index: stepIndex, step_type: blockId, local_error_code: localErrorCode };
    this.track(AnalyticsEventName.RunLocalFallbackToCloud, properties);
  }

  private runStarted({ fileCount, stepCount }: RunStartedEvent): void {
    const { snapshot } = this.run;
    // Of the naming template only its presence is sent, since its text could hold names.
    const properties = {
      file_count: fileCount,
      step_count: stepCount,
      concurrency: snapshot?.concurrency,
      has_naming_template: Boolean(snapshot?.namingTemplate),
      trigger: snapshot?.trigger,
    };
    this.track(AnalyticsEventName.Run, properties, 'requested');
  }

  private runCompleted(event: RunCompletedEvent): void {
    // These ends must go out before the run's own. Steps that were skipped have left the map
    // already and aren't reported again.
    if (event.cancelled) this.endAbandonedSteps('cancelled', event.timestampUtc, { skipped: false });
    const phase = phaseOfCompletedRun(event);
    const properties = {
      succeeded_files: event.succeededFiles,
      failed_files: event.failedFiles,
      excluded_files: event.excludedFiles,
      skipped_files: event.skippedFiles,
      duration_ms: elapsedMs(this.run.snapshot?.startedAt, event.timestampUtc),
      steps_completed: this.run.completedSteps,
      derived_execution_mode: this.run.executionMode,
    };
    // Any phase besides cancelled and failed is sent as succeeded; the file counts show whether
    // some files failed.
    this.track(AnalyticsEventName.Run, properties, phase === 'cancelled' || phase === 'failed' ? phase : 'succeeded');
  }

  /** Steps that were under way when the run ended. */
  private endAbandonedSteps(status: 'cancelled' | 'failed', endedAt: string, properties: AnalyticsProperties): void {
    for (const event of this.startedSteps.values()) {
      const duration = elapsedMs(event.timestampUtc, endedAt);
      this.step(status, { ...this.stepIdentity(event), ...properties, duration_ms: duration });
    }
    // Emptied so that a second call would find nothing left to end.
    this.startedSteps.clear();
  }

  /** Some failures of a merge end a step that never reported its start. */
  private endedStep(event: StepReference & { readonly timestampUtc: string }): AnalyticsProperties {
    const key = keyOf(event);
    // Read before the entry is deleted. Without a recorded start the duration is undefined, and
    // the end is still sent.
    const startedAt = this.startedSteps.get(key)?.timestampUtc;
    this.startedSteps.delete(key);
    return { ...this.stepIdentity(event), duration_ms: elapsedMs(startedAt, event.timestampUtc) };
  }

  private stepIdentity({ fileIndex, stepIndex, blockId }: StepReference): AnalyticsProperties {
    // A step on all files at once has an index that no source has.
    const isSource = fileIndex < (this.run.snapshot?.sourceFiles.length ?? 0);
    // With 3 source files, indexes 0 to 2 are sent and 3 becomes undefined. Without a snapshot no
    // index is sent.
    return { step_index: stepIndex, step_type: blockId, file_index: isSource ? fileIndex : undefined };
  }

  private reviewIdentity(): AnalyticsProperties {
    const review = this.pausedReview;
    // A pause that names no review type counts as an output review; with no review at all, every
    // property is undefined.
    return {
      review_type: review && (review.reviewType ?? 'output'),
      step_index: review?.stepIndex,
      step_type: review?.blockId,
      file_count: review?.outputFiles.length,
    };
  }

  private reviewEnded(status: AnalyticsEventStatus, properties: AnalyticsProperties): void {
    const open = elapsedMs(this.pausedReview?.timestampUtc, new Date().toISOString());
    // 12,600 ms becomes 13 seconds; an unknown time stays undefined.
    const seconds = open === undefined ? undefined : Math.round(open / 1000);
    // The identity comes from the remembered review, so this must happen before the field is
    // cleared.
    const all = { ...this.reviewIdentity(), seconds_in_dialog: seconds, ...properties };
    this.pausedReview = undefined;
    this.track(AnalyticsEventName.RunReview, all, status);
  }

  private step(status: AnalyticsEventStatus, properties: AnalyticsProperties): void {
    this.track(AnalyticsEventName.RunStep, properties, status);
  }

  private track(name: AnalyticsEventName, properties: AnalyticsProperties, status?: AnalyticsEventStatus): void {
    const { runId, workflowId } = this.run;
    // Properties come last and would replace an id of the same name, so none of them may be called
    // run_id or workflow_id.
    this.analytics.track(name, { run_id: runId, workflow_id: workflowId, ...properties }, status);
  }
}

/**
 * File 2, step 0 gives "2:0". The colon keeps file 1, step 12 apart from file 11, step 2.
 */
const keyOf = ({ fileIndex, stepIndex }: StepReference): string => `${fileIndex}:${stepIndex}`;

/** Between two times as events carry them; undefined when one of them is missing. */
function elapsedMs(start: string | undefined, end: string): number | undefined {
  // From 10:00:00.000 to 10:00:01.500 this gives 1500. A time that can't be parsed is NaN, which
  // survives the subtraction and is caught below.
  const elapsed = Date.parse(end) - Date.parse(start ?? '');
  return Number.isNaN(elapsed) ? undefined : elapsed;
}
