import type { Column } from './columns';
import { numberIn } from './numbers';
import type { Notation } from './numbers';
import type { SheetCell } from './rows';
import { textWidth } from './text-width';

/** Between the text and the sides of its cell. */
const MARGIN = 1.5;

/** As wide as on the page, and wide enough that nothing is cut or becomes “###”. In digits, as texts are. */
export function columnWidths(
  rows: readonly (readonly SheetCell[])[],
  columns: readonly Column[],
  notation: Notation,
  { digit, enlarged }: { digit: number; enlarged: (cell: SheetCell) => number },
): number[] {
  const widths = columns.map(({ x0, x1 }) => Math.max(2, (x1 - x0) / digit));
  const neededBy = (cell: SheetCell): number => {
    const longest = cell.isWrapped ? cell.text.split(/\s/) : [cell.text];
    return Math.max(...longest.map(textWidth)) * enlarged(cell) + Math.max(0, cell.indent ?? 0) / digit + MARGIN;
  };
  for (const row of rows) {
    const filled = row.filter(({ text }) => text).sort((a, b) => a.column - b.column);
    filled.forEach((cell, at) => {
      const { column, span, text, align, isInTable } = cell;
      // A text goes on over empty cells beside it; a number doesn't, and in a table it would cross lines.
      const isFree = !isInTable && align !== 'center' && !numberIn(text, notation);
      const to = isFree && align === 'left' ? filled[at + 1]?.column : column + span[0];
      if (to === undefined) return;
      // Two texts may share the cells between them.
      const before = isFree && align === 'right' ? filled[at - 1] : undefined;
      const from = isFree && align === 'right' ? (before?.column ?? 0) : column;
      const needed = neededBy(cell) + (before ? neededBy(before) : 0);
      const room = widths.slice(from, to).reduce((sum, width) => sum + width, 0);
      widths[to - 1] = (widths[to - 1] ?? 0) + Math.max(0, needed - room);
    });
  }
  return widths;
}
