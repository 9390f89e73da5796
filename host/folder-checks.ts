import { realpathSync } from 'node:fs';
import { opendir } from 'node:fs/promises';
import { resolve } from 'node:path';
import { isFolder, scanFolder } from './folder-scan';
import type { FolderScan } from './folder-scan';

/** A workflow's two folders at one moment. A folder that isn't chosen reports nothing wrong. */
export interface RunFolderCheck {
  source: FolderScan;
  destExists: boolean;
  /** False only when the results folder is there and can't be listed. */
  destReadable: boolean;
  sameFolder: boolean;
}

/** Never fails; empty text stands for a folder that isn't chosen. */
export async function checkRunFolders(sourceFolder: string, destFolder: string): Promise<RunFolderCheck> {
  const source = await scanFolder(sourceFolder);
  const destExists = !destFolder || (await isFolder(destFolder));
  return {
    source,
    destExists,
    destReadable: !destFolder || !destExists || (await canList(destFolder)),
    sameFolder: isSameFolder(sourceFolder, destFolder),
  };
}

/** Sees through links, "." and trailing separators; an empty path is no folder. */
export function isSameFolder(one: string, other: string, platform: NodeJS.Platform = process.platform): boolean {
  if (!one || !other) return false;
  const [first, second] = [realFolder(one), realFolder(other)];
  return platform === 'linux' ? first === second : first.toLowerCase() === second.toLowerCase();
}

function realFolder(path: string): string {
  const absolute = resolve(path);
  try {
    return realpathSync(absolute);
  } catch {
    return absolute; // a folder that is missing
  }
}

/** Tried, not read from permission bits: a run lists the folder to learn which names are taken. */
async function canList(folder: string): Promise<boolean> {
  try {
    const opened = await opendir(folder);
    try {
      await opened.read();
    } finally {
      await opened.close();
    }
    return true;
  } catch {
    return false;
  }
}
