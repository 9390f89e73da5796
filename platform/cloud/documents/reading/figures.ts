import { around, groupsOf, heightOf, holds, near, overlapDown, sizeOf, widthOf } from './area';
import type { Area } from './area';
import { areaOf, cellAreas, gridsOf } from './grids';
import type { Grid } from './grids';
import { linesOf } from './lines';
import type { Part, Word } from './lines';
import type { PageContent } from './page-content';
import { levelArea, uprightArea } from './shapes';
import { CELLS, FIGURES } from './tolerances';

/** Charts that leave the words around them free: frames with curves or bars in them, and bars beside an axis. */
export function chartsIn(page: PageContent): Area[] {
  const { across, down, drawings, grounds, words, turned } = page;
  if (across.length + down.length > FIGURES.mostParts) return [];
  const framed = gridsOf(across, down, FIGURES.chartGap).flatMap((grid) => {
    const frame = areaOf(grid);
    if (widthOf(frame) < FIGURES.smallestChart || heightOf(frame) < FIGURES.smallestChart) return [];
    const own = words.filter((word) => holds(frame, word));
    const bars = grounds.filter((bar) => holds(frame, bar) && !own.some((word) => holds(bar, word)));
    const curves = drawings.filter((drawing) => holds(frame, drawing));
    const isLarge = sizeOf(around([...bars, ...curves])) > sizeOf(frame) * FIGURES.leastCurves;
    // The points of a chart may be letters of a font.
    if (own.filter(({ text }) => /[\p{L}\p{N}]{2}/u.test(text)).length > FIGURES.longestLegend) {
      const ticks = [...own, ...turned.filter((word) => holds(frame, word))].filter(({ text }) => NUMBER.test(text));
      const isCovered = own.some((word) => /\p{L}{2}/u.test(word.text) && curves.some((curve) => holds(curve, word)));
      const isFrame = grid.xs.length + grid.ys.length === 4;
      if (!isFrame || !isLarge || isCovered || ticks.length < FIGURES.leastTicks) return [];
    }
    const sides = curves.reduce((sum, { sides = FIGURES.leastSides }) => sum + sides, 0);
    return lengthsOf(bars) >= FIGURES.leastBars || (sides >= FIGURES.leastSides && isLarge) ? [frame] : [];
  });
  return [...framed, ...axesIn(words).flatMap((axis) => chartBeside(axis, page))];
}

/** Numbers above each other that fall by even steps, as only those of an axis do. */
function axesIn(words: readonly Word[]): Area[] {
  const numbers = words.filter(({ text }) => NUMBER.test(text)).sort((a, b) => a.y0 - b.y0);
  return groupsOf(numbers, (a, b) => near(a.x1, b.x1, 1)).flatMap((column) => {
    const steps = column.slice(1).map((word, at) => {
      const last = column[at] as Word;
      return { value: valueOf(last) - valueOf(word), height: word.y0 - last.y0 };
    });
    const [first] = steps;
    const isEven = steps.every(
      ({ value, height }) =>
        first && value > 0 && near(value, first.value, value / 100) && near(height, first.height, 1),
    );
    return isEven && steps.length >= FIGURES.leastTicks ? [around(column)] : [];
  });
}

const valueOf = ({ text }: Word): number => Number(text.replace(/[,%]/g, ''));

/** What is drawn beside an axis, if it is more than a frame. */
function chartBeside(axis: Area, { across, down, drawings, grounds, words }: PageContent): Area[] {
  const shapes = [...drawings, ...grounds, ...across.map(levelArea), ...down.map(uprightArea)];
  const beside = shapes.filter(({ y0, y1 }) => y0 > axis.y0 - 1 && y1 < axis.y1 + 1);
  // Only lines and the grounds of texts stand beside the years of a table.
  const isDrawn = [...drawings, ...grounds].some(
    (shape) => beside.includes(shape) && !words.some((word) => holds(shape, word)),
  );
  const chart = around([axis, ...beside]);
  const own = words.filter((word) => holds(chart, word) && /\p{L}{2}/u.test(word.text));
  return isDrawn && beside.length > FIGURES.leastParts && own.length < FIGURES.longestLegend ? [chart] : [];
}

/** The bars of a chart are of one width, and of as many lengths as there are values. */
const lengthsOf = (bars: readonly Area[]): number =>
  Math.max(...[widthOf, heightOf].map((length) => new Set(bars.map((bar) => Math.round(length(bar)))).size));

/**
 * Pictures, charts and drawings, each with the labels that belong to it. What lies behind a text is none: it is the ground
 * of the page. None reaches over the sides of a table's cell.
 */
export function figuresOn(
  { across, down, pictures, drawings, grounds, words, turned }: PageContent,
  charts: readonly Area[],
  grids: readonly Grid[],
): Area[] {
  const cells = grids.flatMap(cellAreas).sort((a, b) => sizeOf(a) - sizeOf(b));
  const cellOf = (shape: Area): Area | undefined =>
    cells.find(
      (cell) =>
        holds(cell, shape) &&
        widthOf(shape) < widthOf(cell) + CELLS.padding &&
        heightOf(shape) < heightOf(cell) + CELLS.padding,
    );
  const texts = words.filter((word) => /\p{L}{2}/u.test(word.text));
  // Beside them may be empty cells of their row.
  const written = grounds.filter((ground) => words.some((word) => holds(ground, word)));
  const parts = [
    ...charts.map((area) => ({ ...area, weight: FIGURES.leastParts, gap: FIGURES.pictureGap, cell: undefined })),
    ...pictures.map((area) => ({ ...area, weight: FIGURES.leastParts, gap: FIGURES.pictureGap, cell: cellOf(area) })),
    ...drawings
      .filter((drawing) => !texts.some((word) => holds(drawing, word)))
      .map((area) => {
        const cell = cellOf(area);
        const isSign = Math.max(widthOf(area), heightOf(area)) < FIGURES.smallest;
        // The colour of a cell would hide it.
        const isAlone = cell && !isSign && grounds.some((ground) => holds(cell, ground) && holds(ground, area));
        const weight = isAlone ? FIGURES.leastParts : (area.sides ?? 1);
        return { ...area, weight, gap: FIGURES.chartGap, cell, isAlone };
      }),
    ...grounds
      .filter((ground) => !written.some(({ y0, y1 }) => near(y0, ground.y0, 1) && near(y1, ground.y1, 1)))
      .map((area) => {
        const cell = cellOf(area);
        // Nothing else shows a coloured box in a cell.
        const isAlone = cell && sizeOf(area) < CELLS.leastGround * sizeOf(cell);
        return { ...area, weight: isAlone ? FIGURES.leastParts : 1, gap: FIGURES.chartGap, cell };
      }),
  ];
  // The labels of a chart's axes stand beside it, but what stands beside a logo is text.
  const lines = linesOf(words);
  const labels = lines.flatMap((line) => line.parts.filter((part) => part.words.length <= FIGURES.longestLabel));
  if (parts.length > FIGURES.mostParts) return [around(parts)];
  const groups = groupsOf(parts, (a, b) => a.cell === b.cell && isNear(a, b, Math.min(a.gap, b.gap)));
  const rules = [...across.map(levelArea), ...down.map(uprightArea)];
  return groups.flatMap((group): Area[] => {
    const shown = around(group);
    // With its frame, which may stand a little apart.
    const isSide = ({ x0, y0, x1, y1 }: Area): boolean =>
      Math.max(shown.x0 - x0, shown.y0 - y0, x1 - shown.x1, y1 - shown.y1) < FIGURES.frameGap;
    const figure = around([shown, ...rules.filter(isSide)]);
    const weight = group.reduce((sum, part) => sum + part.weight, 0);
    const isSmall = Math.min(widthOf(figure), heightOf(figure)) < FIGURES.smallest;
    if (weight < FIGURES.leastParts || (isSmall && !group.some((part) => 'isAlone' in part && part.isAlone))) return [];
    // A scan shows the text that was read from it.
    if (words.some((word) => word.isRead && holds(figure, word))) return [];
    const own = texts.filter((word) => holds(figure, word));
    const isChart = charts.some((chart) => holds(figure, chart));
    if (own.length > FIGURES.longestLegend && !isChart) return [];
    const cell = group[0]?.cell;
    const beside = labels.filter((label) => isNear(figure, label, FIGURES.chartGap) && (!cell || holds(cell, label)));
    const ticks = beside.filter(isNumber);
    // The numbers of a table go on below a chart or above it.
    const isAxis = !labels.some(
      (label) => isNumber(label) && !beside.includes(label) && ticks.some((tick) => isNextInColumn(label, tick)),
    );
    const hasAxis = ticks.length >= FIGURES.leastTicks && isAxis;
    if (!hasAxis && !isChart) return own.length === 0 ? [figure] : [];
    const chart = around([figure, ...(hasAxis ? beside : [])]);
    return [around([chart, ...turned.filter((word) => isNear(chart, word, FIGURES.chartGap))])];
  });
}

const NUMBER = /^[\d.,%−-]+$/;
const isNumber = ({ words: [word] }: Part): boolean => NUMBER.test(word?.text ?? '');

const isNextInColumn = (a: Area, b: Area): boolean =>
  near(a.x1, b.x1, 1) && overlapDown(a, b) < 0 && overlapDown(a, b) > -heightOf(b);

const isNear = (a: Area, b: Area, gap: number): boolean =>
  a.x0 - b.x1 < gap && b.x0 - a.x1 < gap && a.y0 - b.y1 < gap && b.y0 - a.y1 < gap;
