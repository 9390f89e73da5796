import { readFile } from 'node:fs/promises';
import { openForEditing } from '../editing';
import type { MethodTask } from '../method';
import { withDocument } from '../pdfium';
import { readDocument } from '../reading/pages/read-document';
import { searchFor } from '../reading/search/word-search';
import { changeTexts } from './file-texts';
import { PageSearch } from './page-search';
import { phrasesBelow } from './regions';
import type { Regions } from './regions';
import type { Place } from './spelled-words';
import { undrawnTexts } from './unfit-parts';

type Reading = Pick<MethodTask<unknown>, 'files' | 'limitMs' | 'progress'>;

export interface LeftWord extends Place {
  word: string;
}

/** Where pages still show these words. Pictures are read anew around what was hidden in them. */
export async function wordsOnPages(task: Reading, words: readonly string[], near: Regions): Promise<LeftWord[]> {
  if (words.length === 0) return [];
  const search = searchFor(words);
  const pages = new PageSearch();
  const read = readDocument(
    task,
    (page, index) =>
      pages
        .read(
          page,
          index,
        )(search)
        .flatMap(({ text, places }) => places.map((place) => ({ ...place, word: text }))),
    { everything: true, near },
  );
  return (await read).flat();
}

/** All that the file says, but for what its pages show. */
export async function textsBesidePages(bytes: Buffer): Promise<string[]> {
  const document = await openForEditing(bytes);
  const texts = undrawnTexts(document);
  changeTexts(document, (text) => {
    texts.push(text);
    return text;
  });
  return texts;
}

/** The same of an upload, which may be protected against changes. */
export const textsBesideUpload = async ({ path }: { path: string }): Promise<string[]> =>
  textsBesidePages(withDocument(await readFile(path), (source) => source.save({ isProtected: false })));

/** The words that a person sees in these places, for whoever names nothing but places. */
export async function wordsBelow(task: Reading, regions: Regions): Promise<string[]> {
  const read = readDocument(task, (page, index) => phrasesBelow(page.characters(), regions.get(index) ?? []), {
    pages: () => [...regions.keys()],
    everything: true,
    near: regions,
  });
  return (await read).flat();
}
