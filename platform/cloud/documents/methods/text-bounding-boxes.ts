/*
 * Looks up each query on the pages and, for those found on none, in the texts the file holds
 * beside its pages. The answer has one entry for each query, in the order of the queries, so a
 * caller can match them by position.
 */
import * as z from 'zod';
import { readDocument } from '../reading/pages/read-document';
import { searchFor } from '../reading/search/word-search';
import { HiddenWords } from '../redaction/hidden-words';
import { textsBesideUpload } from '../redaction/left-words';
import { PageSearch } from '../redaction/page-search';
import { spelled } from '../redaction/spelled-words';
import { defineMethod } from '../method';

const MAX_LENGTH = 500;

/** Finds words and phrases: where pages show them, and whether the file says them anywhere else. */
export const method = defineMethod({
  params: z.strictObject({
    queries: z.array(z.strictObject({ text: z.string().trim().min(1).max(MAX_LENGTH) })).min(1),
  }),
  async run(task) {
    const words = task.params.queries.map(({ text }) => text);
    const searches = words.map((word) => searchFor([word]));
    const search = new PageSearch();
    const pages = await readDocument(
      task,
      (page, index) => searches.map(search.read(page, index)).map((found) => found.map(({ places }) => places)),
      { everything: true },
    );
    // Turns results by page into results by query, with the matches of all pages in one list.
    const shown = words.map((_, query) => pages.flatMap((found) => found[query] ?? []));
    const beside = await wordsBesidePages(
      task.files,
      words.filter((_, query) => shown[query]?.length === 0),
    );
    const textBoxes = words.map((word, query) => {
      const places = shown[query] ?? [];
      // A word that is found gets one more entry, made by `spelled`: two places on pages give
      // three matches, a word that stands only beside them gives one, and a word found nowhere
      // gives none.
      const isFound = places.length > 0 || beside.has(word);
      return { matches: [...places, ...(isFound ? [spelled(word)] : [])].map((boxes) => ({ boxes, groups: [] })) };
    });
    return { data: { textBoxes } };
  },
});

async function wordsBesidePages([file]: readonly { path: string }[], words: readonly string[]): Promise<Set<string>> {
  if (!file || words.length === 0) return new Set();
  const texts = await textsBesideUpload(file);
  return new Set(words.filter((word) => texts.some(new HiddenWords([word]).isIn)));
}
