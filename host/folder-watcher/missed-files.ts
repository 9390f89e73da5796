import type { WatchFolderConfig } from '@orvend/bridge-contract';
import { isSameFolder } from '../files/folder-checks';
import { inTime } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { SeenFiles } from './seen-files';
import { sortBySettling } from './settled-files';

/** The time limit for a folder while other folders or a run wait for it. */
export const PATIENCE_MS = 3_000;

/**
 * Finds the complete files that arrived in a folder while the application was closed. Nobody else gets them until they
 * are released; all others are left to the watch.
 */
export async function findMissedFiles(
  { id, watchPath, destPath, debounceMs }: WatchFolderConfig,
  seen: SeenFiles,
  looks: Looks,
  settleMs: number,
): Promise<string[]> {
  let claimed: string[] = [];
  try {
    if (await inTime(isSameFolder(looks, watchPath, destPath), PATIENCE_MS)) return [];
    const { fresh, gone } = await seen.findNew(() => inTime(looks.documents(watchPath), PATIENCE_MS), true);
    claimed = fresh;
    seen.update([], gone);
    // No watch has waited for the folder's quiet period, so the files must stay unchanged for that time as well.
    const { settled } = await sortBySettling(looks, watchPath, fresh, debounceMs + settleMs);
    // Somebody may have run some by hand meanwhile.
    const files = new Set(seen.unseen(settled));
    seen.release(fresh.filter((file) => !files.has(file)));
    return [...files];
  } catch (error) {
    logger.warn('Watched folder could not be listed', { configId: id, error: redactedMessage(error) });
    seen.release(claimed);
    return [];
  }
}
