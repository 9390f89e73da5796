import { around, near } from '../reading/area';
import { figuresIn, textOf, wordsIn } from '../reading/blocks';
import type { Block, Table } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import { runningText } from '../reading/paragraphs';
import { median } from '../usual-values';
import { columnsFor, sidesOf } from './sheet-columns';
import type { Placed } from './sheet-columns';
import { picturesOf } from './sheet-rows';
import type { SheetCell, SheetContext, SheetRow } from './sheet-rows';

/** In points: by how much texts may miss the side at which they are aligned. */
const SAME = 1;

/** The rows of a table, each of whose columns has one of the sheet; where it has several, its cells reach over them. */
export function tableRows(table: Table, context: SheetContext): SheetRow[] {
  const sides = sidesOf(table);
  const places = columnsFor(sides, context);
  const end = 1 + context.columns.findLastIndex(({ x0, x1 }) => (x0 + x1) / 2 < table.x1);
  const startOf = (column: number): number => places[column] ?? Math.max(end, (places.at(-1) ?? 0) + 1);
  // Excel shows a text beyond its cell only if that takes one column.
  const isOpen = table.rows.every(({ cells }) =>
    cells.every((cell) => !cell.ground && Object.keys(cell.strokes).length === 0),
  );
  const aligns = table.columns.map((_, column) => alignOf(table, column));
  return table.rows.map(({ y0, y1, cells }) => ({
    y0,
    y1,
    cells: cells.map((cell): SheetCell => {
      const [words, [first]] = [wordsIn(cell.blocks), cell.blocks];
      const [start, next] = [startOf(cell.column), startOf(cell.column + cell.columns)];
      return {
        column: isOpen && aligns[cell.column] === 'right' ? next - 1 : start,
        span: isOpen ? [1, 1] : [next - start, cell.rows],
        text: cellText(cell.blocks),
        words,
        align: first?.kind === 'paragraph' && first.align === 'center' ? 'center' : aligns[cell.column],
        isInTable: true,
        isWrapped: cell.blocks.length > 1 || (first?.kind === 'paragraph' && first.lines.length > 1),
        strokes: cell.strokes,
        ground: cell.ground ?? words[0]?.ground,
        pictures: picturesOf(figuresIn(cell.blocks), context),
      };
    }),
  }));
}

/** The side at which most texts of a column end alike; Excel knows where numbers and texts of one length belong. */
function alignOf({ rows }: Table, column: number): Placed['align'] {
  const areas = rows.flatMap(({ cells }) =>
    cells.flatMap((cell) =>
      cell.column === column && cell.columns === 1 && cell.blocks.length > 0 ? around(cell.blocks) : [],
    ),
  );
  const [left = 0, right = 0] = (['x0', 'x1'] as const).map((side) => {
    const usual = median(areas.map((area) => area[side]));
    return areas.filter((area) => near(area[side], usual, SAME)).length;
  });
  return right > left ? 'right' : left > right ? 'left' : undefined;
}

const cellText = (blocks: readonly Block[]): string =>
  blocks
    .flatMap((block) => {
      if (block.kind === 'figure' || block.kind === 'line') return [];
      return block.kind === 'paragraph' ? joinWords(runningText(block.lines)) : textOf([block]);
    })
    .join('\n');
