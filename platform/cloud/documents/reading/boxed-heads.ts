/*
 * Extends a grid that has only one row of boxes by the rows of text right below it. The lines up
 * to the next block or drawn line are sorted into the columns of the boxes and read as rows, and
 * rules without thickness become the borders between their cells. The grid comes back unchanged if
 * it has more rows already, too few columns or no fitting lines below.
 */
import { median } from '../usual-values';
import { around, heightOf, near, runsOf } from './area';
import type { Area } from './area';
import { areaOf, middleOf, sideAt } from './grids';
import type { Grid, Side } from './grids';
import { linesOf } from './lines';
import type { Things } from './parts';
import { levelArea } from './shapes';
import type { Rule, Shapes } from './shapes';
import { rowsOf } from './table-rows';
import { TABLES } from './tolerances';

/** Parts cells where nothing is drawn. */
const UNSEEN = { thickness: 0, color: '', objects: [] };

/** Where only the head of a table stands in boxes, its columns go on below them. */
export function withOpenRows(grid: Grid, { words, blocks }: Things, { grounds, across: drawn }: Shapes): Grid {
  const head = areaOf(grid);
  // Some boxes may be only a ground.
  const boxes = grounds.filter(({ y0, y1 }) => near(y0, head.y0, 1) && near(y1, head.y1, 1));
  const { x0, x1, y1: top } = around([head, ...boxes]);
  // Drops a border that is at most 1 beyond the one before: an area from 50 to 300 with grid lines
  // at 50, 150 and 250 gives 50, 150, 250 and 300.
  const xs = [x0, ...grid.xs.map(middleOf), x1].filter(
    (at, index, all) => index === 0 || at > (all[index - 1] ?? at) + 1,
  );
  if (grid.ys.length > 2 || xs.length <= TABLES.leastPlaces) return grid;
  const isLevel = (area: Area): boolean => area.x1 > x0 && area.x0 < x1;
  const foot = Math.min(
    ...[...blocks, ...drawn.map(levelArea)].filter((area) => area.y0 > top + 1 && isLevel(area)).map(({ y0 }) => y0),
  );
  const [close = []] = runsOf(
    linesOf(words.filter((word) => isLevel(word) && word.y0 + word.y1 > 2 * top && word.y1 < foot)),
    (line, last) => line.y0 - last.y1 < heightOf(line) * TABLES.headGap,
  );
  // Single texts after the last line with a gap are no rows; without any such line the slice is
  // empty, and the grid stays as it is.
  const lines = close.slice(0, close.findLastIndex(({ parts }) => parts.length > 1) + 1);
  const [first] = lines;
  if (!first || lines.length < TABLES.leastLines || first.y0 - top > heightOf(first) * TABLES.headGap) return grid;

  const columns = xs.slice(1).map((end, index) => ({ from: xs[index] ?? end, to: end }));
  const isIn = ({ from, to }: Side, word: Area): boolean => word.x0 + word.x1 >= 2 * from && word.x0 + word.x1 < 2 * to;
  const rows = rowsOf(
    columns.map((column) => lines.flatMap((line) => line.words.filter((word) => isIn(column, word)))),
  );
  const areas = rows.map((row) => around(row.flat()));
  // Two rows give four sides, the head's top included, so the first row lies between ys[1] and
  // ys[2].
  const ys = [
    sideAt(head.y0),
    ...areas.map(({ y0 }, row) => ({ from: areas[row - 1]?.y1 ?? top, to: y0 })),
    sideAt(around(areas).y1),
  ];
  const down = xs.flatMap((at) => {
    const isLeft = (area: Area): boolean => area.x0 + area.x1 < 2 * at;
    const ends = lines.map((line) => line.words.findLast(isLeft)?.x1);
    const starts = lines.map((line) => line.words.find((word) => !isLeft(word))?.x0);
    // A text crosses the border only if neither word beside it stands at the usual place: at 150,
    // with words mostly ending at 120 and starting at 155, a line with one ending at 147 and the
    // next starting at 151 crosses.
    const [end = 0, start = 0] = [ends, starts].map((places) => median(places.flatMap((place) => place ?? [])));
    // A longer text goes on over it, though it may have a blank there.
    const crossing = lines.filter(
      ({ parts }, line) =>
        parts.some((part) => part.x0 < at - 1 && part.x1 > at + 1) &&
        !near(ends[line] ?? 0, end, 1) &&
        !near(starts[line] ?? 0, start, 1),
    );
    return areas.flatMap(({ y0, y1 }, row): Rule[] =>
      crossing.some((line) => line.y0 < y1 - 1 && line.y1 > y0 + 1)
        ? []
        : [{ ...UNSEEN, at, from: middleOf(ys[row + 1]), to: middleOf(ys[row + 2]) }],
    );
  });
  const across = ys.slice(1).map((side): Rule => ({ ...UNSEEN, from: x0, to: x1, at: middleOf(side) }));
  return { xs: xs.map(sideAt), ys, across: [...grid.across, ...across], down: [...grid.down, ...down] };
}
