import { Injectable, inject } from '@angular/core';
import { BridgeService } from './bridge.service';

export interface FolderDialogOptions {
  /** The picker's window title, also its heading on macOS. */
  title: string;
  buttonLabel: string;
}

export interface FileDialogFilter {
  name: string;
  extensions: string[];
}

export const DOCUMENTS_FOLDER_DIALOG: FolderDialogOptions = {
  title: 'Choose the folder with your documents',
  buttonLabel: 'Use this folder',
};
export const RESULTS_FOLDER_DIALOG: FolderDialogOptions = {
  title: 'Choose where to save results',
  buttonLabel: 'Save here',
};

/** The system's pickers; each opens at once, with nothing of our own in front. */
@Injectable({ providedIn: 'root' })
export class DialogService {
  private readonly bridge = inject(BridgeService);

  /** An empty list when cancelled; without filters the main process offers its own. */
  openFiles(filters?: FileDialogFilter[]): Promise<string[]> {
    return filters ? this.bridge.invoke('dialog:open-files', { filters }) : this.bridge.invoke('dialog:open-files');
  }

  /** Null when cancelled. */
  openFolder(options?: FolderDialogOptions): Promise<string | null> {
    return options ? this.bridge.invoke('dialog:open-folder', options) : this.bridge.invoke('dialog:open-folder');
  }

  openDocumentsFolder(): Promise<string | null> {
    return this.openFolder(DOCUMENTS_FOLDER_DIALOG);
  }

  openResultsFolder(): Promise<string | null> {
    return this.openFolder(RESULTS_FOLDER_DIALOG);
  }

  /** Null when cancelled. */
  saveFile(options?: { defaultPath?: string; filters?: FileDialogFilter[] }): Promise<string | null> {
    return options ? this.bridge.invoke('dialog:save-file', options) : this.bridge.invoke('dialog:save-file');
  }
}
