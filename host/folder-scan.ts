import { extname } from 'node:path';
import type { FolderScan } from '@orvend/bridge-contract';
import type { Entry, Looks } from './folder-looks';

/** The files that a run can read; the page holds a copy of this list that must agree. */
export const SUPPORTED_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    'pdf doc docx docm dotx dotm xls xlsx xlsm xltx xltm ppt pptx png jpg jpeg tif tiff gif bmp webp svg html htm ' +
    'xml csv eps rtf'
  )
    .split(' ')
    .map((extension) => `.${extension}`),
);

export const isSupportedFileName = (name: string): boolean => SUPPORTED_EXTENSIONS.has(extname(name).toLowerCase());

/** Word and its kin put "~$…" beside a document as long as somebody has it open; on a shared drive everybody sees it. */
export const isHiddenFileName = (name: string): boolean => name.startsWith('.') || name.startsWith('~$');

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
