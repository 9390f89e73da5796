/*
 * Answers with what is known of a run, from one of two sources: the stored log file of the run in
 * the context, or the recorded events of the workflow. The passwords found in the current steps
 * are turned into a function that cleans texts, and both paths use it on log text and error
 * messages. Finding no log is a success with a message, so the assistant can go on explaining.
 */
import type { RunEvent } from '@orvend/core-utils';
import { findPasswords, passwordRemover, RunEventType } from '@orvend/core-utils';
import type { AssistantRunContext } from '../assistant-hand-offs';
import type { AssistantToolContext } from './tool-context';
import { integerInput } from './tool-input';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { succeeded } from './tool-result';
import type { WorkflowStoreApi } from './workflow-store-api';

/** The failures stand at the end of a log. */
const MAX_RUN_LOG_CHARS = 8000;
const DEFAULT_EVENTS = 50;
const MAX_EVENTS = 200;

type Clean = (text: string) => string;

/** Returns the log of the run that the person is asking about, or else the events of the workflow's last run. */
export async function getRunLog(
  input: AssistantToolInput,
  { builder }: WorkflowStoreApi,
  context: AssistantToolContext,
): Promise<AssistantToolResult> {
  // Error messages of steps can contain a password.
  const clean = passwordRemover(findPasswords(builder.steps()));
  const run = context.runContext();
  // A run in the context wins even if it has no log file; the events of the workflow are not used
  // in its place.
  if (run) return readStoredLog(run, context, clean);
  const events = context.getRunEvents(context.workflowId());
  if (events.length === 0) {
    return succeeded('No run log', { events: [], message: 'No run history for this workflow.' });
  }
  const count = Math.min(integerInput(input, 'maxEvents') ?? DEFAULT_EVENTS, MAX_EVENTS);
  // The test for `count < 1` is needed because `slice(-0)` would return all events, and a negative
  // count would cut from the front instead. With 300 events and `maxEvents` 500, the last 200 are
  // returned, while `eventCount` still says 300.
  const summaries = count < 1 ? [] : events.slice(-count).map((event) => summaryOf(event, clean));
  return succeeded(`Run log: ${summaries.length} events`, { eventCount: events.length, events: summaries });
}

async function readStoredLog(
  { runId, workflowName, logPath }: AssistantRunContext,
  context: AssistantToolContext,
  clean: Clean,
): Promise<AssistantToolResult> {
  const withoutLog = (message: string) => succeeded('No run log', { runId, message });
  if (!logPath) {
    return withoutLog(
      'No log file was kept for this run. Explain the failure from the reasons already given and do not guess at detail the log would have carried.',
    );
  }
  // Passwords are removed before the text is cut. A cut through the middle of one would leave a
  // piece that no longer matches.
  const text = clean(await context.readRunLog(logPath));
  // An empty log ends here as well, with the same message as one that couldn't be read.
  if (!text) return withoutLog('The log file for this run could not be read.');
  const log = text.slice(-MAX_RUN_LOG_CHARS);
  // Both lengths are those of the cleaned text: 10000 characters give the last 8000 and
  // `truncated` true.
  return succeeded('Read the run log', { runId, workflowName, truncated: log.length < text.length, log });
}

/** What helps to explain a run: no paths, sizes or ids. */
function summaryOf(event: RunEvent, clean: Clean): object {
  return { type: event.type, time: event.timestampUtc, ...detailsOf(event, clean) };
}

function detailsOf(event: RunEvent, clean: Clean): object {
  switch (event.type) {
    case RunEventType.FILE_STARTED:
      return { fileIndex: event.fileIndex, fileName: event.fileName };
    case RunEventType.STEP_STARTED:
    case RunEventType.STEP_COMPLETED:
      return stepOf(event);
    case RunEventType.STEP_FAILED:
      // The sentence from the service comes first, and `error` stands in only when that is null or
      // undefined. Both go through the cleaning.
      return { ...stepOf(event), error: clean(event.serviceSentence ?? event.error) };
    case RunEventType.STEP_SKIPPED:
      return { ...stepOf(event), reason: event.reason };
    case RunEventType.FILE_COMPLETED: {
      const { fileIndex, fileName, success, skipped, skipReason, excluded } = event;
      // The members about skipping and exclusion appear only when they apply, which keeps the
      // answer short for ordinary files.
      return {
        fileIndex,
        fileName,
        success,
        ...(skipped && { skipped, skipReason }),
        ...(excluded && { excluded }),
      };
    }
    case RunEventType.RUN_COMPLETED: {
      // A missing number of skipped files is reported as 0.
      const { succeededFiles, failedFiles, skippedFiles = 0, cancelled } = event;
      return { succeeded: succeededFiles, failed: failedFiles, skipped: skippedFiles, cancelled };
    }
    case RunEventType.RUN_LOG:
      return { message: clean(event.message) };
    default:
      // Other events still appear in the log, with just their type and time.
      return {};
  }
}

/**
 * `Extract` picks the event types that have both a file index and a step name, so one helper
 * serves all the step events above.
 */
function stepOf({ fileIndex, stepIndex, stepName }: Extract<RunEvent, { fileIndex: number; stepName: string }>) {
  return { fileIndex, stepIndex, stepName };
}
