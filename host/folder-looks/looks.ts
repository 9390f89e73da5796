import type { Stats } from 'node:fs';
import { canList, listDocuments, listTree, readFileStates, statsOf } from './listing';
import { listPausedFiles } from './paused-files';
import { placeOf } from './place';
import type { Place } from './place';

/** What stands at a path, links followed. */
export interface Entry {
  kind: 'file' | 'folder' | 'other';
  size: number;
  /** Another folder of the same name has another one. */
  identity: string;
  changedMs: number;
}

export interface FileCounts {
  supported: number;
  unsupported: number;
}

/**
 * Looks at the disk, which may never answer: a network drive can hang. Each question is about one place, so that none
 * waits for another's drive.
 */
export interface Looks {
  /** Fails only for a silent drive, as `entry` does. */
  place(path: string): Promise<Place>;
  entry(path: string): Promise<Entry | null>;
  /** Full paths of the files that a run would take. */
  documents(folder: string): Promise<string[]>;
  countFiles(folder: string): Promise<FileCounts>;
  tree(folder: string): Promise<string[]>;
  canList(folder: string): Promise<boolean>;
  /** A text for each file, such as "2048 1766500000000": its size and its last write. Empty for what is gone. */
  fileStates(folder: string, names: readonly string[]): Promise<string[]>;
  /** Those of the files whose program seems to pause before it goes on writing. */
  pausedFiles(folder: string, names: readonly string[]): Promise<string[]>;
}

/** Looks from this very process; `FolderLooks` does it from another one. */
export const looksFromHere: Looks = {
  place: placeOf,
  entry: async (path) => {
    const found = await statsOf(path);
    return found ? entryOf(found) : null;
  },
  documents: async (folder) => (await listDocuments(folder)).supported,
  countFiles: async (folder) => {
    const { supported, unsupported } = await listDocuments(folder);
    return { supported: supported.length, unsupported };
  },
  tree: listTree,
  canList,
  fileStates: readFileStates,
  pausedFiles: listPausedFiles,
};

export function entryOf(found: Stats): Entry {
  const { dev, ino, size, mtimeMs } = found;
  const kind = found.isFile() ? 'file' : found.isDirectory() ? 'folder' : 'other';
  return { kind, size, identity: `${dev}:${ino}`, changedMs: mtimeMs };
}
