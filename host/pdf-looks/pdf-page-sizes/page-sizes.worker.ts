import { readFile } from 'node:fs/promises';
import type { PageSize } from '@orvend/bridge-contract';
import { packSafely } from '@orvend/platform-tools';
import * as z from 'zod';
import type { ThreadTask } from '../document-thread';

const LIBRARY = '@orvend/paxlin/dist/paxlin.es.js';

const reader = z.custom<(bytes: Uint8Array) => unknown>((value) => typeof value === 'function');
const pdfLibrary = z.object({ readPageSizes: reader, readShownSizes: reader });
/** An empty list means that the sizes couldn't be read, since every document has a page. */
const pageSizes = z.array(z.object({ width: z.number(), height: z.number() })).min(1);

export interface SizeQuestion {
  readonly file: string;
  /** As a viewer shows the pages, cropped and turned, or as the file defines them. */
  readonly as: 'shown' | 'defined';
}

/** Runs in a thread of its own, one file at a time. */
export default async function readPageSizes({ file, as, endSigns }: ThreadTask<SizeQuestion>): Promise<PageSize[]> {
  packSafely(endSigns);
  const bytes = await readFile(file);
  const library = pdfLibrary.parse(await import(LIBRARY));
  const sizes = as === 'shown' ? library.readShownSizes(bytes) : library.readPageSizes(bytes);
  const { data } = pageSizes.safeParse(sizes);
  if (!data) throw new Error('The PDF library found no page sizes');
  return data;
}
