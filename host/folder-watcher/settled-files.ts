import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { inSlices } from '../in-slices';

/** Keeps the disk busy without crowding out other requests. */
const FILES_AT_ONCE = 256;

export interface SortedFiles {
  settled: string[];
  growing: string[];
  vanished: string[];
}

/** Tells complete files from those that are still being written. All of them are looked at before the one wait. */
export async function sortBySettling(files: readonly string[], waitMs: number): Promise<SortedFiles> {
  const before: (string | null)[] = [];
  for await (const some of inSlices(files, FILES_AT_ONCE)) before.push(...(await Promise.all(some.map(readState))));
  await wait(waitMs);
  const sorted: SortedFiles = { settled: [], growing: [], vanished: [] };
  let index = 0;
  for await (const some of inSlices(files, FILES_AT_ONCE)) {
    const states = await Promise.all(some.map(readState));
    some.forEach((file, position) => {
      const state = states[position] ?? null;
      const kind = state === null ? 'vanished' : state === before[index] ? 'settled' : 'growing';
      sorted[kind].push(file);
      index++;
    });
  }
  return sorted;
}

/** Some programs reserve the full size first, so the time of the last write counts as well. */
const readState = (file: string): Promise<string | null> =>
  stat(file).then(
    ({ size, mtimeMs }) => `${size} ${mtimeMs}`,
    () => null,
  );
