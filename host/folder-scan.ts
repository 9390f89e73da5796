import { opendir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';

/** What a run can read; the page holds a copy that must agree. */
export const SUPPORTED_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    'pdf doc docx docm dotx dotm xls xlsx xlsm xltx xltm ppt pptx png jpg jpeg tif tiff gif bmp webp svg html htm ' +
    'xml csv eps rtf'
  )
    .split(' ')
    .map((extension) => `.${extension}`),
);

/** What a folder holds at its top level. */
export interface FolderScan {
  /** False when it is gone, is no folder or can't be listed. */
  exists: boolean;
  supported: number;
  unsupported: number;
}

/** Enough for speed, and few enough that other requests are answered in between. */
const ENTRIES_AT_ONCE = 1024;

export const isSupportedFileName = (name: string): boolean => SUPPORTED_EXTENSIONS.has(extname(name).toLowerCase());

/**
 * The files of a folder that a run would take, as full paths in the folder's own order. Builder, runs and watches all
 * ask here, so that their counts agree. Fails when the folder can't be listed.
 */
export async function listDocuments(folder: string): Promise<{ supported: Set<string>; unsupported: number }> {
  // A set, since a folder that changes meanwhile may name an entry twice.
  const supported = new Set<string>();
  let unsupported = 0;
  for await (const entry of await opendir(folder, { bufferSize: ENTRIES_AT_ONCE })) {
    if (entry.name.startsWith('.')) continue;
    const file = join(folder, entry.name);
    if (!(entry.isFile() || (entry.isSymbolicLink() && (await isFile(file))))) continue;
    if (isSupportedFileName(entry.name)) supported.add(file);
    else unsupported++;
  }
  return { supported, unsupported };
}

/** Every file below a folder, as paths relative to it with "/" between the names; links are left out. */
export async function listTree(folder: string): Promise<string[]> {
  const files: string[] = [];
  const ahead = [''];
  for (let below = ahead.pop(); below !== undefined; below = ahead.pop()) {
    for await (const entry of await opendir(join(folder, below), { bufferSize: ENTRIES_AT_ONCE })) {
      if (entry.isDirectory()) ahead.push(`${below}${entry.name}/`);
      else if (entry.isFile()) files.push(below + entry.name);
    }
  }
  return files;
}

/** Never fails; empty text stands for no folder. */
export async function scanFolder(folder: string): Promise<FolderScan> {
  const missing = { exists: false, supported: 0, unsupported: 0 };
  if (!folder) return missing;
  try {
    const { supported, unsupported } = await listDocuments(folder);
    return { exists: true, supported: supported.size, unsupported };
  } catch {
    return missing;
  }
}

/** A regular file, links followed. */
export const isFile = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  );

/** A folder, links followed. */
export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
