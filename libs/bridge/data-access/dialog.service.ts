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

  /** Returns an empty list if the person cancels. Without filters, the main process uses its own. */
  openFiles(filters?: readonly FileDialogFilter[]): Promise<string[]> {
    return filters ? this.bridge.invoke('dialog:open-files', { filters }) : this.bridge.invoke('dialog:open-files');
  }

  /** Returns null if the person cancels. */
  openFolder(options?: FolderDialogOptions): Promise<string | null> {
    return options ? this.bridge.invoke('dialog:open-folder', options) : this.bridge.invoke('dialog:open-folder');
  }

  openDocumentsFolder(): Promise<string | null> {
    return this.openFolder(DOCUMENTS_FOLDER_DIALOG);
  }

  openResultsFolder(): Promise<string | null> {
    return this.openFolder(RESULTS_FOLDER_DIALOG);
  }

  /** Returns null if the person cancels. */
  saveFile(options?: SaveDialogOptions): Promise<string | null> {
    return options ? this.bridge.invoke('dialog:save-file', options) : this.bridge.invoke('dialog:save-file');
  }
}
