import { around, runsOf } from '../reading/area';
import type { Cell, Row, Table } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import { CURRENCY_SIGN, readNumber } from '../reading/numbers';
import type { Paragraph } from '../reading/paragraphs';
import { isMark } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';

type Grid = Pick<Table, 'columns' | 'rows'>;

/** Texts that stand at places of their own in a line, and “Total: $300”; a mark belongs to its entry. */
export const textsApart = (words: readonly PlacedWord[]): PlacedWord[][] =>
  runsOf(words, (word, last) => {
    const isNamed = last.text.endsWith(':') && isMoney(words.slice(words.indexOf(word)));
    return !isNamed && (!word.tab || (last === words[0] && isMark(last)));
  });

const isMoney = (words: readonly PlacedWord[]): boolean =>
  words.some(({ text }) => CURRENCY_SIGN.test(text) || /\p{Sc}/u.test(text)) &&
  !!readNumber(joinWords(words), undefined);

/** Each text has a cell, and each cell of a row begins in a column of its own. */
export const inColumns = (table: Grid): Grid => withFewColumns(withTextsApart(table));

/** In points: a column has some width. */
const LEAST = 0.01;

/** Texts that stand apart in a cell get cells of their own. */
function withTextsApart({ columns: found, rows }: Grid): Grid {
  // Where texts reach into each other, a column may seem to begin before the one on its left.
  const columns = found.reduce<number[]>((all, x) => [...all, Math.max(x, (all.at(-1) ?? -Infinity) + LEAST)], []);
  const placed = rows.map(({ cells }) =>
    cells.flatMap((cell) => {
      const [text, ...others] = cell.blocks;
      const [x = 0, end = Infinity] = [columns[cell.column], columns[cell.column + cell.columns]];
      const [line, ...more] = text?.kind === 'paragraph' && others.length === 0 ? text.lines : [];
      const texts = textsApart(line?.words ?? []);
      const isInside = texts.slice(1).every(([word]) => !!word && word.x0 > x && word.x0 < end);
      if (!line || more.length > 0 || !isInside) return [{ x, cell }];
      return texts.map((words, at) => {
        const own: Paragraph = { ...(text as Paragraph), ...around(words), lines: [{ ...line, words }] };
        return { x: at === 0 ? x : own.x0, cell: { ...cell, blocks: [own] } };
      });
    }),
  );
  const sides = [...new Set([...columns, ...placed.flat().map(({ x }) => x)])].sort((a, b) => a - b);
  return {
    columns: sides,
    rows: rows.map((row, at) => ({
      ...row,
      cells: (placed[at] ?? []).map(({ x, cell }, index, all) => {
        const next = all[index + 1];
        const end = next?.cell.column === cell.column ? next.x : columns[cell.column + cell.columns];
        const column = sides.indexOf(x);
        return { ...cell, column, columns: (end === undefined ? sides.length : sides.indexOf(end)) - column };
      }),
    })),
  };
}

interface Side {
  /** On the page; several that are one reach from the first to the last. */
  from: number;
  to: number;
  columns: readonly number[];
  /** In which a cell begins there. */
  rows: ReadonlySet<number>;
}

/**
 * Two sides are one if no row has cells that begin at both: sides that don't quite meet would cut the cells of all others.
 * The closest become one first.
 */
function withFewColumns(table: Grid): Grid {
  const sides = table.columns.map((x, column): Side => ({
    ...{ from: x, to: x, columns: [column], rows: rowsAt(table.rows, column) },
  }));
  for (;;) {
    const gaps = sides.slice(1).map((side, at) => {
      const before = sides[at] as Side;
      return [...side.rows].some((row) => before.rows.has(row)) ? Infinity : side.from - before.to;
    });
    const least = Math.min(...gaps);
    if (least === Infinity) break;
    const at = gaps.indexOf(least);
    const [a, b] = sides.slice(at, at + 2) as [Side, Side];
    const rows = new Set([...a.rows, ...b.rows]);
    sides.splice(at, 2, { from: a.from, to: b.to, columns: [...a.columns, ...b.columns], rows });
  }
  const placeOf = (column: number): number => {
    const place = sides.findIndex(({ columns }) => columns.includes(column));
    return place < 0 ? sides.length : place;
  };
  const placed = (cell: Cell): Cell => {
    const column = placeOf(cell.column);
    return { ...cell, column, columns: Math.max(1, placeOf(cell.column + cell.columns) - column) };
  };
  return {
    columns: sides.map(({ from }) => from),
    rows: table.rows.map((row) => ({ ...row, cells: row.cells.map(placed) })),
  };
}

const rowsAt = (rows: readonly Row[], column: number): Set<number> =>
  new Set(
    rows.flatMap(({ cells }, row) =>
      cells.flatMap((cell) => (cell.column === column ? Array.from({ length: cell.rows }, (_, at) => row + at) : [])),
    ),
  );
