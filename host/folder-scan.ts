import { extname } from 'node:path';
import type { FolderScan } from '@orvend/bridge-contract';
import type { Entry, Looks } from './folder-looks';

/** What a run can read; the page holds a copy that must agree. */
export const SUPPORTED_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    'pdf doc docx docm dotx dotm xls xlsx xlsm xltx xltm ppt pptx png jpg jpeg tif tiff gif bmp webp svg html htm ' +
    'xml csv eps rtf'
  )
    .split(' ')
    .map((extension) => `.${extension}`),
);

export const isSupportedFileName = (name: string): boolean => SUPPORTED_EXTENSIONS.has(extname(name).toLowerCase());

/** Never fails; empty text stands for no folder. */
export async function scanFolder(looks: Looks, folder: string): Promise<FolderScan> {
  const missing = { exists: false, supported: 0, unsupported: 0 };
  if (folder === '') return missing;
  return looks.countFiles(folder).then(
    (counts) => ({ exists: true, ...counts }),
    () => missing,
  );
}

/** Links followed; a drive that doesn't answer has none. */
export const isFolder = (looks: Looks, path: string): Promise<boolean> => isKind(looks, path, 'folder');

/** A regular file, links followed. */
export const isFile = (looks: Looks, path: string): Promise<boolean> => isKind(looks, path, 'file');

const isKind = (looks: Looks, path: string, kind: Entry['kind']): Promise<boolean> =>
  looks.entry(path).then(
    (found) => found?.kind === kind,
    () => false,
  );
