import { blankWidth } from '../placed/letter-widths';
import { around, heightOf, near, overlapAcross } from '../reading/area';
import type { Area } from '../reading/area';
import { wordsIn } from '../reading/blocks';
import type { Block, Cell, Table } from '../reading/blocks';
import { SCRIPTS } from '../reading/lines';
import { runningText, runsOf } from '../reading/paragraphs';
import type { PlacedWord } from '../reading/text-lines';
import { median } from '../usual-values';
import type { White } from './cuts';
import type { Notation } from './numbers';
import { valuesIn } from './values';
import type { CellValue } from './values';

/** What one cell says. */
export interface SheetText extends Area {
  text: string;
  /** As they were broken on purpose; Excel breaks the others. */
  lines: readonly (readonly PlacedWord[])[];
  align: 'left' | 'center' | 'right';
  value?: CellValue | undefined;
  /** In a table: the white beside its cell, and what is drawn around that. */
  cell?: Pick<Cell, 'strokes' | 'ground'> & { left: White; right: White; height: 'top' | 'center' | 'bottom' };
}

/** In points: how far the side of a column may move from where it is drawn, so that tables below each other share it. */
const SLACK = 6;
/** In points: between a text and the side of its cell. */
const PADDING = 2;
/** In points: texts of a column that begin or end at nearly the same place do so in the sheet. */
const SAME = 3;
/** How much more white is at one side of a text, above or below, if it doesn't stand in the middle. */
const FAR = 4;
/** In points: a higher text begins at the top. */
const LONG = 60;
/** Bullets by the names that symbol fonts give them. */
const BULLETS = /[\uF0A7\uF0B7]/g;

/** A text in pieces that look alike, with as much white before those that stand apart as on the page. */
export function piecesOf(lines: SheetText['lines']): { text: string; word: PlacedWord }[] {
  return lines.flatMap((words, line) => {
    const own = words.map((word) => asWritten(word));
    return runsOf(own).map(({ text, word }, at) => {
      const gap = word.x0 - (own[own.indexOf(word) - 1]?.x1 ?? word.x0);
      const white = at > 0 && word.tab ? ' '.repeat(Math.max(1, Math.round(gap / blankWidth(word)))) : '';
      return { text: (at === 0 && line > 0 ? '\n' : white) + text, word };
    });
  });
}

/** Without the line of signs that others stand on, where something was filled in. */
export const withoutLines = (words: readonly PlacedWord[]): PlacedWord[] =>
  words.filter(
    (word) =>
      !/^_+$/.test(word.text) || !words.some((other) => other !== word && overlapAcross(word, other) > word.size),
  );

/** The mark of a note is no digit of the number beside it. */
function asWritten({ script, ...word }: PlacedWord): PlacedWord {
  const text = word.text.replace(BULLETS, '•');
  if (!script) return { ...word, text };
  if (!/^\d+$/.test(text)) return { ...word, text, script };
  return { ...word, text: text.replace(/\d/g, (digit) => SCRIPTS[script][Number(digit)] ?? '') };
}

export const textOf = (lines: SheetText['lines']): string =>
  piecesOf(lines)
    .map(({ text }) => text)
    .join('');

type Placed = SheetText & { cell: NonNullable<SheetText['cell']>; column: number; count: number };

/** What the cells of a table say, each in its row. */
export function tableTexts({ rows, columns, x1 }: Table, areas: readonly Area[], notation: Notation): SheetText[] {
  const sides = sidesOf({ rows, columns, x1 });
  const texts = rows.map(({ cells, y0: top }, at) =>
    cells.map(({ column, columns: count, ...cell }): Placed => {
      const [left, right] = [sides[column], sides[column + count]] as [White, White];
      const lines = linesIn(cell.blocks);
      const own = lines.length > 0 ? around(lines.flat()) : { x0: left.at, x1: right.at, y0: 0, y1: 0 };
      const [above, below] = [own.y0 - top, (rows[at + cell.rows - 1]?.y1 ?? 0) - own.y1];
      const height = above > FAR * below ? 'bottom' : below > FAR * above || heightOf(own) > LONG ? 'top' : 'center';
      const [y0, y1] = [areas[at]?.y0 ?? 0, areas[at + cell.rows - 1]?.y1 ?? 0];
      return {
        ...own,
        y0,
        y1,
        lines,
        align: 'left',
        column,
        count,
        text: textOf(lines),
        cell: { ...cell, left, right, height },
      };
    }),
  );
  const values = valuesIn(texts, notation);
  for (const at of columns.keys()) align(texts.flat().filter(({ column, text }) => column === at && text));
  return texts.flat().map((text) => ({ ...text, value: values.get(text) }));
}

/** By the side at which most texts of a column line up; others stand in the middle of their cell, or where they begin. */
function align(texts: readonly Placed[]): void {
  const middleOf = ({ x0, x1 }: Area): number => (x0 + x1) / 2;
  const found = (['left', 'right', 'center'] as const).map((side) => {
    const placeOf = { left: ({ x0 }: Area) => x0, right: ({ x1 }: Area) => x1, center: middleOf }[side];
    const usual = median(texts.filter(({ count }) => count === 1).map(placeOf));
    return { side, usual, there: texts.filter((text) => near(placeOf(text), usual, SAME)) };
  });
  const isInMiddle = (text: Placed): boolean => near(2 * middleOf(text), text.cell.left.at + text.cell.right.at, SAME);
  const most = Math.max(...found.map(({ there }) => there.length));
  const best = found.filter(({ there }) => there.length === most);
  // Texts as wide as each other line up at all sides.
  const { side, usual, there } = (texts.every(isInMiddle) ? best.at(-1) : best[0]) ?? {
    side: 'left',
    usual: 0,
    there: [],
  };
  for (const text of texts) {
    text.align = there.includes(text) ? side : isInMiddle(text) ? 'center' : 'left';
    if (side === 'left' && there.includes(text)) text.x0 = usual;
  }
}

/** The white around each column: where it is drawn, or between the texts beside it; an open table has no outer sides. */
export function sidesOf({ rows, columns, x1 }: Pick<Table, 'rows' | 'columns' | 'x1'>): White[] {
  const cells = rows.flatMap((row) => row.cells);
  const isDrawn = cells.some(({ strokes, ground }) => !!ground || Object.keys(strokes).length > 0);
  const ends = [...columns, x1];
  return ends.map((side, at): White => {
    const before = cells.flatMap((cell) => (cell.column + cell.columns === at ? cell.blocks : []));
    const behind = cells.flatMap((cell) => (cell.column === at ? cell.blocks : []));
    const [end, start] = [around(wordsIn(before)).x1, around(wordsIn(behind)).x0];
    // Nor does it move further than half of a narrow column.
    const slack = Math.min(SLACK, ...[ends[at - 1], ends[at + 1]].map((next = -Infinity) => Math.abs(next - side) / 3));
    if (end > start || (isDrawn && (end > side || start < side)))
      return { from: side - slack / 2, to: side + slack / 2, at: side };
    if (isDrawn) return { from: Math.max(end, side - slack), to: Math.min(start, side + slack), at: side };
    const isAtRight =
      before.filter((block) => block.kind === 'paragraph' && block.align === 'right').length * 2 > before.length;
    return { from: end, to: start, at: at > 0 && (isAtRight || start === Infinity) ? end + PADDING : start - PADDING };
  });
}

function linesIn(blocks: readonly Block[]): PlacedWord[][] {
  return blocks.flatMap((block): PlacedWord[][] => {
    if (block.kind === 'figure' || block.kind === 'line') return [];
    if (block.kind !== 'paragraph') return [wordsIn([block])];
    const lines = block.lines.map(({ words }) => withoutLines(words));
    // Lines in the middle of a cell were broken where they had to be.
    return block.align === 'center' ? lines : [runningText(lines.map((words) => ({ words })))];
  });
}
