import { foldText } from '../folded-text';
import { searchFor } from '../reading/search/word-search';
import type { WordSearch } from '../reading/search/word-search';

export const BLACK = '█';
const NAME = /^\p{Lu}[^]{3,}$/u;
/** Letters as addresses, mails, markup and scripts may write them. */
const ENCODED =
  /(?:%[\da-f]{2})+|(?:=[89a-f][\da-f]){2,}|=\r?\n|&(?:#x[\da-f]{1,6}|#\d{1,7}|amp|lt|gt|quot|apos);|\\u[\da-f]{4}|\\x[\da-f]{2}/
    .source;
/** Elements and the names of their attributes, which are no text of the document. */
const MARKUP = /<[/?!]?[\w:.-]+|\s[\w:.-]+=["']|["']?\s*[/?]?>\s*/.source;
/** An element with all that it says, and those that change nothing but the look of letters, even within a word. */
const ELEMENT = /<[^<>]+>/.source;
const LOOK = /^<\/?(?:a|b|big|em|font|i|s|small|span|strong|sub|sup|u)\b/i;
const [IN_TEXT, ...IN_MARKUP] = [
  new RegExp(ENCODED, 'gi'),
  ...[MARKUP, ELEMENT].map((markup) => new RegExp(`(${markup})|${ENCODED}`, 'gi')),
];
const SIGNS: Record<string, string> = { '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"', '&apos;': "'" };

/** Finds words in the texts of a file, whatever encodes or parts them, and takes them out. */
export class HiddenWords {
  readonly #search: WordSearch;
  readonly #lines: string;

  /** `words` may stay nowhere, `others` on pages alone, where somebody has chosen what to hide. */
  constructor(
    readonly words: readonly string[],
    others: readonly string[] = [],
  ) {
    const all = [...words, ...others];
    this.#search = searchFor(all);
    this.#lines = all.map((word) => ` ${lettersOf(word)} `).join('\n');
  }

  isIn = (text: string): boolean => formsIn(text).some((form) => this.#search(readSigns(text, form).plain).length > 0);

  without = (text: string): string => {
    const rest = formsIn(text).reduce((left, form) => this.#blackened(left, form), text);
    // Without the words between them, others may stand together.
    return rest === text ? text : this.without(rest);
  };

  #blackened(text: string, form: RegExp): string {
    // A property or a bookmark may repeat only a part, such as the surname.
    if (NAME.test(text) && this.#lines.includes(` ${lettersOf(text)} `)) return BLACK;
    const { plain, starts, ends } = readSigns(text, form);
    let rest = '';
    let at = 0;
    for (const { from, to } of this.#search(plain)) {
      for (let sign = from; sign < to; sign += 1) {
        const start = starts[sign] ?? 0;
        const end = ends[sign] ?? 0;
        if (end <= at) continue;
        // A word may go on behind markup, which stays.
        if (start > at || at === 0) rest += text.slice(at, start) + BLACK;
        at = end;
      }
    }
    return rest + text.slice(at);
  }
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

/** Markup is read twice: with what its elements say, and as it is shown. */
const formsIn = (text: string): readonly RegExp[] => (/^\s*</.test(text) ? IN_MARKUP : [IN_TEXT]);

/** What a text says. Markup takes no room in it, and parts its words unless it only changes their look. */
function readSigns(text: string, form: RegExp): Signs {
  const [starts, ends]: number[][] = [[], []] as const;
  let plain = '';
  let at = 0;
  const add = (said: string, start: number, length: number): void => {
    const isWritten = said.length === length;
    for (let index = 0; index < said.length; index += 1) {
      starts.push(isWritten ? start + index : start);
      ends.push(isWritten ? start + index + 1 : start + length);
    }
    plain += said;
  };
  for (const { 0: written, 1: markup, index } of text.matchAll(form)) {
    add(text.slice(at, index), at, index - at);
    at = index + written.length;
    if (markup === undefined) add(decoded(written), index, written.length);
    else if (!plain.endsWith('\n') && !(markup.endsWith('>') && LOOK.test(markup))) add('\n', index, 0);
  }
  add(text.slice(at), at, text.length - at);
  return { plain, starts, ends };
}

function decoded(written: string): string {
  if (/^[%=]/.test(written)) return Buffer.from(written.replace(/[%=\s]/g, ''), 'hex').toString();
  const [, hex, decimal] = /(?:&#x|\\u|\\x)([\da-f]+)|&#(\d+)/i.exec(written) ?? [];
  const code = hex ? parseInt(hex, 16) : Number(decimal);
  return SIGNS[written.toLowerCase()] ?? (code <= 0x10ffff ? String.fromCodePoint(code) : ' ');
}
