import { isWatchStopReason } from '@orvend/core-utils';
import type { WatchStopReason, WorkflowDocument } from '@orvend/core-utils';

/** What the person wants, not whether the folder is watched right now. */
export type WorkflowMode = 'manual' | 'auto';

/** One row of the stored list of workflows. */
export interface SavedWorkflowEntry {
  /** Also the id of its document. */
  readonly id: string;
  /** Also the name in its document. */
  readonly name: string;
  readonly stepCount: number;
  /** ISO 8601 UTC; when somebody last changed the steps or folders, not when it was last stored. */
  readonly lastSavedAt: string;
  /** The workflow file that an entry of an older version is opened from. */
  readonly filePath?: string | null;
  readonly sourceFolder?: string;
  readonly destFolder?: string;
  /** Absent until the first save. */
  readonly document?: WorkflowDocument;
  readonly mode?: WorkflowMode;
  /** False on an automatic workflow means paused. */
  readonly watchEnabled?: boolean;
  /** Lower-cased documents folders on which a manual run already went well. */
  readonly manualRunFolders?: readonly string[];
  /** Set when the application, not the person, switched watching off. */
  readonly watchStopped?: WatchStopReason;
  /** Somebody has closed the banner that told of this stop. */
  readonly watchStopClosed?: boolean;
}

/** What can be changed with `changeEntry`. Other members have methods of their own in the manager. */
export type SavedWorkflowChanges = Partial<Omit<SavedWorkflowEntry, 'id' | 'name' | 'watchStopped'>>;

/** Goes with every change that a person would call an edit. */
export const editedNow = (): SavedWorkflowChanges => ({ lastSavedAt: new Date().toISOString() });

/** Older entries have no mode; they were automatic exactly while they were watching. */
export function workflowModeOf(entry: Pick<SavedWorkflowEntry, 'mode' | 'watchEnabled'>): WorkflowMode {
  // The file may contain any text as the mode.
  return entry.mode === 'auto' || entry.mode === 'manual'
    ? entry.mode
    : entry.watchEnabled === true
      ? 'auto'
      : 'manual';
}

/** Brings a stored entry up to date; the list has no other migration. */
export function normalizeSavedWorkflowEntry(entry: SavedWorkflowEntry): SavedWorkflowEntry {
  const { watchStopped, ...rest } = entry;
  return {
    ...rest,
    filePath: entry.filePath ?? null,
    mode: workflowModeOf(entry),
    ...(isWatchStopReason(watchStopped) && { watchStopped }),
  };
}
