import type {
  FileCompletedEvent,
  RunCompletedEvent,
  RunEvent,
  RunLogEvent,
  StepCompletedEvent,
  StepFailedEvent,
  StepSkippedEvent,
} from '../models/run-event';
import { RunEventType } from '../models/run-event';
import type { MissingWords } from './missing-words';
import { isInformationalReason } from './run-reasons';

/** What a run's events say of its documents, by file index. */
export interface RunDocuments {
  /** The names that the documents have in their folder. */
  readonly names: ReadonlyMap<number, string>;
  /** In the order in which the documents ended. */
  readonly completions: ReadonlyMap<number, FileCompletedEvent>;
  /** The failure that says why a document has no result. */
  readonly failures: ReadonlyMap<number, StepFailedEvent>;
  /** The first one of each document. */
  readonly skips: ReadonlyMap<number, StepSkippedEvent>;
  readonly missingWords: readonly MissingWords[];
  /** A merged document, or that of a data row, has come to an end, whichever: it has an index past the sources. */
  readonly hasSharedEnd: boolean;
}

/** How many documents came through in which way. */
export type RunCounts = Pick<RunCompletedEvent, 'succeededFiles' | 'failedFiles' | 'skippedFiles' | 'excludedFiles'>;

/** Takes a run's events one by one. */
export class DocumentEvents {
  private readonly names = new Map<number, string>();
  private readonly completions = new Map<number, FileCompletedEvent>();
  /** Documents whose results are saved, although the run hasn't reported their end. */
  private readonly saved = new Map<number, FileCompletedEvent>();
  private readonly failures = new Map<number, StepFailedEvent>();
  private readonly skips = new Map<number, StepSkippedEvent>();
  private readonly missingWords = new Map<number, MissingWords>();
  private sources: number | undefined;
  /** The checksum of the data file that the run has read. */
  dataFile: string | undefined;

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
      case RunEventType.STEP_COMPLETED:
        if (event.isSaved) this.takeSaved(event);
        break;
      case RunEventType.STEP_FAILED:
        if (explainsMore(event, failures.get(event.fileIndex))) failures.set(event.fileIndex, event);
        if (event.isSaved) this.takeSaved(event);
        break;
      case RunEventType.STEP_SKIPPED:
        if (!skips.has(event.fileIndex)) skips.set(event.fileIndex, event);
        break;
      case RunEventType.RUN_COMPLETED:
        this.saved.clear();
        break;
      case RunEventType.RUN_LOG:
        this.dataFile ??= event.dataFile;
        if (event.notFound) this.takeMissing(event.notFound);
        break;
    }
  }

  /** A run reports the end of its documents only at its own end, which it may not reach. */
  private takeSaved({ fileIndex, timestampUtc }: StepCompletedEvent | StepFailedEvent): void {
    const fileName = this.names.get(fileIndex);
    // A merged document has no name here, and counts for all that went into it.
    if (fileName === undefined) return;
    this.saved.set(fileIndex, {
      type: RunEventType.FILE_COMPLETED,
      timestampUtc,
      fileIndex,
      fileName,
      // The only failure that a saved document can have says that it was saved unchanged.
      success: !this.failures.has(fileIndex),
      outputPaths: [],
    });
  }

  /** Several searches may each miss something in one document. */
  private takeMissing({ fileIndex, fileName, terms }: NonNullable<RunLogEvent['notFound']>): void {
    const { words = [] } = this.missingWords.get(fileIndex) ?? {};
    this.missingWords.set(fileIndex, { fileName, words: [...new Set([...words, ...terms])] });
  }

  /** For a run that doesn't count them itself, because it isn't over or has died. */
  count(): RunCounts {
    const counts = { succeededFiles: 0, failedFiles: 0, skippedFiles: 0, excludedFiles: 0 };
    const completions = this.allCompletions();
    for (const { skipped, excluded, success } of completions.values()) {
      if (skipped) counts.skippedFiles++;
      else if (excluded) counts.excludedFiles++;
      else if (success) counts.succeededFiles++;
      else counts.failedFiles++;
    }
    for (const [index, failure] of this.failures) {
      if (!completions.has(index) && !isHarmless(failure)) counts.failedFiles++;
    }
    return counts;
  }

  /** `sourceCount` is for runs that didn't get as far as saying it themselves. */
  read(sourceCount: number): RunDocuments {
    const { names, skips, sources = sourceCount } = this;
    const completions = this.allCompletions();
    const sharedEnds = [...completions.values()].filter(
      ({ fileIndex, success, skipped }) =>
        fileIndex >= sources && (success || skipped || isHarmless(this.failures.get(fileIndex))),
    );
    // "Saved unchanged" is true only once something was saved: the run may have been stopped, or a merge have failed.
    const isTrue = ([index, failure]: [number, StepFailedEvent]) =>
      !isHarmless(failure) ||
      completions.has(index) ||
      sharedEnds.some(({ skipped, excluded }) => !skipped && !excluded);
    return {
      names,
      completions,
      failures: new Map([...this.failures].filter(isTrue)),
      skips,
      // A failure says more, also the one of a document in which there was nothing to hide.
      missingWords: [...this.missingWords].flatMap(([index, missing]) => (this.failures.has(index) ? [] : missing)),
      hasSharedEnd: sharedEnds.length > 0,
    };
  }

  private allCompletions(): ReadonlyMap<number, FileCompletedEvent> {
    return this.saved.size > 0 ? new Map([...this.saved, ...this.completions]) : this.completions;
  }
}

const isHarmless = (failure?: StepFailedEvent) => failure !== undefined && isInformationalReason(failure.reasonId);

/** Later failures follow from the first, unless the document went on after that one. */
function explainsMore(failure: StepFailedEvent, earlier?: StepFailedEvent): boolean {
  return !earlier || (isHarmless(earlier) && !isHarmless(failure));
}
