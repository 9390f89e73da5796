import { around, overlapAcross } from '../reading/area';
import type { Area } from '../reading/area';
import type { Part } from './parts';
import type { SheetCell } from './sheet-cells';

/** In points: between the rows of a table at most. */
const NEAR = 30;
/** In rows: how far back the columns of a table are looked at. */
const LOOK_BACK = 99;

/**
 * The parts of a sheet with those of the next page, if a table goes on there. What that page repeats of the `last` one is left
 * out, such as the name of a list and its head.
 */
export function joinedParts(before: readonly Part[], last: readonly Part[], next: readonly Part[]): Part[] | undefined {
  const said = new Set(last.map(textOf));
  const from = next.findIndex((part) => !said.has(textOf(part)));
  const at = before.findLastIndex(({ columns }) => columns.length > 0);
  const [table, rest] = [before[at], next[from]];
  if (!table || !rest || !hasColumnsOf(table, rest)) return undefined;
  const isRepeated = (row: readonly SheetCell[], index: number): boolean =>
    rowText(row) === rowText(table.rows[index]) && (isBold(row) || !/\d/.test(rowText(row)));
  const head = rest.rows.findIndex((row, index) => !isRepeated(row, index));
  if (head === 0 && (at < before.length - 1 || hasHead(rest))) return undefined;
  return [
    ...before.with(at, { ...table, rows: [...table.rows, ...rest.rows.slice(head < 0 ? Infinity : head)] }),
    ...next.slice(from + 1),
  ];
}

/** Rows of one table may stand a little apart. */
export const withoutGaps = (parts: readonly Part[]): Part[] =>
  parts.reduce<Part[]>((all, part) => {
    const last = all.at(-1);
    const isNear = last && part.columns.length > 1 && part.y0 - last.y1 < NEAR;
    const isRest = isNear && last.columns.length > 1 && hasColumnsOf(last, part) && !hasHead(part);
    return isRest
      ? [...all.slice(0, -1), { ...part, y0: last.y0, rows: [...last.rows, ...part.rows] }]
      : [...all, part];
  }, []);

const rowText = (row: readonly SheetCell[] = []): string => row.map(({ text }) => text).join('\t');
const textOf = ({ rows }: Part): string => rows.map(rowText).join('\n');

/** Where the texts of each column stand. */
const areasOf = ({ rows, columns }: Part): Area[] =>
  columns.map((_, at) =>
    around(
      rows
        .slice(-LOOK_BACK)
        .flatMap((row) => row.filter((cell) => cell.text && cell.column === at && cell.columns === 1)),
    ),
  );

/** Whether its texts stand below those of the other. */
function hasColumnsOf(table: Part, rest: Part): boolean {
  const own = areasOf(table);
  const isBelow = (column: Area, at: number): boolean => {
    const above = own[at];
    return !above || column.x1 < column.x0 || above.x1 < above.x0 || overlapAcross(above, column) > 0;
  };
  return table.columns.length === rest.columns.length && areasOf(rest).every(isBelow);
}

/** Whether it begins with names of its columns. */
const hasHead = ({ rows: [first = [], second = []] }: Part): boolean => isBold(first) && !isBold(second);

const isBold = (row: readonly SheetCell[]): boolean =>
  row.every(({ lines }) => lines.every((words) => words.every(({ font }) => font.bold)));
