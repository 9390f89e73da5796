import { realpathSync, statSync } from 'node:fs';
import { resolve } from 'node:path';
import { tempFolder } from '../tools/private-folder';
import { entryOf } from './looks';
import type { Entry } from './looks';

const NEAR = tempFolder();

/**
 * Whether a path lies in the folder of temporary files. Runs ask for those all the time and their disk always answers,
 * so a direct look takes less time than a question to the helper process.
 */
export const isNear = (path: string): boolean => path.startsWith(NEAR) && resolve(path) === path;

export function isFreeOfLinks(path: string): boolean {
  try {
    return realpathSync.native(path) === path;
  } catch {
    return false;
  }
}

/** Links followed; null when nothing is there. */
export function entryAt(path: string): Entry | null {
  const found = statSync(path, { throwIfNoEntry: false });
  return found ? entryOf(found) : null;
}
