/*
 * Finds where each object of a PDF stands, from plain tables, table streams or a mix of both.
 * `readCrossReference` starts at the offset behind the last `startxref` and follows `Prev` and
 * `XRefStm` from section to section. All sections fill one shared map in which the first entry for
 * a number wins, so the order of reading decides which version of an object is valid. Errors found
 * on the way throw `DamagedError`, so that callers never get a partial table.
 */
import { Allowance, decodeStream } from './filters';
import { Keyword, Parser } from './parser';
import { streamStart } from './stream-extent';
import { Dict, DamagedError } from './types';
import type { PdfValue } from './types';

/** The position of an object: in the file, or in an object stream when `container` is greater than 0. */
export interface Entry {
  /**
   * A byte position in the file, or the object's index within its object stream.
   */
  readonly offset: number;
  readonly gen: number;
  /**
   * The number of the object stream, 0 for an object that stands directly in the file, and -1 for
   * a free one while the tables are being read.
   */
  readonly container: number;
}

export interface CrossReference {
  /**
   * Free numbers are absent here.
   */
  readonly entries: Map<number, Entry>;
  readonly trailer: Dict;
}

/** No reader accepts higher object numbers. */
export const MAX_OBJECT_NUMBER = 8_388_607;
/**
 * A single shared object, recognised by identity. It holds a deleted object's place in the map, so
 * that an older table can't bring the object back.
 */
const FREE: Entry = { offset: 0, gen: 0, container: -1 };

/** Reads the tables that list the file's objects. Fails at the first error in them. */
export function readCrossReference(bytes: Buffer): CrossReference {
  const entries = new Map<number, Entry>();
  let trailer: Dict | undefined;
  const pending = [startOffset(bytes)];
  const seen = new Set<number>();
  const allowance = new Allowance(bytes.length);
  for (let offset = pending.pop(); offset !== undefined; offset = pending.pop()) {
    // Tables whose `Prev` entries form a circle would otherwise be read forever.
    if (seen.has(offset)) continue;
    seen.add(offset);
    const section = readSection(bytes, offset, entries, allowance);
    // The newest section comes first, and its dictionary stays the trailer.
    trailer ??= section;
    // The last offset is read first: a table's own stream must be read before the previous table.
    const previous = section.get('Prev');
    const stream = section.get('XRefStm');
    if (typeof previous === 'number') pending.push(previous);
    if (typeof stream === 'number') pending.push(stream);
  }
  if (!trailer) throw new DamagedError('The file has no trailer');
  // Positions are checked only now, when replaced entries are out of the way: a wrong offset in an
  // old table does no harm if a newer one lists the object. Objects in object streams aren't
  // checked here.
  entries.forEach((entry, num) => {
    if (entry === FREE) entries.delete(num);
    else if (entry.container === 0 && !isObjectAt(bytes, num, entry)) {
      throw new DamagedError(`Object ${num} is not in its place`);
    }
  });
  return { entries, trailer };
}

function startOffset(bytes: Buffer): number {
  // Each update appends its own `startxref`, so the last one counts; 9 is the length of the word.
  const at = bytes.lastIndexOf('startxref');
  const offset = at < 0 ? null : new Parser(bytes, at + 9).value();
  if (typeof offset !== 'number') throw new DamagedError('The file has no end');
  // Of a later version that was cut off, viewers show what is there. This table knows only the one before.
  if (/\d\s+\d+\s+obj\b/.test(bytes.toString('latin1', at, at + 1000))) throw new DamagedError('The file is cut off');
  return offset;
}

function readSection(bytes: Buffer, offset: number, entries: Map<number, Entry>, allowance: Allowance): Dict {
  const parser = new Parser(bytes, offset);
  // The first token tells the two forms apart: `xref` opens a plain table, while a number begins
  // the header of a stream object, such as `12 0 obj`.
  const first = parser.next();
  if (first instanceof Keyword && first.text === 'xref') return readTable(parser, entries);
  const gen = parser.next();
  const word = parser.next();
  const dict = parser.next();
  const isObject =
    typeof first === 'number' && typeof gen === 'number' && word instanceof Keyword && word.text === 'obj';
  if (!isObject || !(dict instanceof Dict)) throw new DamagedError('The cross-reference table is not in its place');
  return readTableStream(bytes, parser, dict, entries, allowance);
}

function readTable(parser: Parser, entries: Map<number, Entry>): Dict {
  for (;;) {
    const first = parser.next();
    if (first instanceof Keyword && first.text === 'trailer') break;
    const count = parser.next();
    if (typeof first !== 'number' || typeof count !== 'number') {
      throw new DamagedError('The cross-reference table is damaged');
    }
    // A heading `3 2` is followed by two rows, for the objects 3 and 4.
    for (let num = first; num < first + count; num++) {
      const offset = parser.next();
      const gen = parser.next();
      const kind = parser.next();
      const isKnown = kind instanceof Keyword && (kind.text === 'n' || kind.text === 'f');
      if (typeof offset !== 'number' || typeof gen !== 'number' || !isKnown) {
        throw new DamagedError('The cross-reference table is damaged');
      }
      // A row marked as used but with offset 0 counts as free.
      addEntry(entries, num, kind.text === 'n' && offset > 0 ? { offset, gen, container: 0 } : FREE);
    }
  }
  const trailer = parser.value();
  if (!(trailer instanceof Dict)) throw new DamagedError('The file has no trailer');
  return trailer;
}

function readTableStream(
  bytes: Buffer,
  parser: Parser,
  dict: Dict,
  entries: Map<number, Entry>,
  allowance: Allowance,
): Dict {
  const length = dict.get('Length');
  const word = parser.next();
  // `Length` must be a direct number, since a reference couldn't be resolved before the table is
  // known.
  if (!(word instanceof Keyword) || word.text !== 'stream' || typeof length !== 'number') {
    throw new DamagedError('The cross-reference stream is damaged');
  }
  const start = streamStart(bytes, parser.position);
  const data = decodeStream(dict, bytes.subarray(start, start + length), direct, allowance);
  const widths = dict.get('W');
  if (!data || !Array.isArray(widths) || widths.length < 3)
    throw new DamagedError('The cross-reference stream is damaged');
  const [kindWidth = 0, offsetWidth = 0, genWidth = 0] = widths.map((width) => (typeof width === 'number' ? width : 0));
  const index = dict.get('Index');
  // `Index` holds pairs: `[0 1 5 2]` covers the objects 0, 5 and 6. Without it, the rows run from
  // 0 up to `Size`.
  const ranges = Array.isArray(index) ? index : [0, dict.get('Size') ?? 0];
  const field = (at: number, width: number): number => {
    let value = 0;
    // The highest byte comes first: 1 and 2 give 1 * 256 + 2 = 258. Multiplying instead of
    // shifting keeps offsets of 2 GB and more positive.
    for (let i = 0; i < width; i++) value = value * 256 + (data[at + i] ?? 0);
    return value;
  };
  const rowBytes = kindWidth + offsetWidth + genWidth;
  // With empty rows `at` would never advance, and the data's length couldn't stop the loop below.
  if (rowBytes < 1) throw new DamagedError('The cross-reference stream is damaged');
  let at = 0;
  for (let range = 0; range + 1 < ranges.length; range += 2) {
    const first = Number(ranges[range]);
    const count = Number(ranges[range + 1]);
    // `at` runs on across the ranges, as their rows follow each other without gaps. Rows that the
    // data lacks are left out, whatever the count claims.
    for (let num = first; num < first + count && at + rowBytes <= data.length; num++, at += rowBytes) {
      // When the column for the kind has no width, every row is of kind 1.
      const kind = kindWidth === 0 ? 1 : field(at, kindWidth);
      const second = field(at + kindWidth, offsetWidth);
      const third = field(at + kindWidth + offsetWidth, genWidth);
      if (kind === 1) addEntry(entries, num, { offset: second, gen: third, container: 0 });
      else addEntry(entries, num, kind === 2 ? { offset: third, gen: 0, container: second } : FREE);
    }
  }
  return dict;
}

function addEntry(entries: Map<number, Entry>, num: number, entry: Entry): void {
  // Object 0 only heads the list of free objects, so it passes this check but gets no entry below.
  if (num > MAX_OBJECT_NUMBER) throw new DamagedError('The cross-reference table is damaged');
  // Newer tables are read first, so an existing entry is the valid one.
  if (num > 0 && !entries.has(num)) entries.set(num, entry);
}

/** Whether the object's header, such as "12 0 obj", is at the listed position. */
function isObjectAt(bytes: Buffer, num: number, entry: Entry): boolean {
  let at = entry.offset;
  while (isWhite(bytes[at])) at++;
  for (const expected of [num, entry.gen]) {
    let value = 0;
    const start = at;
    // At the end of the file the byte is undefined, which is neither digit nor white space, so the
    // loops stop there.
    for (; isDigit(bytes[at]); at++) value = value * 10 + (bytes[at] ?? 0) - 0x30;
    if (at === start || value !== expected) return false;
    while (isWhite(bytes[at])) at++;
  }
  // These are the letters `obj`.
  return bytes[at] === 0x6f && bytes[at + 1] === 0x62 && bytes[at + 2] === 0x6a;
}

function isDigit(code: number | undefined): boolean {
  return code !== undefined && code >= 0x30 && code <= 0x39;
}

function isWhite(code: number | undefined): boolean {
  return code === 32 || code === 10 || code === 13 || code === 9 || code === 0 || code === 12;
}

/**
 * Stands in for a lookup while there is no table yet: references are handed back unresolved, and a
 * missing value becomes null.
 */
function direct(value: PdfValue | undefined): PdfValue {
  return value ?? null;
}
