import type { RunHistoryEntry, RunResultDetail } from '../models/run-history';
import { countRunDocuments } from './document-counts';
import { RUN_DETAIL_LIMITS } from './run-result-detail';

/** Runs that the settings file keeps. */
export const MAX_RUN_HISTORY = 200;
/** Names of unfinished documents that all runs together keep: enough for two folders of the largest that people have. */
export const MAX_UNFINISHED_NAMES = 50_000;
/** The room that a row takes itself, in names: where every document fails, a watched folder adds thousands of rows. */
const NAMES_PER_ROW = 50;

type Entries = readonly RunHistoryEntry[];

/** What is left of a run's detail, without gaps. */
export interface RunDetailView extends Required<Omit<RunResultDetail, 'outputCount' | 'missingWords'>> {
  readonly hasDetail: boolean;
}

export type RunHistoryVerdictType = 'success' | 'warning' | 'error';

/** The badge of a run that has ended. */
export interface RunHistoryVerdict {
  readonly type: RunHistoryVerdictType;
  readonly label: string;
}

/** Not for a run that never started: its counts say nothing. */
export function runHistoryVerdict(run: RunHistoryEntry): RunHistoryVerdict {
  const { excluded, unfinishedFiles, missingWords } = run;
  const { saved, failed, skipped, unchanged } = countRunDocuments(run);
  // Also for a run without any result: nothing has gone wrong with its documents.
  if (unfinishedFiles?.cutOffBy) return { type: 'warning', label: 'Partial' };
  if (saved === 0) {
    return failed > 0 ? { type: 'error', label: 'Failed' } : { type: 'warning', label: 'No output' };
  }
  // A run that was stopped has documents left that nothing has failed for.
  if (failed > 0 || (unfinishedFiles?.count ?? 0) > 0) return { type: 'warning', label: 'Partial' };
  if (skipped + unchanged > 0) return { type: 'warning', label: 'Completed with skips' };
  if (excluded) return { type: 'warning', label: 'Completed with exclusions' };
  if (missingWords?.length) return { type: 'warning', label: 'Words not found' };
  return { type: 'success', label: 'Success' };
}

/** Documents that the run was to make: with a data file, one for each of its rows. */
export function documentCountOf(run: RunHistoryEntry): number {
  const { filesProcessed, excluded = 0, unfinishedFiles } = run;
  const { saved, skipped } = countRunDocuments(run);
  return unfinishedFiles?.dataRows ? saved + skipped + excluded + unfinishedFiles.count : filesProcessed;
}

export function hasRunDetail({ fileResults = [], stepResults = [] }: RunHistoryEntry): boolean {
  return fileResults.length > 0 || stepResults.length > 0;
}

export function runDetailOf(entry: RunHistoryEntry): RunDetailView {
  return {
    hasDetail: hasRunDetail(entry),
    fileResults: entry.fileResults ?? [],
    fileResultsOmitted: entry.fileResultsOmitted ?? 0,
    stepResults: entry.stepResults ?? [],
    mergedToSingleFile: entry.mergedToSingleFile === true,
    outputPaths: entry.outputPaths ?? [],
  };
}

/** By id, so that a workflow keeps its runs under a new name; the oldest rows have only the name. */
export function runBelongsToWorkflow(
  { workflowId, workflowName }: RunHistoryEntry,
  workflow: { readonly id: string; readonly name: string },
): boolean {
  return workflowId ? workflowId === workflow.id : workflowName === workflow.name;
}

/** Runs that started at the same time keep their order. */
export function newestFirst(entries: Entries): RunHistoryEntry[] {
  const startOf = (entry: RunHistoryEntry) => Date.parse(entry.startedAt) || 0;
  return entries.toSorted((a, b) => startOf(b) - startOf(a));
}

/** Keeps the history small, since it is written as a whole; the same list when there is nothing to take. */
export function compactRunHistoryDetail(
  entries: Entries,
  keep: number = RUN_DETAIL_LIMITS.RETAINED_FILE_DETAIL_RUNS,
): Entries {
  return withoutOldNames(withoutOldResults(entries, keep));
}

/** Takes the lists of results from all but the newest runs. */
function withoutOldResults(entries: Entries, keep: number): Entries {
  // A run that is still at work keeps its files, even if it started long before the others.
  const detailed = entries.filter(({ fileResults, attempt }) => fileResults && !attempt);
  if (detailed.length <= keep) return entries;
  const tooOld = new Set(newestFirst(detailed).slice(keep));
  return entries.map((entry) => (tooOld.has(entry) ? withoutResults(entry) : entry));
}

function withoutResults(entry: RunHistoryEntry): RunHistoryEntry {
  const rest: { -readonly [Name in keyof RunHistoryEntry]: RunHistoryEntry[Name] } = { ...entry };
  const { unchanged } = countRunDocuments(entry);
  // Runs from before this was kept have it in their results alone.
  if (unchanged > 0) rest.unchanged = unchanged;
  delete rest.fileResults;
  delete rest.fileResultsOmitted;
  // One is enough for the row to keep its warning.
  if (rest.missingWords) rest.missingWords = rest.missingWords.slice(0, 1);
  return rest;
}

/**
 * Takes the names of unfinished documents from old runs if there are too many. The newest run keeps all it has, and costs
 * the others nothing: whoever stops a run over a whole archive still finds what failed in others.
 */
function withoutOldNames(entries: Entries): Entries {
  const sizeOf = (run: RunHistoryEntry) => {
    // Files that wait or are at work will run, so these are never forgotten.
    if (run.attempt && run.attempt.status !== 'didnt-run') return 0;
    const names = documentsLeft(run).length;
    return names === 0 ? 0 : NAMES_PER_ROW + names + (run.unfinishedFiles?.dataRows?.rows.length ?? 0);
  };
  let kept = 0;
  const tooOld = new Set<RunHistoryEntry>();
  for (const entry of newestFirst(entries.filter((run) => sizeOf(run) > 0)).slice(1)) {
    const size = sizeOf(entry);
    if (kept + size > MAX_UNFINISHED_NAMES) tooOld.add(entry);
    else kept += size;
  }
  return tooOld.size === 0 ? entries : entries.map((entry) => (tooOld.has(entry) ? withoutNames(entry) : entry));
}

/** Their number still tells that the run didn't come to its end. */
function withoutNames({ unfinishedFiles, ...rest }: RunHistoryEntry): RunHistoryEntry {
  if (rest.attempt) return { ...rest, attempt: { ...rest.attempt, waitingFiles: [] } };
  if (!unfinishedFiles) return rest;
  const { merged, dataRows } = unfinishedFiles;
  return {
    ...rest,
    unfinishedFiles: {
      ...unfinishedFiles,
      fileNames: [],
      ...(merged && { merged: [] }),
      ...(dataRows && { dataRows: { ...dataRows, rows: [] } }),
    },
  };
}

/** A newer row has these documents, so this one no longer offers them. All else stays as it was recorded. */
export function leaveToNewerRun(run: RunHistoryEntry, names: ReadonlySet<string>): RunHistoryEntry {
  const { unfinishedFiles, takenUp = 0 } = run;
  const taken = unfinishedFiles?.fileNames.filter((name) => names.has(name)) ?? [];
  if (!unfinishedFiles || taken.length === 0) return run;
  const { count, merged, dataRows } = unfinishedFiles;
  // Running a template again makes the documents of all rows that were left.
  if (dataRows) return withoutNames({ ...run, takenUp: count });
  const fileNames = unfinishedFiles.fileNames.filter((name) => !names.has(name));
  // Whoever mends the others wants them merged with these as well.
  const left = { ...unfinishedFiles, fileNames, ...(merged && { merged: [...merged, ...taken] }) };
  const rest = { ...run, unfinishedFiles: left, takenUp: takenUp + taken.length };
  return fileNames.length > 0 ? rest : withoutNames(rest);
}

/** The runs to store: the newest ones, and each older one that has documents left, which would be forgotten. */
export function withinHistoryLimit(entries: Entries): Entries {
  return entries.filter((entry, i) => i < MAX_RUN_HISTORY || hasDocumentsLeft(entry));
}

/** The main process, which stores the runs, has a copy of this rule. */
function hasDocumentsLeft(run: RunHistoryEntry): boolean {
  // Also without files: the row of a run at work gets them back if the run is cut off.
  return run.attempt?.status === 'running' || documentsLeft(run).length > 0;
}

const documentsLeft = ({ attempt, unfinishedFiles }: RunHistoryEntry): readonly string[] =>
  attempt ? attempt.waitingFiles : (unfinishedFiles?.fileNames ?? []);
