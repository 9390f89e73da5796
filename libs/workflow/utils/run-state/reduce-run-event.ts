import type {
  FileCompletedEvent,
  FileRunState,
  FileRunStatus,
  ReviewPausedEvent,
  RunCompletedEvent,
  RunEvent,
  RunSummary,
  StepFailedEvent,
  StepRunState,
} from '@orvend/core-utils';
import {
  describeRunReason,
  folderName,
  isInformationalReason,
  phaseOfCompletedRun,
  RunEventType,
} from '@orvend/core-utils';
import { PagedList } from './paged-list';
import { shareOfStep } from './runner-state';
import type { RunnerState, RunProgressState } from './runner-state';
import * as card from './step-card';

/** The state after one more event; what the event doesn't touch is shared with the state before. */
export function reduceRunEvent(state: RunnerState, event: RunEvent): RunnerState {
  return { ...applied(state, event), events: state.events.push(event) };
}

function applied(state: RunnerState, event: RunEvent): RunnerState {
  switch (event.type) {
    case RunEventType.RUN_STARTED:
      return withProgress(state, { fileCount: event.fileCount, stepCount: event.stepCount });
    case RunEventType.FILE_STARTED: {
      const summary = state.summary && withStartedFile(state.summary, event.fileIndex);
      // From the first data row on, the sources are only what the documents are made from.
      const files = summary?.dataRows === 1 ? PagedList.empty<FileRunState>() : state.fileStates;
      return {
        ...state,
        fileStates: files.with(event.fileIndex, { fileName: event.fileName, status: 'pending' }),
        summary,
      };
    }
    case RunEventType.BATCH_STEP_STARTED:
      return withProgress(state, {
        stepIndex: event.stepIndex,
        stepName: event.stepName,
        filesInStep: event.fileCount,
        filesDone: 0,
        fileShare: 0,
      });
    case RunEventType.STEP_STARTED: {
      const { fileIndex, stepIndex, stepName } = event;
      const fileName = state.fileStates.get(fileIndex)?.fileName ?? state.progress.fileName;
      // Only a merge begins without having said how many files it takes.
      const files = stepIndex === state.progress.stepIndex ? {} : { filesInStep: 0, filesDone: 0, fileShare: 0 };
      const moved = withProgress(state, { fileIndex, stepIndex, stepName, fileName, ...files });
      const file: Partial<FileRunState> = { status: 'processing', currentStep: stepName };
      return withFile(withCard(moved, stepIndex, card.started(shareOfStep(moved.progress))), fileIndex, file);
    }
    case RunEventType.STEP_PROGRESS: {
      const moved = withProgress(state, { fileShare: Math.max(state.progress.fileShare, event.progress) });
      return withCard(moved, event.stepIndex, card.progressed(shareOfStep(moved.progress)));
    }
    case RunEventType.STEP_COMPLETED: {
      const done = withCard(withStepDone(state), event.stepIndex, card.completed);
      return event.isSaved ? withSavedFile(done, event.fileIndex) : done;
    }
    case RunEventType.STEP_FAILED: {
      // The recorded error, which names the service's status or the engine's numbers, stays in the run's log.
      const error = event.serviceSentence ?? reasonTitle(state, event);
      // After a failure that is only information, the file goes on unharmed.
      const isHarmless = isInformationalReason(event.reasonId);
      const rule = isHarmless ? card.declined(error) : card.failed(error);
      const ended = withCard(withStepDone(state), event.stepIndex, rule);
      if (event.isSaved) return withSavedFile(ended, event.fileIndex);
      return withFile(ended, event.fileIndex, { status: isHarmless ? 'processing' : 'failed', error });
    }
    case RunEventType.STEP_SKIPPED: {
      // The file goes on: a later step may still take it.
      const file: Partial<FileRunState> = { skipReason: event.reason };
      return withFile(
        withCard(withStepDone(state), event.stepIndex, card.declined(event.reason)),
        event.fileIndex,
        file,
      );
    }
    case RunEventType.REVIEW_PAUSED:
      return {
        ...withCard(state, event.stepIndex, card.paused),
        status: 'reviewPaused',
        review: reviewOf(event, state.progress.stepCount),
      };
    case RunEventType.REVIEW_RESUMED:
      return { ...withCard(state, event.stepIndex, card.resumed), status: 'running', review: undefined };
    case RunEventType.FILE_COMPLETED:
      return withFileOutcome(state, event);
    case RunEventType.RUN_COMPLETED:
      return withRunOutcome(state, event);
    case RunEventType.RUN_LOG: {
      const { notFound } = event;
      return notFound ? withCard(state, notFound.stepIndex, card.missed(notFound.terms)) : state;
    }
    case RunEventType.BATCH_STEP_COMPLETED:
      return state;
  }
}

/** What banner and History head the document with. */
function reasonTitle({ summary, sourceFolder }: RunnerState, { reasonId, stepIndex }: StepFailedEvent): string {
  return describeRunReason(reasonId, {
    stepNumber: stepIndex + 1,
    ...(sourceFolder && { sourceFolderName: folderName(sourceFolder) }),
    ...(summary?.outputFolder && { outputFolderName: folderName(summary.outputFolder) }),
  }).title;
}

const withProgress = (state: RunnerState, progress: Partial<RunProgressState>): RunnerState => ({
  ...state,
  progress: { ...state.progress, ...progress },
});

/** One more file has ended the step under way, in one way or another. */
const withStepDone = (state: RunnerState): RunnerState =>
  withProgress(state, {
    filesDone: state.progress.filesDone + 1,
    // A merge counts no files, and stays where it is when it ends.
    fileShare: state.progress.filesInStep > 0 ? 0 : state.progress.fileShare,
  });

const withCard = (state: RunnerState, stepIndex: number, rule: (card: StepRunState) => StepRunState): RunnerState => ({
  ...state,
  stepRunStates: state.stepRunStates.map((step, i) => (i === stepIndex ? rule(step) : step)),
});

/** For a run that is over: a step that it was stopped or cut off in is done with as well. */
export const withRestingCards = (state: RunnerState): RunnerState => ({
  ...state,
  stepRunStates: state.stepRunStates.map(card.rested),
});

/** Merge reports under an index that no source has; then there is no file to change. */
function withFile(state: RunnerState, fileIndex: number, changes: Partial<FileRunState>): RunnerState {
  const file = state.fileStates.get(fileIndex);
  return file ? { ...state, fileStates: state.fileStates.with(fileIndex, { ...file, ...changes }) } : state;
}

/** A file index past the sources belongs to a document that is made from a data row. */
const withStartedFile = (summary: RunSummary, fileIndex: number): RunSummary =>
  fileIndex < summary.totalFiles ? summary : { ...summary, dataRows: (summary.dataRows ?? 0) + 1 };

/** Counts a saved file right away: its own last event comes only when all other files have ended. */
function withSavedFile(state: RunnerState, fileIndex: number): RunnerState {
  const saved = withFile(state, fileIndex, { status: 'succeeded' });
  const { summary } = state;
  return { ...saved, summary: summary && { ...summary, succeededFiles: summary.succeededFiles + 1 } };
}

function withFileOutcome(state: RunnerState, event: FileCompletedEvent): RunnerState {
  const file = state.fileStates.get(event.fileIndex);
  const isCounted = file?.status === 'succeeded';
  const skipReason = event.skipReason || file?.skipReason;
  const ended: FileRunState | undefined = file && {
    fileName: file.fileName,
    status: outcomeOf(event),
    ...(file.error !== undefined && { error: file.error }),
    ...(skipReason && { skipReason }),
  };
  return {
    ...state,
    ...(ended && { fileStates: state.fileStates.with(event.fileIndex, ended) }),
    summary: state.summary && !event.excluded && !isCounted ? countFile(state.summary, event) : state.summary,
  };
}

function outcomeOf({ skipped, excluded, success, outputPaths }: FileCompletedEvent): FileRunStatus {
  if (skipped) return 'skipped';
  if (excluded) return 'excluded';
  // What was saved unchanged is recorded as a failure.
  return success || outputPaths.length > 0 ? 'succeeded' : 'failed';
}

/** A running count only: the end of the run brings the true ones. */
function countFile(summary: RunSummary, { skipped, success }: FileCompletedEvent): RunSummary {
  return {
    ...summary,
    skippedFiles: summary.skippedFiles + Number(skipped === true),
    succeededFiles: summary.succeededFiles + Number(success),
    failedFiles: summary.failedFiles + Number(!success && !skipped),
  };
}

function withRunOutcome(state: RunnerState, event: RunCompletedEvent): RunnerState {
  const phase = phaseOfCompletedRun(event);
  return {
    ...withRestingCards(state),
    status: phase,
    review: undefined,
    summary: state.summary && {
      ...state.summary,
      phase,
      succeededFiles: event.succeededFiles,
      failedFiles: event.failedFiles,
      skippedFiles: event.skippedFiles ?? 0,
      excludedFiles: event.excludedFiles ?? 0,
      lastRunAt: event.timestampUtc,
    },
  };
}

function reviewOf({ stepIndex, stepName, outputFiles, reviewType }: ReviewPausedEvent, stepCount: number) {
  const files = outputFiles.map((file) => ({ ...file, extension: extensionAsWritten(file.fileName), included: true }));
  return { stepIndex, stepName, stepCount, files, reviewType: reviewType ?? ('output' as const) };
}

const extensionAsWritten = (fileName: string) => /\.[^.]*$/.exec(fileName)?.[0] ?? '';
