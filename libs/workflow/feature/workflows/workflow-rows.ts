import type { RunHistoryEntry } from '@orvend/core-utils';
import { countRunDocuments, getBlockByMethod } from '@orvend/core-utils';
import { workflowModeOf } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { checks, fromPersistedSteps, hasRunBlockers } from '@orvend/workflow-utils';
import type { RunChecks } from '@orvend/workflow-utils';

/** A saved workflow, with what a list shows about it. */
export interface WorkflowRowModel {
  readonly entry: SavedWorkflowEntry;
  readonly lastRunAt: string | null;
  readonly lastRunFailed: boolean;
  /** The watched folder is gone, or on a drive that doesn't answer. */
  readonly sourceUnreadable: boolean;
  readonly watchPaused: boolean;
  readonly running: boolean;
  /** Undefined for a workflow without stored steps, which nobody can judge. */
  readonly hasBlockers: boolean | undefined;
}

export interface LastRun {
  readonly startedAt: string;
  readonly failed: boolean;
}

export interface LastRuns {
  readonly byId: ReadonlyMap<string, LastRun>;
  /** Only runs from before the ids were kept: two workflows may share a name. */
  readonly byName: ReadonlyMap<string, LastRun>;
}

/** Finds the last run of every workflow in one pass through the history. */
export function indexLastRuns(history: readonly RunHistoryEntry[]): LastRuns {
  const byId = new Map<string, LastRun>();
  const byName = new Map<string, LastRun>();
  for (const run of history) {
    const { workflowId, workflowName, startedAt } = run;
    const [index, key] = workflowId ? [byId, workflowId] : [byName, workflowName];
    const known = index.get(key);
    if (!known || startedAt > known.startedAt) index.set(key, { startedAt, failed: countRunDocuments(run).failed > 0 });
  }
  return { byId, byName };
}

export function lastRunOf(
  { id, name }: Pick<SavedWorkflowEntry, 'id' | 'name'>,
  { byId, byName }: LastRuns,
): LastRun | undefined {
  const own = byId.get(id);
  const named = byName.get(name);
  return own && !(named && named.startedAt > own.startedAt) ? own : named;
}

/** Steps that are only checked need no ids, and creating them for thousands of workflows takes time. */
const NO_ID = () => '';

/** The run checklist, as far as it needs no disk; undefined without stored steps. */
export function checkStored(
  { document, sourceFolder = '', destFolder = '' }: SavedWorkflowEntry,
  auto: boolean,
): RunChecks | undefined {
  if (!document) return undefined;
  const steps = fromPersistedSteps(document.steps, getBlockByMethod, NO_ID);
  return checks({ steps, sourceFolder, destFolder, sourceScan: null, destExists: null }, auto);
}

export function hasStoredBlockers(entry: SavedWorkflowEntry): boolean | undefined {
  const stored = checkStored(entry, workflowModeOf(entry) === 'auto');
  return stored && hasRunBlockers(stored);
}

/** Sorts the workflow that ran or changed last to the top. */
export function byRecency(a: WorkflowRowModel, b: WorkflowRowModel): number {
  const first = recencyOf(a);
  const second = recencyOf(b);
  return first < second ? 1 : first > second ? -1 : 0;
}

const recencyOf = ({ entry: { lastSavedAt }, lastRunAt }: WorkflowRowModel) =>
  lastRunAt !== null && lastRunAt > lastSavedAt ? lastRunAt : lastSavedAt;
