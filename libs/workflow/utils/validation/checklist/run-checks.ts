import type { FolderScan } from '@orvend/bridge-contract';
import type { RunFixAction } from '@orvend/core-utils';
import type { OversizedFile } from '../file-size-preflight';
import type { OpenedStep } from '../opened-step';

/** A blocker keeps the workflow from running; a choice is put to the person before a run starts. */
export type RunCheckSeverity = 'blocker' | 'worth-checking' | 'choice';

/** "step": the icon of the row's own step. */
export type RunCheckIcon = 'step' | 'documents' | 'results' | 'file';

/** Names a row whatever its words are; the choices that a person accepted are remembered by it. */
export type RunCheckId =
  | 'documents-folder'
  | 'documents-folder-missing'
  | 'no-files-to-process'
  | 'steps'
  | 'unknown-step'
  | 'step-after-protect'
  | 'step-out-of-place'
  | 'protect-needs-password'
  | 'redact-needs-source'
  | 'step-field-error'
  | 'picture-unreadable'
  | 'set-properties-empty'
  | 'unprotect-no-password'
  | 'step-cannot-open-input'
  | 'two-protect-steps'
  | 'data-file-unreadable'
  // With the names of the documents, as an answer counts only for these.
  | `data-file-changed: ${string}`
  | 'import-data-one-file'
  | 'merge-over-limit'
  | 'results-folder'
  | 'results-folder-missing'
  | 'results-folder-unreadable'
  | 'results-in-watched-folder'
  | 'results-in-source-folder'
  | 'all-files-over-limit'
  | 'files-over-limit'
  | 'results-folder-in-use';

export interface RunCheckItem {
  readonly id: RunCheckId;
  readonly severity: RunCheckSeverity;
  readonly icon: RunCheckIcon;
  readonly title: string;
  readonly explanation: string;
  readonly fix?: RunFixAction;
  /** Leaves everything as it is and lets the run go ahead. */
  readonly alt?: RunFixAction;
  readonly stepIndex?: number;
  readonly blockId?: string;
  readonly card?: StepCardCopy;
}

/** What the card of a misplaced step says in place of the checklist's sentence. */
export interface StepCardCopy {
  /** In place of the step's summary. */
  readonly line: string;
  /** What would happen if the workflow ran as it is. */
  readonly consequence: string;
  /** Absent where no order of the steps helps. */
  readonly fixLabel?: string;
}

/** The box under the card of a misplaced step. */
export interface StepFixCallout {
  readonly consequence: string;
  /** With the label that the card gives it. */
  readonly fix?: RunFixAction;
}

export interface RunChecks {
  readonly blockers: readonly RunCheckItem[];
  readonly worthChecking: readonly RunCheckItem[];
  readonly choices: readonly RunCheckItem[];
}

/** A fact that is null or absent isn't known, and an unknown fact is never a problem. */
export interface RunCheckWorkflow {
  readonly steps: readonly OpenedStep[];
  /** "" when none is chosen, like `destFolder`. */
  readonly sourceFolder: string;
  readonly sourceScan: FolderScan | null;
  readonly destFolder: string;
  readonly destExists: boolean | null;
  /** Whether the names in the results folder can be seen, so that none is overwritten. */
  readonly destReadable?: boolean | null | undefined;
  /** Automatic workflows through which results would come back to the documents folder; null when they wouldn't. */
  readonly wayBack?: readonly string[] | null | undefined;
  /** Known once a run is being started, like the next two. */
  readonly oversized?: readonly OversizedFile[] | undefined;
  readonly sourceFileCount?: number | undefined;
  /** The name of another workflow that is saving into the results folder. */
  readonly destInUseBy?: string | undefined;
  /** Full paths of the steps' own files that are gone or can't be read. */
  readonly unreadableFiles?: readonly string[] | undefined;
  /** The name of the chosen data file when there is nothing to be read from it. */
  readonly unreadableDataFile?: string | undefined;
  /** The documents that a run of the data rows which were left would make, if the data file has changed since. */
  readonly changedRows?: readonly string[] | undefined;
}
