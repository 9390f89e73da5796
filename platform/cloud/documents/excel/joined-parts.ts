import { around, overlapAcross, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Part } from './parts';
import type { SheetCell } from './sheet-cells';

/** In points: between the rows of a table at most, and between these and the names of its columns. */
const [NEAR, CLOSE] = [30, 6];
/** In rows: of a head that is apart. */
const MOST_NAMES = 4;
/** Sums may be as bold as the names of columns. */
const AMOUNT = /\d[.,]\d/;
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
  if (!table || !rest || table.columns.length !== rest.columns.length || !inColumnsOf(table, rest)) return undefined;
  const isRepeated = (row: readonly SheetCell[], index: number): boolean =>
    rowText(row) === rowText(table.rows[index]) && (isBold(row) || !/\d/.test(rowText(row)));
  const head = rest.rows.findIndex((row, index) => !isRepeated(row, index));
  if (head === 0 && (at < before.length - 1 || hasHead(rest))) return undefined;
  const rows = [...table.rows, ...rest.rows.slice(head < 0 ? Infinity : head)];
  return [...before.with(at, { ...table, rows, y1: rest.y1 }), ...next.slice(from + 1)];
}

/** Rows of one table may stand a little apart. */
export const withoutGaps = (parts: readonly Part[]): Part[] =>
  parts.reduce<Part[]>((all, part) => {
    const whole = all.slice(-1).flatMap((last) => joined(last, part) ?? []);
    return [...all.slice(0, all.length - whole.length), ...(whole.length > 0 ? whole : [part])];
  }, []);

/** One table of two below each other, if the texts of one stand in the columns of the other. */
function joined(above: Part, below: Part): Part | undefined {
  const [gap, isSmaller] = [below.y0 - above.y1, above.columns.length < below.columns.length];
  const isHead = isSmaller && above.rows.length < MOST_NAMES && gap < CLOSE;
  const isRest = !isSmaller && !hasHead(below);
  const isBelow = below.y0 > above.y0 && gap < NEAR && above.columns.length > 1 && below.columns.length > 0;
  if (!isBelow || !(isHead || isRest)) return undefined;
  const [table, other] = isHead ? [below, above] : [above, below];
  const rows = inColumnsOf(table, other, isHead);
  if (!rows) return undefined;
  return { ...table, y0: above.y0, y1: below.y1, rows: isHead ? [...rows, ...below.rows] : [...above.rows, ...rows] };
}

const rowText = (row: readonly SheetCell[] = []): string => row.map(({ text }) => text).join('\t');
export const textOf = ({ rows }: Part): string => rows.map(rowText).join('\n');

/** Where the texts of each column stand, if it has any. */
const areasOf = ({ rows, columns }: Part): Area[] =>
  columns.map((_, at) =>
    around(
      rows
        .slice(-LOOK_BACK)
        .flatMap((row) => row.filter((cell) => cell.text && cell.column === at && cell.columns === 1)),
    ),
  );

/** Its rows in the columns of a table, if its texts stand there; names may stand over several of these, or between them. */
function inColumnsOf(table: Part, part: Part, isHead = false): Part['rows'] | undefined {
  const [areas, texts] = [areasOf(table), areasOf(part)];
  if (areas.length === texts.length) return texts.every((text, at) => isIn(areas[at], text)) ? part.rows : undefined;
  const starts: number[] = [];
  for (const text of texts) {
    const next = (starts.at(-1) ?? -1) + 1;
    const [a, b] = [areas.findIndex(({ x1 }) => x1 > text.x0), areas.findLastIndex(({ x0 }) => x0 < text.x1)];
    const own = areas.findIndex((area) => 2 * overlapAcross(area, text) > widthOf(text));
    const [first, last] = isHead ? [Math.min(a, b), Math.max(a, b)] : [own, own];
    const isEmpty = text.x1 < text.x0;
    if (next >= areas.length || (!isEmpty && last < next)) return undefined;
    starts.push(isEmpty ? next : Math.max(next, first));
  }
  const inPlace = (cell: SheetCell): SheetCell => {
    const [column = 0, end = areas.length] = [starts[cell.column], starts[cell.column + cell.columns]];
    return { ...cell, column, columns: isHead ? end - column : 1 };
  };
  return part.rows.map((row) => row.map(inPlace));
}

/** Whether the texts of a column stand below those of another, if both have some. */
const isIn = (column: Area | undefined, texts: Area): boolean =>
  !column || column.x1 < column.x0 || texts.x1 < texts.x0 || overlapAcross(column, texts) > 0;

/** Whether it begins with names of its columns. */
const hasHead = ({ rows: [first = [], second = []] }: Part): boolean =>
  isBold(first) && !isBold(second) && !AMOUNT.test(rowText(first));

const isBold = (row: readonly SheetCell[]): boolean =>
  row.every(({ lines }) => lines.every((words) => words.every(({ font }) => font.bold)));
