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
  for (const row of rows) {
    const filled = row.filter(({ text }) => text).sort((a, b) => a.column - b.column);
    filled.forEach((cell, at) => {
      const { column, span, text, align, isInTable, isWrapped, indent = 0 } = cell;
      const [before, next] = [filled[at - 1], filled[at + 1]];
      // A text goes on over empty cells beside it; a number doesn't, and in a table it would cross lines.
      const isFree = !isInTable && align !== 'center' && !numberIn(text, notation);
      const from = isFree && align === 'right' ? (before ? before.column + before.span[0] : 0) : column;
      const to = isFree && align === 'left' ? next?.column : column + span[0];
      if (to === undefined) return;
      const longest = isWrapped ? text.split(/\s/) : [text];
      const needed = Math.max(...longest.map(textWidth)) * enlarged(cell) + Math.max(0, indent) / digit + MARGIN;
      const room = widths.slice(from, to).reduce((sum, width) => sum + width, 0);
      widths[to - 1] = (widths[to - 1] ?? 0) + Math.max(0, needed - room);
    });
  }
  return widths;
}
