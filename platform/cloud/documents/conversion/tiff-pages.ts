import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { decode } from 'tiff';
import type { TiffIfd } from 'tiff';
import { ProgramError, runProgram } from '../methods/programs';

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
