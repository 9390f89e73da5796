import * as z from 'zod';
import { EnglishWords } from '../personal-data/english-words';
import { PersonalDataFinder } from '../personal-data/personal-data';
import { pageText } from '../reading/page-text';
import { readDocument } from '../reading/read-document';
import { spelled } from '../redaction/spelled-words';
import { defineMethod } from './method';

/** They say something of a person only where they stand: anywhere else they are words like others. */
const WORDS_LIKE_OTHERS = ['AGE', 'GENDER', 'MARITAL_STATUS', 'NATIONALITY', 'ETHNICITY'];
/** Shorter values are numbers like others. */
const MIN_SIGNS = 5;

/** Finds personal data of every kind; the caller picks the kinds that it wants. */
export const method = defineMethod({
  params: z.strictObject({ language: z.literal('en').default('en') }),
  async run(task) {
    const finder = new PersonalDataFinder(await EnglishWords.load());
    const values = new Map<string, { type: string; value: string }>();
    const texts: string[] = [];
    const pages = await readDocument(
      task,
      (page, pageIndex) => {
        const { text, boxesOf, above } = pageText(page);
        texts.push(text);
        return finder.find(text, above).flatMap(({ type, from, to }) => {
          const value = text.slice(from, to);
          values.set(`${type} ${value}`, { type, value });
          return boxesOf(from, to).map((boundingBox) => ({ pageIndex, boundingBox, PIIType: type }));
        });
      },
      { everything: true },
    );
    const written = texts.join('\n');
    const isTelling = ({ type, value }: { type: string; value: string }): boolean => {
      const small = value.toLowerCase();
      // What the document also writes in small letters is no name, or not only.
      const isName = small === value || !written.includes(small);
      return isName && value.length >= MIN_SIGNS && !WORDS_LIKE_OTHERS.includes(type);
    };
    const words = [...values.values()]
      .filter(isTelling)
      .flatMap(({ type, value }) => spelled(value).map((place) => ({ ...place, PIIType: type })));
    return { data: { PIIBoxes: [...pages.flat(), ...words] } };
  },
});
