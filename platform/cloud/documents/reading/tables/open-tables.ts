import { median } from '../../usual-values';
import { around, heightOf, overlapAcross, overlapDown } from '../../area';
import type { Area } from '../../area';
import { middleOf } from './grids';
import type { Side } from './grids';
import type { Stretch } from './stretches';
import type { Shapes } from '../pages/shapes';
import { columnOf, rowsOf } from './table-rows';
import type { Rows } from './table-rows';
import { tableOf } from './tables';
import type { DrawnTable, Filled, Read } from './tables';
import { CELLS } from '../tolerances';

/** A table that only its texts show, with the lines that some of its rows and columns have. */
export function openTable(
  { lines, cells }: Stretch,
  shapes: Pick<Shapes, 'across' | 'down' | 'grounds'>,
  read: Read,
): DrawnTable {
  const { x0, x1, y0, y1 } = around(lines);
  const height = median(lines.map(heightOf));
  const rules = shapes.across.filter(
    ({ from, to, at }) => at > y0 - height && at < y1 + height && Math.min(x1, to) > Math.max(x0, from),
  );
  const rows = rowsOf(
    (cells[0] ?? []).map((_, column) => columnOf(cells, column)),
    rules.filter(({ from, to }) => 2 * (to - from) > x1 - x0).map(({ at }) => at),
  );
  const columns = (rows[0] ?? []).map((_, column) => around(columnOf(rows, column)));
  const texts = rows.map((row) => around(row.flat()));
  // It is as wide as the grounds of its rows, and the lines between them.
  const own = shapes.grounds.filter((ground) => texts.some((text) => isBehind(ground, text)));
  const left = Math.min(columns[0]?.x0 ?? 0, ...own.map((ground) => ground.x0), ...rules.map(({ from }) => from));
  const right = Math.max(x1, ...own.map((ground) => ground.x1), ...rules.map(({ to }) => to));
  const xs = [
    sideAt(left),
    ...columns.slice(1).map((_, column) => edgeBefore(column + 1, columns, rows, own)),
    sideAt(right),
  ];
  const edges = [...rules.map(({ at }) => at), ...own.flatMap((ground) => [ground.y0, ground.y1])];
  // Between two texts, or in the white around all of them.
  const ys = [...texts, undefined]
    .map((text, row): Side => {
      const above = texts[row - 1]?.y1 ?? y0 - height;
      const below = text?.y0 ?? y1 + height;
      const from = Math.min(above, below) - CELLS.overlap;
      const to = Math.max(above, below) + CELLS.overlap;
      const edge = edges.find((at) => at > from && at < to);
      return sideAt(edge ?? (row === 0 ? y0 : text ? (above + below) / 2 : y1), CELLS.overlap);
    })
    // The lines of a tall cell may reach past the next row.
    .sort((a, b) => middleOf(a) - middleOf(b));
  const places = rows.flatMap((row, index) => placesIn(row, index, xs));
  return tableOf({ xs, ys, places }, shapes, read);
}

/** Lines may be drawn as far from it. */
const sideAt = (at: number, room: number = CELLS.padding): Side => ({ from: at - room, to: at + room });

/** Whether it was painted for this row. */
const isBehind = (ground: Area, row: Area): boolean =>
  overlapAcross(ground, row) > 0 &&
  overlapDown(ground, row) > (Math.max(heightOf(ground), heightOf(row)) * CELLS.leastGround) / 2;

/** In the white that all rows leave free, also those with larger letters, if there is any; there grounds may meet. */
function edgeBefore(index: number, columns: readonly Area[], rows: Rows, grounds: readonly Area[]): Side {
  const { x0 } = columns[index] as Area;
  const gaps = rows.flatMap((row) => {
    const left = row[index - 1] ?? [];
    const right = row[index] ?? [];
    return left.length > 0 && right.length > 0 ? [{ from: around(left).x1, to: around(right).x0 }] : [];
  });
  if (gaps.length === 0) gaps.push({ from: columns[index - 1]?.x1 ?? x0, to: x0 });
  const from = Math.max(...gaps.map((gap) => gap.from));
  const end = Math.min(...gaps.map((gap) => gap.to));
  // A name above the column may begin further left than all that has something beside it.
  const to = x0 > from ? x0 : end;
  const ground = grounds.find((each) => each.x0 > from && each.x0 < to);
  // A text may go on beyond the end of its cell, but neither it nor its bullet begins before.
  const at = ground?.x0 ?? (from < to ? (from + to) / 2 : x0 - 2 * CELLS.padding);
  return sideAt(at);
}

/** Its cells, each over as many columns as its text reaches, if nothing else stands there. */
function placesIn(words: Rows[number], row: number, xs: readonly Side[]): Filled[] {
  const places: Filled[] = [];
  for (let column = 0; column < words.length;) {
    const own = words[column] ?? [];
    const { x0, x1 }: Area = around(own);
    let end = column + 1;
    while (words[end]?.length === 0 && x1 > middleOf(xs[end]) + 1) end += 1;
    let start = column;
    while (own.length > 0 && places.at(-1)?.words.length === 0 && x0 < middleOf(xs[start]) - 1)
      start = places.pop()?.column ?? start;
    places.push({ row, column: start, rows: 1, columns: end - start, words: own, blocks: [] });
    column = end;
  }
  return places;
}
