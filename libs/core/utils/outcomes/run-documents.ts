import type { FileCompletedEvent, RunEvent, StepFailedEvent, StepSkippedEvent } from '../models/run-event';
import { RunEventType } from '../models/run-event';
import { isInformationalReason } from './run-reasons';

/** What a run's events say of its documents, by file index. */
export interface RunDocuments {
  /** As in the folder. */
  readonly names: ReadonlyMap<number, string>;
  /** In the order in which the documents ended. */
  readonly completions: ReadonlyMap<number, FileCompletedEvent>;
  /** The failure that says why a document has no result. */
  readonly failures: ReadonlyMap<number, StepFailedEvent>;
  /** The first one of each document. */
  readonly skips: ReadonlyMap<number, StepSkippedEvent>;
  /** There is a result of a merge or a data row, which has an index past the sources and ends for them. */
  readonly hasSharedResult: boolean;
}

/** `sourceCount` is for runs that didn't get as far as saying it themselves. */
export function readRunDocuments(events: Iterable<RunEvent>, sourceCount: number): RunDocuments {
  const names = new Map<number, string>();
  const completions = new Map<number, FileCompletedEvent>();
  const failures = new Map<number, StepFailedEvent>();
  const skips = new Map<number, StepSkippedEvent>();
  let sources = sourceCount;
  for (const event of events) {
    switch (event.type) {
      case RunEventType.RUN_STARTED:
        sources = event.fileCount;
        break;
      case RunEventType.FILE_STARTED:
        names.set(event.fileIndex, event.fileName);
        break;
      case RunEventType.FILE_COMPLETED:
        completions.set(event.fileIndex, event);
        break;
      case RunEventType.STEP_FAILED:
        if (explainsMore(event, failures.get(event.fileIndex))) failures.set(event.fileIndex, event);
        break;
      case RunEventType.STEP_SKIPPED:
        if (!skips.has(event.fileIndex)) skips.set(event.fileIndex, event);
        break;
    }
  }

  const isSaved = ({ fileIndex, success, excluded, skipped }: FileCompletedEvent) =>
    !excluded && !skipped && (success || isHarmless(failures.get(fileIndex)));
  const hasSharedResult = [...completions.values()].some((event) => event.fileIndex >= sources && isSaved(event));
  for (const [index, failure] of failures) {
    // "Saved unchanged" is true only once something was saved: the run may have been stopped, or a merge have failed.
    if (isHarmless(failure) && !completions.has(index) && !hasSharedResult) failures.delete(index);
  }
  return { names, completions, failures, skips, hasSharedResult };
}

const isHarmless = (failure?: StepFailedEvent) => failure !== undefined && isInformationalReason(failure.reasonId);

/** Later failures follow from the first, unless the document went on after that one. */
function explainsMore(failure: StepFailedEvent, earlier?: StepFailedEvent): boolean {
  return !earlier || (isHarmless(earlier) && !isHarmless(failure));
}
