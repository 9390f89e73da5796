import { near } from './area';
import type { Area } from './area';
import type { Cell, Table } from './blocks';
import type { Paragraph } from './paragraphs';
import { CELLS } from './tolerances';

/** How far the middle, the left and the right side of a text are from where they would be. */
const sidesOf = ({ x0, x1 }: Pick<Area, 'x0' | 'x1'>) => ({ left: x0, center: (x0 + x1) / 2, right: x1 });

type Alignment = keyof ReturnType<typeof sidesOf>;
const ALIGNMENTS: readonly Alignment[] = ['left', 'right', 'center'];

/** Aligns the lines in the cells: as they line up with those above and below, or else by the white at both sides. */
export function withAlignments(table: Table): Table {
  const sides = [...table.columns, table.x1];
  const texts = sides.map((_, column) =>
    table.rows.map(({ cells }) =>
      cells
        .filter((cell) => cell.column === column && cell.columns === 1)
        .flatMap(({ blocks }) => blocks.filter((block): block is Paragraph => block.kind === 'paragraph')),
    ),
  );
  /** The alignment that most of these texts share with one, if only one does. */
  const sharedBy = (text: Paragraph, others: readonly Paragraph[]): Alignment | undefined => {
    const counts = ALIGNMENTS.map((alignment) => {
      const at = sidesOf(text)[alignment];
      return others.filter((other) => near(sidesOf(other)[alignment], at, CELLS.aligned)).length;
    });
    const most = Math.max(...counts);
    const fitting = ALIGNMENTS.filter((_, index) => counts[index] === most);
    return most > 1 && fitting.length === 1 ? fitting[0] : undefined;
  };
  const alignmentOf = (text: Paragraph, row: number, { column, columns }: Cell): Alignment => {
    const own = columns === 1 ? (texts[column] ?? []) : [];
    const around = own.slice(Math.max(0, row - CELLS.neighbours), row + CELLS.neighbours + 1);
    const [left, right] = [text.x0 - (sides[column] ?? 0), (sides[column + columns] ?? 0) - text.x1];
    const isAtLeft = left < right || (left < CELLS.padding && !/\d/.test(text.lines[0]?.words[0]?.text ?? ''));
    const byWhite = near(left, right, CELLS.aligned) && left > CELLS.aligned ? 'center' : isAtLeft ? 'left' : 'right';
    return sharedBy(text, own.flat()) ?? sharedBy(text, around.flat()) ?? byWhite;
  };
  const rows = table.rows.map((row, index) => ({
    ...row,
    cells: row.cells.map((cell) => ({
      ...cell,
      blocks: aligned(cell, (text) => alignmentOf(text, index, cell)),
    })),
  }));
  return { ...table, rows };
}

/** Several paragraphs are aligned like a running text, unless all of them are in another way. */
function aligned({ blocks }: Cell, alignmentOf: (text: Paragraph) => Alignment): Cell['blocks'] {
  const lines = blocks.filter((block): block is Paragraph => block.kind === 'paragraph' && block.lines.length === 1);
  const [alignment, ...others] = new Set(lines.map(alignmentOf));
  if (!alignment || others.length > 0 || lines.length < blocks.length) return blocks;
  return lines.map((line) => ({ ...line, align: alignment }));
}
