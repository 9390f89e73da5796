import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { inflateSync } from 'node:zlib';
import sharp from 'sharp';
import { PdfDocument, withDocument } from '../pdfium';

const run = promisify(execFile);
const OUTPUT = { maxBuffer: 2 ** 28 };
const READING_DPI = 200;
/** Text that Tesseract can read here; in other scripts it sees wrong letters. */
const READABLE = /^[\p{sc=Latin}\p{sc=Common}]+$/u;
const READ_FROM_RIGHT = /[\p{sc=Hebrew}\p{sc=Arabic}]/u;
/** Shorter ones stand in other words that end a line. */
const DISTINCT = 6;
const SOME_LETTERS = 100;
/** In points: nobody reads smaller letters, and the picture of the page is too coarse for them. */
const LEGIBLE = 3;

export interface Region {
  pageIndex: number;
  boundingBox: [x: number, y: number, width: number, height: number];
}

/** Looks for a text as it is written, and for its letters and digits alone, whatever parts or encodes them. */
export function finderOf(text: string): (part: string) => boolean {
  const written = patternOf(text);
  const signs = Array.from(plain(text).matchAll(/[\p{L}\p{N}]/gu), ([sign]) => sign);
  // Numbers alone are found anywhere among the figures of a drawing.
  const isDistinct = signs.filter((sign) => !/\d/.test(sign)).length >= DISTINCT;
  const apart = new RegExp(`(?<![\\p{L}\\p{N}])${signs.join('[^\\p{L}\\p{N}]*')}(?![\\p{L}\\p{N}])`, 'u');
  return (part) => written.test(part) || (isDistinct && apart.test(plain(part)));
}

const plain = (text: string): string =>
  text
    .replace(/(?:%[\da-f]{2})+/gi, (bytes) => Buffer.from(bytes.replaceAll('%', ''), 'hex').toString())
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase();

/** How a text may stand in a document: over the end of a line, or with each of its letters in a box of its own. */
function patternOf(text: string): RegExp {
  const letters = Array.from(text.normalize('NFKC'));
  const forms = READ_FROM_RIGHT.test(text) ? [letters, letters.toReversed()] : [letters];
  const escaped = (letter: string): string => (letter.trim() ? letter.replace(/[.*+?^${}()|[\]\\/]/, '\\$&') : '\\s*');
  const gaps = letters.length < DISTINCT ? ['\\u00AD?'] : ['(?:[-\\u00AD]?[\\r\\n]+|\\u00AD)?', '\\s+'];
  const written = forms.flatMap((form) => gaps.map((gap) => form.map(escaped).join(gap))).join('|');
  // A number is none within another: a file made at 13:47:11 doesn't say "4711".
  return new RegExp(/^\d+$/.test(text) ? `(?<!\\d)(?:${written})(?!\\d)` : written, 'iu');
}

/** All that two readers find to copy, page by page. */
export async function readableText(pdf: Buffer): Promise<string> {
  const document = PdfDocument.open(pdf);
  let text = '';
  try {
    for (let index = 0; index < document.pageCount; index += 1) {
      text += document.page(index, (page) =>
        page
          .characters()
          .map((letter) => letter.text)
          .join(''),
      );
      text += '\n\n';
    }
  } finally {
    document.close();
  }
  const other = await withFile(pdf, (file) => run('pdftotext', [file, '-'], OUTPUT));
  return `${text}${other.stdout}`.normalize('NFKC');
}

/** Pages that had text, and have become mere pictures. */
export function silentPages(before: Buffer, after: Buffer): number[] {
  const [had, has] = [before, after].map((pdf) =>
    withDocument(pdf, (document) =>
      Array.from({ length: document.pageCount }, (_, index) =>
        document.page(index, (page) => page.characters().filter(({ text }) => text.trim()).length),
      ),
    ),
  );
  return had?.flatMap((count, index) => (count > SOME_LETTERS && !has?.[index] ? index + 1 : [])) ?? [];
}

/** What Tesseract reads on a page as it is shown. */
export async function seenText(pdf: Buffer, page: number): Promise<string> {
  const picture = await drawn(pdf, page, READING_DPI);
  return withFile(picture, async (file) => {
    const { stdout } = await run('tesseract', [file, '-', '-l', 'eng+deu+fra', '--psm', '3'], {
      ...OUTPUT,
      env: { ...process.env, OMP_THREAD_LIMIT: '1' },
    });
    return stdout.normalize('NFKC');
  });
}

export const canBeSeen = (text: string): boolean => READABLE.test(text);

/** The boxes that aren't black all over. */
export async function openBoxes(pdf: Buffer, regions: readonly Region[]): Promise<Region[]> {
  const open: Region[] = [];
  for (const index of new Set(regions.map(({ pageIndex }) => pageIndex))) {
    const picture = sharp(await drawn(pdf, index + 1, 72)).greyscale();
    const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
    const turn = turnOf(pdf, index);
    for (const region of regions.filter(({ pageIndex }) => pageIndex === index)) {
      const [x, y, width, height] = turned(region.boundingBox, turn, info);
      if (Math.min(width, height) < LEGIBLE) continue;
      const isWhite = (left: number, top: number): boolean =>
        left >= 0 && top >= 0 && left < info.width && top < info.height && (data[top * info.width + left] ?? 0) > 128;
      const middle = [0.2, 0.35, 0.5, 0.65, 0.8].map((part) => Math.floor(x + width * part));
      if (middle.some((left) => isWhite(left, Math.floor(y + height / 2)))) open.push(region);
    }
  }
  return open;
}

function turnOf(pdf: Buffer, index: number): number {
  const document = PdfDocument.open(pdf);
  try {
    return document.page(index, ({ rotation }) => rotation);
  } finally {
    document.close();
  }
}

/** From the page's own space to how it is shown. */
function turned([x, y, width, height]: Region['boundingBox'], turns: number, shown: { width: number; height: number }) {
  if (turns === 1) return [shown.width - y - height, x, height, width] as const;
  if (turns === 2) return [shown.width - x - width, shown.height - y - height, width, height] as const;
  if (turns === 3) return [y, shown.height - x - width, height, width] as const;
  return [x, y, width, height] as const;
}

async function drawn(pdf: Buffer, page: number, dpi: number): Promise<Buffer> {
  const args = ['-cropbox', '-r', String(dpi), '-f', String(page), '-l', String(page), '-png'];
  const { stdout } = await withFile(pdf, (file) => run('pdftoppm', [...args, file], { ...OUTPUT, encoding: 'buffer' }));
  return stdout;
}

async function withFile<T>(content: Buffer, use: (file: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'traces-'));
  try {
    const file = join(folder, 'file');
    await writeFile(file, content);
    return await use(file);
  } finally {
    await rm(folder, { recursive: true });
  }
}

/** The format's own keys, and a font's licence, in which a short name would be found. */
const KEYS = /\/OutputCondition(?:Identifier)?\b|^%.*$/gm;
const STREAM = /stream\r?\n/g;
const WRITTEN = /\((?:\\[^]|[^\\()])*\)|<[\da-f\s]{2,}>/gi;
const ESCAPED = /\\(?:([0-7]{1,3})|\r?\n|([^]))/g;
const SIGNS: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' };

/**
 * The whole file as text, in every way in which it may be written: all that is packed in it unpacked, whether anything
 * still refers to it or not, and each string in its encoding.
 */
export function* fileTexts(pdf: Buffer): Generator<string> {
  const content = pdf.toString('latin1');
  const parts = [pdf];
  for (const { index, 0: start } of content.matchAll(STREAM)) {
    try {
      parts.push(inflateSync(pdf.subarray(index + start.length), { finishFlush: 2 }));
    } catch {
      // Packed in another way, or not at all.
    }
  }
  for (const part of parts) {
    const text = part.toString('latin1').replace(KEYS, '');
    yield part.toString('utf8').replace(KEYS, '').normalize('NFKC');
    yield text;
    for (const encoding of [part, part.subarray(1)]) yield encoding.toString('utf16le');
    yield Array.from(text.matchAll(WRITTEN), ([string]) => decoded(string))
      .join('')
      .normalize('NFKC');
  }
}

function decoded(string: string): string {
  const bytes = string.startsWith('<')
    ? Buffer.from(string.replace(/[<>\s]/g, ''), 'hex')
    : Buffer.from(
        string
          .slice(1, -1)
          .replace(ESCAPED, (_, octal?: string, sign?: string) =>
            octal ? String.fromCharCode(parseInt(octal, 8) & 255) : (SIGNS[sign ?? ''] ?? sign ?? ''),
          ),
        'latin1',
      );
  if (bytes[0] === 0xfe && bytes[1] === 0xff)
    return bytes
      .subarray(2, bytes.length & ~1)
      .swap16()
      .toString('utf16le');
  return bytes.toString('latin1');
}
