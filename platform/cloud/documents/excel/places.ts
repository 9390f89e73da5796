import { heightOf, overlapAcross } from '../reading/area';
import type { Area } from '../reading/area';
import { cutAt, cutsIn } from './cuts';
import type { White } from './cuts';
import type { SheetContent } from './sheet-content';

/** In points, and of the height of a text: how far the side of a row may lie within what it parts. */
const [MOST, SHARE] = [5, 0.35];
/** In points: how far a text or something drawn may move to the side of a cell. */
export const ASIDE = 8;
export const asideOf = ({ x0, x1 }: Area): number => Math.min(ASIDE, (x1 - x0) / 2);
/** In points: Excel has no row that is three times as high. */
const HIGH = 100;

export const slackOf = (area: Area): number => Math.min(MOST, SHARE * heightOf(area));
const around = (place: number, room: number): White => ({ from: place - room, to: place + room, at: place });
/** At the end, other things may reach a little further. */
const endsOf = (from: number, to: number): White[] => [around(from, 0), { from: to, to: to + MOST, at: to }];

/** The rows of tables, each line of the other texts, and what is drawn around them. */
export function rowsFor({ texts, boxes, rows, area }: SheetContent): number[] {
  const sides = rows.flatMap((row) => [row.y0, row.y1].map((y) => around(y, slackOf(row))));
  const above = texts.flatMap((text): White[] => {
    const to = text.y0 + slackOf(text);
    const others = texts.filter((other) => overlapAcross(other, text) > 0).map((other) => other.y1 - slackOf(other));
    return text.cell ? [] : [{ from: Math.max(-Infinity, ...others.filter((y) => y < to)), to, at: text.y0 }];
  });
  const drawn = boxes.flatMap(({ y0, y1 }) => [around(y0, MOST), around(y1, MOST)]);
  const tops = above.map(({ to, at }) => ({ from: at - ASIDE, to, at }));
  const count = Math.ceil(heightOf(area) / (2 * HIGH));
  const high = Array.from({ length: count }, (_, at) => around(area.y0 + (2 * at + 1) * HIGH, HIGH / 2));
  // Nothing comes between the rows of a table, whatever stands beside it.
  const isFree = ({ from, to }: White): boolean => !rows.some(({ y0, y1, isOpen }) => !isOpen && from > y0 && to < y1);
  return cutsIn(
    [...sides, ...above.filter(isFree), ...endsOf(area.y0, area.y1)],
    [...drawn, ...tops].filter(isFree),
    high,
  );
}

/** The columns of tables; others only part texts that stand in one row, and show where something is drawn beside all tables. */
export function columnsFor({ texts, boxes, columns, area }: SheetContent, ys: readonly number[]): number[] {
  const rowOf = (text: Area): number => cutAt(ys, text.y0 + slackOf(text));
  const apart = texts
    .toSorted((a, b) => rowOf(a) - rowOf(b) || a.x0 - b.x0)
    .flatMap((text, index, all): White[] => {
      const last = all[index - 1];
      const to = text.x0 + asideOf(text);
      return last && rowOf(last) === rowOf(text) && last.x1 <= to ? [{ from: last.x1, to, at: text.x0 }] : [];
    });
  const inTables = columns.map((white) => white.at);
  const isOutside = (x: number): boolean => x < Math.min(...inTables) || x > Math.max(...inTables);
  const drawn = boxes.flatMap(({ x0, x1 }) => [x0, x1].filter(isOutside).map((x) => around(x, ASIDE)));
  return cutsIn([...columns, ...endsOf(area.x0, area.x1)], apart, drawn);
}
