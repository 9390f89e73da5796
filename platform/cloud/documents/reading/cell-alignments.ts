import { near } from './area';
import type { Area } from './area';
import type { Cell, Table } from './blocks';
import type { Paragraph } from './paragraphs';
import { CELLS } from './tolerances';

/** Where a text would stand in line with others. */
const sidesOf = ({ x0, x1 }: Pick<Area, 'x0' | 'x1'>) => ({ left: x0, right: x1, center: (x0 + x1) / 2 });

type Alignment = keyof ReturnType<typeof sidesOf>;
const ALIGNMENTS: readonly Alignment[] = ['left', 'right', 'center'];

const textsIn = ({ blocks }: Cell): Paragraph[] => blocks.filter((block) => block.kind === 'paragraph');

/** Aligns the lines in the cells: as they line up with most of their column, or else by the white at both sides. */
export function withAlignments(table: Table): Table {
  const sides = [...table.columns, table.x1];
  const texts = sides.map((_, column) =>
    table.rows.flatMap(({ cells }) =>
      cells.filter((cell) => cell.column === column && cell.columns === 1).flatMap(textsIn),
    ),
  );
  const alignmentOf = (text: Paragraph, { column, columns }: Cell): Alignment => {
    const others = columns === 1 ? (texts[column] ?? []) : [];
    const counts = ALIGNMENTS.map(
      (side) => others.filter((other) => near(sidesOf(other)[side], sidesOf(text)[side], CELLS.aligned)).length,
    );
    const [shared, ...more] = ALIGNMENTS.filter((_, index) => counts[index] === Math.max(2, ...counts));
    if (shared && more.length === 0) return shared;
    const [left, right] = [text.x0 - (sides[column] ?? 0), (sides[column + columns] ?? 0) - text.x1];
    const isAtLeft = left < right || (left < CELLS.padding && !/\d/.test(text.lines[0]?.words[0]?.text ?? ''));
    return near(left, right, CELLS.aligned) && left > CELLS.aligned ? 'center' : isAtLeft ? 'left' : 'right';
  };
  /** Several paragraphs are aligned like a running text, unless all of them are in another way. */
  const aligned = (cell: Cell): Cell => {
    const lines = textsIn(cell).filter((text) => text.lines.length === 1);
    const [align, ...others] = new Set(lines.map((line) => alignmentOf(line, cell)));
    const isAlike = align && others.length === 0 && lines.length === cell.blocks.length;
    return isAlike ? { ...cell, blocks: lines.map((line) => ({ ...line, align })) } : cell;
  };
  return { ...table, rows: table.rows.map((row) => ({ ...row, cells: row.cells.map(aligned) })) };
}
