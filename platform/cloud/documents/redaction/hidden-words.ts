import { foldText } from '../reading/folded-text';
import { searchFor } from '../reading/word-search';
import type { WordSearch } from '../reading/word-search';

export const BLACK = '█';
const NAME = /^\p{Lu}[^]{3,}$/u;
/** Letters as addresses, mails, markup and scripts may write them. */
const ENCODED =
  /(?:%[\da-f]{2})+|(?:=[89a-f][\da-f]){2,}|=\r?\n|&(?:#x[\da-f]{1,6}|#\d{1,7}|amp|lt|gt|quot|apos);|\\u[\da-f]{4}|\\x[\da-f]{2}/
    .source;
/** Elements and the names of their attributes, which are no text of the document. */
const MARKUP = /<[/?!]?[\w:.-]+|\s[\w:.-]+=["']|["']?\s*[/?]?>\s*/.source;
const [IN_TEXT, IN_MARKUP] = [new RegExp(ENCODED, 'gi'), new RegExp(`(${MARKUP})|${ENCODED}`, 'gi')];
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

  isIn = (text: string): boolean => this.#search(readSigns(text).plain).length > 0;

  without = (text: string): string => {
    const rest = this.#blackened(text);
    // Without the words between them, others may stand together.
    return rest === text ? text : this.without(rest);
  };

  #blackened(text: string): string {
    // A property or a bookmark may repeat only a part, such as the surname.
    if (NAME.test(text) && this.#lines.includes(` ${lettersOf(text)} `)) return BLACK;
    const { plain, starts, ends } = readSigns(text);
    let [rest, at] = ['', 0];
    for (const { from, to } of this.#search(plain)) {
      for (let sign = from; sign < to; sign += 1) {
        const [start = 0, end = 0] = [starts[sign], ends[sign]];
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

/** What a text says. Markup takes no room in it, and parts its words. */
function readSigns(text: string): Signs {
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
  for (const { 0: written, 1: markup, index } of text.matchAll(/^\s*</.test(text) ? IN_MARKUP : IN_TEXT)) {
    add(text.slice(at, index), at, index - at);
    at = index + written.length;
    if (markup === undefined) add(decoded(written), index, written.length);
    else if (!plain.endsWith('\n')) add('\n', index, 0);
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
