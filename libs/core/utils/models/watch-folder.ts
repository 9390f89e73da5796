export interface WatchFolderConfig {
  /** The workflow's id: a workflow has at most one watch. */
  readonly id: string;
  readonly watchPath: string;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly destPath: string;
  readonly enabled: boolean;
  /** Quiet time after the last change before the folder is scanned. */
  readonly debounceMs: number;
  readonly createdAt: string;
  /** Paths present at the last scan; written only by the host. */
  readonly seenFiles?: readonly string[];
}
