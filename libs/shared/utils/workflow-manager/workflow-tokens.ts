import { InjectionToken } from '@angular/core';
import type { SavedWorkflowEntry } from './saved-workflow';

export interface WorkflowStorage {
  /** Null when nothing is stored. */
  load(): Promise<readonly unknown[] | null>;
  /**
   * Waits until the key store is unlocked, and then returns the list with the passwords that were missing in `load`.
   * Null if none were missing.
   */
  loadLatePasswords(): Promise<readonly unknown[] | null>;
  /** Replaces the whole stored list. */
  save(entries: readonly SavedWorkflowEntry[]): Promise<void>;
}

/** Where the list of saved workflows is kept. */
export const WORKFLOW_STORAGE = new InjectionToken<WorkflowStorage>('WorkflowStorage');

/** Exports a workflow to a file. Without a provider, exporting does nothing. */
export const WORKFLOW_EXPORT_HANDLER = new InjectionToken<(entry: SavedWorkflowEntry) => void | Promise<void>>(
  'WorkflowExportHandler',
);

/** Lets the person choose a workflow file and adds its workflow to the list. */
export const WORKFLOW_IMPORT_HANDLER = new InjectionToken<() => void | Promise<void>>('WorkflowImportHandler');
