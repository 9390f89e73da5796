import type { FolderScan } from '@orvend/bridge-contract';
import type { Entry, Looks } from '../folder-looks';
import { isClosed, isGone } from '../tools/error-message';

/** Never fails; an empty path means that no folder is chosen. */
export async function scanFolder(looks: Pick<Looks, 'countFiles'>, folder: string): Promise<FolderScan> {
  const missing = { exists: false, supported: 0, unsupported: 0 };
  if (folder === '') return missing;
  try {
    return { exists: true, ...(await looks.countFiles(folder)) };
  } catch (error) {
    if (isGone(error)) return missing;
    return { ...missing, hindrance: isClosed(error) ? 'closed' : 'away' };
  }
}

/** Follows links; fails when nobody can tell. */
export const isFolder = (looks: Pick<Looks, 'entry'>, path: string): Promise<boolean> => isKind(looks, path, 'folder');

/** Whether the path is a regular file; follows links, and fails when nobody can tell. */
export const isFile = (looks: Pick<Looks, 'entry'>, path: string): Promise<boolean> => isKind(looks, path, 'file');

const isKind = async (looks: Pick<Looks, 'entry'>, path: string, kind: Entry['kind']): Promise<boolean> =>
  (await looks.entry(path))?.kind === kind;
