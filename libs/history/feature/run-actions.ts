import type {
  DataRowsLeft,
  PersistedStep,
  RunAttempt,
  RunFixAction,
  RunHistoryEntry,
  RunProblemFile,
} from '@orvend/core-utils';
import {
  countRunDocuments,
  currentBlockName,
  getFileName,
  mergedKind,
  readUnfinishedFiles,
  retryLabel,
  runAgainLabel,
  runDetailOf,
} from '@orvend/core-utils';

export interface OpenAction {
  readonly label: string;
  readonly path: string;
}

export interface RetryAction {
  readonly label: string;
  readonly fileNames: readonly string[];
  readonly sourceFolder: string;
  readonly dataRows?: DataRowsLeft;
}

/** What there is to look at after a run. */
export function openActionOf(run: RunHistoryEntry): OpenAction | undefined {
  if (countRunDocuments(run).saved <= 0) return undefined;
  const { mergedToSingleFile, outputPaths } = runDetailOf(run);
  const [path] = outputPaths;
  if (mergedToSingleFile && outputPaths.length === 1 && path) {
    return { label: `Open merged ${mergedKind(outputPaths)}`, path };
  }
  return run.destFolder ? { label: 'Open folder', path: run.destFolder } : undefined;
}

/** The documents that the run didn't come through with. A set that was never recorded offers nothing. */
export function retryActionOf(run: RunHistoryEntry): RetryAction | undefined {
  const { attempt, unfinishedFiles, sourceFolder } = run;
  if (attempt) return retryAttemptOf(attempt);
  const unfinished = readUnfinishedFiles(unfinishedFiles);
  if (!unfinished || unfinished.fileNames.length === 0) return undefined;
  const { fileNames, count, dataRows } = unfinished;
  // Only files whose names were kept can run again, even if there were more.
  const label = runAgainLabel(dataRows?.rows.length ?? fileNames.length, count === countRunDocuments(run).failed);
  return { label, fileNames, sourceFolder, ...(dataRows && { dataRows }) };
}

/** Nothing else would ever run these files: the folder watcher offers no file twice. */
function retryAttemptOf({ status, waitingFiles, sourceFolder, dataRows }: RunAttempt): RetryAction | undefined {
  if (status === 'waiting' || waitingFiles.length === 0) return undefined;
  const fileNames = waitingFiles.map(getFileName);
  return {
    label: retryLabel(dataRows?.rows.length ?? fileNames.length),
    fileNames,
    sourceFolder,
    ...(dataRows && { dataRows }),
  };
}

/**
 * The fix for the workflow as it is now: since the run, the step that it speaks of may have moved. Nothing when that
 * step is gone.
 */
export function fixForSteps(
  fix: RunFixAction,
  file: RunProblemFile,
  steps: readonly PersistedStep[],
): RunFixAction | undefined {
  if (file.stepIndex === undefined || (fix.kind !== 'open-setting' && fix.kind !== 'add-step')) return fix;
  const stepNumber = findStep(file, steps) + 1;
  if (stepNumber === 0) return undefined;
  return fix.kind === 'add-step' ? { ...fix, beforeStepNumber: stepNumber } : { ...fix, stepNumber };
}

/** Where the step that a document ended at stands now, or -1. */
function findStep({ stepIndex = -1, stepName = '' }: RunProblemFile, steps: readonly PersistedStep[]): number {
  const names = steps.map(({ blockName }) => currentBlockName(blockName));
  const name = currentBlockName(stepName);
  return names[stepIndex] === name ? stepIndex : names.indexOf(name);
}
