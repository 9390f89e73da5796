import { stat } from 'node:fs/promises';

/** Longer than any write takes from its first byte to its last. */
const LONGEST_WRITE_MS = 60_000;

/**
 * Whether a file was restored from a backup or copied from another computer: a copy keeps the time of its last change,
 * while the system notes when it was made. What the file says may have been overtaken since.
 */
export const isCopy = (path: string): Promise<boolean> =>
  stat(path).then(
    // Not every disk knows when a file was made; the other time also changes when somebody gives it another owner.
    ({ birthtimeMs, ctimeMs, mtimeMs }) => (birthtimeMs || ctimeMs) - mtimeMs > LONGEST_WRITE_MS,
    () => false,
  );
