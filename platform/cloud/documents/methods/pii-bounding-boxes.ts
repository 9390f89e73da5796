import { parsePhoneNumberFromString } from 'libphonenumber-js/max';
import * as z from 'zod';
import { EnglishWords } from '../personal-data/english-words';
import { PersonalDataFinder } from '../personal-data/personal-data';
import { HYPHEN, nearestAbove, pageText } from '../reading/search/page-text';
import type { TextLine } from '../reading/search/page-text';
import { searchFor } from '../reading/search/word-search';
import { readDocument } from '../reading/pages/read-document';
import { textsBesideUpload } from '../redaction/left-words';
import { PageSearch } from '../redaction/page-search';
import { spelled } from '../redaction/spelled-words';
import { defineMethod } from '../method';

/** They say something of a person only where they stand: anywhere else they are words like others. */
const WORDS_LIKE_OTHERS = ['AGE', 'GENDER', 'MARITAL_STATUS', 'NATIONALITY', 'ETHNICITY'];
/** Shorter values are numbers like others. */
const MIN_SIGNS = 5;
const PARTED_KINDS = ['EMAIL', 'PHONE'];
const WORD = /^\p{L}+$/u;
/** In small letters, they say names that are no words. */
const ADDRESSES = /\S*@\S*|\b(?:https?:|www\.)\S+/g;
/** An e-mail address that a narrow cell parts: within its domain, or before. A web site above one has a short ending. */
const PARTED_ADDRESSES = [
  /\S@(?:\S*\n(?!www\.)[\p{L}\d-]*\.\p{L}|[^\s.]*(?:\.\p{L}?)?\n[\p{L}\d-])[\p{L}\d.-]*$/u,
  /(?:^\p{Ll}[\p{L}\d.-]*[.-]|(?:^|\s)(?!www\.)\S*\p{Ll}\.\p{L}{4,})\n\S*@/u,
];
const DIGITS = /^[\d ()/-]{0,8}$/;

/** Finds personal data of every kind; the caller picks the kinds that it wants. */
export const method = defineMethod({
  params: z.strictObject({ language: z.literal('en').default('en') }),
  async run(task) {
    const words = await EnglishWords.load();
    const finder = new PersonalDataFinder(words);
    const texts: string[] = [];
    const pages = await readDocument(
      task,
      (page, pageIndex) => {
        const { text, lines, boxesOf, above } = pageText(page);
        texts.push(text);
        const found = finder.find(text, above).map(({ type, from, to }) => ({
          ...{ type, value: text.slice(from, to) },
          boxes: boxesOf(from, to).map((boundingBox) => ({ pageIndex, boundingBox, PIIType: type })),
        }));
        const parted = partedLines(
          lines,
          found.flatMap(({ type, value }) => (type === 'PHONE' ? value : [])),
        ).flatMap(({ whole, joint, from }) =>
          new PersonalDataFinder(words)
            .find(whole, () => above(from))
            .filter((one) => PARTED_KINDS.includes(one.type) && one.from < joint && one.to > joint)
            .map((one) => ({ type: one.type, value: whole.slice(one.from, one.to) })),
        );
        if (parted.length === 0) return found;
        const search = new PageSearch().read(page, pageIndex);
        const others = parted.map(({ type, value }) => ({
          ...{ type, value },
          boxes: search(searchFor([value])).flatMap(({ places }) =>
            places.map((place) => ({ ...place, PIIType: type })),
          ),
        }));
        return [...found, ...others];
      },
      { everything: true },
    );

    const found = pages.flat();
    const written = texts.join('\n').replace(ADDRESSES, ' ');
    const names = finder.familyNames(texts).map((value) => ({ type: 'NAME', value }));
    const linked = (await Promise.all(task.files.map(textsBesideUpload))).flat().flatMap(linkedValues);
    const spelledOut = new Map<string, object[]>();
    for (const { type, value } of [...found, ...names, ...linked]) {
      if (value.length < MIN_SIGNS || WORDS_LIKE_OTHERS.includes(type)) continue;
      const small = value.toLowerCase();
      // What the document also writes in small letters is a word, or not only a name.
      if (small === value ? WORD.test(value) : written.includes(small)) continue;
      spelledOut.set(
        `${type} ${value}`,
        spelled(value).map((place) => ({ ...place, PIIType: type })),
      );
    }
    return { data: { PIIBoxes: [...found.flatMap(({ boxes }) => boxes), ...[...spelledOut.values()].flat()] } };
  },
});

/** Whom a link writes to or calls. Pages seldom name the country of a number. */
function linkedValues(text: string): { type: string; value: string }[] {
  const [, kind, address = ''] = /^(mailto|tel):([^?]+)/i.exec(text) ?? [];
  if (!kind) return [];
  if (kind.toLowerCase() === 'mailto') return [{ type: 'EMAIL', value: address }];
  return [{ type: 'PHONE', value: parsePhoneNumberFromString(address)?.nationalNumber ?? address }];
}

interface PartedLine {
  whole: string;
  /** Where its last line begins. */
  joint: number;
  /** Where that line begins in the page's text. */
  from: number;
}

/** Lines that go on with a piece of an address or a number, behind all that it belongs to. */
function partedLines(lines: readonly TextLine[], phones: readonly string[]): PartedLine[] {
  const wholes = new Map<TextLine | undefined, string>();
  return lines
    .toSorted((a, b) => a.y0 - b.y0)
    .flatMap((line) => {
      const own = line.text.replaceAll(HYPHEN, '-');
      const before = wholes.get(nearestAbove(line, lines, 1)) ?? '';
      const isParted =
        PARTED_ADDRESSES.some((form) => form.test(`${before}\n${own}`)) ||
        (DIGITS.test(own) && phones.some((phone) => before.includes(phone) && DIGITS.test(behind(before, phone))));
      wholes.set(line, isParted ? before + own : own);
      return isParted ? [{ whole: before + own, joint: before.length, from: line.from }] : [];
    });
}

const behind = (text: string, part: string): string => text.slice(text.lastIndexOf(part) + part.length);
