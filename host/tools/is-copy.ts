import { stat } from 'node:fs/promises';
import type { Stats } from 'node:fs';
import { dirname } from 'node:path';

/** Longer than any write takes from its first byte to its last. */
const LONGEST_WRITE_MS = 60_000;

/** Longer than the system's clock for files stands still. */
const TICK_MS = 20;

/** What a file can say about itself, and no copy of it can, whatever times that gets. Not every disk knows the first. */
export const markOf = ({ birthtimeMs, ino }: Pick<Stats, 'birthtimeMs' | 'ino'>): number => birthtimeMs || ino;

/**
 * Whether a file was restored from a backup or copied from another computer, by the mark that stands in it, or set aside
 * with its folder. What else it says may have been overtaken since.
 */
export const isCopy = (path: string, mark: unknown): Promise<boolean> =>
  Promise.all([stat(path), stat(dirname(path))]).then(
    ([file, folder]) =>
      // A new name changes only one of a folder's times, a change of its entries both. New rights change the file's too.
      (folder.ctimeMs > folder.mtimeMs && file.ctimeMs < folder.mtimeMs + TICK_MS) ||
      (typeof mark === 'number'
        ? mark !== markOf(file)
        : // Earlier versions wrote none; most copies keep the time of the last change.
          (file.birthtimeMs || file.ctimeMs) - file.mtimeMs > LONGEST_WRITE_MS),
    () => false,
  );
