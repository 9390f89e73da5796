import { around, groupsOf, heightOf, holds, near, sizeOf, widthOf } from '../../area';
import type { Area } from '../../area';
import { areaOf, cellAreas, gridsOf } from '../tables/grids';
import type { Grid } from '../tables/grids';
import type { PageContent } from '../pages/page-content';
import { levelArea, uprightArea } from '../pages/shapes';
import { CELLS, FIGURES } from '../tolerances';

/** Charts that leave the words around them free: frames with curves or bars in them. */
export function chartsIn({ across, down, drawings, grounds, words }: PageContent): Area[] {
  if (across.length + down.length > FIGURES.mostParts) return [];
  return gridsOf(across, down, FIGURES.chartGap)
    .map(areaOf)
    .filter((frame) => {
      if (widthOf(frame) < FIGURES.smallestChart || heightOf(frame) < FIGURES.smallestChart) return false;
      const own = words.filter((word) => holds(frame, word));
      // The points of a chart may be letters of a font.
      if (own.filter(({ text }) => /[\p{L}\p{N}]{2}/u.test(text)).length > FIGURES.longestLegend) return false;
      const bars = grounds.filter((bar) => holds(frame, bar) && !own.some((word) => holds(bar, word)));
      const curves = drawings.filter((drawing) => holds(frame, drawing));
      const isLarge = sizeOf(around([...bars, ...curves])) > sizeOf(frame) * FIGURES.leastCurves;
      const sides = curves.reduce((sum, { sides = FIGURES.leastSides }) => sum + sides, 0);
      return lengthsOf(bars) >= FIGURES.leastBars || (sides >= FIGURES.leastSides && isLarge);
    });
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
  const isOnGround = (area: Area): boolean => written.some((ground) => holds(ground, area));
  const empty = grounds.filter(
    (ground) => !written.some(({ y0, y1 }) => near(y0, ground.y0, 1) && near(y1, ground.y1, 1)),
  );
  const drawn = [...drawings.filter((drawing) => !texts.some((word) => holds(drawing, word))), ...empty];
  const whole = { color: undefined, weight: FIGURES.leastParts, gap: FIGURES.pictureGap };
  const parts = [
    ...charts.map((area) => ({ ...area, ...whole, cell: undefined })),
    ...pictures.map((area) => ({ ...area, ...whole, cell: cellOf(area) })),
    ...drawn.map((area) => ({ ...area, weight: area.sides ?? 1, gap: FIGURES.chartGap, cell: cellOf(area) })),
  ];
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
    // A flag may have two parts. What lies behind all of the page can stay there, but not what the ground of a cell would hide.
    const isFlag = new Set(group.map(({ color }) => color)).size > 1 && (!!group[0]?.cell || isOnGround(figure));
    const isSmall = Math.min(widthOf(figure), heightOf(figure)) < FIGURES.smallest;
    if ((weight < FIGURES.leastParts && !isFlag) || isSmall) return [];
    // A scan shows the text that was read from it.
    if (words.some((word) => word.isRead && holds(figure, word))) return [];
    const own = texts.filter((word) => holds(figure, word));
    const isChart = charts.some((chart) => holds(figure, chart));
    if (!isChart) return own.length === 0 ? [figure] : [];
    return [around([figure, ...turned.filter((word) => isNear(figure, word, FIGURES.chartGap))])];
  });
}

const isNear = (a: Area, b: Area, gap: number): boolean =>
  a.x0 - b.x1 < gap && b.x0 - a.x1 < gap && a.y0 - b.y1 < gap && b.y0 - a.y1 < gap;
