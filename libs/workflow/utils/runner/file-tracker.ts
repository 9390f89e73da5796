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
  /** Holds the current file once that is the run's own, and nothing else. */
  workFolder: string | undefined;
  /** The source documents that are through with its results. A data row's document is only a part of them. */
  sources: readonly string[] = [];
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
    /** Its results are called so; may lead through folders. */
    readonly originalName = getFileNameWithoutExtension(path),
    /** Its data row. */
    readonly variables: WorkflowVariables = {},
  ) {
    this.currentPath = path;
  }

  /** Every file that a step makes from here on is another one than the Find step saw. */
  outdateSearch(): void {
    if (this.search === 'none') return;
    this.search = 'outdated';
    this.boxes = [];
  }
}
