import type { Area } from '../reading/area';
import { wordsIn } from '../reading/blocks';
import type { Block, Table } from '../reading/blocks';

export type Sides = Pick<Area, 'x0' | 'x1'>;

/** Something that needs a column, and the side at which it is aligned. */
export interface Placed extends Sides {
  align?: 'left' | 'center' | 'right' | undefined;
  /** Whether it reaches over its column, and is hidden by what begins before it ends. */
  isFree?: boolean;
}

/** All columns of a sheet, and how many of them the things at the left have taken. */
export interface SheetColumns {
  columns: Sides[];
  free?: number;
}

/** In points: the width of columns where no table tells one, and the least rest that becomes one. */
const [WIDTH, REST] = [60, 15];
/** Letters of a sheet are a little narrower than those of most pages. */
const SLACK = 3;

export const isData = ({ isLayout, columns }: Table): boolean => !isLayout && columns.length > 1;

export const sidesOf = ({ columns, x1 }: Table): Sides[] =>
  columns.map((x0, at) => ({ x0, x1: columns[at + 1] ?? x1 }));

/** The columns of a sheet: those of its widest table, and others around them. `frame` is where its pages have text. */
export function sheetColumns(blocks: readonly Block[], frame: Sides): Sides[] {
  const own = widest(blocks);
  const [left, right] = [own[0]?.x0 ?? frame.x1, own.at(-1)?.x1 ?? frame.x1];
  return [...between(frame.x0, left), ...own, ...between(right, frame.x1)];
}

/** Tables beside each other have the columns of all of them. */
const widest = (blocks: readonly Block[]): Sides[] =>
  blocks.reduce<Sides[]>((most, block) => {
    if (block.kind !== 'table' || wordsIn([block]).length === 0) return most;
    const found = isData(block)
      ? sidesOf(block)
      : block.rows.flatMap(({ cells }) => cells.flatMap((cell) => widest(cell.blocks)));
    return found.length > most.length ? found : most;
  }, []);

function between(from: number, to: number): Sides[] {
  if (to - from < REST) return [];
  const count = Math.max(1, Math.round((to - from) / WIDTH));
  return Array.from({ length: count }, (_, at) => ({
    x0: from + ((to - from) * at) / count,
    x1: from + ((to - from) * (at + 1)) / count,
  }));
}

/**
 * For each thing of a row its own column, none before the last one's or the first that is free, and all as near as possible
 * to where they stood.
 */
export function columnsFor(things: readonly Placed[], { columns, free = 0 }: SheetColumns): number[] {
  while (columns.length - free < things.length) {
    const { x1 = 0 } = columns.at(-1) ?? {};
    columns.push({ x0: x1, x1: x1 + WIDTH });
  }
  const own = columns.slice(free);
  /** For each column the best places of all things so far, of which the last stands there or before. */
  let best = own.map(() => ({ cost: 0, places: [] as number[] }));
  things.forEach((thing, at) => {
    const last = things[at - 1];
    const next: typeof best = [];
    own.forEach((column, index) => {
      const before = index === 0 ? (at === 0 ? { cost: 0, places: [] } : undefined) : best[index - 1];
      const cost = before && before.places.length === at ? before.cost + distance(thing, column, last) : Infinity;
      const left = next[index - 1];
      next.push(left && left.cost <= cost ? left : { cost, places: [...(before?.places ?? []), index] });
    });
    best = next;
  });
  return (best.at(-1)?.places ?? []).map((place) => place + free);
}

/** A text that begins before the one at its left ends would hide that. */
function distance({ x0, x1, align }: Placed, column: Sides, last: Placed | undefined): number {
  const hidden = last?.isFree ? Math.max(0, last.x1 - column.x0 - SLACK) : 0;
  return (align === 'right' ? Math.abs(x1 - column.x1) : Math.abs(x0 - column.x0)) + 2 * hidden;
}
