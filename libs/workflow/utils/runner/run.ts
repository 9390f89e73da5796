import type { ExecutionMode, ParameterValues, RunEvent, WorkflowStep } from '@orvend/core-utils';
import { isReviewEligible, normalizeExecutionMode, pausesForReview, RunEventType } from '@orvend/core-utils';
import type { RunnerTransport, RunRequest } from './contract';
import { FileAccess } from './file-access';
import { Outages } from './outages';
import { ResultsFolder } from './results-folder';
import type { Secrets } from './secrets';
import type { StopSignal } from './stop-signal';
import { WorkFolders } from './work-folders';

/** A step with its place in the workflow. */
export interface RunStep extends WorkflowStep {
  readonly index: number;
  /** What it makes are the run's results. */
  readonly isFinal: boolean;
}

type WithoutTime<Event> = Event extends RunEvent ? Omit<Event, 'timestampUtc'> : never;
export type NewRunEvent = WithoutTime<RunEvent>;

/** "local" for operations of the engine, "async" for jobs of the cloud. */
export type NewRequestId = (kind: 'local' | 'async') => string;

/** All that one run knows and holds, from its start to its end. */
export interface Run {
  readonly request: RunRequest;
  readonly mode: ExecutionMode;
  readonly host: RunnerTransport;
  readonly files: FileAccess;
  readonly work: WorkFolders;
  readonly results: ResultsFolder;
  readonly stop: StopSignal;
  readonly outages: Outages;
  /** Everything that screen, History and log learn of the run comes this way. */
  readonly emit: (event: NewRunEvent) => void;
  /** Keeps the passwords among a step's settings out of all that the run reports from now on. */
  readonly hidePasswords: (values: ParameterValues) => void;
  readonly newRequestId: NewRequestId;
  /** Step and error code of every fallback to the cloud that the run's log has a line for. */
  readonly loggedFallbacks: Set<string>;
}

/** Where a run's reports go, and the gate that they pass on their way out. */
export interface RunReports extends Pick<Run, 'newRequestId'> {
  readonly emit: (event: RunEvent) => void;
  readonly secrets: Secrets;
}

export async function openRun(
  request: RunRequest,
  host: RunnerTransport,
  stop: StopSignal,
  { emit, secrets, newRequestId }: RunReports,
): Promise<Run> {
  const work = await WorkFolders.open(host, request.destDir);
  const files = new FileAccess(host, stop);
  const results = new ResultsFolder(request.destDir, host, files, work, stop);
  await results.learnNames();
  return {
    request,
    mode: normalizeExecutionMode(request.executionMode),
    host,
    files,
    work,
    results,
    stop,
    outages: new Outages(stop),
    emit: (event) => {
      if (!stop.isOver) emit({ ...event, timestampUtc: new Date().toISOString() });
    },
    hidePasswords: (values) => secrets.learn(values),
    newRequestId,
    loggedFallbacks: new Set(),
  };
}

/** What every event of a step contains. */
export function eventFields(step: RunStep, fileIndex: number) {
  return { fileIndex, stepIndex: step.index, stepName: step.block.name, blockId: step.block.id };
}

/** Takes the progress of a call, which may outlive a stopped run. */
export function progressOf(run: Run, step: RunStep, fileIndex: number): (progress: number) => void {
  return (progress) => {
    if (run.stop.isStopped()) return;
    run.emit({
      type: RunEventType.STEP_PROGRESS,
      fileIndex,
      stepIndex: step.index,
      stepName: step.block.name,
      progress,
    });
  };
}

/** Whether the run waits for a person after this step, before its files go anywhere. */
export function pausesAfter({ request }: Run, step: RunStep): boolean {
  return request.reviewCallback !== undefined && pausesForReview(step) && isReviewEligible(step);
}
