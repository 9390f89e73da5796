import { attribute, readPages } from '../pages/page-tree';
import type { Page } from '../pages/page-tree';
import type { CrossReference, Entry } from './cross-reference';
import { MAX_OBJECT_NUMBER } from './cross-reference';
import { Parser } from './parser';
import { PdfFile } from './pdf-file';
import { StoredObjects } from './stored-objects';
import { streamStart } from './stream-extent';
import { DamagedError, Dict, Ref, Stream, isName } from './types';
import type { PdfValue } from './types';

/**
 * Opens a damaged file by searching for its objects. Fails unless all pages are complete, since nobody would notice an
 * empty page in the result.
 */
export function repair(bytes: Buffer, password: string): PdfFile {
  const found = findObjects(bytes);
  const stored = new StoredObjects(bytes, password, found, true);
  const containers = ofType(new PdfFile(stored), stored.numbers, 'ObjStm');
  containers.sort((a, b) => placeOf(found, a) - placeOf(found, b));
  for (const num of containers) stored.addPacked(num);
  const file = new PdfFile(stored);
  findCatalog(file, stored.numbers, found);
  const { pages, isComplete } = readPages(file);
  if (!isComplete || pages.length === 0 || !isAllThere(file, stored.incomplete, pages)) throw new DamagedError();
  return file;
}

/** Whether the pages and everything that they show are still in the file. */
function isAllThere(file: PdfFile, incomplete: ReadonlySet<number>, pages: readonly Page[]): boolean {
  if (pages.some(({ ref }) => incomplete.has(ref.num))) return false;
  const seen = new Set<number>();
  const pending = pages.flatMap((page) => {
    const annotations = page.dict.get('Annots') ?? null;
    // An annotation's other entries may refer to the whole document, so only its appearance is checked.
    const pictures = file
      .array(annotations)
      ?.map((each) => (file.dict(each) ? (file.dict(each)?.get('AP') ?? null) : each));
    return [attribute(page, 'Contents'), attribute(page, 'Resources'), ...(pictures ?? [annotations])];
  });
  for (let value = pending.pop(); value !== undefined; value = pending.pop()) {
    if (value instanceof Ref) {
      if (seen.has(value.num)) continue;
      seen.add(value.num);
      pending.push(file.object(value.num));
      if (!file.has(value.num) || incomplete.has(value.num)) return false;
    } else if (Array.isArray(value)) for (const item of value) pending.push(item);
    else if (value instanceof Stream) pending.push(value.dict);
    else if (value instanceof Dict) {
      // The length of a stream can be found without this entry.
      for (const [key, item] of value) if (key !== 'Length') pending.push(item);
    }
  }
  return true;
}

function placeOf(found: CrossReference, num: number): number {
  return found.entries.get(num)?.offset ?? 0;
}

function findObjects(bytes: Buffer): CrossReference {
  const entries = new Map<number, Entry>();
  const trailer = new Dict();
  // Entries are collected from all trailers, since the newest one may have been cut off.
  const adopt = (value: PdfValue): void => {
    for (const key of ['Root', 'Info', 'ID', 'Encrypt']) {
      const entry = value instanceof Dict ? value.get(key) : undefined;
      if (entry !== undefined) trailer.set(key, entry);
    }
  };
  const next = {
    object: headerFinder(bytes),
    trailer: finder(bytes, 'trailer'),
    stream: finder(bytes, 'stream'),
    lock: finder(bytes, '/Standard'),
  };
  const endOfStream = finder(bytes, 'endstream');
  let lock: Ref | undefined;
  let at = 0;
  for (let header = next.object(at); header; header = next.object(at)) {
    for (let table = next.trailer(at); table < header.offset; table = next.trailer(at)) {
      adopt(readSafely(bytes, table + 7, bytes.length));
      at = table + 7;
    }
    at = header.end;
    entries.set(header.num, { offset: header.offset, gen: header.gen, container: 0 });
    const end = next.object(at)?.offset ?? Infinity;
    if (next.lock(at) < end) {
      // Without a trailer, nothing refers to the protection, and without that the document would be unreadable.
      const dict = readSafely(bytes, at, Math.min(end, bytes.length));
      if (dict instanceof Dict && isName(dict.get('Filter'), 'Standard')) lock = new Ref(header.num, header.gen);
    }
    const keyword = next.stream(at);
    if (keyword === Infinity || keyword > end) continue;
    const dict = readSafely(bytes, at, keyword);
    if (dict instanceof Dict && isName(dict.get('Type'), 'XRef')) adopt(dict);
    const length = dict instanceof Dict ? dict.get('Length') : undefined;
    at = behindData(bytes, streamStart(bytes, keyword + 6), length, endOfStream) ?? at;
  }
  for (let table = next.trailer(at); table !== Infinity; table = next.trailer(table + 7)) {
    adopt(readSafely(bytes, table + 7, bytes.length));
  }
  if (lock && !trailer.has('Encrypt')) trailer.set('Encrypt', lock);
  return { entries, trailer };
}

/**
 * The position after a stream's data, since an embedded document contains objects of its own. Undefined when the end is
 * uncertain, so that no object after it is skipped.
 */
function behindData(
  bytes: Buffer,
  start: number,
  length: PdfValue | undefined,
  endOfStream: (from: number) => number,
): number | undefined {
  const stated = typeof length === 'number' && length > 0 ? start + length : start;
  const isDocument = bytes.toString('latin1', start, start + 5) === '%PDF-';
  let end = endOfStream(start);
  // A wrong length may by chance lead to the end of another stream.
  const isStatedEnd = bytes.toString('latin1', stated, stated + 12).includes('endstream');
  if (isStatedEnd && (isDocument || end >= stated)) return stated;
  if (!isDocument) return undefined;
  while (end !== Infinity && !bytes.toString('latin1', end - 12, end).includes('%%EOF')) end = endOfStream(end + 1);
  return end === Infinity ? undefined : end;
}

interface Header {
  readonly num: number;
  readonly gen: number;
  readonly offset: number;
  readonly end: number;
}

/** Finds the next header such as `12 0 obj`. Positions must not decrease between calls. */
function headerFinder(bytes: Buffer): (from: number) => Header | undefined {
  const word = finder(bytes, 'obj');
  let known: Header | undefined;
  return (from) => {
    if (known && known.offset >= from) return known;
    known = undefined;
    for (let at = word(from); at !== Infinity && !known; at = word(at + 3)) {
      const head = /(\d{1,10})[\s\0]+(\d{1,5})[\s\0]*$/.exec(bytes.toString('latin1', Math.max(from, at - 24), at));
      const num = Number(head?.[1] ?? 0);
      if (head && num > 0 && num <= MAX_OBJECT_NUMBER) {
        known = { num, gen: Number(head[2]), offset: at - head[0].length, end: at + 3 };
      }
    }
    return known;
  };
}

/** Finds the next occurrence of a word. Positions must not decrease between calls, so the file is read only once. */
function finder(bytes: Buffer, word: string): (from: number) => number {
  let place = -1;
  return (from) => {
    if (place < from) {
      place = bytes.indexOf(word, from, 'latin1');
      if (place < 0) place = Infinity;
    }
    return place;
  };
}

function readSafely(bytes: Buffer, position: number, end: number): PdfValue {
  try {
    return new Parser(bytes, position, end).value();
  } catch (error) {
    // What is nested too deeply is no trailer.
    if (error instanceof DamagedError) return null;
    throw error;
  }
}

function ofType(file: PdfFile, numbers: readonly number[], type: string): number[] {
  return numbers.filter((num) => isName(dictOrNothing(file, num)?.get('Type'), type));
}

/** An unreadable object counts as missing, so that the others can still be found. */
function dictOrNothing(file: PdfFile, num: number): Dict | undefined {
  try {
    return file.dict(new Ref(num, 0));
  } catch (error) {
    if (error instanceof DamagedError) return undefined;
    throw error;
  }
}

function findCatalog(file: PdfFile, numbers: readonly number[], found: CrossReference): void {
  if (file.dict(file.trailer.get('Root'))?.has('Pages')) return;
  const last = ofType(file, numbers, 'Catalog')
    .sort((a, b) => placeOf(found, a) - placeOf(found, b))
    .at(-1);
  if (last !== undefined) file.trailer.set('Root', new Ref(last, file.generation(last)));
}
