import { around, heightOf } from '../area';
import type { Area } from '../area';
import type { Block } from '../reading/texts/blocks';
import type { PageTree } from '../reading/tree/document-tree';
import { pitchOf } from './laid-paragraph';
import type { TextBox } from './text-boxes';

/** A block, and what is around it in its column, in points. */
export interface PlacedBlock {
  block: Block;
  /** The white above it; less than none where the boxes of lines overlap. */
  gap: number;
  /** The sides of the column. */
  left: number;
  right: number;
  /** Where it ends on the page, as Word draws it. */
  end: number;
}

/** The least height of a paragraph, in points. */
const LEAST_HEIGHT = 1;
/** By how much lines may overlap, in heights of them: some fonts claim more room than their lines have. */
const MAX_OVERLAP = 0.3;

/**
 * The blocks of a column that begins at `top`. Each stands as far below the one above as Word needs to draw it where it
 * stood: what had to move down moves nothing that has white above it.
 */
export function placedBlocks(
  blocks: readonly Block[],
  { x0, x1 }: Pick<Area, 'x0' | 'x1'>,
  top: number,
): PlacedBlock[] {
  let above = top;
  return blocks.map((block) => {
    const gap = Math.max(leastGap(block), block.y0 - above);
    above += gap + heightOf(block);
    return { block, gap, left: x0, right: x1, end: above };
  });
}

/** Above tables and lines stands a paragraph of its own. */
function leastGap(block: Block): number {
  if (block.kind !== 'paragraph') return block.kind === 'figure' ? 0 : LEAST_HEIGHT;
  return -MAX_OVERLAP * heightOf(block.lines[0] ?? block);
}

/** Those of a box that stands by itself, and where it begins: lines are written at the foot of the room that they take. */
export function blocksInBox(box: TextBox): Area & { blocks: PlacedBlock[] } {
  const [first] = box;
  const area = around(box);
  const [height, pitch] =
    first?.kind === 'paragraph' ? [heightOf(first.lines[0] ?? first), pitchOf(first)] : [0, LEAST_HEIGHT];
  const y0 = area.y0 - (pitch && pitch - height);
  const blocks = placedBlocks(box, area, y0);
  return { ...area, y0, y1: blocks.at(-1)?.end ?? y0, blocks };
}

/** All of a page from top to bottom: what stands in columns beside each other becomes a row of cells. */
export const levelBlocks = ({ parts }: PageTree): Block[] =>
  parts.flatMap((columns): readonly Block[] => {
    const [first, ...others] = columns;
    if (!first || others.length === 0) return first?.blocks ?? [];
    const cells = columns.map(({ blocks }, column) => ({ blocks, column, columns: 1, rows: 1, strokes: {} }));
    const area = around(columns.flatMap(({ blocks }) => blocks));
    const sides = columns.map(({ x0 }, column) => (column === 0 ? area.x0 : x0));
    return [{ kind: 'table', ...area, columns: sides, rows: [{ ...area, cells }], isLayout: true }];
  });
