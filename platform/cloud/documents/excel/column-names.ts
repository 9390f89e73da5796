import { around, overlapAcross, runsOf, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import { joinWords } from '../reading/lines';
import type { PlacedWord } from '../reading/text-lines';
import type { SheetCell } from './sheet-cells';

/** In sizes of a letter: the white between two names, and the height of a single line at most. */
const [WHITE, LINE] = [0.4, 1.7];
/** The share of a column that a name reaches over at least, if it is one for several. */
const LEAST_SHARED = 0.25;

/** The cell with each name that it holds in a cell of its own, over its columns; as it was if it holds no such names. */
export function namesIn(cell: SheetCell, columns: readonly Area[]): SheetCell[] {
  const words = cell.lines.flat();
  const size = words[0]?.size ?? 0;
  const texts = textsIn(words);
  const isLine = cell.pictures.length === 0 && cell.y1 - cell.y0 < LINE * size;
  if (!isLine || texts.length < 2) return [cell];
  const { left, right, ...strokes } = cell.strokes ?? {};
  const names = texts.map((own, at): SheetCell => {
    const area = around(own);
    const text = joinWords(own);
    const sides = { ...strokes, ...(left && at === 0 && { left }), ...(right && !texts[at + 1] && { right }) };
    return { ...cell, ...area, ...placeOf(area, columns), text, lines: [own], strokes: sides };
  });
  return isApart(names) ? names : [cell];
}

/** Whether each has columns of its own. */
export const isApart = (cells: readonly SheetCell[]): boolean =>
  cells.every(({ column }, at) => {
    const last = cells[at - 1];
    return !last || column >= last.column + last.columns;
  });

/** The columns that a text stands over. */
export function placeOf(text: Area, columns: readonly Area[]): Pick<SheetCell, 'column' | 'columns'> {
  const overlaps = columns.map((column) => overlapAcross(column, text));
  const below = columns.flatMap((column, at) =>
    (overlaps[at] ?? 0) > LEAST_SHARED * Math.max(0, widthOf(column)) ? [at] : [],
  );
  const [first, last] = [below[0], below.at(-1)];
  if (first === undefined || last === undefined) return { column: overlaps.indexOf(Math.max(...overlaps)), columns: 1 };
  return { column: first, columns: last - first + 1 };
}

/** Parted by white or, where blanks are written, by the lack of one. */
function textsIn(words: readonly PlacedWord[]): PlacedWord[][] {
  const isWritten = words.some(({ isSpaced }) => isSpaced);
  return runsOf(
    words,
    (word, last) => word.x0 - last.x1 < WHITE * word.size && (!isWritten || !!word.isSpaced || !!word.isJoined),
  ).map(([first, ...others]) => (first ? [{ ...first, tab: undefined }, ...others] : []));
}
