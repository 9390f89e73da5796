import { around } from '../reading/area';
import type { Area } from '../reading/area';
import { wordsIn } from '../reading/blocks';
import type { Cell, Row } from '../reading/blocks';
import { linesOf } from '../reading/lines';
import { textLine } from '../reading/text-lines';
import type { TextLine } from '../reading/text-lines';
import { sum } from '../usual-values';

/** No cell has two amounts: the lines of such a row are rows, each with what stands beside its amount. */
export function withSingleAmounts(row: Row, columns: number, isAmount: (line: TextLine) => boolean): Row[] {
  const isLine = ({ blocks }: Cell): boolean =>
    blocks.length < 2 && blocks.every((block) => block.kind === 'paragraph' && block.lines.length === 1);
  if (row.cells.every(isLine)) return [row];
  const isWhole = sum(row.cells.map((cell) => cell.columns)) === columns && row.cells.every((cell) => cell.rows === 1);
  if (!isWhole || row.cells.some(({ blocks }) => blocks.some(({ kind }) => kind === 'figure'))) return [row];
  const texts = row.cells.map(({ blocks }) => linesOf(wordsIn(blocks)).map((line) => textLine(line, around(blocks))));
  const [amounts] = texts
    .filter((lines) => lines.length > 1 && lines.every(isAmount))
    .sort((a, b) => b.length - a.length);
  if (!amounts) return [row];
  const edges = amounts.slice(1).map((line, at) => (middleOf(line) + middleOf(amounts[at] ?? line)) / 2);
  return [...edges, row.y1].map((y1, at) => {
    const y0 = edges[at - 1] ?? row.y0;
    const isHere = (line: TextLine): boolean =>
      (at === 0 || middleOf(line) >= y0) && (at === edges.length || middleOf(line) < y1);
    const cells = row.cells.map((cell, index): Cell => {
      const { top, bottom, ...strokes } = cell.strokes;
      const [block] = cell.blocks;
      const align = block?.kind === 'paragraph' ? block.align : 'left';
      const lines = (texts[index] ?? []).filter(isHere);
      return {
        ...cell,
        blocks: lines.map((line) => ({ kind: 'paragraph', ...around([line]), lines: [line], align, hasBullet: false })),
        strokes: { ...strokes, ...(top && at === 0 && { top }), ...(bottom && at === edges.length && { bottom }) },
      };
    });
    return { y0, y1, cells };
  });
}

const middleOf = ({ y0, y1 }: Area): number => (y0 + y1) / 2;
