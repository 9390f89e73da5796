import type { Area } from '../reading/area';
import type { Block } from '../reading/blocks';

/** A block, and what is around it in its column, in points. */
export interface PlacedBlock {
  block: Block;
  /** The white above it; less than none where the boxes of lines overlap. */
  gap: number;
  /** The sides of the column. */
  left: number;
  right: number;
}

/** Whether it takes room in its column, as texts that run up or down don't. */
export const isLevel = ({ block }: Pick<PlacedBlock, 'block'>): boolean => block.kind !== 'turned';

/** The blocks of a column that begins at `top`. */
export function placedBlocks(
  blocks: readonly Block[],
  { x0, x1 }: Pick<Area, 'x0' | 'x1'>,
  top: number,
): PlacedBlock[] {
  let above = top;
  return blocks.map((block) => {
    // A text on its side moves with what its middle stands beside.
    const y0 = isLevel({ block }) ? block.y0 : (block.y0 + block.y1) / 2;
    const placed = { block, gap: y0 - above, left: x0, right: x1 };
    if (isLevel({ block })) above = Math.max(above, block.y1);
    return placed;
  });
}
