import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { decode } from 'tiff';
import type { TiffIfd } from 'tiff';
import { ProgramError, runProgram } from '../programs';

/** What the picture library doesn't tell of a page. */
export interface TiffPage {
  index: number;
  /** Dots to an inch, across and down: many a fax has half as many lines. */
  resolution?: [number, number];
  isJpeg?: boolean;
}

const SMALLER_COPY = 1;
const JPEG = 7;
const TO_THE_CENTIMETRE = 3;

/** The file's pages; the smaller copy of a page, for lists of files, isn't one. */
export function tiffPages(bytes: Buffer, count: number): TiffPage[] {
  const all = Array.from({ length: count }, (_, index) => index);
  try {
    // With their numbers, pages that follow each other in a circle have an end.
    const pages = decode(bytes, { ignoreImageData: true, pages: all });
    return all.flatMap((index) => {
      const page = pages[index];
      return page && !(page.newSubfileType & SMALLER_COPY) ? [{ index, ...describe(page) }] : [];
    });
  } catch {
    // The large form of the format, for more than 4 GB, says little that is needed here.
    return all.map((index) => ({ index }));
  }
}

function describe({ xResolution, yResolution, resolutionUnit, compression }: TiffIfd): Omit<TiffPage, 'index'> {
  const factor = resolutionUnit === TO_THE_CENTIMETRE ? 2.54 : 1;
  return {
    ...(xResolution && yResolution ? { resolution: [xResolution * factor, yResolution * factor] } : {}),
    isJpeg: compression === JPEG,
  };
}

/** How the usual form of the format begins, and where it says where its first page is. */
const USUAL_FORM = 42;
const FIRST_PAGE = 4;
const ENTRY_SIZE = 12;

/**
 * Parts the pages of a file, and answers what makes one of them its only one: programs look for a page through all
 * those before it, which takes longer than to read it where there are thousands. Undefined for the large form.
 */
export function partPages(bytes: Buffer): ((index: number) => void) | undefined {
  const isLittle = bytes[0] === 'I'.charCodeAt(0);
  const short = (at: number): number => (isLittle ? bytes.readUInt16LE(at) : bytes.readUInt16BE(at));
  const long = (at: number): number => (isLittle ? bytes.readUInt32LE(at) : bytes.readUInt32BE(at));
  const write = (value: number, at: number): number =>
    isLittle ? bytes.writeUInt32LE(value, at) : bytes.writeUInt32BE(value, at);
  if (short(2) !== USUAL_FORM) return undefined;
  const places: number[] = [];
  for (let place = long(FIRST_PAGE); place > 0 && place + 2 <= bytes.length;) {
    places.push(place);
    const link = place + 2 + short(place) * ENTRY_SIZE;
    if (link + 4 > bytes.length) break;
    place = long(link);
    write(0, link);
  }
  return (index) => void write(places[index] ?? 0, FIRST_PAGE);
}

/** The same pictures, packed as every program can read them; undefined if some of them are damaged. */
export async function plainTiff(path: string): Promise<Buffer | undefined> {
  const result = join(tmpdir(), randomUUID());
  const said = await runProgram('tiff2rgba', ['-n', '-c', 'lzw', path, result]).catch((error: unknown) => {
    if (error instanceof ProgramError) return error.said;
    throw error;
  });
  // It fills with black what it can't read, and reports success.
  const isWhole = said.split('\n').every((line) => !line || line.includes('Warning'));
  return isWhole ? readFile(result) : undefined;
}
