import { readFile } from 'node:fs/promises';
import { errorMessage } from '../error-message';
import { isListOf, isNumber, isRecord } from '../shapes';
import { parsePageSizes } from './parse-page-sizes';
import type { PageSize } from './parse-page-sizes';

const LIBRARY = '@orvend/paxlin/dist/paxlin.es.js';

export interface PageSizeReading {
  sizes: PageSize[];
  /** Set when the sizes were taken from the bytes, since the PDF library could not read the file. */
  problem?: string;
}

/** Runs in a thread of its own, one file at a time. */
export default async function readPageSizes(file: string): Promise<PageSizeReading> {
  const bytes = await readFile(file);
  try {
    return { sizes: await askLibrary(bytes) };
  } catch (error) {
    return { sizes: parsePageSizes(bytes), problem: errorMessage(error) };
  }
}

async function askLibrary(bytes: Uint8Array): Promise<PageSize[]> {
  const library: unknown = await import(LIBRARY);
  const read = isRecord(library) ? library['readPageSizes'] : null;
  if (!isReader(read)) throw new Error('The PDF library reads no page sizes');
  const sizes = read(bytes);
  if (!isListOf(isPageSize)(sizes) || sizes.length === 0) throw new Error('The PDF library found no page');
  return sizes;
}

const isReader = (value: unknown): value is (bytes: Uint8Array) => unknown => typeof value === 'function';

const isPageSize = (value: unknown): value is PageSize =>
  isRecord(value) && isNumber(value['width']) && isNumber(value['height']);
