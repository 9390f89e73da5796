import { readFile } from 'node:fs/promises';
import * as z from 'zod';
import { PdfDocument } from '../pdfium';
import { foldText, foldWithPlaces } from '../reading/folded-text';
import type { Folded } from '../reading/folded-text';
import { HYPHEN, pageText, plainLetters } from '../reading/page-text';
import type { PageText } from '../reading/page-text';
import { readDocument } from '../reading/read-document';
import type { BoundingBox } from '../reading/upright';
import { placeBesidePages, textsBesidePages } from '../redaction/beside-pages';
import { defineMethod } from './method';

const MAX_LENGTH = 500;
/** A number of an account or a person, which every document groups in its own way. */
const NUMBER = /^[\d\s./()+–-]+$/;
const LONG_NUMBER = 6;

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
    const pages = await readDocument(
      task,
      (page, pageIndex) => {
        const text = pageText(page);
        const folded = foldWithPlaces(text.text);
        return patterns.map((pattern) => matchesOf(text, folded, pattern, pageIndex));
      },
      { everything: true },
    );
    const shown = patterns.map((_, query) => pages.flatMap((found) => found[query] ?? []));
    const beside = shown.some((matches) => matches.length === 0) ? await besidePages(task.files) : [];
    const textBoxes = shown.map((matches, query) => ({
      // Where a page shows the word, redacting that place takes it out of the properties as well.
      matches: matches.length > 0 ? matches : matchesBeside(beside, patterns[query]),
    }));
    return { data: { textBoxes } };
  },
});

async function besidePages([file]: readonly { path: string }[]): Promise<string[]> {
  if (!file) return [];
  const document = PdfDocument.open(await readFile(file.path));
  try {
    return textsBesidePages(document);
  } finally {
    document.close();
  }
}

const matchesBeside = (texts: readonly string[], pattern = /(?!)/g): Match[] =>
  texts.flatMap((text, line) => {
    const { folded, places } = foldWithPlaces(text);
    return Array.from(folded.matchAll(pattern), ({ 0: hit, index }) => {
      const boundingBox = placeBesidePages(line, places[index] ?? 0, places[index + hit.length] ?? 0);
      return { boxes: [{ pageIndex: 0, boundingBox }], groups: [] };
    });
  });

function matchesOf(page: PageText, { folded, places }: Folded, pattern: RegExp, pageIndex: number): Match[] {
  return Array.from(folded.matchAll(pattern), ({ 0: hit, index }) => ({
    boxes: page
      .boxesOf(places[index] ?? 0, places[index + hit.length] ?? 0)
      .map((boundingBox) => ({ pageIndex, boundingBox })),
    groups: [],
  }));
}

/** A blank stands for any gap, even one that the document leaves out. */
function patternOf(query: string): RegExp {
  const words = foldText(plainLetters(query)).split(/\s+/).filter(Boolean);
  // An accent by itself, or a sign that nobody sees, stands nowhere instead of everywhere.
  if (words.length === 0) return /(?!)/g;
  const patterns = words.map((word) => {
    const signs = Array.from(word, letterPattern);
    // On a scan nobody can tell the letter O of a number plate from a zero.
    const isCode = /\d/.test(word) && /\p{L}/u.test(word);
    return signs.map((sign) => (isCode && /^[o0]$/.test(sign) ? '[o0]' : sign)).join(`${HYPHEN}?`);
  });
  const written = patterns.join('\\s?');
  const figures = query.match(/\d/g) ?? [];
  if (!NUMBER.test(query) || figures.length < LONG_NUMBER) return new RegExp(written, 'gu');
  return new RegExp(`${written}|${figures.join('[^\\p{L}\\d\\n]{0,3}')}`, 'gu');
}

/** A line may end after a hyphen. */
const letterPattern = (letter: string): string =>
  letter === '-' ? `[-${HYPHEN}]\\s?` : letter.replace(/[.*+?^${}()|[\]\\/]/, '\\$&');
