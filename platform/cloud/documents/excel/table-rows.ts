import { figuresIn, textOf, wordsIn } from '../reading/blocks';
import type { Block, Cell, Table } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import { runningText } from '../reading/paragraphs';
import { mostFrequent } from '../usual-values';
import { placesFor } from './columns';
import { picturesOf } from './rows';
import type { SheetCell, SheetContext, SheetRow } from './rows';

/** In points: between a number and the text in the next column. */
const GAP = 8;

/** Each column of the table has one of the sheet; where it is wider than that, its cells reach over several. */
export function tableRows(table: Table, { columns, pictures }: SheetContext): SheetRow[] {
  const aligns = table.columns.map((_, column) => alignOf(table, column));
  const sides = table.columns.map((x0, at) => ({ x0, x1: table.columns[at + 1] ?? table.x1, count: 1 }));
  const places = placesFor(
    sides.map((side, at) => ({ ...side, align: aligns[at] === 'right' && at > 0 ? 'right' : 'left' })),
    columns,
  );
  const end =
    Math.max(
      places.at(-1) ?? 0,
      columns.findLastIndex(({ x0, x1 }) => (x0 + x1) / 2 < table.x1),
    ) + 1;
  const startOf = (column: number): number => (columns[0]?.index ?? 0) + (places[column] ?? end);
  return table.rows.map(({ y0, y1, cells }, row) => ({
    ...{ y0, y1, isContinued: row > 0 },
    cells: cells.map((cell): SheetCell => {
      const [text, start] = [cellText(cell.blocks), startOf(cell.column)];
      const lines = cell.blocks.flatMap((block) => (block.kind === 'paragraph' ? block.lines : []));
      const words = wordsIn(cell.blocks);
      return {
        ...{ column: start, span: [startOf(cell.column + cell.columns) - start, cell.rows], text, words },
        align: cell.columns === 1 ? aligns[cell.column] : sideOf(cell),
        indent: aligns[cell.column] === 'left' && aligns[cell.column - 1] === 'right' ? GAP : 0,
        isInTable: true,
        isWrapped: lines.length > 1 || text.includes('\n'),
        strokes: cell.strokes,
        ground: cell.ground ?? words[0]?.ground,
        pictures: picturesOf(figuresIn(cell.blocks), pictures),
      };
    }),
  }));
}

const sideOf = ({ blocks: [first] }: Cell): SheetCell['align'] =>
  first?.kind === 'paragraph' && first.align !== 'justified' ? first.align : undefined;

/** The texts and numbers of a column stand below each other, as most of them do on the page. */
function alignOf({ rows }: Table, column: number): SheetCell['align'] {
  const counts = new Map<SheetCell['align'], number>();
  for (const cell of rows.flatMap(({ cells }) => cells)) {
    const side = cell.column === column && cell.columns === 1 ? sideOf(cell) : undefined;
    if (side) counts.set(side, (counts.get(side) ?? 0) + 1);
  }
  return mostFrequent(counts);
}

const cellText = (blocks: readonly Block[]): string =>
  blocks
    .flatMap((block) => {
      if (block.kind === 'figure' || block.kind === 'line') return [];
      return block.kind === 'paragraph' ? joinWords(runningText(block.lines)) : textOf([block]);
    })
    .join('\n');
