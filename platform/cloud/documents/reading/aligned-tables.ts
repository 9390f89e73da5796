import { around, heightOf, overlapAcross } from './area';
import type { Area } from './area';
import { linesOf } from './lines';
import type { Line, Part, Word } from './lines';
import type { Table } from './ruled-tables';

type Column = Pick<Area, 'x0' | 'x1'>;

const MIN_LINES = 3;
/** Cells of running text hold more words, and lie in columns of a page, not of a table. */
const MAX_WORDS = 5;

/** Tables that only the columns of their text show. */
export function alignedTables(words: readonly Word[]): Table[] {
  return blocksOf(linesOf(words)).flatMap((block) => readBlock(block) ?? []);
}

/** Lines that follow each other closely and mostly have gaps. */
function blocksOf(lines: readonly Line[]): Line[][] {
  const blocks: Line[][] = [];
  let block: Line[] = [];
  const finish = (): void => {
    blocks.push(block);
    block = [];
  };
  for (const line of lines) {
    const last = block.at(-1);
    if (last && (line.y0 - last.y1 >= heightOf(last) * 1.6 || beginsTable(line, last))) finish();
    if (hasGap(line) || block.length > 0) block.push(line);
    if (block.length >= MIN_LINES && !block.slice(-MIN_LINES).some(hasGap)) {
      block.splice(-MIN_LINES);
      finish();
    }
  }
  finish();
  return blocks;
}

/** A bold line of heads after usual text. */
const beginsTable = (line: Line, last: Line): boolean =>
  line.parts.length > 2 && line.words.every((word) => word.font.bold) && last.words.every((word) => !word.font.bold);

const hasGap = (line: Line): boolean => line.parts.length > 1;

function readBlock(block: readonly Line[]): Table | undefined {
  if (block.filter(hasGap).length < MIN_LINES) return undefined;
  const columns = columnsOf(fullLines(block));
  if (columns.length < 2) return undefined;
  // A title above or a note below is none of its rows.
  const isRow = (line: Line): boolean => hasGap(line) && !line.parts.some((part) => columnsUnder(part, columns, 2) > 2);
  const lines = block.slice(block.findIndex(isRow), block.findLastIndex(isRow) + 1);
  if (lines.length < MIN_LINES) return undefined;
  const rows = lines.map((line) => cellsOf(line, columns));
  const prose = columns.flatMap((_, column) => proseIn(rows.map((row) => row[column] ?? [])));
  if (prose.length > 0) {
    return readBlock(linesOf(block.flatMap((line) => line.words.filter((word) => !prose.includes(word)))));
  }
  if (!isTable(rows)) return undefined;
  const sides = columns.map(({ x0 }, index) => (x0 + (columns[index - 1]?.x1 ?? x0)) / 2);
  return { ...around(lines), isRuled: false, rows, columns: sides };
}

/** The words of a column whose lines go on in each other: it is one of the page's, beside the table. */
function proseIn(cells: readonly Word[][]): Word[] {
  const filled = cells.filter((cell) => cell.length > 0);
  const goesOn = filled.filter(([first]) => /^\p{Ll}/u.test(first?.text ?? '')).length;
  const words = filled.flat();
  return words.length > filled.length * MAX_WORDS && goesOn > filled.length / 2 ? words : [];
}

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

const columnsUnder = (part: Part, columns: readonly Column[], by: number): number =>
  columns.filter((column) => part.x0 < column.x1 - by && part.x1 > column.x0 + by).length;

function cellsOf(line: Line, columns: readonly Column[]): Word[][] {
  const row = columns.map((): Word[] => []);
  // A piece stays together unless it reaches over several columns.
  const pieces = line.parts.flatMap((part) =>
    columnsUnder(part, columns, 6) > 1 ? part.words.map((word) => ({ ...word, words: [word] })) : [part],
  );
  for (const piece of pieces) {
    const overlaps = columns.map((column) => overlapAcross(piece, { ...piece, ...column }));
    row[overlaps.indexOf(Math.max(...overlaps))]?.push(...piece.words);
  }
  return row;
}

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
