import { around, near, runsOf } from '../reading/area';
import type { Area } from '../reading/area';
import { wordsIn } from '../reading/blocks';
import type { Cell, Table } from '../reading/blocks';
import { isFigure, joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import { CURRENCY_SIGN, readNumber } from '../reading/numbers';
import { isNumber } from '../reading/table-rows';
import { isMark } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import { WHITE } from '../reading/tolerances';

type Grid = Pick<Table, 'columns' | 'rows'>;

/** In points: a column has some width. */
const LEAST = 0.01;
/** In points: by how much amounts differ that end at one place. */
const SAME = 1;

/**
 * Texts that stand at places of their own in a line, amounts beside each other, and “Total: $300”; a mark belongs to its
 * entry, unless all are amounts.
 */
export function textsApart(words: readonly PlacedWord[]): PlacedWord[][] {
  const areAmounts = words.every((word) => isFigure(word) || isNone(word));
  return runsOf(words, (word, last) => {
    if (areAmounts && isNextAmount(word, last)) return false;
    const isNamed = last.text.endsWith(':') && isMoney(words.slice(words.indexOf(word)));
    return !isNamed && (!word.tab || (last === words[0] && isMark(last) && !words.every(isFigure)));
  });
}

/** A dash may stand in place of an amount; that of a range stands as close to both. */
const isNone = ({ text }: Word): boolean => /^(?:[-–—]{1,2}|\(X\))$/.test(text);

function isNextAmount(word: Word, last: Word): boolean {
  if (isNone(word)) return word.x0 - last.x1 > WHITE.gap * word.size;
  const [decimals, others] = [word, last].map(({ text }) => /[.,](\d+)\D*$/.exec(text)?.[1]?.length);
  return decimals !== undefined && decimals === others;
}

const isMoney = (words: readonly PlacedWord[]): boolean =>
  words.some(({ text }) => CURRENCY_SIGN.test(text) || /\p{Sc}/u.test(text)) &&
  !!readNumber(joinWords(words), undefined);

interface Placed extends Pick<Area, 'x0' | 'x1'> {
  cell: Cell;
}

/** Texts that stand apart in a cell get cells of their own. */
function textsIn(cell: Cell, { x0, x1 }: Pick<Area, 'x0' | 'x1'>): Placed[] {
  // Excel leaves out the lines in a cell.
  const [text, ...others] = cell.blocks.filter(({ kind }) => kind !== 'line');
  const [line, ...more] = text?.kind === 'paragraph' ? text.lines : [];
  const texts = textsApart(line?.words ?? []).map((words) => ({ ...around(words), words }));
  const isInside = texts.slice(1).every((own) => own.x0 > x0 && own.x0 < x1);
  if (text?.kind !== 'paragraph' || others.length + more.length > 0 || !isInside) return [{ x0, x1, cell }];
  const { left, right, ...strokes } = cell.strokes;
  return texts.map((own, at) => ({
    x0: at === 0 ? x0 : own.x0,
    x1: texts[at + 1]?.x0 ?? x1,
    cell: {
      ...cell,
      blocks: [{ ...text, ...own, lines: [own] }],
      strokes: { ...strokes, ...(left && at === 0 && { left }), ...(right && !texts[at + 1] && { right }) },
    },
  }));
}

/** Where columns begin: several places that are one reach from the first to the last. */
interface Side {
  from: number;
  to: number;
  /** In which a cell begins there. */
  rows: ReadonlySet<number>;
}

/**
 * Each text has a cell, and each cell of a row begins in a column of its own. Two sides are one if no row has cells that
 * begin at both: sides that don't quite meet would cut the cells of all others. The closest become one first.
 */
export function inColumns({ columns, rows }: Grid): Grid {
  // Where texts reach into each other, a column may seem to begin before the one on its left.
  const xs = columns.reduce<number[]>((all, x) => [...all, Math.max(x, (all.at(-1) ?? -Infinity) + LEAST)], []);
  const placed = rows.map(({ cells }) =>
    cells.flatMap((cell) =>
      textsIn(cell, { x0: xs[cell.column] ?? 0, x1: xs[cell.column + cell.columns] ?? Infinity }),
    ),
  );
  const starts = new Map<number, Set<number>>();
  placed.forEach((cells, row) => {
    for (const { x0, cell } of cells) {
      const own = starts.get(x0) ?? new Set();
      for (let at = row; at < row + cell.rows; at += 1) own.add(at);
      starts.set(x0, own);
    }
  });
  const sides = [...starts].sort(([a], [b]) => a - b).map(([x, own]): Side => ({ from: x, to: x, rows: own }));
  for (;;) {
    const gaps = sides.slice(1).map((side, at) => {
      const before = sides[at] as Side;
      return [...side.rows].some((row) => before.rows.has(row)) ? Infinity : side.from - before.to;
    });
    const least = Math.min(...gaps);
    if (least === Infinity) break;
    const at = gaps.indexOf(least);
    const [a, b] = sides.slice(at, at + 2) as [Side, Side];
    sides.splice(at, 2, { from: a.from, to: b.to, rows: new Set([...a.rows, ...b.rows]) });
  }
  const placeOf = (x: number): number => (x === Infinity ? sides.length : sides.findLastIndex(({ from }) => from <= x));
  const inPlace = ({ x0, x1, cell }: Placed): Cell => {
    const column = placeOf(x0);
    return { ...cell, column, columns: Math.max(1, placeOf(x1) - column) };
  };
  return {
    columns: sides.map(({ from }) => from),
    rows: withLongAmounts(rows.map((row, at) => ({ ...row, cells: (placed[at] ?? []).map(inPlace) }))),
  };
}

/** An amount that reaches into the empty cell before it, such as that below a currency, ends where the shorter ones do. */
function withLongAmounts(rows: Grid['rows']): Grid['rows'] {
  const cells = rows.flatMap((row) => row.cells).filter(isAmount);
  return rows.map((row) => ({
    ...row,
    cells: row.cells.map((cell) => {
      const last = cell.column + cell.columns - 1;
      const isLong =
        cell.columns > 1 &&
        isAmount(cell) &&
        cells.some((other) => other.column === last && other.columns === 1 && near(endOf(other), endOf(cell), SAME));
      return isLong ? { ...cell, column: last, columns: 1 } : cell;
    }),
  }));
}

const isAmount = ({ blocks }: Cell): boolean => blocks.length === 1 && isNumber(wordsIn(blocks));

const endOf = ({ blocks }: Cell): number => around(blocks).x1;
