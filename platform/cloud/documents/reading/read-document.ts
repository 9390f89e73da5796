import { readFile } from 'node:fs/promises';
import type { MethodTask } from '../methods/method';
import { PdfDocument, lib } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { recogniseText } from '../recognition/recognise';
import { uprightOf } from './upright';

/** How much of the time goes into recognising text, where there are scans. */
const RECOGNITION_SHARE = 0.9;
const AS_SHOWN = 0;

export interface ReadOptions {
  /** Indices from 0; every page when left out. */
  pages?: (pageCount: number) => readonly number[];
}

/**
 * Hands each page of the uploaded document to `read`, in order. Scans have become readable before, and what fields and
 * comments show belongs to the page. `read` may only use the page before it first waits.
 */
export async function readDocument<T>(
  { files: [file], limitMs, progress }: Pick<MethodTask<unknown>, 'files' | 'limitMs' | 'progress'>,
  read: (page: PdfPage, index: number) => T | Promise<T>,
  { pages }: ReadOptions = {},
): Promise<T[]> {
  if (!file) throw new Error('There is no document.');
  const bytes = await readFile(file.path);
  const source = PdfDocument.open(bytes);
  const { pageCount } = source;
  source.close();
  const indices = pages?.(pageCount) ?? Array.from({ length: pageCount }, (_, index) => index);
  let recognised = 0;
  const readable = await recogniseText(bytes, {
    pages: indices,
    limitMs: limitMs * RECOGNITION_SHARE,
    progress: (fraction) => progress((recognised = fraction * RECOGNITION_SHARE)),
  });

  const document = PdfDocument.open(readable);
  try {
    const results: T[] = [];
    for (const index of indices) {
      document.page(index, (page) => lib.FPDFPage_Flatten(page.handle, AS_SHOWN));
      document.page(index, turnUpright);
      results.push(await document.page(index, (page) => read(page, index)));
      progress(recognised + ((1 - recognised) * results.length) / indices.length);
    }
    return results;
  } finally {
    document.close();
  }
}

/** The library reads lines from left to right as the page is shown, even if that is upside down. */
function turnUpright(page: PdfPage): void {
  const { turns } = uprightOf(page, page.characters());
  if (turns !== page.rotation) lib.FPDFPage_SetRotation(page.handle, turns);
}
