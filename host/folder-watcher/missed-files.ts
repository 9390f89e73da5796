import type { WatchFolderConfig } from '@orvend/bridge-contract';
import { isSameFolder } from '../folder-checks';
import { inTime } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { logger } from '../logger';
import { redactedMessage } from '../redact';
import type { SeenFiles } from './seen-files';
import { sortBySettling } from './settled-files';

/** For a folder that others wait for. */
export const PATIENCE_MS = 3_000;

export interface MissedFiles {
  /** Claimed until the answer has reached the page. */
  files: string[];
  /** Whether the watch has to look again: something could not be looked at, or is still being written. */
  unfinished: boolean;
}

/** What arrived in a folder while nobody watched it. */
export async function findMissedFiles(
  { id, watchPath, destPath, debounceMs }: WatchFolderConfig,
  seen: SeenFiles,
  looks: Looks,
  settleMs: number,
): Promise<MissedFiles> {
  let claimed: string[] = [];
  try {
    if (await inTime(isSameFolder(looks, watchPath, destPath), PATIENCE_MS)) return { files: [], unfinished: false };
    const { fresh, gone } = await seen.findNew(() => inTime(looks.documents(watchPath), PATIENCE_MS), true);
    claimed = fresh;
    seen.update([], gone);
    // Nobody has watched whether the folder was quiet, so the files themselves are watched for as long.
    const { settled, growing, vanished } = await sortBySettling(looks, watchPath, fresh, debounceMs + settleMs);
    seen.release([...growing, ...vanished]);
    return { files: settled, unfinished: growing.length > 0 };
  } catch (error) {
    logger.warn('Watched folder could not be listed', { configId: id, error: redactedMessage(error) });
    seen.release(claimed);
    return { files: [], unfinished: true };
  }
}
