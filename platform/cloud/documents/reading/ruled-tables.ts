import { median } from '../usual-values';
import { heightOf, near } from './area';
import type { Area } from './area';
import { linesOf } from './lines';
import type { Things } from './parts';
import { levelArea } from './shapes';
import type { Shapes } from './shapes';
import { stepOf } from './steps';
import { columnsOf, withParts } from './table-columns';
import { runsOf } from './table-lines';
import { filled, tableOf } from './tables';
import type { DrawnTable, Edge, Filled, Read } from './tables';
import { CELLS, PARTS, TABLES } from './tolerances';

/** Tables with a line below each row, which may hold several lines of text or a picture; white parts their columns. */
export function ruledTables({ words, blocks }: Things, shapes: Shapes, read: Read): DrawnTable[] {
  const rules = shapes.across.map(levelArea).sort((a, b) => a.y0 - b.y0);
  const isLike = (rule: Area, last: Area): boolean =>
    near(rule.x0, last.x0, CELLS.aligned) && near(rule.x1, last.x1, CELLS.aligned);
  return runsOf(rules, isLike).flatMap((run) => {
    const [first, last] = [run[0], run.at(-1)];
    if (!first || !last || run.length <= TABLES.leastLines) return [];
    const isLevel = ({ x0, x1 }: Area): boolean => x0 > first.x0 - CELLS.padding && x1 < first.x1 + CELLS.padding;
    const lines = linesOf(words.filter(isLevel)).map(withParts);
    // The heads stand above the first line.
    const head = lines.findLast((line) => line.y0 + line.y1 < 2 * first.y0);
    const isHead = head && head.parts.length > 2 && first.y0 - head.y1 < heightOf(head) * TABLES.rowGap;
    const ys = [...(isHead ? [head.y0 - CELLS.overlap] : []), ...run.map(({ y0 }) => y0)].map(edgeAt);
    const isInside = ({ y0, y1 }: Area): boolean => y0 + y1 > 2 * (ys[0]?.at ?? 0) && y0 + y1 < 2 * last.y0;
    const texts = lines.filter(isInside);
    const level = blocks.filter((block) => isLevel(block) && isInside(block));
    const solid = [...texts.flatMap((line) => line.parts), ...level];
    const columns = columnsOf(solid, 0);
    const between = columns.slice(1).map(({ x0 }, index) => ((columns[index]?.x1 ?? x0) + x0) / 2);
    const xs = [first.x0, ...between, first.x1].map(edgeAt);
    const slots = ys
      .slice(1)
      .flatMap((_, row) => xs.slice(1).map((__, column) => ({ row, column, rows: 1, columns: 1 })));
    const own = { words: words.filter((word) => isLevel(word) && isInside(word)), blocks: level };
    const places = filled(slots, { xs, ys }, own);
    const rows = ys.slice(1).map((_, row) => places.filter((place) => place.row === row));
    const isOne = (row: readonly Filled[]): boolean => {
      const columnTexts = row.map((place) => linesOf(place.words)).filter((text) => text.length > 0);
      const size = median(row.flatMap((place) => place.words.map((word) => word.size)));
      const isLong = columnTexts.filter((text) => text.length > 1).length >= columnTexts.length * CELLS.leastFilled;
      return columnTexts.length > 1 && (!isLong || stepOf(columnTexts, size) <= PARTS.leastStep);
    };
    const isTall = places.some((place) => place.blocks.length > 0 || linesOf(place.words).length > 1);
    return columns.length > 2 && isTall && rows.every(isOne) ? [tableOf({ xs, ys }, places, shapes, read)] : [];
  });
}

const edgeAt = (at: number): Edge => ({ at, from: at, to: at });
