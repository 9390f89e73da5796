import { resolve } from 'node:path';
import type { RunFolderCheck } from '@orvend/bridge-contract';
import type { Looks } from '../folder-looks';
import { isClosed } from '../tools/error-message';
import { isFolder, scanFolder } from './folder-scan';

/** Never fails; an empty path means that no folder is chosen. Each folder is checked without waiting for the other. */
export async function checkRunFolders(looks: Looks, sourceFolder: string, destFolder: string): Promise<RunFolderCheck> {
  const [source, results, sameFolder] = await Promise.all([
    scanFolder(looks, sourceFolder),
    checkResults(looks, destFolder),
    isSameFolder(looks, sourceFolder, destFolder),
  ]);
  return { source, ...results, sameFolder, ...(source.hindrance === 'away' && { isAway: true }) };
}

async function checkResults(
  looks: Looks,
  folder: string,
): Promise<Pick<RunFolderCheck, 'destExists' | 'destReadable' | 'isAway'>> {
  if (folder === '') return { destExists: true, destReadable: true };
  try {
    const destExists = await isFolder(looks, folder);
    return { destExists, destReadable: !destExists || (await looks.canList(folder)) };
  } catch (error) {
    return isClosed(error)
      ? { destExists: true, destReadable: false }
      : { destExists: false, destReadable: true, isAway: true };
  }
}

/** Follows links and ignores "." and separators at the end; an empty path is no folder. */
export async function isSameFolder(
  looks: Looks,
  one: string,
  other: string,
  platform: NodeJS.Platform = process.platform,
): Promise<boolean> {
  if (one === '' || other === '') return false;
  const [first, second] = await Promise.all([realFolder(looks, one, platform), realFolder(looks, other, platform)]);
  return first === second;
}

/** Where a path leads, so that two paths to one folder are the same; when that can't be found out, the path itself. */
export async function realFolder(
  looks: Looks,
  path: string,
  platform: NodeJS.Platform = process.platform,
): Promise<string> {
  const { target } = await looks.place(resolve(path)).catch(() => ({ target: resolve(path) }));
  return platform === 'linux' ? target : target.toLowerCase();
}
