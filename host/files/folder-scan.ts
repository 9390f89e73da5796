import type { FolderScan } from '@orvend/bridge-contract';
import type { Entry, Looks } from '../folder-looks';

/** Never fails; an empty path means that no folder is chosen. */
export async function scanFolder(looks: Looks, folder: string): Promise<FolderScan> {
  const missing = { exists: false, supported: 0, unsupported: 0 };
  if (folder === '') return missing;
  return looks.countFiles(folder).then(
    (counts) => ({ exists: true, ...counts }),
    async () => ((await isFolder(looks, folder)) ? { ...missing, isClosed: true } : missing),
  );
}

/** Follows links; false when the drive doesn't answer. */
export const isFolder = (looks: Pick<Looks, 'entry'>, path: string): Promise<boolean> => isKind(looks, path, 'folder');

/** Whether the path is a regular file; follows links. */
export const isFile = (looks: Pick<Looks, 'entry'>, path: string): Promise<boolean> => isKind(looks, path, 'file');

const isKind = (looks: Pick<Looks, 'entry'>, path: string, kind: Entry['kind']): Promise<boolean> =>
  looks.entry(path).then(
    (found) => found?.kind === kind,
    () => false,
  );
