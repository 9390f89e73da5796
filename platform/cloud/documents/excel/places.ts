import { heightOf, overlapAcross } from '../reading/area';
import type { Area } from '../reading/area';
import { cutsIn, stripAt } from './cuts';
import type { White } from './cuts';
import type { SheetContent } from './sheet-content';
import type { SheetText } from './sheet-texts';

/** In points, and of the height of a text: how far the side of a row may lie within what it parts. */
const [MOST, SHARE] = [5, 0.35];
/** In points: how far a side may be from where it is drawn, and more white than that is a row of its own. */
const [NEAR, WHITE] = [5, 8];
/** In points: Excel has no row that is three times as high. */
const HIGH = 100;
/** In points: how far a text may move to stand in the next column. */
export const ASIDE = 8;

const slackOf = (area: Area): number => Math.min(MOST, SHARE * heightOf(area));
const at = (place: number, room: number): White => ({ from: place - room, to: place + room, at: place });
/** At the end, other things may reach a little further. */
const endsOf = (from: number, to: number): White[] => [at(from, 0), { from: to, to: to + NEAR, at: to }];

/** The rows of tables, each line of the other texts, and what is drawn around them. */
export function rowsFor({ texts, boxes, rows, area }: SheetContent): number[] {
  const sides = rows.flatMap((row) => [at(row.y0, slackOf(row)), at(row.y1, slackOf(row))]);
  const above: White[] = [];
  const around: White[] = [];
  for (const text of texts.filter(({ cell }) => !cell)) {
    const { y0, y1 } = text;
    const slack = slackOf(text);
    const bottoms = texts
      .filter((other) => overlapAcross(other, text) > 0)
      .map((other) => other.y1 - slackOf(other))
      .filter((bottom) => bottom < y0 + slack);
    above.push({ from: Math.max(-Infinity, ...bottoms), to: y0 + slack, at: y0 });
    around.push({ from: y0 - WHITE, to: y0 + slack, at: y0 }, { from: y1 - slack, to: y1 + WHITE, at: y1 });
  }
  around.push(...boxes.flatMap(({ y0, y1 }) => [at(y0, NEAR), at(y1, NEAR)]));
  const high: White[] = [];
  for (let y = area.y0; y < area.y1; y += 2 * HIGH) high.push({ from: y, to: y + HIGH, at: y });
  // Nothing comes between the rows of a table, whatever stands beside it.
  const isFree = ({ from, to }: White): boolean => !rows.some(({ y0, y1, isOpen }) => !isOpen && from > y0 && to < y1);
  return cutsIn([...sides, ...above.filter(isFree), ...endsOf(area.y0, area.y1)], around.filter(isFree), high);
}

/** The columns of tables; others only part texts that stand in one row, and show where something is drawn beside all tables. */
export function columnsFor(
  { texts, boxes, columns, area }: SheetContent,
  rowOf: (text: SheetText) => number,
): number[] {
  const apart = texts
    .toSorted((a, b) => rowOf(a) - rowOf(b) || a.x0 - b.x0)
    .flatMap((text, index, all): White[] => {
      const last = all[index - 1];
      if (!last || rowOf(last) !== rowOf(text) || last.x1 > text.x0 + ASIDE) return [];
      return [{ from: last.x1, to: text.x0 + ASIDE, at: text.x0 }];
    });
  const inTables = columns.map((white) => white.at);
  const isBeside = (x: number): boolean => x < Math.min(...inTables) || x > Math.max(...inTables);
  const drawn = boxes.flatMap(({ x0, x1 }) => [x0, x1]).filter(isBeside);
  return cutsIn(
    [...columns, ...endsOf(area.x0, area.x1)],
    apart,
    drawn.map((x) => at(x, ASIDE)),
  );
}

/** The first row of a text, and the one behind its last. */
export function rowsOf(ys: readonly number[], { y0, y1 }: Area, inside: number): [number, number] {
  const within = Math.min(inside, (y1 - y0) / 2);
  const top = Math.min(ys.length - 2, stripAt(ys, y0 + within));
  return [top, Math.max(top, Math.min(ys.length - 2, stripAt(ys, y1 - within))) + 1];
}
