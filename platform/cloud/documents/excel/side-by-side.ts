import { around, heightOf, overlapAcross, overlapDown } from '../reading/area';
import type { Area } from '../reading/area';
import type { Chart } from './charts';
import { ROW_HEIGHT } from './sheet-rows';
import type { SheetCell, SheetRow } from './sheet-rows';

/** A table, a chart or a line of text, with the place that it has on the page. */
export interface Block extends Area {
  /** Of its letters. */
  size: number;
  rows: SheetRow[];
  isTable?: boolean;
}

/** A table to the right of another stands there in the sheet as well, with an empty column between them. */
export function besideEachOther(blocks: readonly Block[]): Block[] {
  const result: Block[] = [];
  for (const block of blocks) {
    const left = result.at(-1);
    const isBeside =
      left?.isTable &&
      overlapAcross(left, block) < 0 &&
      overlapDown(left, block) > Math.min(heightOf(left), heightOf(block)) / 2;
    const chart = block.rows[0]?.chart;
    const row = left && Math.max(0, Math.floor(((block.y0 - left.y0) / heightOf(left)) * left.rows.length));
    if (left && row !== undefined && isBeside && chart && hasRoom(left.rows.slice(row), chart)) {
      left.rows.splice(row, 1, { cells: [], ...left.rows[row], chart });
    } else if (!left || !isBeside || !block.isTable) result.push(block);
    else result.splice(-1, 1, left.x0 < block.x0 ? beside(left, block) : beside(block, left));
  }
  return result;
}

/** Whether a chart ends before the rows do that it stands beside. */
const hasRoom = (rows: readonly SheetRow[], chart: Chart): boolean =>
  rows.every((row) => !row.chart) && rows.length * ROW_HEIGHT > heightOf(chart);

function beside(left: Block, right: Block): Block {
  const width = Math.max(...left.rows.map(({ cells }) => cells.length)) + 1;
  const rows = Array.from({ length: Math.max(left.rows.length, right.rows.length) }, (_, index): SheetRow => {
    const [cells = [], other] = [left.rows[index]?.cells, right.rows[index]?.cells];
    const room = Array.from({ length: width - cells.length }, (): SheetCell => ({ text: '', isBold: false }));
    return { cells: other ? [...cells, ...room, ...other] : cells };
  });
  return { ...left, ...around([left, right]), rows };
}
