import { around, heightOf, overlapAcross, widthOf } from './area';
import type { Area } from './area';
import { linesOf } from './lines';
import type { Line, Part, Word } from './lines';
import type { Rows, Table } from './ruled-tables';
import { wraps } from './wrapped-lines';

type Column = Pick<Area, 'x0' | 'x1'>;

const MIN_LINES = 3;
/** Cells of running text hold more words, and lie in columns of a page, not of a table. */
const MAX_WORDS = 5;
/** Between lines, in heights of them: of a text, of rows, and of a table and what keeps to its columns. */
const [MAX_GAP, MAX_ROWS_GAP, MAX_CELLS_GAP] = [1.6, 2.5, 8];
/** How much wider than between words the gap between two cells is at least. */
const WIDER = 1.2;
/** By how much lower the next line of a text is at least, in sizes of a letter. */
const SHIFT = 0.75;
/** The widest blank between words, in sizes of a letter. */
const BLANK = 0.5;

/** Tables that only the columns of their text show. */
export function alignedTables(words: readonly Word[]): Table[] {
  const lines = linesOf(words);
  const tables: Table[] = [];
  let from = 0;
  while (from < lines.length) {
    const seed = seedOf(lines, from);
    const found = readBlock(lines.slice(seed.from, seed.to));
    if (found) {
      const table = grow(found, lines, from);
      tables.push(tableOf(table));
      from = lines.indexOf(table.lines.at(-1) as Line) + 1;
    } else from = seed.to;
  }
  return tables;
}

/**
 * What stands between two lines is a table if all of it keeps to columns that aren't those of running text. Heads above
 * them and rows below them may belong to it.
 */
export function tableBetween(top: number, bottom: number, words: readonly Word[]): Table | undefined {
  const all = linesOf(words);
  const lines = all.filter((line) => (line.y0 + line.y1) / 2 > top && (line.y0 + line.y1) / 2 < bottom);
  if (lines.filter(hasGap).length < 2) return undefined;
  const columns = columnsOf(fullLines(lines));
  if (columns.length < 2 || lines.some((line) => isAcross(line, columns))) return undefined;
  const rows = lines.map((line) => cellsOf(line, columns));
  const isShort = columns.some((_, column) => {
    const cells = rows.flatMap((row) => (row[column]?.length ? [row[column]] : []));
    return cells.flat().length <= cells.length * MAX_WORDS;
  });
  return isShort ? tableOf(grow({ lines, columns }, all, 0)) : undefined;
}

/** The next lines that follow each other closely and have gaps, but for a few and for the rest of a longer cell. */
function seedOf(lines: readonly Line[], from: number): { from: number; to: number } {
  const start = lines.findIndex((line, index) => index >= from && hasGap(line));
  if (start < 0) return { from: lines.length, to: lines.length };
  let left = Infinity;
  let textLines = 0;
  for (let index = start; index < lines.length; index += 1) {
    const [last, line] = [lines[index - 1], lines[index]];
    if (!line) break;
    const room = hasGap(line) ? MAX_ROWS_GAP : MAX_GAP;
    const isNext = !last || (line.y0 - last.y1 < heightOf(last) * room && !beginsTable(line, last));
    if (index > start && !isNext) return { from: start, to: index };
    left = Math.min(left, line.x0);
    textLines = hasGap(line) || line.x0 > left + heightOf(line) ? 0 : textLines + 1;
    if (textLines === MIN_LINES) return { from: start, to: index + 1 - MIN_LINES };
  }
  return { from: start, to: lines.length };
}

/** A bold line of heads after usual text. */
const beginsTable = (line: Line, last: Line): boolean =>
  line.parts.length > 2 && line.words.every((word) => word.font.bold) && last.words.every((word) => !word.font.bold);

const hasGap = (line: Line): boolean => line.parts.length > 1;

interface Block {
  lines: Line[];
  columns: Column[];
}

function readBlock(block: readonly Line[]): Block | undefined {
  if (!isEnough(block.filter(hasGap))) return undefined;
  const columns = columnsOf(fullLines(block));
  if (columns.length < 2) return undefined;
  // Titles, notes and paragraphs are none of its rows.
  for (const run of runsBetween(block, (line) => isAcross(line, columns))) {
    const lines = run.slice(run.findIndex(hasGap), run.findLastIndex(hasGap) + 1);
    if (isEnough(lines) && isTable(lines.map((line) => cellsOf(line, columns)))) return { lines, columns };
  }
  return undefined;
}

/** Two lines are a table if one names what stands right below it. */
const isEnough = ([first, second, ...others]: readonly Line[]): boolean =>
  !!first &&
  !!second &&
  (others.length > 0 ||
    (first.parts.length >= MIN_LINES &&
      first.parts.length === second.parts.length &&
      first.parts.every((part, index) => overlapAcross(part, second.parts[index] ?? first) > 0)));

function runsBetween(lines: readonly Line[], isBreak: (line: Line) => boolean): Line[][] {
  const runs: Line[][] = [[]];
  for (const line of lines) {
    if (isBreak(line)) runs.push([]);
    else runs.at(-1)?.push(line);
  }
  return runs;
}

/** Running text over several columns; heads that several columns share are short. */
const isAcross = (line: Line, columns: readonly Column[]): boolean =>
  line.parts.some(
    (part) => part.words.length > MAX_WORDS && piecesOf(part, columns).length < 2 && columnsUnder(part, columns, 2) > 1,
  );

/** The lines around that keep to the columns belong to the table: longer cells, and sums below. */
function grow({ lines, columns }: Block, all: readonly Line[], from: number): Block {
  const rows = [...lines];
  const follows = (line: Line, above: Line, added: Line): boolean =>
    line.y0 - above.y1 < heightOf(above) * (hasGap(added) ? MAX_CELLS_GAP : MAX_GAP) &&
    keepsTo(added, columns) &&
    !beginsTable(line, above);
  for (const line of all.slice(all.indexOf(rows.at(-1) as Line) + 1)) {
    if (!follows(line, rows.at(-1) as Line, line)) break;
    rows.push(line);
  }
  for (const line of all.slice(from, all.indexOf(rows[0] as Line)).reverse()) {
    if (!follows(rows[0] as Line, line, line)) break;
    rows.unshift(line);
  }
  // Text that begins at the left side, above or below, is a paragraph.
  const isRow = (line: Line): boolean => hasGap(line) || columnsUnder(line, columns.slice(0, 1), 0) === 0;
  return { columns, lines: rows.slice(rows.findIndex(isRow), rows.findLastIndex(isRow) + 1) };
}

/** Whether each text has columns of its own; the name of a sum may reach over several. */
function keepsTo(line: Line, columns: readonly Column[]): boolean {
  const parts = line.parts.flatMap((part) => piecesOf(part, columns));
  const counts = parts.map((part) => columnsUnder(part, columns, 2));
  const taken = columns.filter((column) => parts.some((part) => columnsUnder(part, [column], 2) > 0)).length;
  const isApart = counts.reduce((sum, count) => sum + count, 0) === taken;
  return isApart && counts.every((count) => count === 1 || (count > 1 && parts.length > 1));
}

function tableOf({ lines, columns }: Block): Table {
  const rows = joinWrapped(joinShifted(lines, columns), columns.length);
  const sides = columns.map(({ x0 }, index) => (x0 + (columns[index - 1]?.x1 ?? x0)) / 2);
  return { ...around(lines), isRuled: false, rows, columns: sides };
}

/** Lines closer than text can be are of one row: an amount stands beside the middle of two lines. */
function joinShifted(lines: readonly Line[], columns: readonly Column[]): Rows {
  const rows: Rows = [];
  let last: Line | undefined;
  for (const line of lines) {
    const cells = cellsOf(line, columns);
    const row = rows.at(-1);
    const size = Math.min(...line.words.map((word) => word.size));
    if (row && last && line.y1 - last.y1 < size * SHIFT) cells.forEach((cell, column) => row[column]?.push(...cell));
    else rows.push(cells);
    last = line;
  }
  return rows;
}

/** A row goes on where a text had no more room in its column. */
function joinWrapped(lines: Rows, columnCount: number): Rows {
  const cellsIn = (column: number): Word[][] => lines.flatMap((line) => (line[column]?.length ? [line[column]] : []));
  const widths = Array.from({ length: columnCount }, (_, column) => widthOf(around(cellsIn(column).flat())));
  const pitches = Array.from({ length: columnCount }, (_, column) => {
    const bottoms = cellsIn(column).map((cell) => around(cell).y1);
    return Math.min(...bottoms.slice(1).map((bottom, index) => bottom - (bottoms[index] ?? 0)));
  });
  const rows: Rows = [];
  let last: Word[][] = [];
  for (const line of lines) {
    const row = rows.at(-1);
    const filled = line.flatMap((cell, column) => (cell.length > 0 ? [column] : []));
    const isRest =
      row &&
      filled.length < row.filter((cell) => cell.length > 0).length &&
      filled.every((column) => {
        const before = around(linesOf(last[column] ?? []).slice(-1));
        const next = line[column]?.[0];
        const isClose = (next?.y1 ?? 0) - before.y1 < (pitches[column] ?? 0) * WIDER;
        return isClose && isSentence(last[column] ?? [], next) && wraps(before, next, widths[column] ?? 0);
      });
    if (isRest) filled.forEach((column) => row[column]?.push(...(line[column] ?? [])));
    else rows.push(line.map((cell) => [...cell]));
    last = line;
  }
  return rows;
}

/** Entries of one word each are no text, nor is an amount. */
const isSentence = ([first, second]: readonly Word[], next: Word | undefined): boolean =>
  !!first && /^\P{N}*\p{L}/u.test(first.text) && (!!second || /^\p{Ll}/u.test(next?.text ?? ''));

/** Sums below a table have a few cells of their own width. */
function fullLines(block: readonly Line[]): Line[] {
  const most = Math.max(...block.map((line) => line.parts.length));
  const full = block.filter((line) => hasGap(line) && line.parts.length >= most * 0.6);
  return full.length >= MIN_LINES ? full : block.filter(hasGap);
}

/** Columns lie where hardly any line has a gap. */
function columnsOf(lines: readonly Line[]): Column[] {
  const { x0, x1 } = around(lines);
  const from = Math.floor(x0);
  const covered = new Uint16Array(Math.ceil(x1) - from + 2);
  for (const part of lines.flatMap((line) => line.parts)) {
    for (let x = Math.floor(part.x0); x <= part.x1; x += 1) covered[x - from] = (covered[x - from] ?? 0) + 1;
  }
  const columns: Column[] = [];
  covered.forEach((count, index) => {
    if (count <= lines.length * 0.12) return;
    const x = index + from;
    const column = columns.at(-1);
    if (column && x - column.x1 < 3) column.x1 = x;
    else columns.push({ x0: x, x1: x });
  });
  return columns;
}

const columnsUnder = (part: Pick<Area, 'x0' | 'x1'>, columns: readonly Column[], by: number): number =>
  columns.filter((column) => part.x0 < column.x1 - by && part.x1 > column.x0 + by).length;

function cellsOf(line: Line, columns: readonly Column[]): Word[][] {
  const row = columns.map((): Word[] => []);
  for (const piece of line.parts.flatMap((part) => piecesOf(part, columns))) {
    const overlaps = columns.map((column) => overlapAcross(piece, { ...piece, ...column }));
    row[overlaps.indexOf(Math.max(...overlaps))]?.push(...piece.words);
  }
  return row;
}

/** Cells that stand close are parted where the columns are; a head over several columns stays whole. */
function piecesOf(part: Part, columns: readonly Column[]): Part[] {
  const under = columns.filter((column) => columnsUnder(part, [column], 2) > 0);
  const ends = under.slice(1).map((column, index) => middleOf(under[index] as Column, column));
  const pieces: Part[] = [];
  const gaps: number[] = [];
  for (const word of part.words) {
    const piece = pieces.at(-1);
    const gap = word.x0 - (piece?.x1 ?? -Infinity);
    if (piece && !ends.some((end) => middleOf(piece, piece) < end && middleOf(word, word) >= end)) {
      gaps.push(gap);
      Object.assign(piece, around([piece, word])).words.push(word);
    } else pieces.push({ ...around([word]), words: [word] });
  }
  // Between the words of a sentence there is no more room than elsewhere.
  const usual = Math.max(...gaps, isFigures(part) ? 0 : (part.words[0]?.size ?? 0) * BLANK);
  const isParted = pieces.every((piece, index) => {
    const gap = piece.x0 - (pieces[index - 1]?.x1 ?? -Infinity);
    return columnsUnder(piece, columns, 2) < 2 && gap > usual * WIDER;
  });
  return isParted ? pieces : [part];
}

const isFigures = ({ words }: Part): boolean => words.every((word) => /\d/.test(word.text));

/** The middle of the gap between two columns. */
const middleOf = (a: Column, b: Column): number => (a.x0 < b.x0 ? a.x1 + b.x0 : b.x1 + a.x0) / 2;

function isTable(rows: readonly Word[][][]): boolean {
  const cells = rows.flat();
  const filled = cells.filter((cell) => cell.length > 0);
  if (filled.flat().length / filled.length > MAX_WORDS || filled.length < cells.length * 0.4) return false;
  // Rows with mostly one filled cell are a column of text with a stray word beside it.
  if (rows.filter((row) => row.filter((cell) => cell.length > 0).length > 1).length < rows.length / 2) return false;
  // The signs in front of a list's entries are no column.
  const first = rows.flatMap(([cell]) => (cell?.length ? [cell.map((word) => word.text).join('')] : []));
  return rows[0]?.length !== 2 || first.some((text) => text.length > 3);
}
