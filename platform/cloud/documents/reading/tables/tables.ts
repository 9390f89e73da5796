/*
 * Builds a table of blocks from the sides of a grid and the cells between them, with the strokes
 * and the ground of each cell. `filled` sorts words and blocks into cells by their middles;
 * `tableOf` then has `read` make blocks of each cell, while it looks along the four sides for
 * lines and behind the cell for painted shapes. Whatever the cells show gathers in one set, which
 * is complete when the table is returned. Alignment comes last, as it compares the finished cells
 * of a column.
 */
import { heightOf, near, overlapAcross, overlapDown, widthOf } from '../../area';
import type { Area } from '../../area';
import { withCells } from '../texts/blocks';
import type { Block, Cell, Stroke, Table } from '../texts/blocks';
import { middleOf } from './grids';
import type { Place, Side } from './grids';
import type { Word } from '../lines';
import type { Paragraph } from '../texts/paragraphs';
import type { Things } from './parts';
import type { Rule, Shape, Shapes } from '../pages/shapes';
import { CELLS } from '../tolerances';

export interface Filled extends Place, Things {}

/** Between the sides of columns and rows. */
export interface Cells {
  /**
   * From left to right, one more than there are columns: the first and the last are the sides of
   * the table itself.
   */
  xs: readonly Side[];
  ys: readonly Side[];
  /**
   * Their `row` and `column` are indices into these sides, not yet the numbers that the cells of
   * the finished table get.
   */
  places: readonly Filled[];
}

/** Makes blocks of what stands in this area. */
export type Read = (things: Things, area: Area) => Block[];

export interface DrawnTable {
  table: Table;
  /** The lines and grounds that its cells show. */
  drawn: Set<Rule | Shape>;
}

/** A table with these cells between its edges, whoever found them, and the lines and grounds that each has. */
export function tableOf(
  { xs, ys, places }: Cells,
  { across, down, grounds }: Pick<Shapes, 'across' | 'down' | 'grounds'>,
  read: Read,
): DrawnTable {
  const drawn = new Set<Rule | Shape>();
  const left = middleOf(xs[0]);
  const right = middleOf(xs.at(-1));
  /** Where a line ends between two sides, all of its cells draw their parts of it. */
  const isLoose = ({ from, to }: Rule): boolean =>
    [Math.max(from, left), Math.min(to, right)].some(
      (end) => !xs.some((side) => near(middleOf(side), end, CELLS.padding)),
    );
  // Adds the line that it finds to `drawn`. Neighbours may find the same one, which the set holds
  // once.
  const strokeAt = (rules: readonly Rule[], edge: Side | undefined, from: number, to: number): Stroke | undefined => {
    const partOf = (rule: Rule): Pick<Area, 'x0' | 'x1'> => ({
      x0: Math.max(rule.from, from),
      x1: Math.min(rule.to, to),
    });
    // A line across may be short, as its `part` can tell where it lies. One down never gets a
    // part, so it has to cover a share of the side. The arrays themselves are compared here: a
    // copy of `across` would be taken for lines down.
    const least = rules === across ? CELLS.padding : (to - from) * CELLS.leastStroke;
    // The line with the longest piece along this side wins. An edge from 100 to 102 takes a line
    // at 99.5, since 1 is allowed beyond both ends.
    const [rule] = rules
      .filter((each) => edge && each.at > edge.from - 1 && each.at < edge.to + 1 && widthOf(partOf(each)) > least)
      .sort((a, b) => widthOf(partOf(b)) - widthOf(partOf(a)));
    if (!rule) return undefined;
    drawn.add(rule);
    const { color, thickness } = rule;
    return { color, thickness, ...(rules === across && isLoose(rule) && { part: partOf(rule) }) };
  };
  // An edge at which no cell begins parts nothing.
  const starts = [...new Set(places.map(({ column }) => column))].sort((a, b) => a - b);
  // Columns are numbered anew by `starts`. If cells begin only at 0 and 2, that is [0, 2]: a cell
  // at 2 gets column 1, and one at 0 that took three columns takes two.
  const cellAt = (place: Filled): Cell => {
    const end = place.column + place.columns;
    const foot = place.row + place.rows;
    // Sides, unlike the numbers of the same names further out: strokes are sought over their whole
    // thickness, while the area ends at their middles.
    const left = xs[place.column];
    const right = xs[end];
    const top = ys[place.row];
    const bottom = ys[foot];
    const area = { x0: middleOf(left), x1: middleOf(right), y0: middleOf(top), y1: middleOf(bottom) };
    const strokes: [keyof Cell['strokes'], Stroke | undefined][] = [
      ['top', strokeAt(across, top, area.x0, area.x1)],
      ['right', strokeAt(down, right, area.y0, area.y1)],
      ['bottom', strokeAt(across, bottom, area.x0, area.x1)],
      ['left', strokeAt(down, left, area.y0, area.y1)],
    ];
    const behind = groundsOf(area, grounds);
    for (const ground of behind) drawn.add(ground);
    return {
      column: starts.indexOf(place.column),
      columns: starts.filter((column) => column >= place.column && column < end).length,
      rows: place.rows,
      blocks: read(place, area),
      strokes: Object.fromEntries(strokes.filter(([, stroke]) => stroke)),
      ground: behind[0]?.color,
    };
  };
  // Without the first side, index `row` gives the bottom of a row, and `ys[row]` its top. A row
  // where no cell begins stays, without cells, so that the `rows` of those above still count
  // right.
  const rows = ys.slice(1).map((bottom, row) => {
    const own = places.filter((place) => place.row === row).sort((a, b) => a.column - b.column);
    return { cells: own.map(cellAt), y0: middleOf(ys[row]), y1: middleOf(bottom) };
  });
  const area = { x0: middleOf(xs[0]), x1: middleOf(xs.at(-1)), y0: middleOf(ys[0]), y1: middleOf(ys.at(-1)) };
  const columns = starts.map((column) => middleOf(xs[column]));
  return { table: withAlignments({ kind: 'table', ...area, columns, rows }), drawn };
}

/** These cells with what stands in them. */
export function filled(
  places: readonly Place[],
  { xs, ys }: Pick<Cells, 'xs' | 'ys'>,
  { words, blocks }: Things,
): Filled[] {
  // Counts the inner sides up to the middle of a thing. With sides at 0, 100 and 200, one from 90
  // to 130 has its middle at 110 and gets slot 1. What reaches out of the table falls into the
  // first or last slot.
  const slotOf = (edges: readonly Side[], from: number, to: number): number =>
    edges.slice(1, -1).filter((edge) => 2 * middleOf(edge) <= from + to).length;
  const slots = new Map(
    [...words, ...blocks].map((thing) => [
      thing,
      [slotOf(ys, thing.y0, thing.y1), slotOf(xs, thing.x0, thing.x1)] as const,
    ]),
  );
  return places.map((place) => {
    const isHere = (thing: Word | Block): boolean => {
      // A place at column 1 that takes two columns holds slots 1 and 2.
      const [row = 0, column = 0] = slots.get(thing) ?? [];
      const down = row - place.row;
      const across = column - place.column;
      return down >= 0 && down < place.rows && across >= 0 && across < place.columns;
    };
    return { ...place, words: words.filter(isHere), blocks: blocks.filter(isHere) };
  });
}

/** What was painted last behind most of it, maybe line by line. */
function groundsOf(cell: Area, grounds: readonly Shape[]): Shape[] {
  // Across, each ground must cover over half of the cell by itself; down, any overlap will do, as
  // heights are added up below.
  const behind = grounds.filter(
    (ground) => overlapAcross(ground, cell) > widthOf(cell) / 2 && overlapDown(ground, cell) > 0,
  );
  // The last painted comes first, with all others of its colour: three stripes of 10 count as 30.
  // If they are too low together, the colour painted before gets its turn.
  const alike = behind.toReversed().map(({ color }) => behind.filter((ground) => ground.color === color));
  const heightIn = (own: readonly Shape[]): number => own.reduce((sum, ground) => sum + overlapDown(ground, cell), 0);
  return alike.find((own) => heightIn(own) > heightOf(cell) * CELLS.leastGround) ?? [];
}

/** Where a text would stand in line with others. */
const sidesOf = ({ x0, x1 }: Pick<Area, 'x0' | 'x1'>) => ({ left: x0, right: x1, center: (x0 + x1) / 2 });

type Alignment = keyof ReturnType<typeof sidesOf>;
const ALIGNMENTS: readonly Alignment[] = ['left', 'right', 'center'];

const textsIn = ({ blocks }: Cell): Paragraph[] => blocks.filter((block) => block.kind === 'paragraph');

/** Aligns the lines in the cells: as they line up with most of their column, or else by the white at both sides. */
export function withAlignments(table: Table): Table {
  // The right side of the table closes the last column, so that the white behind it can be
  // measured too.
  const sides = [...table.columns, table.x1];
  const texts = sides.map((_, column) =>
    table.rows.flatMap(({ cells }) =>
      cells
        .filter((cell) => cell.column === column && cell.columns === 1)
        .flatMap((cell) => textsIn(cell).map(sidesOf)),
    ),
  );
  const alignmentOf = (text: Paragraph, { column, columns }: Cell): Alignment => {
    const others = columns === 1 ? (texts[column] ?? []) : [];
    const own = sidesOf(text);
    const counts = ALIGNMENTS.map(
      (side) => others.filter((other) => near(other[side], own[side], CELLS.aligned)).length,
    );
    // The text counts itself, so 2 means that one other agrees. Counts of 3, 1 and 1 give left;
    // with 3, 1 and 3, left and center tie, and the white decides.
    const [shared, ...more] = ALIGNMENTS.filter((_, index) => counts[index] === Math.max(2, ...counts));
    if (shared && more.length === 0) return shared;
    const left = text.x0 - (sides[column] ?? 0);
    const right = (sides[column + columns] ?? 0) - text.x1;
    // A text that begins close to the left side counts as left even with less white behind it,
    // unless its first word has a digit: numbers may fill their cell from the right.
    const isAtLeft = left < right || (left < CELLS.padding && !/\d/.test(text.lines[0]?.words[0]?.text ?? ''));
    return near(left, right, CELLS.aligned) && left > CELLS.aligned ? 'center' : isAtLeft ? 'left' : 'right';
  };
  /** Several paragraphs are aligned like a running text, unless all of them are in another way. */
  const aligned = (cell: Cell): Cell => {
    const lines = textsIn(cell).filter((text) => text.lines.length === 1);
    const [align, ...others] = new Set(lines.map((line) => alignmentOf(line, cell)));
    // An empty cell has no `align`, and a text of several lines or another kind of block makes the
    // lengths differ: such cells stay as they are.
    const isAlike = align && others.length === 0 && lines.length === cell.blocks.length;
    return isAlike ? { ...cell, blocks: lines.map((line) => ({ ...line, align })) } : cell;
  };
  return withCells(table, aligned);
}
