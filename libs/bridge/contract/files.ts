export interface FileDialogFilter {
  readonly name: string;
  readonly extensions: readonly string[];
}

export interface FolderDialogOptions {
  /** The title of the dialog's window; on macOS also its heading. */
  readonly title: string;
  readonly buttonLabel: string;
}

export interface SaveDialogOptions {
  readonly defaultPath?: string;
  readonly filters?: readonly FileDialogFilter[];
}

/** Requests for a single file also accept its path alone. */
export type FileArgument = string | { readonly filePath: string };

export interface FileTransfer {
  readonly sourcePath: string;
  readonly destPath: string;
}

/** A result that a run saves. It is recorded before it is moved, so that a crash doesn't lose track of it. */
export interface RunResult {
  /** The id of the run in History. */
  readonly runId: string;
  /** This folder has to exist; only folders inside it are created. */
  readonly resultsFolder: string;
  /** Results with the same number are saved together or not at all. */
  readonly set: number;
  /** Set for the last result of a set: full paths of the source documents that are done once it is saved. */
  readonly completes?: readonly string[];
}

/** In points, 1/72 inch. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

/** Why a PDF can't be opened. Each value is also an id in the catalogue of run reasons. */
export type PdfProblem = 'password-protected' | 'wrong-password' | 'damaged-file';

/** The files directly in a folder, without its subfolders. */
export interface FolderScan {
  /** False if the path doesn't exist, isn't a folder or can't be read. */
  readonly exists: boolean;
  /** Number of files that a run can read. */
  readonly supported: number;
  readonly unsupported: number;
}

/** The state of a workflow's two folders. A folder that isn't chosen is reported as if nothing were wrong. */
export interface RunFolderCheck {
  readonly source: FolderScan;
  readonly destExists: boolean;
  /** False only if the results folder exists and can't be read. */
  readonly destReadable: boolean;
  readonly sameFolder: boolean;
}

/** `error` can be shown to the person. */
export type CreatedFolder = { readonly path: string } | { readonly error: string };

export type ShowInFolderResult =
  { readonly ok: true } | { readonly ok: false; readonly reason: 'not-found' | 'not-allowed' };
