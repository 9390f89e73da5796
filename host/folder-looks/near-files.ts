import { realpathSync, statSync } from 'node:fs';
import { resolve } from 'node:path';
import { tempFolder } from '../private-folder';
import { entryOf } from './looks';
import type { Entry } from './looks';

const NEAR = tempFolder();

/**
 * Runs ask about their temporary files all the time, and the disk that those lie on answers. To wait for it takes less
 * time than to wake somebody who does.
 */
export const isNear = (path: string): boolean => path.startsWith(NEAR) && resolve(path) === path;

export function isFreeOfLinks(path: string): boolean {
  try {
    return realpathSync.native(path) === path;
  } catch {
    return false;
  }
}

/** Links followed; null for what can't be looked at. */
export function entryAt(path: string): Entry | null {
  try {
    return entryOf(statSync(path));
  } catch {
    return null;
  }
}
