import { setTimeout as wait } from 'node:timers/promises';
import type { WatchFolderConfig } from '@orvend/bridge-contract';
import { isSameFolder } from '../files/folder-checks';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { SeenFiles } from './seen-files';
import { sortBySettling } from './settled-files';
import type { WatchedFolderTools } from './watched-folder';

/**
 * Offers what arrived in a watched folder before the person chose another one for the watch. Such files may have waited
 * there for the end of a pause, and nobody looks into the folder after this.
 */
export async function offerLeftFiles(
  watch: WatchFolderConfig,
  seen: SeenFiles,
  { looks, settleMs, openToRuns, offer }: Omit<WatchedFolderTools, 'lookAgain'>,
): Promise<void> {
  const quietMs = watch.debounceMs + settleMs;
  try {
    if (await isSameFolder(looks, watch.watchPath, watch.destPath)) return;
    const arrived = await looks.documents(watch.watchPath);
    // A check that was under way when the watch ended gives its files back by then.
    await wait(quietMs);
    seen.endCatchup();
    let { fresh: left } = await seen.findNew(() => Promise.resolve(arrived), false);
    while (left.length > 0) {
      const { settled, growing } = await sortBySettling(looks, watch.watchPath, left, quietMs);
      if (settled.length > 0) await openToRuns(watch);
      const isTaken = settled.length > 0 && (await offer(watch, settled));
      left = isTaken ? growing : [...settled, ...growing];
    }
  } catch (error) {
    const data = { configId: watch.id, error: redactedMessage(error) };
    logger.warn('The earlier folder of a watch could not be listed', data);
  }
}
