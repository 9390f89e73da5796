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

/** Takes a run's events one by one. */
export class DocumentEvents {
  private readonly names = new Map<number, string>();
  private readonly completions = new Map<number, FileCompletedEvent>();
  private readonly failures = new Map<number, StepFailedEvent>();
  private readonly skips = new Map<number, StepSkippedEvent>();
  private sources: number | undefined;

  take(event: RunEvent): void {
    const { names, completions, failures, skips } = this;
    switch (event.type) {
      case RunEventType.RUN_STARTED:
        this.sources = event.fileCount;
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

  /** `sourceCount` is for runs that didn't get as far as saying it themselves. */
  read(sourceCount: number): RunDocuments {
    const { names, completions, skips, sources = sourceCount } = this;
    const isSaved = ({ fileIndex, success, excluded, skipped }: FileCompletedEvent) =>
      !excluded && !skipped && (success || isHarmless(this.failures.get(fileIndex)));
    const hasSharedResult = [...completions.values()].some((event) => event.fileIndex >= sources && isSaved(event));
    // "Saved unchanged" is true only once something was saved: the run may have been stopped, or a merge have failed.
    const isTrue = ([index, failure]: [number, StepFailedEvent]) =>
      !isHarmless(failure) || completions.has(index) || hasSharedResult;
    return { names, completions, failures: new Map([...this.failures].filter(isTrue)), skips, hasSharedResult };
  }
}

const isHarmless = (failure?: StepFailedEvent) => failure !== undefined && isInformationalReason(failure.reasonId);

/** Later failures follow from the first, unless the document went on after that one. */
function explainsMore(failure: StepFailedEvent, earlier?: StepFailedEvent): boolean {
  return !earlier || (isHarmless(earlier) && !isHarmless(failure));
}
