import * as z from 'zod';
import { EnglishWords } from '../personal-data/english-words';
import { PersonalDataFinder } from '../personal-data/personal-data';
import { pageText } from '../reading/page-text';
import { readDocument } from '../reading/read-document';
import { defineMethod } from './method';

/** Finds personal data of every kind; the caller picks the kinds that it wants. */
export const method = defineMethod({
  params: z.strictObject({ language: z.literal('en').default('en') }),
  async run(task) {
    const finder = new PersonalDataFinder(await EnglishWords.load());
    const pages = await readDocument(
      task,
      (page, pageIndex) => {
        const { text, boxesOf, above } = pageText(page);
        return finder
          .find(text, above)
          .flatMap(({ type, from, to }) =>
            boxesOf(from, to).map((boundingBox) => ({ pageIndex, boundingBox, PIIType: type })),
          );
      },
      { everything: true },
    );
    return { data: { PIIBoxes: pages.flat() } };
  },
});
