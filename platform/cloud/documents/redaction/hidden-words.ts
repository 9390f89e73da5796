import { domainToUnicode } from 'node:url';
import { parsePhoneNumberFromString } from 'libphonenumber-js/max';
import { foldText } from '../folded-text';
import { searchFor } from '../reading/search/word-search';
import type { WordSearch } from '../reading/search/word-search';

export const BLACK = '█';
const NAME = /^\p{Lu}[^]{3,}$/u;
/** Letters as addresses and scripts may write them. */
const ENCODED = /(?:%[\da-f]{2})+|\bxn--[a-z\d-]+|\\u[\da-f]{4}|\\x[\da-f]{2}/gi;
/** What a telephone number may be written with. */
const PHONE = /^[+(\d][\d\s()/.-]+$/;
const LEAST_FIGURES = 7;

/** Finds words in the texts of a file, whatever encodes or parts them, and takes them out. */
export class HiddenWords {
  readonly #search: WordSearch;
  readonly #lines: string;

  /** `words` may stay nowhere, `others` on pages alone, where somebody has chosen what to hide. */
  constructor(
    readonly words: readonly string[],
    others: readonly string[] = [],
  ) {
    const all = [...words, ...others].flatMap((word) => [word, ...numbersAtHome(word)]);
    this.#search = searchFor(all);
    this.#lines = all.map((word) => ` ${lettersOf(word)} `).join('\n');
  }

  isIn = (text: string): boolean => this.#search(readSigns(text).plain).length > 0;

  without = (text: string): string => {
    // A property or a bookmark may repeat only a part, such as the surname.
    if (NAME.test(text) && this.#lines.includes(` ${lettersOf(text)} `)) return BLACK;
    const { plain, starts, ends } = readSigns(text);
    let rest = '';
    let at = 0;
    for (const { from, to } of this.#search(plain)) {
      rest += text.slice(at, starts[from]) + BLACK;
      at = ends[to - 1] ?? text.length;
    }
    rest += text.slice(at);
    // Without the words between them, others may stand together.
    return rest === text ? text : this.without(rest);
  };
}

const lettersOf = (text: string): string =>
  foldText(text)
    .match(/[\p{L}\p{M}\p{N}]+/gu)
    ?.join(' ') ?? '';

interface Signs {
  plain: string;
  /** Where each sign is written. */
  starts: number[];
  ends: number[];
}

/** What a text says, whatever encodes it. */
function readSigns(text: string): Signs {
  const starts: number[] = [];
  const ends: number[] = [];
  let plain = '';
  let at = 0;
  const add = (said: string, end: number): void => {
    const isWritten = said.length === end - at;
    for (let index = 0; index < said.length; index += 1) {
      starts.push(isWritten ? at + index : at);
      ends.push(isWritten ? at + index + 1 : end);
    }
    plain += said;
    at = end;
  };
  for (const { 0: written, index } of text.matchAll(ENCODED)) {
    add(text.slice(at, index), index);
    add(decoded(written), index + written.length);
  }
  add(text.slice(at), text.length);
  return { plain, starts, ends };
}

function decoded(written: string): string {
  if (written.startsWith('%')) return Buffer.from(written.replaceAll('%', ''), 'hex').toString();
  if (written.startsWith('\\')) return String.fromCharCode(parseInt(written.slice(2), 16));
  return domainToUnicode(written) || written;
}

/** A telephone number without its country and its first zero, since links name one of them in place of the other. */
function numbersAtHome(word: string): string[] {
  const figures = word.replace(/\D/g, '').replace(/^0+/, '');
  if (!PHONE.test(word) || figures.length < LEAST_FIGURES) return [];
  const number = /^(\+|00)/.test(word) ? parsePhoneNumberFromString(`+${figures}`)?.nationalNumber : undefined;
  return [number ?? figures];
}
