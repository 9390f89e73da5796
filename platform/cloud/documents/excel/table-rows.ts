import { around, near } from '../reading/area';
import type { Area } from '../reading/area';
import { figuresIn, textOf, wordsIn } from '../reading/blocks';
import type { Block, Cell, Table } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import { runningText } from '../reading/paragraphs';
import { median, mostFrequent } from '../usual-values';
import { placesFor } from './columns';
import { picturesOf } from './rows';
import type { SheetCell, SheetContext, SheetRow } from './rows';

/** In points, as the next: between a number and the text in the next column. */
const GAP = 8;
/** By how much texts may miss the side at which they are aligned. */
const SAME = 1;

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

/** The side at which most texts of a column end alike; where all are of one length, the white around them tells. */
function alignOf({ rows }: Table, column: number): SheetCell['align'] {
  const own = rows.flatMap(({ cells }) =>
    cells.filter((cell) => cell.column === column && cell.columns === 1 && cell.blocks.length > 0),
  );
  const areas = own.map(({ blocks }) => around(blocks));
  const places = {
    right: ({ x1 }: Area) => x1,
    left: ({ x0 }: Area) => x0,
    center: ({ x0, x1 }: Area) => (x0 + x1) / 2,
  };
  const counts = (['right', 'left', 'center'] as const).map((side) => {
    const usual = median(areas.map(places[side]));
    return [side, areas.filter((area) => near(places[side](area), usual, SAME)).length] as const;
  });
  return new Set(counts.map(([, count]) => count)).size > 1 ? mostFrequent(new Map(counts)) : own[0] && sideOf(own[0]);
}

const cellText = (blocks: readonly Block[]): string =>
  blocks
    .flatMap((block) => {
      if (block.kind === 'figure' || block.kind === 'line') return [];
      return block.kind === 'paragraph' ? joinWords(runningText(block.lines)) : textOf([block]);
    })
    .join('\n');
