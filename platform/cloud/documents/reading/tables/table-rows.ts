import { around, levelOf, near, runsOf } from '../../area';
import type { Area } from '../../area';
import { isFigure, joinWords, linesOf } from '../lines';
import type { Line, Word } from '../lines';
import { readNumber } from '../numbers';
import { goesOn, hadNoRoom } from '../texts/steps';
import { ROWS, TABLES } from '../tolerances';

/** The words of each cell, by row and column. */
export type Rows = Word[][][];

/** The words of a column. */
export const columnOf = (rows: Rows, column: number): Word[] => rows.flatMap((row) => row[column] ?? []);

/** By how much lower the next line of a text is at least, in sizes of a letter. */
const SHIFT = 0.75;

/** Lines closer than text can be are of one row: an amount stands beside the middle of two lines. */
export const besideEachOther = (lines: readonly Line[]): Line[][] => runsOf(lines, isLevel);

const isLevel = (line: Pick<Line, 'y1' | 'words'>, last: Pick<Area, 'y1'> | undefined): boolean =>
  !!last && line.y1 - last.y1 < Math.min(...line.words.map((word) => word.size)) * SHIFT;

const SIGNS_OF_DECIMALS = ['.', ','] as const;

/** What a line has in one column. */
interface Text extends Area {
  words: readonly Word[];
  /** Where its letters stand. */
  base: number;
  /** How well it goes on in one cell with the text above it, and by how much more than a line it stands below that. */
  bond?: { words: number; others: number; white: number; isBelowName: boolean };
}

type Cells = (Text | undefined)[];

/** What shows where rows end: the words, or white between them. */
const SIGNS = ['words', 'white'] as const;

/** Divides the words of columns into rows, in the way that costs least. No row goes on over a drawn line. */
export function rowsOf(columns: readonly (readonly Word[])[], rules: readonly number[] = []): Rows {
  const places = new Map(columns.flatMap((words, column) => words.map((word) => [word, column] as const)));
  const lines = linesOf(columns.flat())
    .map(({ words }) => ({
      ...around(words),
      words,
      cells: columns.map((_, column) => textOf(words.filter((word) => places.get(word) === column))),
    }))
    .sort((a, b) => levelOf(a) - levelOf(b));
  const isRuled = lines.map((line, at) => {
    const above = lines[at - 1];
    return !!above && rules.some((rule) => rule < levelOf(line) && rule > levelOf(above));
  });
  const isBeside = lines.map((line, at) => isLevel(line, lines[at - 1]));
  const cells = withBonds(lines.map((line) => line.cells));
  const [best] = SIGNS.map((sign) => divided(cells, { isRuled, isBeside }, sign)).sort((a, b) => a.cost - b.cost);
  return (best?.starts ?? []).map((start, at, starts) => {
    const own = cells.slice(start, starts[at + 1]);
    return columns.map((_, column) => own.flatMap((line) => line[column]?.words ?? []));
  });
}

const textOf = (words: readonly Word[]): Text | undefined =>
  words[0] && { ...around(words), words, base: words[0].base ?? words[0].y1 };

function withBonds(lines: readonly Cells[]): Cells[] {
  const lowest: Cells = [];
  const above = lines.map((cells) =>
    cells.map((text, column) => {
      const last = lowest[column];
      lowest[column] = text ?? last;
      return last;
    }),
  );
  const stepOf = (text: Text, last: Text): number => (text.base - last.base) / (text.words[0]?.size ?? 1);
  const steps = lines.flatMap((cells, at) =>
    cells.flatMap((text, column) => {
      const last = above[at]?.[column];
      return text && last ? [stepOf(text, last)] : [];
    }),
  );
  const least = Math.min(ROWS.widest, ...steps.filter((step) => step > SHIFT));
  const ends = (lines[0] ?? []).map((_, column) => Math.max(...lines.map((cells) => cells[column]?.x1 ?? 0)));
  return lines.map((cells, at) =>
    cells.map((text, column) => {
      const last = above[at]?.[column];
      if (!text || !last) return text;
      const white = Math.max(0, stepOf(text, last) - least);
      const isGroup = last.words.length <= TABLES.mostWords && !isOpen(last.words.at(-1)) && !isSmall(text.words[0]);
      const isBelowName = isGroup && isName(lines[at - 1] ?? []) && !isName(cells);
      return { ...text, bond: { white, isBelowName, ...bondOf(last, text, ends[column] ?? 0) } };
    }),
  );
}

/** What stands alone in the first column may name the rows below it, or be the first line of a text. */
const isName = ([first, ...others]: Cells): boolean => !!first && others.every((text) => !text);

function bondOf(last: Text, text: Text, right: number): { words: number; others: number } {
  const end = last.words.at(-1);
  const next = text.words[0];
  if (!end || !next) return { words: 0, others: 0 };
  const isFull = hadNoRoom(last, next, right);
  const areAmounts = isNumber(last.words) && isNumber(text.words);
  const looksElse = end.font.bold !== next.font.bold || !near(end.size, next.size, 0.5);
  return {
    words:
      ROWS.text +
      (isFull ? ROWS.full : 0) +
      (isSmall(next) ? ROWS.within : 0) +
      (goesOn(last, text, right) ? ROWS.sentence : 0) +
      (looksElse ? ROWS.looks : 0),
    others:
      (areAmounts ? ROWS.amounts : 0) +
      (end.text.endsWith(':') && !isFull ? ROWS.label : 0) +
      (end.ground === next.ground ? 0 : ROWS.ground),
  };
}

export const isSmall = (word: Word | undefined): boolean => /^\p{Ll}/u.test(word?.text ?? '');
export const isOpen = (word: Word | undefined): boolean => /[-,&/(]$/.test(word?.text ?? '');

/** Also with its currency. */
export const isNumber = (words: readonly Word[]): boolean =>
  (words.length === 1 && isFigure(words[0])) || SIGNS_OF_DECIMALS.some((sign) => !!readNumber(joinWords(words), sign));

/** The lines that rows begin with, if that is the sign of it, and what this division costs. */
function divided(
  lines: readonly Cells[],
  { isRuled, isBeside }: Record<'isRuled' | 'isBeside', readonly boolean[]>,
  sign: (typeof SIGNS)[number],
): { starts: number[]; cost: number } {
  const bonds = lines.flat().flatMap((text) => text?.bond ?? []);
  const close = bonds.filter(({ white }) => white < ROWS.close).length;
  const extra = {
    words: 0,
    white: close * ROWS.closeBond - (bonds.length - close) * ROWS.apart,
  };
  const valueOf = ({ words, others, white, isBelowName }: NonNullable<Text['bond']>): number =>
    words * ROWS.byWords[isBelowName ? 'words' : sign] +
    others +
    Math.min(white, ROWS.farthest) * ROWS.white +
    (sign === 'white' && white < ROWS.close ? ROWS.closeBond : 0);
  /** The cheapest division of the first lines. */
  const best = [{ cost: extra[sign], from: 0 }];
  lines.forEach((_, end) => {
    let found = { cost: Infinity, from: end };
    const first: Cells = [];
    const last: Cells = [];
    let bound = 0;
    let whole = 0;
    for (let from = end; from >= 0 && end - from < ROWS.mostLines; from -= 1) {
      lines[from]?.forEach((text, column) => {
        if (!text) return;
        const next = first[column];
        if (next?.bond) bound += valueOf(next.bond);
        first[column] = text;
        last[column] ??= text;
      });
      const count = first.filter((text) => text).length;
      whole = whole === end - from && count > 1 && lines[from]?.filter((text) => text).length === count ? whole + 1 : 0;
      const empty = 1 - first.filter((text) => text).length / (lines[from]?.length ?? 1);
      const cost =
        (best[from]?.cost ?? 0) +
        ROWS.empty * empty +
        ROWS.aside * asideOf(first, last) -
        bound +
        (whole > 1 ? ROWS.step * (whole - 1) : 0) +
        (isBeside[from] ? ROWS.beside : 0);
      if (cost < found.cost) found = { cost, from };
      if (isRuled[from]) break;
    }
    best.push(found);
  });
  const starts: number[] = [];
  for (let end = lines.length; end > 0; end = starts[0] ?? 0) starts.unshift(best[end]?.from ?? 0);
  return { starts, cost: best.at(-1)?.cost ?? 0 };
}

/** How many cells of a row stand neither at its head nor in its middle or at its foot, as most of them do. */
function asideOf(first: Cells, last: Cells): number {
  let top = Infinity;
  let foot = -Infinity;
  first.forEach((text, column) => {
    top = Math.min(top, text?.base ?? top);
    foot = Math.max(foot, last[column]?.base ?? foot);
  });
  const room = ROWS.sameLine * (first.find((text) => text)?.words[0]?.size ?? 0);
  if (foot - top < room) return 0;
  let below = 0;
  let beside = 0;
  let above = 0;
  first.forEach((text, column) => {
    const end = last[column];
    if (!text || !end) return;
    if (text.base - top > room) below += 1;
    if (!near(text.base + end.base, top + foot, 2 * room)) beside += 1;
    if (foot - end.base > room) above += 1;
  });
  return Math.min(below, beside, above);
}
