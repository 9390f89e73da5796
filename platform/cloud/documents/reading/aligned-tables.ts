import { around, heightOf, overlapAcross } from './area';
import type { Area } from './area';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import { cellsOf, columnsOf, columnsUnder, keepsTo, piecesOf } from './table-columns';
import type { Column } from './table-columns';
import { rowsOf } from './table-rows';
import type { Rows } from './table-rows';

const MIN_LINES = 3;
/** Cells of running text hold more words, and lie in columns of a page, not of a table. */
const MAX_WORDS = 5;
/** Between lines, in heights of them: of a text, of rows, and of a table and what keeps to its columns. */
const [MAX_GAP, MAX_ROWS_GAP, MAX_CELLS_GAP] = [1.6, 2.5, 8];

/** A table that only the columns of its text show. */
export interface AlignedTable extends Area {
  columns: Column[];
  /** The words of each row, by column. */
  rows: Rows;
}

export function alignedTables(words: readonly Word[]): AlignedTable[] {
  const lines = linesOf(words);
  const tables: AlignedTable[] = [];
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

const tableOf = ({ lines, columns }: Block): AlignedTable => ({
  ...around(lines),
  columns,
  rows: rowsOf(lines, columns),
});

/** Sums below a table have a few cells of their own width. */
function fullLines(block: readonly Line[]): Line[] {
  const most = Math.max(...block.map((line) => line.parts.length));
  const full = block.filter((line) => hasGap(line) && line.parts.length >= most * 0.6);
  const isHeaded = full.length === 2 && full.every((line) => line.parts.length === most);
  return full.length >= MIN_LINES || isHeaded ? full : block.filter(hasGap);
}

function isTable(rows: readonly Word[][][]): boolean {
  const columnsIn = (row: readonly Word[][]): number[] =>
    row.flatMap((cell, column) => (cell.length > 0 ? [column] : []));
  const full = rows.filter((row) => columnsIn(row).length > 1);
  const cells = full.flat();
  const filled = cells.filter((cell) => cell.length > 0);
  if (filled.flat().length / filled.length > MAX_WORDS || filled.length < cells.length * 0.4) return false;
  // Rows with mostly one filled cell are a column of text with a stray word beside it, or each has a text that goes on.
  const others = new Set(rows.filter((row) => !full.includes(row)).flatMap(columnsIn));
  if (full.length < rows.length / 2 && (others.size > 1 || others.has(0) || full.length < MIN_LINES)) return false;
  // The signs in front of a list's entries are no column.
  const first = rows.flatMap(([cell]) => (cell?.length ? [cell.map((word) => word.text).join('')] : []));
  return rows[0]?.length !== 2 || first.some((text) => text.length > 3);
}
