export interface FileDialogFilter {
  readonly name: string;
  readonly extensions: readonly string[];
}

export interface FolderDialogOptions {
  /** The picker's window title, also its heading on macOS. */
  readonly title: string;
  readonly buttonLabel: string;
}

export interface SaveDialogOptions {
  readonly defaultPath?: string;
  readonly filters?: readonly FileDialogFilter[];
}

/** Requests for one file take its path alone as well. */
export type FileArgument = string | { readonly filePath: string };

export interface FileTransfer {
  readonly sourcePath: string;
  readonly destPath: string;
}

/** A row of a run's data file. */
export interface DataRowSource {
  /** Counts from 0. */
  readonly row: number;
  /** How many rows the file has. */
  readonly rowCount: number;
  /** The file's checksum. */
  readonly file: string;
}

/** What a result is made from: a source document, by its full path, or a row of the run's data file. */
export type ResultSource = string | DataRowSource;

/** A file that a run saves. It is noted before it moves, so that the next start knows what a run has done. */
export interface RunResult {
  /** The run's row in History. */
  readonly runId: string;
  /** Has to be there; only folders inside it are made. */
  readonly resultsFolder: string;
  /** Results with the same number are saved all together or not at all. */
  readonly set: number;
  /** Set for the last result of a set: what is done once it is saved. */
  readonly completes?: readonly ResultSource[];
}

/** In points, 1/72 inch. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

/** Why a PDF can't be worked on; each is also a reason of the run-reason catalogue. */
export type PdfProblem =
  | 'password-protected'
  | 'wrong-password'
  | 'damaged-file'
  | 'file-in-use'
  | 'form-without-pages'
  | 'password-needed'
  | 'owner-password-needed';

export interface LockedPdf {
  readonly filePath: string;
  /** Given for a PDF that is to be unlocked: it has to allow that. It may be empty, as the person has left it. */
  readonly password?: string;
}

/** What a folder holds at its top level. */
export interface FolderScan {
  /** False when it is gone, is no folder or can't be listed. */
  readonly exists: boolean;
  /** Why that may be wrong: this person may not look there, or its drive is missing or doesn't answer. */
  readonly hindrance?: 'closed' | 'away';
  /** Files that a run can read. */
  readonly supported: number;
  readonly unsupported: number;
}

/** A folder that isn't chosen is passed as "". */
export interface RunPlaces {
  readonly sourceFolder: string;
  readonly destFolder: string;
  /** What the steps read beside the documents, such as a watermark's picture. */
  readonly stepFiles?: readonly string[];
}

/** A workflow's two folders at one moment. A folder that isn't chosen reports nothing wrong. */
export interface RunFolderCheck {
  readonly source: FolderScan;
  readonly destExists: boolean;
  /** False only when the results folder is there and can't be listed. */
  readonly destReadable: boolean;
  readonly sameFolder: boolean;
  /** A drive is missing or doesn't answer, so nobody can tell what is there. */
  readonly isAway?: boolean;
  /** Those of the steps' files that are gone or can't be read; absent when there are none. */
  readonly unreadableFiles?: readonly string[];
}

/** The error is fit to show to a person. */
export type CreatedFolder = { readonly path: string } | { readonly error: string };

export type ShowInFolderResult =
  { readonly ok: true } | { readonly ok: false; readonly reason: 'not-found' | 'not-allowed' };
