import { around } from '../reading/area';
import type { Area } from '../reading/area';
import { joinWords, linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import { decimalSignOf, readNumber } from '../reading/numbers';
import type { DecimalSign } from '../reading/numbers';
import { withScripts } from '../reading/text-lines';
import { withWholeNumbers } from '../reading/whole-numbers';
import { withoutCurrency } from './currency';
import { datesIn } from './dates';
import { plainWords } from './labels';

/** A number that stands for itself: no part of a date, a code or a sentence. */
export interface Figure extends Area {
  value: number;
  /** It has a currency, or as many decimals as money has. */
  isMoney: boolean;
  /** As it is written: “€”, “CHF”. */
  currency?: string;
  words: readonly Word[];
}

export interface Text extends Area {
  text: string;
  /** The text as `plainWords` gives it, in which labels are searched. */
  plain: string;
  words: readonly Word[];
}

/** A line of the document. */
export interface Row extends Area {
  page: number;
  words: readonly Word[];
  /** Words without a wide gap between them. */
  parts: readonly Text[];
  /** The same without the figures. */
  texts: readonly Text[];
  figures: readonly Figure[];
}

/** Between the thousands of a number stands no more than a blank, measured in the size of the letters. */
const MAX_BLANK = 0.65;
const MAX_GAP = 0.9;
/** “( CHF 17.00 )” */
const MAX_WORDS = 4;

export function rowsOf(pages: readonly (readonly Word[])[]): Row[] {
  const lines = withWholeNumbers(pages).flatMap((words, page) =>
    linesOf(words).map((line) => ({ line: { ...line, words: withScripts(line.words) }, page })),
  );
  const sign = decimalSignOf(lines.map(({ line }) => joinWords(line.words)));
  return lines.map(({ line: { words, x0, x1, y0, y1 }, page }) => {
    const figures = figuresIn(words, sign);
    return { x0, x1, y0, y1, page, words, figures, parts: textsIn(words, []), texts: textsIn(words, figures) };
  });
}

function figuresIn(words: readonly Word[], sign: DecimalSign): Figure[] {
  const dated = wordsOfDates(words);
  const figures: Figure[] = [];
  for (let from = 0; from < words.length; from += 1) {
    for (let to = Math.min(words.length, from + MAX_WORDS); to > from; to -= 1) {
      const figure = figureOf(words, from, to, sign);
      if (!figure || figure.words.some((word) => dated.has(word))) continue;
      figures.push(figure);
      from = to - 1;
      break;
    }
  }
  return figures;
}

function figureOf(words: readonly Word[], from: number, to: number, sign: DecimalSign): Figure | undefined {
  const used = words.slice(from, to);
  const isTorn = used.some((word, index) => index > 0 && !follows(used[index - 1], word, MAX_BLANK));
  if (isTorn) return undefined;
  const { number, sign: currency } = withoutCurrency(joinWords(used));
  const read = readNumber(number, (/([.,])\d{1,2}\D*$/.exec(number)?.[1] as DecimalSign | undefined) ?? sign);
  if (!read || read.after === '%') return undefined;
  const [before, after] = [words[from - 1], words[to]];
  const isMoney = currency !== undefined || read.decimals === 2;
  const isAlone = !follows(before, used[0], MAX_GAP) && !follows(used.at(-1), after, MAX_GAP);
  if (after?.text === '%' || (!isMoney && !isAlone)) return undefined;
  return { ...around(used), value: read.value, isMoney, ...(currency && { currency }), words: used };
}

const follows = (before: Word | undefined, word: Word | undefined, gap: number): boolean =>
  !!before && !!word && word.x0 - before.x1 < word.size * gap;

function wordsOfDates(words: readonly Word[]): Set<Word> {
  const dates = datesIn(joinWords(words));
  if (dates.length === 0) return new Set();
  const dated = words.filter((word, index) => {
    const end = joinWords(words.slice(0, index + 1)).length;
    return dates.some(({ from, to }) => end - word.text.length < to && end > from);
  });
  return new Set(dated);
}

function textsIn(words: readonly Word[], figures: readonly Figure[]): Text[] {
  const taken = new Set(figures.flatMap((figure) => figure.words));
  const texts: Word[][] = [];
  words.forEach((word, index) => {
    if (taken.has(word)) return;
    const before = words[index - 1];
    if (before && !taken.has(before) && follows(before, word, MAX_GAP)) texts.at(-1)?.push(word);
    else texts.push([word]);
  });
  return texts.map((piece) => {
    const text = withoutSpacing(joinWords(piece));
    return { ...around(piece), text, plain: plainWords(text), words: piece };
  });
}

/** “R E C H N U N G” is a word too. */
const withoutSpacing = (text: string): string =>
  /^(?:\p{L} ){3,}\p{L}$/u.test(text) ? text.replaceAll(' ', '') : text;
