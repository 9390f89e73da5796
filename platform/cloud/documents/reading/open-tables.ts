import { around, heightOf, near } from './area';
import type { Area } from './area';
import type { Cell, Side, Stroke, Table } from './blocks';
import { withAlignments } from './cell-alignments';
import { groundOf } from './drawn-tables';
import type { Read } from './drawn-tables';
import type { Rule, Shape, Shapes } from './shapes';
import type { Column } from './table-columns';
import type { Rows } from './table-rows';
import { CELLS } from './tolerances';

/** Lines that belong to a table, and the table with them at the sides of its cells. */
/** A table that only the columns of its text show. */
export interface AlignedTable extends Area {
  columns: readonly Column[];
  /** The words of each row, by column. */
  rows: Rows;
}

interface OpenTable {
  table: Table;
  rules: Set<Rule>;
  /** What its cells stand on. */
  painted: Set<Shape>;
}

/** A table that only its texts show, with the lines that some of its rows and columns have. */
export function openTable(
  { columns, rows, ...text }: AlignedTable,
  { across, down, grounds }: Pick<Shapes, 'across' | 'down' | 'grounds'>,
  read: Read,
): OpenTable {
  const [rules, painted] = [new Set<Rule>(), new Set<Shape>()];
  const lines = rows.map((row) => around(row.flat()));
  const sides = [...columns.map((column, index) => sideBefore(column, columns[index - 1], rows, index)), text.x1];
  /** Half way to the next row, and as far above the first one and below the last. */
  const edges = [...lines, undefined].map((line, index) => {
    const above = lines[index - 1];
    if (line && above) return (above.y1 + line.y0) / 2;
    return line ? line.y0 : text.y1;
  });
  const strokeAt = (
    found: readonly Rule[],
    at: number,
    reach: number,
    from: number,
    to: number,
  ): Stroke | undefined => {
    const rule = found.find(
      (each) =>
        near(each.at, at, reach) && Math.min(each.to, to) - Math.max(each.from, from) > (to - from) * CELLS.leastStroke,
    );
    if (rule) rules.add(rule);
    return rule && { color: rule.color, thickness: rule.thickness };
  };
  const cellAt = (row: number, column: number, span: number): Cell => {
    const [x0 = 0, x1 = 0, y0 = 0, y1 = 0] = [sides[column], sides[column + span], edges[row], edges[row + 1]];
    const reachAt = (edge: number): number => {
      const [above, below] = [lines[edge - 1], lines[edge]];
      return above && below ? Math.max(1, (below.y0 - above.y1) / 2 + CELLS.overlap) : heightOf(above ?? below ?? text);
    };
    const strokes: [Side, Stroke | undefined][] = [
      ['top', row === 0 ? strokeAt(across, y0, reachAt(0), x0, x1) : undefined],
      ['bottom', strokeAt(across, y1, reachAt(row + 1), x0, x1)],
      ['left', strokeAt(down, x0, CELLS.padding, y0, y1)],
      ['right', column + span === columns.length ? strokeAt(down, x1, CELLS.padding, y0, y1) : undefined],
    ];
    const words = rows[row]?.[column] ?? [];
    const ground = groundOf({ x0, x1, y0, y1 }, grounds);
    if (ground) painted.add(ground);
    return {
      ...{ column, columns: span, rows: 1 },
      blocks: read({ words, blocks: [] }, { ...around(words), x0, x1 }),
      strokes: Object.fromEntries(strokes.filter(([, stroke]) => stroke)),
      ground: ground?.color,
    };
  };
  const table = rows.map((row, index) => {
    const cells: Cell[] = [];
    for (let column = 0; column < columns.length;) {
      const span = spanOf(row, column, sides);
      cells.push(cellAt(index, column, span));
      column += span;
    }
    return { cells, y0: edges[index] ?? 0, y1: edges[index + 1] ?? 0 };
  });
  const drawn = across.filter((rule) => rules.has(rule)).map(({ at }) => at);
  const [y0, y1] = [
    Math.min(text.y0, ...drawn.filter((at) => at < text.y1)),
    Math.max(text.y1, ...drawn.filter((at) => at > text.y0)),
  ];
  Object.assign(table[0] ?? {}, { y0 });
  Object.assign(table.at(-1) ?? {}, { y1 });
  const found: Table = { kind: 'table', ...text, y0, y1, columns: sides.slice(0, -1), rows: table };
  return { table: withAlignments(found), rules, painted };
}

/** In the white that all rows leave free, also those with larger letters, if there is any. */
function sideBefore({ x0 }: Column, last: Column | undefined, rows: AlignedTable['rows'], index: number): number {
  const gaps = rows.flatMap((row) => {
    const [left = [], right = []] = [row[index - 1], row[index]];
    return left.length > 0 && right.length > 0 ? [{ from: around(left).x1, to: around(right).x0 }] : [];
  });
  const [from, to] = [Math.max(...gaps.map((gap) => gap.from)), Math.min(...gaps.map((gap) => gap.to))];
  return from < to && gaps.length > 0 ? (from + to) / 2 : (x0 + (last?.x1 ?? x0)) / 2;
}

/** Over how many columns a text reaches, if nothing else stands there. */
function spanOf(row: AlignedTable['rows'][number], column: number, sides: readonly number[]): number {
  const words = row[column] ?? [];
  const { x1 }: Area = around(words);
  let span = 1;
  while (words.length > 0 && row[column + span]?.length === 0 && x1 > (sides[column + span] ?? Infinity) + 1) span += 1;
  return span;
}
