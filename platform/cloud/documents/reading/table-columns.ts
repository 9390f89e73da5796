import { around, overlapAcross } from './area';
import type { Area } from './area';
import type { Line, Part, Word } from './lines';

export type Column = Pick<Area, 'x0' | 'x1'>;

/** How much wider than between words the gap between two cells is at least. */
const WIDER = 1.2;
/** The widest blank between words, in sizes of a letter. */
const BLANK = 0.5;
/** The share of a text, or of a column, from which on it stands in there. */
const REACH = 0.2;

/** Columns lie where hardly any line has a gap. */
export function columnsOf(lines: readonly Line[]): Column[] {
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

export const columnsUnder = (part: Pick<Area, 'x0' | 'x1'>, columns: readonly Column[], by: number): number =>
  columns.filter((column) => part.x0 < column.x1 - by && part.x1 > column.x0 + by).length;

export function cellsOf(line: Line, columns: readonly Column[]): Word[][] {
  const row = columns.map((): Word[] => []);
  for (const piece of line.parts.flatMap((part) => piecesOf(part, columns))) {
    const overlaps = columns.map((column) => overlapAcross(piece, { ...piece, ...column }));
    row[overlaps.indexOf(Math.max(...overlaps))]?.push(...piece.words);
  }
  return row;
}

/** Cells that stand close are parted where the columns are; a head over several columns stays whole. */
export function piecesOf(part: Part, columns: readonly Column[]): Part[] {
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

/** Whether each text has columns of its own; the name of a sum may reach over several. */
export function keepsTo(line: Line, columns: readonly Column[]): boolean {
  const parts = line.parts.flatMap((part) => piecesOf(part, columns));
  // Larger letters may reach a little into the next column.
  const isIn = (part: Part, { x0, x1 }: Column): boolean =>
    Math.min(part.x1, x1) - Math.max(part.x0, x0) > Math.min(x1 - x0, part.x1 - part.x0) * REACH;
  const counts = parts.map((part) => columns.filter((column) => isIn(part, column)).length);
  const taken = columns.filter((column) => parts.some((part) => isIn(part, column))).length;
  const isApart = counts.reduce((sum, count) => sum + count, 0) === taken;
  return isApart && counts.every((count) => count === 1 || (count > 1 && parts.length > 1));
}
