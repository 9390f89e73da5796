/** The source files that a run did not come through with. */
export interface RunUnfinishedFiles {
  /** Names without folders, in source order, at most `UNFINISHED_FILE_LIMIT`. */
  readonly fileNames: readonly string[];
  /** The true number, also when the names were capped. */
  readonly count: number;
}

/** Names kept per run: the whole history is written again on every change. */
export const UNFINISHED_FILE_LIMIT = 500;
