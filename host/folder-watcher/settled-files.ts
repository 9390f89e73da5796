import { basename, dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isNear } from '../folder-looks';
import type { Looks } from '../folder-looks';

export interface SortedFiles {
  settled: string[];
  growing: string[];
}

/** The longest pause of a scanner between two pages; a file that has been unchanged for longer is taken as it is. */
const LONGEST_PAUSE_MS = 60_000;
/** Firefox keeps a name with an empty file until its download is complete. */
const LONGEST_DOWNLOAD_MS = 3_600_000;

/** How long a file has been as it is; `state` is what `fileStates` answers. */
type AgeOf = (name: string, state: string) => number;

const writtenAt = (state: string): number => Number(state.split(' ')[1]);

/** `Math.abs`, since the clock of a network drive may be ahead. */
const ageByClock: AgeOf = (_, state) => Math.abs(Date.now() - writtenAt(state));

/**
 * Knows without this computer's clock how old the files of a watched folder are: on a network drive, it may be minutes
 * or days off.
 */
export class NewFiles {
  readonly #seen = new Map<string, { readonly state: string; readonly since: number }>();

  /** `changedMs` is when the folder had last got or lost a file, by the drive's own clock. */
  ageOf(name: string, state: string, changedMs: number): number {
    const seen = this.#seen.get(name);
    const since = seen?.state === state ? seen.since : performance.now();
    this.#seen.set(name, { state, since });
    return Math.max(performance.now() - since, changedMs - writtenAt(state));
  }

  forgetOthers(files: readonly string[]): void {
    const names = new Set(files.map((file) => basename(file)));
    for (const name of this.#seen.keys()) if (!names.has(name)) this.#seen.delete(name);
  }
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
  ageOf: AgeOf = ageByClock,
): Promise<SortedFiles> {
  const sorted: SortedFiles = { settled: [], growing: [] };
  if (files.length === 0) return sorted;
  const names = files.map((file) => basename(file));
  const before = await looks.fileStates(folder, names);
  await wait(waitMs);
  const after = await looks.fileStates(folder, names);
  const standing = names.filter((name, index) => {
    const state = after[index] ?? '';
    const longest = state.startsWith('0 ') ? LONGEST_DOWNLOAD_MS : LONGEST_PAUSE_MS;
    return state !== '' && state === before[index] && ageOf(name, state) <= longest;
  });
  const paused = new Set(await looks.pausedFiles(folder, standing));
  files.forEach((file, index) => {
    const state = after[index] ?? '';
    if (state === '') return; // it has vanished
    const isComplete = state === before[index] && !paused.has(basename(file));
    sorted[isComplete ? 'settled' : 'growing'].push(file);
  });
  return sorted;
}

/** The longest pause between two parts of a file that somebody is copying. */
const COPY_PAUSE_MS = 1_000;

/** Whether a document that seems damaged is still being copied; not for the application's own files. */
export async function isBeingCopied(looks: Looks, file: string): Promise<boolean> {
  const look = async (): Promise<string> => (await looks.fileStates(dirname(file), [basename(file)]))[0] ?? '';
  const before = isNear(file) ? '' : await look();
  if (before === '' || ageByClock(file, before) > LONGEST_PAUSE_MS) return false;
  await wait(COPY_PAUSE_MS);
  return (await look()) !== before;
}
