import { around, heightOf, overlapAcross } from '../reading/area';
import type { Item } from './word-document';

/** In points. */
const MIN_HEIGHT = 80;

/** What stands in columns beside each other, or in a single one. */
interface ColumnGroup {
  columns: Item[][];
}

/** Columns show in the order of reading: at the foot of one it goes on at the head of the next, further to the right. */
export function columnsOf(items: readonly Item[]): ColumnGroup[] {
  const groups: ColumnGroup[] = [];
  let rest = [...items];
  while (rest.length > 0) {
    const jump = rest.findIndex((item, index) => index > 0 && isBeside(rest[index - 1], item));
    if (jump < 0) {
      groups.push({ columns: [rest] });
      break;
    }
    const columns = [rest.slice(0, jump)];
    rest = rest.slice(jump);
    while (rest.length > 0) {
      const next = rest.findIndex(
        (item, index) => index > 0 && (isBeside(rest[index - 1], item) || isBack(rest, index)),
      );
      const column = next < 0 ? rest : rest.slice(0, next);
      columns.push(column);
      rest = next < 0 ? [] : rest.slice(next);
      if (!isBeside(column.at(-1), rest[0])) break;
    }
    // What lies above the second column is no part of the first.
    const top = Math.min(...(columns[1] ?? []).map((item) => item.y0));
    const [first = [], ...others] = columns;
    const above = first.filter((item) => item.y1 <= top + 2 && item.y1 < top + heightOf(item));
    if (above.length > 0) groups.push({ columns: [above] });
    const beside = [first.slice(above.length), ...others].filter((column) => column.length > 0);
    groups.push({ columns: beside.every(isColumn) ? beside : [beside.flat()] });
  }
  return groups;
}

/** Whether the items are high enough for a column; a title or a date at the right side isn't. */
const isColumn = (items: readonly Item[]): boolean => heightOf(around(items)) > MIN_HEIGHT;

const isBeside = (item: Item | undefined, next: Item | undefined): boolean =>
  !!item && !!next && next.y0 < item.y0 && next.x0 >= item.x1 - 2;

/** After the columns the text goes back to the left side. */
function isBack(items: readonly Item[], index: number): boolean {
  const item = items[index];
  return !!item && item.x0 < around(items.slice(0, index)).x0 - 20;
}

/** Heads of pages and values of fields are often written last: they go before what lies below them. */
export function inPlace(items: readonly Item[]): Item[] {
  const result: Item[] = [];
  for (const item of items) {
    const below = result.findIndex((other) => other.y0 >= item.y1 - 2 && overlapAcross(other, item) > 0);
    result.splice(below < 0 ? result.length : below, 0, item);
  }
  return result;
}
