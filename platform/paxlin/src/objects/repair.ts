import { INHERITED, readPages } from '../pages/page-tree';
import type { CrossReference, Entry } from './cross-reference';
import { MAX_OBJECT_NUMBER, streamStart } from './cross-reference';
import { Parser } from './parser';
import { PdfFile } from './pdf-file';
import { Dict, Name, PdfError, Ref, Stream, dictOf } from './types';
import type { PdfValue } from './types';

const DAMAGED = 'The file is damaged or no PDF';

/** Rebuilds the tables of a damaged file from the objects that it still holds. */
export function repair(bytes: Buffer, password: string): PdfFile {
  const found = findObjects(bytes);
  if (found.entries.size === 0) throw new PdfError(DAMAGED);
  const file = new PdfFile(bytes, password, found, true);
  const containers = ofType(file, 'ObjStm').sort((a, b) => placeOf(found, a) - placeOf(found, b));
  for (const num of containers) file.addPacked(num);
  findCatalog(file, found);
  if (!hasPages(file)) gatherPages(file, found);
  if (!hasPages(file)) throw new PdfError(DAMAGED);
  const { lost, left } = dropLostContent(file);
  if ((lost > 0 && left === 0) || isNoise(file)) throw new PdfError(DAMAGED);
  return file;
}

/** Takes out references to page content that is gone, and counts them and what is left for pages to show. */
function dropLostContent(file: PdfFile): { lost: number; left: number } {
  let lost = 0;
  let left = 0;
  for (const { dict } of readPages(file).pages) {
    const content = file.get(dict.get('Contents'));
    const parts = Array.isArray(content) ? content : [content];
    const annotations = file.array(dict.get('Annots')) ?? [];
    if (annotations.some((annotation) => file.dict(annotation))) left++;
    if (parts.some((part) => file.get(part) instanceof Stream)) left++;
    else if (dict.delete('Contents')) lost++;
  }
  return { lost, left };
}

/** Whether hardly anything in the file can be unpacked, as when a protected file has lost its key. */
function isNoise(file: PdfFile): boolean {
  const packed = file.numbers
    .map((num) => readObject(file, num))
    .filter((value) => value instanceof Stream)
    .filter(({ dict }) => dict.get('Filter') === Name.of('FlateDecode'));
  const readable = packed.filter((stream) => file.decode(stream));
  return packed.length > 0 && readable.length <= packed.length / 10;
}

function placeOf(found: CrossReference, num: number): number {
  return found.entries.get(num)?.offset ?? 0;
}

function findObjects(bytes: Buffer): CrossReference {
  const entries = new Map<number, Entry>();
  const trailer = new Dict();
  // A newer trailer that was cut short must not hide what an older one says.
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
      // Without its trailer a protected file lacks the way to its key, and read without one it would be noise.
      const dict = readSafely(bytes, at, Math.min(end, bytes.length));
      if (dict instanceof Dict && dict.get('Filter') === Name.of('Standard')) lock = new Ref(header.num, header.gen);
    }
    const keyword = next.stream(at);
    if (keyword === Infinity || keyword > end) continue;
    const dict = readSafely(bytes, at, keyword);
    if (dict instanceof Dict && dict.get('Type') === Name.of('XRef')) adopt(dict);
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
 * Where to go on behind a stream's data, since embedded documents have objects of their own. Undefined where its end is
 * uncertain: any other data must not swallow the objects that follow.
 */
function behindData(
  bytes: Buffer,
  start: number,
  length: PdfValue | undefined,
  endOfStream: (from: number) => number,
): number | undefined {
  const stated = typeof length === 'number' && length > 0 ? start + length : start;
  if (bytes.toString('latin1', stated, stated + 12).includes('endstream')) return stated;
  if (bytes.toString('latin1', start, start + 5) !== '%PDF-') return undefined;
  let end = endOfStream(start);
  while (end !== Infinity && !bytes.toString('latin1', end - 12, end).includes('%%EOF')) end = endOfStream(end + 1);
  return end === Infinity ? undefined : end;
}

interface Header {
  readonly num: number;
  readonly gen: number;
  readonly offset: number;
  readonly end: number;
}

/** Finds the next `12 0 obj` from an ever growing position. */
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

/** Finds a word's next place from an ever growing position, reading the file once. */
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
    if (error instanceof PdfError) return null;
    throw error;
  }
}

function ofType(file: PdfFile, type: string): number[] {
  return file.numbers.filter((num) => {
    const value = readObject(file, num);
    return file.dict(value)?.get('Type') === Name.of(type);
  });
}

/** One object that cannot be read must not hide the others. */
function readObject(file: PdfFile, num: number): PdfValue {
  try {
    return file.object(num);
  } catch (error) {
    if (error instanceof PdfError) return null;
    throw error;
  }
}

function hasPages(file: PdfFile): boolean {
  return file.dict(file.trailer.get('Root')) !== undefined && readPages(file).pages.length > 0;
}

function findCatalog(file: PdfFile, found: CrossReference): void {
  if (file.dict(file.trailer.get('Root'))?.has('Pages')) return;
  const last = ofType(file, 'Catalog')
    .sort((a, b) => placeOf(found, a) - placeOf(found, b))
    .at(-1);
  if (last !== undefined) file.trailer.set('Root', new Ref(last, file.generation(last)));
}

/** Without a page tree, the pages are taken in the order in which they were written. */
function gatherPages(file: PdfFile, found: CrossReference): void {
  const pages = ofType(file, 'Page').sort((a, b) => placeOf(found, a) - placeOf(found, b) || a - b);
  for (const num of pages) {
    const page = file.dict(new Ref(num, 0));
    if (page) file.inheritFromParents(page, INHERITED);
  }
  const kids = pages.map((num) => new Ref(num, file.generation(num)));
  const root = file.add(dictOf({ Type: Name.of('Pages'), Count: kids.length, Kids: kids }));
  const catalog = file.dict(file.trailer.get('Root')) ?? dictOf({ Type: Name.of('Catalog') });
  file.trailer.set('Root', file.add(catalog.set('Pages', root)));
}
