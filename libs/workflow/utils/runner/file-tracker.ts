import type { ResultSource } from '@orvend/bridge-contract';
import type { WorkflowVariables } from '@orvend/core-utils';
import type { CapturedBox } from './pages';
import { getFileName, getFileNameWithoutExtension } from './paths';
import type { FinishedFile } from './results-folder';

/** One document on its way through the steps. */
export class FileTracker {
  /** "ended": no step after this one sees it. */
  state: 'live' | 'ended' | 'failed' | 'excluded' = 'live';
  /** What the next step reads. */
  currentPath: string;
  /** The folder that holds only the current file; absent while that is the source itself. */
  workFolder: string | undefined;
  /** The source documents, or rows of a data file, that are done with its results. */
  sources: readonly ResultSource[] = [];
  /** Files in the results folder. */
  outputPaths: readonly string[] = [];
  /** What the latest step made of it, for a review. */
  lastProduced: readonly FinishedFile[] = [];
  /** Why the first step that declined it did so. */
  skipReason: string | undefined;
  /** Redact found nothing to remove, and the document went on as it was. */
  leftUnredacted = false;
  /** Whether a Find step has searched these very pages. */
  search: 'none' | 'valid' | 'outdated' = 'none';
  /** What it found, until Redact takes it. */
  boxes: readonly CapturedBox[] = [];

  constructor(
    /** In the run's events. */
    readonly index: number,
    path: string,
    /** In the run's events. */
    readonly fileName = getFileName(path),
    /** What its results are called, without an extension; may begin with folders. */
    readonly originalName = getFileNameWithoutExtension(path),
    /** The values of its data row. */
    readonly variables: WorkflowVariables = {},
  ) {
    this.currentPath = path;
  }

  /** Forgets what Find steps found: from here on, the file isn't the one that they searched. */
  outdateSearch(): void {
    if (this.search === 'none') return;
    this.search = 'outdated';
    this.boxes = [];
  }
}
