import { lstat, open, readdir, stat } from 'node:fs/promises';
import type { Stats } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { isHiddenFileName, isSupportedFileName } from './document-names';
import { isClosed, isGone } from '../tools/error-message';
import { inSlices } from '../tools/in-slices';
import { inTime, orNull } from './patience';

/** A path as bytes where names on disk may be invalid as text; on Windows they never are. */
export type DiskPath = string | Buffer;

interface Entry {
  name: Buffer;
  kind: Pick<Stats, 'isFile' | 'isDirectory' | 'isSymbolicLink'>;
}

/** Enough calls to keep a drive busy, while threads are left for other drives should this one stop answering. */
const CALLS_AT_ONCE = 16;

/**
 * The files of a folder that a run would take, as full paths in the folder's own order. Builder, runs and watches all
 * ask here, so that their counts agree. Fails when the folder can't be listed.
 */
export async function listDocuments(folder: string): Promise<{ supported: string[]; unsupported: number }> {
  // A set, since a folder that changes meanwhile may name an entry twice.
  const supported = new Set<string>();
  let unsupported = 0;
  // Prepared once, since a `join` for each name takes long in a large folder.
  const start = join(folder, sep);
  const entries = await entriesOf(folder);
  const garbled = new Map([...garbledNames(entries.map(({ name }) => name))].map(([text, name]) => [name, text]));
  for (const { name, kind } of entries) {
    const text = name.toString();
    if (isHiddenFileName(text)) continue;
    if (!(kind.isFile() || (kind.isSymbolicLink() && (await isFile(pathIn(folder, name)))))) continue;
    if (isSupportedFileName(text)) supported.add(start + (garbled.get(name) ?? text));
    else unsupported++;
  }
  return { supported: [...supported], unsupported };
}

/**
 * Every file below a folder, as paths relative to it with "/" between the names; links are left out, and folders that
 * are closed to this person, as each disk may have one.
 */
export async function listTree(folder: string): Promise<string[]> {
  const files: string[] = [];
  const ahead: { path: DiskPath; below: string }[] = [{ path: folder, below: '' }];
  for (let next = ahead.pop(); next; next = ahead.pop()) {
    const { path, below } = next;
    const entries = await entriesOf(path).catch((error: unknown) => {
      if (below === '') throw error;
      // It may also have been removed in the meantime.
      orNull(error);
      return [];
    });
    for (const { name, kind } of entries) {
      if (kind.isDirectory()) ahead.push({ path: pathIn(path, name), below: `${below}${name.toString()}/` });
      else if (kind.isFile()) files.push(below + name.toString());
    }
  }
  return files;
}

/** Tries it, since permission bits don't tell for sure; a run has to list the folder to learn which names are taken. */
export const canList = (folder: string): Promise<boolean> => succeeds(readdir(folder, 'buffer'));

export const canRead = (file: string): Promise<boolean> => succeeds(open(file).then((opened) => opened.close()));

const succeeds = (call: Promise<unknown>): Promise<boolean> =>
  inTime(call).then(
    () => true,
    (error: unknown) => {
      if (isGone(error) || isClosed(error)) return false;
      throw error;
    },
  );

export async function readFileStates(folder: string, names: readonly string[]): Promise<string[]> {
  return eachFile(folder, names, async (file) => {
    const found = await statsOf(file);
    return found ? `${found.size} ${found.mtimeMs}` : '';
  });
}

export async function eachFile<R>(
  folder: string,
  names: readonly string[],
  look: (file: DiskPath) => Promise<R>,
): Promise<R[]> {
  const garbled = await findGarbled(folder, names);
  return eachOf(names, (name) => look(pathIn(folder, garbled.get(name) ?? Buffer.from(name))));
}

/** Where the file lies that was listed with this path. */
export async function onDisk(path: string): Promise<DiskPath> {
  const name = (await findGarbled(dirname(path), [basename(path)])).get(basename(path));
  return name ? pathIn(dirname(path), name) : path;
}

/** A name that is invalid as text has lost bytes in `names`, so its file is found through the folder's list. */
const findGarbled = async (folder: string, names: readonly string[]): Promise<ReadonlyMap<string, Buffer>> =>
  garbledNames(names.some((name) => name.includes(LOST)) ? await inTime(readdir(folder, 'buffer')) : []);

/** What stands in a text for bytes that are none. */
const LOST = '\uFFFD';

/**
 * The invalid names among those of a folder, by their texts. Russian or Japanese ones from an old archive have lost all
 * their letters: where that makes several equal, all but the first are read as Western names, which any can be.
 */
function garbledNames(names: readonly Buffer[]): ReadonlyMap<string, Buffer> {
  const byText = new Map<string, Buffer>();
  for (const name of names.filter((one) => one.toString().includes(LOST)).sort((a, b) => a.compare(b))) {
    const text = name.toString();
    byText.set(byText.has(text) ? LOST + name.toString('latin1') : text, name);
  }
  return byText;
}

/** For an entry of a list, links followed; null for what can't be looked at, since the others count all the same. */
export const statsOf = (path: DiskPath): Promise<Stats | null> => inTime(stat(path)).catch(orNull);

const isFile = async (path: DiskPath): Promise<boolean> => (await statsOf(path))?.isFile() ?? false;

async function entriesOf(folder: DiskPath): Promise<Entry[]> {
  try {
    const entries = await inTime(readdir(folder, { encoding: 'buffer', withFileTypes: true }));
    return entries.map((kind) => ({ name: kind.name, kind }));
  } catch (error) {
    orNull(error);
    return askForEach(folder);
  }
}

/** Asks for each entry's kind, for drives whose lists lack it: there `readdir` fails when a file vanishes meanwhile. */
export async function askForEach(folder: DiskPath): Promise<Entry[]> {
  const entries = await eachOf(await inTime(readdir(folder, 'buffer')), async (name) => {
    const kind = await inTime(lstat(pathIn(folder, name))).catch(orNull);
    return kind && { name, kind };
  });
  return entries.filter((entry) => entry !== null);
}

async function eachOf<T, R>(items: readonly T[], look: (item: T) => Promise<R>): Promise<R[]> {
  const results: R[] = [];
  for await (const some of inSlices(items, CALLS_AT_ONCE)) results.push(...(await Promise.all(some.map(look))));
  return results;
}

const pathIn = (folder: DiskPath, name: Buffer): DiskPath =>
  sep === '/'
    ? Buffer.concat([typeof folder === 'string' ? Buffer.from(folder) : folder, Buffer.from(sep), name])
    : join(folder.toString(), name.toString());
