import { InjectionToken } from '@angular/core';
import type { SavedWorkflowEntry } from './saved-workflow';

export interface WorkflowStorage {
  /** Null when nothing is stored. */
  load(): Promise<readonly unknown[] | null>;
  /** The passwords that were locked in `load`, by what stood in their place, once somebody has unlocked the key store. */
  loadLatePasswords(): Promise<ReadonlyMap<string, string>>;
  /** Replaces the whole stored list. */
  save(entries: readonly SavedWorkflowEntry[]): Promise<void>;
}

/** Where the list of saved workflows is kept. */
export const WORKFLOW_STORAGE = new InjectionToken<WorkflowStorage>('WorkflowStorage');

/** Exports a workflow to a file; users of an unbound handler do nothing. */
export const WORKFLOW_EXPORT_HANDLER = new InjectionToken<(entry: SavedWorkflowEntry) => void | Promise<void>>(
  'WorkflowExportHandler',
);

/** Lets the person pick a workflow file and adds what it holds. */
export const WORKFLOW_IMPORT_HANDLER = new InjectionToken<() => void | Promise<void>>('WorkflowImportHandler');
