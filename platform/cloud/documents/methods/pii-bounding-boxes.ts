import * as z from 'zod';
import { EnglishWords } from '../personal-data/english-words';
import { PersonalDataFinder } from '../personal-data/personal-data';
import { pageText } from '../reading/search/page-text';
import { readDocument } from '../reading/pages/read-document';
import { spelled } from '../redaction/spelled-words';
import { defineMethod } from '../method';

/** They say something of a person only where they stand: anywhere else they are words like others. */
const WORDS_LIKE_OTHERS = ['AGE', 'GENDER', 'MARITAL_STATUS', 'NATIONALITY', 'ETHNICITY'];
/** Shorter values are numbers like others. */
const MIN_SIGNS = 5;
const WORD = /^\p{L}+$/u;

/** Finds personal data of every kind; the caller picks the kinds that it wants. */
export const method = defineMethod({
  params: z.strictObject({ language: z.literal('en').default('en') }),
  async run(task) {
    const finder = new PersonalDataFinder(await EnglishWords.load());
    const texts: string[] = [];
    const pages = await readDocument(
      task,
      (page, pageIndex) => {
        const { text, boxesOf, above } = pageText(page);
        texts.push(text);
        return finder.find(text, above).map(({ type, from, to }) => ({
          ...{ type, value: text.slice(from, to) },
          boxes: boxesOf(from, to).map((boundingBox) => ({ pageIndex, boundingBox, PIIType: type })),
        }));
      },
      { everything: true },
    );

    const found = pages.flat();
    const written = texts.join('\n');
    const names = finder.familyNames(texts).map((value) => ({ type: 'NAME', value }));
    const words = new Map<string, object[]>();
    for (const { type, value } of [...found, ...names]) {
      if (value.length < MIN_SIGNS || WORDS_LIKE_OTHERS.includes(type)) continue;
      const small = value.toLowerCase();
      // What the document also writes in small letters is a word, or not only a name.
      if (small === value ? WORD.test(value) : written.includes(small)) continue;
      words.set(
        `${type} ${value}`,
        spelled(value).map((place) => ({ ...place, PIIType: type })),
      );
    }
    return { data: { PIIBoxes: [...found.flatMap(({ boxes }) => boxes), ...[...words.values()].flat()] } };
  },
});
