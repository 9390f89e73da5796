import { around } from './area';
import type { Area } from './area';

export interface Font {
  bold: boolean;
  italic: boolean;
  /** The usual name of it, or of the one that is most like it. */
  family: string;
  /** Six hexadecimal digits; black when left out. */
  color?: string;
}

export interface Word extends Area {
  text: string;
  size: number;
  /** Its place in the order of the file, which follows columns. */
  order: number;
  font: Font;
}

/** Words without a wide gap between them. */
export interface Part extends Area {
  words: Word[];
}

export interface Line extends Area {
  words: Word[];
  parts: Part[];
}

/** How wide a gap parts two pieces of a line, measured in the size of the letters. */
const GAP = 0.9;
/** Figures stand closer in their columns, and never follow each other in a sentence. */
const FIGURE_GAP = 0.5;

/** The words in lines, from top to bottom. */
export function linesOf(words: readonly Word[]): Line[] {
  const rows: (Area & { words: Word[] })[] = [];
  for (const word of words.toSorted((a, b) => a.y1 - b.y1 || a.x0 - b.x0)) {
    const middle = (word.y0 + word.y1) / 2;
    const row = findRecent(
      rows,
      ({ y0, y1 }) => middle > y0 && middle < y1 && word.y1 - y1 < (y1 - y0) * 0.4,
      // Words are sorted by their lower edge, so a row far above gets no more of them.
      ({ y1 }) => word.y0 > y1 + 100,
    );
    if (row) Object.assign(row, around([row, word])).words.push(word);
    else rows.push({ ...areaOf(word), words: [word] });
  }
  return rows.map(toLine).sort((a, b) => a.y0 - b.y0);
}

function findRecent<T>(items: readonly T[], fits: (item: T) => boolean, isPast: (item: T) => boolean): T | undefined {
  for (let index = items.length - 1; index >= 0; index -= 1) {
    const item = items[index] as T;
    if (fits(item)) return item;
    if (isPast(item)) return undefined;
  }
  return undefined;
}

function toLine(row: Area & { words: Word[] }): Line {
  const words = row.words.sort((a, b) => a.x0 - b.x0);
  const parts: Part[] = [];
  for (const word of words) {
    const part = parts.at(-1);
    const gap = part && isFigure(word) && isFigure(part.words.at(-1)) ? figureGap(word) : GAP;
    if (part && word.x0 - part.x1 < word.size * gap) Object.assign(part, around([part, word])).words.push(word);
    else parts.push({ ...areaOf(word), words: [word] });
  }
  return { ...areaOf(row), words, parts };
}

/** An amount with its sign is never the rest of a long number. */
const figureGap = ({ text }: Word): number => (/^\p{Sc}/u.test(text) ? 0 : FIGURE_GAP);

const isFigure = (word: Word | undefined): boolean => !!word && /^[^\p{L}]*\d[^\p{L}]*$/u.test(word.text);

const areaOf = ({ x0, y0, x1, y1 }: Area): Area => ({ x0, y0, x1, y1 });

export const joinWords = (words: readonly Word[]): string => words.map((word) => word.text).join(' ');

export const textOf = (words: readonly Word[]): string =>
  linesOf(words)
    .map((line) => joinWords(line.words))
    .join('\n');

export const looksLike = (a: Font, b: Font): boolean =>
  a.bold === b.bold && a.italic === b.italic && a.family === b.family && a.color === b.color;
