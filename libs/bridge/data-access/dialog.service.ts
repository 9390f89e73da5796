/*
 * Turns each choice of a file or folder into one request to the main process and returns the
 * answer unchanged. Options that the caller leaves out are left out of the request too, instead of
 * being sent as `undefined`. The dialogs for documents and results go through `openFolder` with
 * fixed wording.
 */
import { Injectable, inject } from '@angular/core';
import type { FileDialogFilter, FolderDialogOptions, SaveDialogOptions } from '@orvend/bridge-contract';
import { BridgeService } from './bridge.service';

export const DOCUMENTS_FOLDER_DIALOG: FolderDialogOptions = {
  title: 'Choose the folder with your documents',
  buttonLabel: 'Use this folder',
};
export const RESULTS_FOLDER_DIALOG: FolderDialogOptions = {
  title: 'Choose where to save results',
  buttonLabel: 'Save here',
};

/** Opens the operating system's dialogs for files and folders. */
@Injectable({ providedIn: 'root' })
export class DialogService {
  private readonly bridge = inject(BridgeService);

  /** An empty list when cancelled; without filters the main process offers its own. */
  openFiles(filters?: readonly FileDialogFilter[]): Promise<string[]> {
    // Only missing filters take the short form. An empty list is truthy, so it is sent as `{
    // filters: [] }`.
    return filters ? this.bridge.invoke('dialog:open-files', { filters }) : this.bridge.invoke('dialog:open-files');
  }

  /** Null when cancelled. */
  openFolder(options?: FolderDialogOptions): Promise<string | null> {
    return options ? this.bridge.invoke('dialog:open-folder', options) : this.bridge.invoke('dialog:open-folder');
  }

  openDocumentsFolder(): Promise<string | null> {
    // Callers that need this wording elsewhere can use the exported constant.
    return this.openFolder(DOCUMENTS_FOLDER_DIALOG);
  }

  openResultsFolder(): Promise<string | null> {
    return this.openFolder(RESULTS_FOLDER_DIALOG);
  }

  /** Null when cancelled. */
  saveFile(options?: SaveDialogOptions): Promise<string | null> {
    return options ? this.bridge.invoke('dialog:save-file', options) : this.bridge.invoke('dialog:save-file');
  }
}
