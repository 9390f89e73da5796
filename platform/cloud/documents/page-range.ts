import * as z from 'zod';
import { DocumentError } from './method';

/** "1, 3-5" as a person types it; a single page may come as a number. */
export const PAGE_RANGE = z.union([z.string(), z.int().min(1)]).optional();

/** Indices from 0 in page order, each once; every page for a blank range. Pages beyond the last are left out. */
export function pagesIn(range: z.output<typeof PAGE_RANGE>, pageCount: number): number[] {
  const text = String(range ?? '').trim();
  const all = Array.from({ length: pageCount }, (_, index) => index);
  if (!text) return all;

  // Superfluous commas are ignored.
  const filled = text.split(',').filter((part) => part.trim() !== '');
  const parts = filled.map((part) => {
    const [, first, last = first] = /^\s*(\d+)\s*(?:[-–]\s*(\d+)\s*)?$/.exec(part) ?? [];
    if (!first) throw new DocumentError('InvalidPages', `“${part.trim()}” names no pages. Write them as in “1, 3-5”.`);
    return { first: Number(first), last: Number(last) };
  });
  const pages = all.filter((index) => parts.some(({ first, last }) => index + 1 >= first && index + 1 <= last));
  if (pages.length > 0) return pages;
  throw new DocumentError('InvalidPages', `The document has no page ${text}; it ends with page ${pageCount}.`);
}
