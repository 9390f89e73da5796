import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { nullIfGone } from '../tools/error-message';
import { diskOf } from './disk';
import type { DiskPlace } from './disk';
import { canList, canRead, listDocuments, listTree, readFileStates } from './listing';
import { inTime } from './patience';
import { listPausedFiles } from './paused-files';
import { placeOf } from './place';
import type { Place } from './place';

/** What stands at a path, links followed. */
export interface Entry {
  kind: 'file' | 'folder' | 'other';
  size: number;
  /** Differs when the folder was replaced by another one of the same name. */
  identity: string;
  changedMs: number;
}

export interface FileCounts {
  supported: number;
  unsupported: number;
}

/**
 * Questions about the disk, which may never answer: a network drive can hang. Each question is about one path, so that
 * none waits for the drive of another.
 */
export interface Looks {
  /** Fails only for a drive that doesn't answer. */
  place(path: string): Promise<Place>;
  /** Null when nothing is there; fails when nobody can tell. */
  entry(path: string): Promise<Entry | null>;
  disk(path: string): Promise<DiskPlace>;
  /** Full paths of the files that a run would take. */
  documents(folder: string): Promise<string[]>;
  countFiles(folder: string): Promise<FileCounts>;
  tree(folder: string): Promise<string[]>;
  canList(folder: string): Promise<boolean>;
  canRead(file: string): Promise<boolean>;
  /** Size and last write of each file as one text, such as "2048 1766500000000"; empty for a missing file. */
  fileStates(folder: string, names: readonly string[]): Promise<string[]>;
  /** The files that are empty or lack their end. */
  pausedFiles(folder: string, names: readonly string[]): Promise<string[]>;
}

/** Looks at the disk from this process; `FolderLooks` uses a helper process. */
export const looksFromHere: Looks = {
  place: placeOf,
  entry: (path) => inTime(stat(path)).then(entryOf, nullIfGone),
  disk: diskOf,
  documents: async (folder) => (await listDocuments(folder)).supported,
  countFiles: async (folder) => {
    const { supported, unsupported } = await listDocuments(folder);
    return { supported: supported.length, unsupported };
  },
  tree: listTree,
  canList,
  canRead,
  fileStates: readFileStates,
  pausedFiles: listPausedFiles,
};

export function entryOf(found: Stats): Entry {
  const { dev, ino, size, mtimeMs } = found;
  const kind = found.isFile() ? 'file' : found.isDirectory() ? 'folder' : 'other';
  return { kind, size, identity: `${dev}:${ino}`, changedMs: mtimeMs };
}
