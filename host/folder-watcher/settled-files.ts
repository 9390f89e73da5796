import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Looks } from '../folder-looks';

export interface SortedFiles {
  settled: string[];
  growing: string[];
  vanished: string[];
}

/**
 * Separates complete files from those that are still being written. Some programs reserve the full size first, so the
 * time of the last write counts as well; others pause while writing. All files share one wait.
 */
export async function sortBySettling(
  looks: Looks,
  folder: string,
  files: readonly string[],
  waitMs: number,
): Promise<SortedFiles> {
  const sorted: SortedFiles = { settled: [], growing: [], vanished: [] };
  if (files.length === 0) return sorted;
  const names = files.map((file) => basename(file));
  const before = await looks.fileStates(folder, names);
  await wait(waitMs);
  const after = await looks.fileStates(folder, names);
  const standing = names.filter((_, index) => after[index] !== '' && after[index] === before[index]);
  const paused = new Set(await looks.pausedFiles(folder, standing));
  files.forEach((file, index) => {
    const state = after[index] ?? '';
    const isComplete = state === before[index] && !paused.has(basename(file));
    const kind = state === '' ? 'vanished' : isComplete ? 'settled' : 'growing';
    sorted[kind].push(file);
  });
  return sorted;
}
