import type { FigurePicture } from '../pictures/figure-pictures';
import { around, near, overlapAcross } from '../reading/area';
import type { Area } from '../reading/area';
import { textOf as labelOf, wordsIn } from '../reading/blocks';
import type { Block, Cell, Figure, Table } from '../reading/blocks';
import { SCRIPTS } from '../reading/lines';
import { runningText, runsOf } from '../reading/paragraphs';
import type { PlacedWord } from '../reading/text-lines';
import { median } from '../usual-values';
import type { CellValue } from './values';

/** One cell of a sheet, or several that are one; its area is that of its words. */
export interface SheetCell extends Area, Partial<Pick<Cell, 'strokes' | 'ground'>> {
  row: number;
  rows: number;
  column: number;
  columns: number;
  text: string;
  /** As they were broken on purpose; Excel breaks the others. */
  lines: readonly (readonly PlacedWord[])[];
  /** Below its text. */
  pictures: readonly { picture: FigurePicture; text: string }[];
  align: 'left' | 'center' | 'right';
  /** In points: how far it begins behind the others of its column. */
  indent: number;
  value?: CellValue | undefined;
  /** Whether it belongs to no table. */
  isFree: boolean;
}

/** In points: texts of a column that begin or end at nearly the same place do so in the sheet. */
const SAME = 3;
const ORDERS = {
  middle: ['center', 'left', 'right'],
  amounts: ['right', 'center', 'left'],
  texts: ['left', 'right', 'center'],
} as const;
/** Bullets by the names that symbol fonts give them. */
const BULLETS = /[\uF0A7\uF0B7]/g;

type Content = Pick<SheetCell, 'lines'> & Partial<Pick<SheetCell, 'pictures'>>;

/** A cell of a table with that in it, unless told otherwise. */
export const sheetCell = ({ lines, pictures = [] }: Content, own: Partial<SheetCell>): SheetCell => ({
  ...around([...lines.flat(), ...pictures.map(({ picture }) => picture)]),
  ...{ row: 0, rows: 1, column: 0, columns: 1, indent: 0, align: 'left', isFree: false },
  ...{ lines, pictures, text: textOf(lines) },
  ...own,
});

/** What stands in a cell. */
export function contentOf(blocks: readonly Block[], pictures: ReadonlyMap<Figure, FigurePicture>): Content {
  const lines: PlacedWord[][] = [];
  const shown: SheetCell['pictures'][number][] = [];
  for (const block of blocks) {
    const picture = block.kind === 'figure' ? pictures.get(block) : undefined;
    if (picture) shown.push({ picture, text: labelOf([block]) });
    else lines.push(...linesIn(block).filter(({ length }) => length > 0));
  }
  return { lines, pictures: shown };
}

/** Row by row. */
export function inRows(cells: readonly SheetCell[], count: number): SheetCell[][] {
  const rows = Array.from({ length: count }, (): SheetCell[] => []);
  for (const cell of cells) rows[cell.row]?.push(cell);
  return rows;
}

function linesIn(block: Block): PlacedWord[][] {
  if (block.kind === 'figure' || block.kind === 'line') return [];
  if (block.kind !== 'paragraph') return [wordsIn([block])];
  const lines = block.lines.map(({ words }) => withoutLines(words));
  // Lines in the middle of a cell were broken where they had to be.
  const own = block.align === 'center' ? lines : [runningText(lines.map((words) => ({ words })))];
  const [first] = own[0] ?? [];
  return block.hasBullet && first ? [[{ ...first, text: '•' }, ...(own[0] ?? [])], ...own.slice(1)] : own;
}

/** Without the line of signs that others stand on, where something was filled in. */
const withoutLines = (words: readonly PlacedWord[]): PlacedWord[] =>
  words.filter(
    (word) =>
      !/^_+$/.test(word.text) || !words.some((other) => other !== word && overlapAcross(word, other) > word.size),
  );

/** Neighbours that look alike; the mark of a note is no digit of the number beside it. */
export const piecesOf = (words: readonly PlacedWord[]): { text: string; word: PlacedWord }[] =>
  runsOf(
    words.map((word) => {
      const script = word.script && SCRIPTS[word.script];
      const text = word.text.replace(BULLETS, '•');
      return { ...word, text: script ? text.replace(/\d/g, (digit) => script[Number(digit)] ?? '') : text };
    }),
  );

const textOf = (lines: SheetCell['lines']): string =>
  lines
    .map((words) => piecesOf(words).reduce((all, { text, word }) => all + (all && word.tab ? ' ' : '') + text, ''))
    .join('\n');

/** By the side at which most texts of a column line up; others stand in the middle of their cell, or where they begin. */
export function aligned(cells: SheetCell[], { columns, x1 }: Pick<Table, 'columns' | 'x1'>): SheetCell[] {
  const middleOf = (area: Pick<Area, 'x0' | 'x1'>): number => (area.x0 + area.x1) / 2;
  const placeOf = { left: ({ x0 }: Area) => x0, right: ({ x1: end }: Area) => end, center: middleOf };
  const isInMiddle = (cell: SheetCell): boolean =>
    near(
      middleOf(cell),
      middleOf({ x0: columns[cell.column] ?? 0, x1: columns[cell.column + cell.columns] ?? x1 }),
      SAME,
    );
  for (const at of columns.keys()) {
    const own = cells.filter(({ column, text }) => column === at && text);
    const first = Math.min(...own.map(({ x0 }) => x0));
    // Texts as wide as each other line up at all sides.
    const isAmount = own.filter(({ value }) => value).length * 2 > own.length;
    const sides = own.every(isInMiddle) ? ORDERS.middle : isAmount ? ORDERS.amounts : ORDERS.texts;
    const found = sides.map((side) => {
      const usual = median(own.filter((cell) => cell.columns === 1).map(placeOf[side]));
      return { side, there: own.filter((cell) => near(placeOf[side](cell), usual, SAME)) };
    });
    const { side, there } = found.reduce((best, other) => (other.there.length > best.there.length ? other : best));
    for (const cell of own) {
      cell.align = there.includes(cell) ? side : isInMiddle(cell) ? 'center' : 'left';
      cell.indent = cell.align === 'left' ? cell.x0 - first : 0;
    }
  }
  return cells;
}
