import { median } from '../usual-values';
import { around, heightOf, near, overlapAcross, overlapDown, widthOf } from './area';
import type { Area } from './area';
import { guttersOf } from './gutters';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import { runsLeft } from './right-to-left';

/** The least white between two columns, in sizes of the usual letter. */
const MIN_GUTTER = 0.7;
/** The least height and width of a column, in the same. */
const [MIN_HEIGHT, MIN_WIDTH] = [5, 9];
/** How much of the longest gutter another one accompanies, if both part the same columns. */
const BESIDE = 0.75;
/** The share of lines that go on in the next one, in running text. */
const MIN_RUNNING = 0.35;
/** Columns without running text, such as an index, have at least that many lines. */
const MIN_ENTRIES = 10;
/** In lines: rows of a table whose cells hold running text are lower, and end at one height. */
const MAX_ROW = 8;

/**
 * The page from top to bottom in parts, each with its columns in the order of reading. A single column is what goes
 * across: a title, a table, or text over the whole width. `others` are things besides words that no gutter runs through.
 */
export function textColumns(words: readonly Word[], others: readonly Area[] = []): Area[][] {
  const size = median(words.map((word) => word.size));
  const gutters = guttersOf([...words, ...others], size * MIN_GUTTER, size);
  return partsOf({ words, others, gutters: gutters.filter((gutter) => heightOf(gutter) > size * MIN_HEIGHT) }, size);
}

interface Piece {
  words: readonly Word[];
  others: readonly Area[];
  /** White areas, the highest first. */
  gutters: readonly Area[];
}

function partsOf(piece: Piece, size: number): Area[][] {
  const all = [...piece.words, ...piece.others];
  if (all.length === 0) return [];
  const { x0, x1 } = around(all);
  const minWidth = size * MIN_WIDTH;
  const gutters = piece.gutters.filter((gutter) => gutter.x0 - x0 > minWidth && x1 - gutter.x1 > minWidth);
  const tables: Area[] = [];
  for (const gutter of gutters) {
    // Where a table is parted, a piece of it is no text either.
    if (tables.some((table) => overlapAcross(table, gutter) > 0 && overlapDown(table, gutter) > 0)) continue;
    const beside = besides(gutter, gutters, minWidth);
    const top = Math.max(...beside.map(({ y0 }) => y0));
    const bottom = Math.min(...beside.map(({ y1 }) => y1));
    const columns = columnsOf(within(piece, top, bottom), beside, size);
    if (columns.length > 1) {
      const above = partsOf(within(piece, -Infinity, top), size);
      return [...above, columns, ...partsOf(within(piece, bottom, Infinity), size)];
    }
    tables.push(...beside);
  }
  return [[around(all)]];
}

function within({ words, others, gutters }: Piece, top: number, bottom: number): Piece {
  const isInside = ({ y0, y1 }: Area): boolean => (y0 + y1) / 2 >= top && (y0 + y1) / 2 < bottom;
  return { words: words.filter(isInside), others: others.filter(isInside), gutters: gutters.filter(isInside) };
}

/** The gutters that part the same columns as this one, from left to right. */
function besides(gutter: Area, all: readonly Area[], minWidth: number): Area[] {
  const found = [gutter];
  for (const other of all) {
    const isBeside = overlapDown(gutter, other) > heightOf(gutter) * BESIDE;
    if (isBeside && found.every((each) => overlapAcross(each, other) < -minWidth)) found.push(other);
  }
  return found.sort((a, b) => a.x0 - b.x0);
}

interface Column extends Area {
  lines: Line[];
}

/** The areas of running text between the gutters; none if it is a table that they go through. */
function columnsOf({ words, others }: Piece, gutters: readonly Area[], size: number): Area[] {
  const sides = [...gutters.map(({ x0, x1 }) => (x0 + x1) / 2), Infinity];
  const columns = sides.map((right, index): Column => {
    const isInside = ({ x0, x1 }: Area): boolean => (x0 + x1) / 2 > (sides[index - 1] ?? 0) && (x0 + x1) / 2 < right;
    const text = words.filter(isInside);
    return { ...around([...text, ...others.filter(isInside)]), lines: linesOf(text) };
  });
  const isLarge = (column: Column): boolean => column.lines.length >= MIN_HEIGHT && widthOf(column) > size * MIN_WIDTH;
  if (!columns.every(isLarge) || isTable(columns, size)) return [];
  const areas = columns.map((column) => around([column]));
  return words.filter(({ text }) => runsLeft(text)).length > words.length / 2 ? areas.reverse() : areas;
}

/** Whether the columns depend on each other: what stands beside each other belongs together. */
function isTable(columns: readonly Column[], size: number): boolean {
  const running = columns.filter(({ lines }) => isRunning(lines, size));
  if (running.length === 0 && columns.some(({ lines }) => lines.length < MIN_ENTRIES)) return true;
  const isBound = (column: Column): boolean =>
    !running.includes(column) &&
    isInLine(
      column,
      columns.filter((other) => other !== column),
      size,
    );
  return columns.some(isBound) || isInRows(columns, size);
}

/** Whether most lines end because they are full, and go on in the next one. */
function isRunning(lines: readonly Line[], size: number): boolean {
  const { x1 } = around(lines);
  const running = lines.filter(({ parts, words, ...line }, index) => {
    const [next] = lines[index + 1]?.words ?? [];
    if (!next || parts.length > 1 || !/^\P{Lu}*$/u.test(next.text.slice(0, 1))) return false;
    return line.x1 + Math.min(widthOf(next), size * 5) + size * 0.2 > x1 - 1 && isSentence(words);
  });
  return running.length > lines.length * MIN_RUNNING;
}

/** Chinese and Japanese have no blanks between their words. */
const isSentence = (words: readonly Word[]): boolean =>
  words.length > 2 || words.some(({ text }) => /\p{Lo}{5}/u.test(text));

/** Whether most lines keep step with those beside them, as entries do with their explanation; fonts may differ a little. */
function isInLine({ lines }: Column, others: readonly Column[], size: number): boolean {
  const beside = others.flatMap((column) => column.lines.map((line) => line.y1));
  const shifts = lines.map(({ y1 }) =>
    beside.reduce((least, other) => (near(other, y1, Math.abs(least)) ? other - y1 : least), Infinity),
  );
  const usual = median(shifts, Infinity);
  return (
    near(usual, 0, size * 0.4) && shifts.filter((shift) => near(shift, usual, size * 0.2)).length > lines.length * 0.7
  );
}

/** Whether all columns pause at the same heights again and again. */
function isInRows(columns: readonly Column[], size: number): boolean {
  const lines = columns.flatMap((column) => column.lines).sort((a, b) => a.y0 - b.y0);
  let rows = 1;
  let bottom = lines[0]?.y1 ?? 0;
  for (const line of lines) {
    if (line.y0 - bottom > size * 0.4) rows += 1;
    bottom = Math.max(bottom, line.y1);
  }
  return rows > 2 && Math.max(...columns.map((column) => column.lines.length)) < rows * MAX_ROW;
}
