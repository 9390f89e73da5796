import * as z from 'zod';
import { HYPHEN, pageText, plainLetters } from '../reading/page-text';
import type { PageText } from '../reading/page-text';
import { readDocument } from '../reading/read-document';
import type { BoundingBox } from '../reading/upright';
import { defineMethod } from './method';

const MAX_LENGTH = 500;

interface Match {
  boxes: { pageIndex: number; boundingBox: BoundingBox }[];
  groups: never[];
}

/** Finds words and phrases, in any case and across the ends of lines. */
export const method = defineMethod({
  params: z.strictObject({
    queries: z.array(z.strictObject({ text: z.string().trim().min(1).max(MAX_LENGTH) })).min(1),
  }),
  async run(task) {
    const patterns = task.params.queries.map(({ text }) => patternOf(text));
    const pages = await readDocument(task, (page, pageIndex) => {
      const text = pageText(page);
      return patterns.map((pattern) => matchesOf(text, pattern, pageIndex));
    });
    const textBoxes = patterns.map((_, query) => ({ matches: pages.flatMap((found) => found[query] ?? []) }));
    return { data: { textBoxes } };
  },
});

function matchesOf(page: PageText, pattern: RegExp, pageIndex: number): Match[] {
  return Array.from(page.text.matchAll(pattern), ({ 0: hit, index }) => ({
    boxes: page.boxesOf(index, index + hit.length).map((boundingBox) => ({ pageIndex, boundingBox })),
    groups: [],
  }));
}

/** A blank stands for any gap, even one that the document leaves out. */
function patternOf(query: string): RegExp {
  const words = plainLetters(query).split(/\s+/);
  const patterns = words.map((word) => Array.from(word, letterPattern).join(`${HYPHEN}?`));
  return new RegExp(patterns.join('\\s?'), 'giu');
}

const letterPattern = (letter: string): string =>
  letter === '-' ? `[-${HYPHEN}]` : letter.replace(/[.*+?^${}()|[\]\\/]/, '\\$&');
