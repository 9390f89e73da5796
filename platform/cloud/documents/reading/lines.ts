import { median } from '../usual-values';
import { around, heightOf, near, overlapAcross, overlapDown, runsOf, widthOf } from '../area';
import type { Area } from '../area';
import { SIDES, WHITE } from './tolerances';

export interface Font {
  bold: boolean;
  italic: boolean;
  /** The usual name of it, or of the one that is most like it. */
  family: string;
  /** What the document calls it. */
  name?: string;
  /** Whether its small letters look like large ones. */
  hasSmallCapitals?: boolean | undefined;
  /** How wide its letters are drawn, in widths of the family's. */
  stretch?: number | undefined;
  /** Six hexadecimal digits; black when left out. */
  color?: string;
  /** Whether only programs see its letters, since a scan shows them. */
  isHidden?: boolean;
  /** Whether nobody can count on them, since much of that scan couldn't be read. */
  isDoubtful?: boolean;
}

export interface Word extends Area {
  text: string;
  /** Where its letters stand, if that is known. */
  base?: number;
  size: number;
  font: Font;
  /** The color behind it, unless that is white; six hexadecimal digits. */
  ground?: string;
  /** Whether that color belongs to the words, not to what they stand on. */
  isMarked?: boolean;
  /** Whether it goes on without a blank where the word before ends: its letters only look different. */
  isJoined?: boolean;
  /** Whether the document writes a blank before it, instead of only leaving white. */
  isSpaced?: boolean;
  /** Whether a text begins with it, as the page writes no blank before it. */
  isFirst?: boolean;
  /** Whether the text before it is cut off there, as at the side of a cell. */
  isAfterCut?: boolean;
  /** Whether the hyphen at its end stays when it goes on without a line break. */
  hasHyphen?: boolean;
  /** Whether dots lead to it, as in a table of contents. */
  isLed?: boolean;
  /** Whether it was read from a picture, which still shows it. */
  isRead?: boolean;
  /** The line that is drawn below it or through it. */
  line?: 'under' | 'through' | undefined;
  /** The page's objects that draw it, by their numbers. */
  objects?: readonly number[];
  /** By how much a text that stands in no line is turned clockwise, in radians. */
  angle?: number;
}

/** A text of a line: between two of them is more than a blank. */
export interface Part extends Area {
  words: Word[];
}

export interface Line extends Area {
  words: Word[];
  parts: Part[];
}

/** The size of raised letters, measured in that of their line; a letter that begins a chapter is larger. */
const MIN_SMALL = 0.25;
const MAX_SMALL = 0.82;
/** Their line is one of so many above and below. */
const LOOK_AROUND = 4;
/** So many rows at most stand at nearly one height. */
const RECENT = 100;

/** The words in lines, from top to bottom. */
export function linesOf(words: readonly Word[]): Line[] {
  const rows: Row[] = [];
  for (const word of words.toSorted((a, b) => a.y1 - b.y1 || a.x0 - b.x0)) {
    // Words are sorted by their lower edge, so a row far above gets no more of them.
    const row = rows.slice(-RECENT).findLast((other) => isInRow(word, other));
    if (row) add(row, word);
    else rows.push({ ...around([word]), words: [word] });
  }
  const lines = withSmallWords(rows).map(({ words: own, ...area }) => ({
    ...area,
    words: own.sort((a, b) => a.x0 - b.x0),
  }));
  const usual = median(lines.flatMap((line) => blanksOf(line.words))) || WHITE.gap / 2;
  return lines.map((line) => ({ ...line, parts: partsOf(line.words, usual) })).sort((a, b) => a.y0 - b.y0);
}

type Row = Area & { words: Word[] };

function add(row: Row, word: Word): void {
  row.words.push(word);
  Object.assign(row, around([row, word]));
}

/** Letters that are raised or lowered at a word belong to its line, although they reach above or below it. */
function withSmallWords(rows: readonly Row[]): Row[] {
  const sizes = rows.map((row) => Math.max(...row.words.map((word) => word.size)));
  const moved = new Map<Word, Row>();
  rows.forEach((row, index) => {
    const isLarger = (at: number): boolean => {
      const share = (sizes[index] ?? 0) / (sizes[at] ?? 0);
      return share > MIN_SMALL && share <= MAX_SMALL;
    };
    const lines = rows.filter(
      (other, at) => Math.abs(at - index) <= LOOK_AROUND && isLarger(at) && !isStacked(row, other),
    );
    for (const word of row.words) {
      const [line] = lines
        .filter(({ words }) => words.some((other) => isBeside(word, other)))
        .sort((one, other) => overlapDown(other, word) - overlapDown(one, word));
      if (line) moved.set(word, line);
    }
  });
  if (moved.size === 0) return [...rows];
  const added = new Map<Row, Word[]>();
  for (const [word, row] of moved) added.set(row, [...(added.get(row) ?? []), word]);
  return rows.flatMap((row) => {
    const words = row.words.filter((word) => !moved.has(word));
    // Its own words may belong to another line, and others to it.
    const others = added.get(row) ?? [];
    return words.length + others.length > 0
      ? [{ ...around(words.length > 0 ? words : others), words: [...words, ...others] }]
      : [];
  });
}

const isBeside = (small: Word, word: Word): boolean =>
  overlapDown(word, small) > 0.2 * heightOf(small) && overlapAcross(word, small) > -0.3 * word.size;

/** A small line right below a heading is a line of its own; a single letter may stand on another. */
const isStacked = (small: Row, line: Row): boolean =>
  small.words.some(
    (word) =>
      word.text.length > 1 &&
      line.words.some((other) => overlapAcross(other, word) > Math.min(0.6 * widthOf(word), 0.5 * word.size)),
  );

/** Lines may be set closer than their letters are high: what those stand on tells more than the room they take. */
function isInRow(word: Word, { y0, y1, words: [first] }: Row): boolean {
  if (word.base !== undefined && first?.base !== undefined) {
    const small = Math.min(word.size, first.size);
    const large = Math.max(word.size, first.size);
    return small > large * MIN_SMALL && Math.abs(word.base - first.base) < small * 0.5;
  }
  const middle = (word.y0 + word.y1) / 2;
  return middle > y0 && middle < y1 && word.y1 - y1 < (y1 - y0) * 0.4;
}

function partsOf(words: readonly Word[], usual: number): Part[] {
  const own = blanksOf(words);
  const middle = median(own);
  // The blanks of a justified line are wide, but all alike.
  const alike = own.filter((blank) => near(blank, middle, SIDES.alike));
  const blank = alike.length > 2 && alike.length > own.length * 0.7 ? Math.max(usual, middle) : usual;
  return runsOf(words, (word, last) => {
    const white = (word.x0 - last.x1) / word.size;
    return !word.isAfterCut && !word.isFirst && white < (isSign(last) ? SIDES.signed : blank + SIDES.wider);
  }).map((part) => ({ ...around(part), words: part }));
}

/** It belongs to the text or number beside it, as a box to tick or a currency does. */
const isSign = ({ text }: Word): boolean => /^[^\p{L}\p{N}]$/u.test(text);

/** In sizes of the letters. */
const blanksOf = (words: readonly Word[]): number[] =>
  words
    .slice(1)
    .map((word, index) => (word.x0 - (words[index]?.x1 ?? 0)) / word.size)
    .filter((blank) => blank > 0.1 && blank < WHITE.widestBlank);

export const isFigure = (word: Word | undefined): boolean => !!word && /^[^\p{L}]*\d[^\p{L}]*$/u.test(word.text);

export const joinWords = (words: readonly (Word & { script?: keyof typeof SCRIPTS })[]): string =>
  words
    .map(({ text, script, isJoined }, index) => {
      const isBesideNumber = /\d$/.test(words[index - 1]?.text ?? '') || /^\d/.test(words[index + 1]?.text ?? '');
      const own =
        script && isBesideNumber ? text.replace(/\d/g, (digit) => SCRIPTS[script][Number(digit)] ?? '') : text;
      return index > 0 && !isJoined ? ` ${own}` : own;
    })
    .join('');

/** The mark of a note is no digit of the number beside it. */
export const SCRIPTS = { super: '⁰¹²³⁴⁵⁶⁷⁸⁹', sub: '₀₁₂₃₄₅₆₇₈₉' } as const;

/** How much wider nobody sees the letters of one text. */
const MOST_STRETCH = 0.05;

export const looksLike = (a: Font, b: Font): boolean =>
  a.bold === b.bold &&
  a.italic === b.italic &&
  a.family === b.family &&
  !!a.hasSmallCapitals === !!b.hasSmallCapitals &&
  near(a.stretch ?? 1, b.stretch ?? 1, MOST_STRETCH) &&
  a.color === b.color;
