import type { RunEvent } from '@orvend/core-utils';
import { normalizeExecutionMode } from '@orvend/core-utils';
import { Observable } from 'rxjs';
import { atMost } from './at-most';
import type { RunnerTransport, RunRequest, WorkflowRunner } from './contract';
import type { NewRequestId, Run, RunReports } from './run';
import { openRun } from './run';
import { Secrets } from './secrets';
import { StopSignal } from './stop-signal';
import { assertRunsLocally, runWorkflow } from './workflow-run';

export type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
export type * from './contract';

/** How long a run stays open for its clean-up. */
const CLEAN_UP_MS = 3_000;

/** Nothing is called before a run is subscribed to. */
export function createWorkflowRunner(
  apiCall: RunnerTransport['apiCall'],
  fileRead: RunnerTransport['fileRead'],
  fileWrite: RunnerTransport['fileWrite'],
  createTempDir?: RunnerTransport['createTempDir'],
  cleanupDir?: RunnerTransport['cleanupDir'],
  fileDelete?: RunnerTransport['fileDelete'],
  fileSize?: RunnerTransport['fileSize'],
  apiCallAsync?: RunnerTransport['apiCallAsync'],
  listDir?: RunnerTransport['listDir'],
  localExec?: RunnerTransport['localExec'],
  pathOps?: RunnerTransport['pathOps'],
): WorkflowRunner {
  const files = { fileRead, fileWrite, createTempDir, cleanupDir, fileDelete, fileSize, listDir, pathOps };
  const host = { ...files, apiCall, apiCallAsync, localExec };
  const newRequestId = requestIds();
  return {
    run: (request) =>
      new Observable((subscriber) => {
        let left = false;
        const stop = new StopSignal(() => left || request.cancelToken?.cancelled === true);
        const secrets = new Secrets();
        const emit = (event: RunEvent) => subscriber.next(secrets.takenOutOf(event));
        execute(request, host, stop, { emit, secrets, newRequestId }).then(
          () => subscriber.complete(),
          (error: unknown) => subscriber.error(secrets.takenOutOf(error)),
        );
        return () => {
          left = true;
        };
      }),
  };
}

async function execute(
  request: RunRequest,
  host: RunnerTransport,
  stop: StopSignal,
  reports: RunReports,
): Promise<void> {
  if (normalizeExecutionMode(request.executionMode) === 'local') assertRunsLocally(request.steps, host.localExec);
  const run = await openRun(request, host, stop, reports);
  try {
    await runWorkflow(run);
  } finally {
    // A call that never ends must not keep the workflow: what is left then goes when it does end.
    await atMost(CLEAN_UP_MS, cleanUp(run));
  }
}

async function cleanUp({ stop, work }: Run): Promise<void> {
  // A call that is still under way could write into its folder after that was removed.
  await stop.callsEnded();
  await work.removeAll();
}

/** Unique among all runs of the window, since progress and cancels go by them. */
function requestIds(): NewRequestId {
  let count = 0;
  return (kind) => {
    count++;
    return `${kind}-${Date.now().toString(36)}-${count}-${Math.random().toString(36).slice(2, 8)}`;
  };
}
