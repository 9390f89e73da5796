/*
 * Finds the white strips that separate columns, with y growing downwards. A scan over the middles
 * of the areas collects strips that stay white from height to height. Strips interrupted by a line
 * that juts in are then bridged. Bridging leaves its pieces in the list, so the removal of pieces
 * has to come last.
 */
import { heightOf, near, overlapAcross, overlapDown, widthOf } from './area';
import type { Area } from './area';

/** White areas that run down between things with something at both sides, the highest first. Lines are that high. */
export function guttersOf(areas: readonly Area[], minWidth: number, lineHeight: number): Area[] {
  if (areas.length === 0) return [];
  return longest(joined(whiteBetween(areas, minWidth), areas, minWidth, lineHeight));
}

/** White areas between the things at each height, as high as they can be. */
function whiteBetween(areas: readonly Area[], minWidth: number): Area[] {
  const found: Area[] = [];
  let open: Area[] = [];
  const heights = [...new Set(areas.map(({ y0, y1 }) => Math.round((y0 + y1) / 2)))].sort((a, b) => a - b);
  let above = (heights[0] ?? 0) - 1;
  for (const height of heights) {
    const row = areas.filter(({ y0, y1 }) => Math.floor(y0) <= height && Math.ceil(y1) >= height);
    const gaps = gapsIn(row, minWidth);
    const next: Area[] = [];
    for (const gutter of [...open, ...gaps.map((gap) => ({ ...gap, y0: above + 0.5, y1: above }))]) {
      // A gutter keeps its top while it narrows: with gaps 100–140 at height 10 and 110–140 at 20,
      // the wide one ends at 19.5 and 110–140 goes on from 9.5.
      const rest = gaps
        .map((gap) => ({ ...gutter, x0: Math.max(gutter.x0, gap.x0), x1: Math.min(gutter.x1, gap.x1) }))
        .filter((area) => widthOf(area) >= minWidth);
      if (!rest.some((area) => area.x0 === gutter.x0 && area.x1 === gutter.x1))
        found.push({ ...gutter, y1: height - 0.5 });
      // Open gutters come before fresh gaps, so a fresh gap within one that began higher is
      // dropped.
      next.push(
        ...rest.filter(
          (area) => !next.some((other) => other.y0 <= area.y0 && other.x0 <= area.x0 && other.x1 >= area.x1),
        ),
      );
    }
    open = next;
    above = height;
  }
  // The outer margins reach to infinity, with nothing at one side.
  return [...found, ...open.map((gutter) => ({ ...gutter, y1: above + 0.5 }))].filter((gutter) =>
    Number.isFinite(widthOf(gutter)),
  );
}

function gapsIn(row: readonly Area[], minWidth: number): Pick<Area, 'x0' | 'x1'>[] {
  const gaps: Pick<Area, 'x0' | 'x1'>[] = [];
  let x0 = -Infinity;
  for (const area of row.toSorted((a, b) => a.x0 - b.x0)) {
    if (area.x0 - x0 >= minWidth) gaps.push({ x0, x1: Math.floor(area.x0) });
    // An area may end before an earlier one: after 10–50 and 20–30, white starts at 50.
    x0 = Math.max(x0, Math.ceil(area.x1));
  }
  return [...gaps, { x0, x1: Infinity }];
}

/** A single line may stand out into a gutter, but not into the next column. */
function joined(gutters: readonly Area[], areas: readonly Area[], minWidth: number, lineHeight: number): Area[] {
  const result: Area[] = [];
  // From the top down, so that a joined gutter can be extended again by the next one below.
  for (const gutter of gutters.filter((each) => heightOf(each) > lineHeight * 2).sort((a, b) => a.y0 - b.y0)) {
    for (const above of result.filter((other) => near(gutter.y0, other.y1, lineHeight))) {
      const [x0, x1] = [Math.max(gutter.x0, above.x0), Math.min(gutter.x1, above.x1)];
      if (x1 - x0 < minWidth) continue;
      const between = areas.filter((area) => area.y1 > above.y1 && area.y0 < gutter.y0);
      const isCrossed = (side: number): boolean => between.some((area) => area.x0 < side - 1 && area.x1 > side + 1);
      // Text over one edge only stands out; with both edges crossed, even by different areas, the
      // gutters stay apart.
      if (isCrossed(x0) && isCrossed(x1)) continue;
      result.push({ x0, x1, y0: above.y0, y1: gutter.y1 });
      break;
    }
    result.push(gutter);
  }
  return result;
}

/** The highest first, without pieces of others. */
function longest(gutters: readonly Area[]): Area[] {
  const found: Area[] = [];
  // A shorter gutter beside a taller one goes even if it is wider, as any overlap across is
  // enough.
  for (const gutter of gutters.toSorted((a, b) => heightOf(b) - heightOf(a))) {
    const isPiece = found.some(
      (each) => overlapAcross(each, gutter) > 0 && overlapDown(each, gutter) >= heightOf(gutter),
    );
    if (!isPiece) found.push(gutter);
  }
  return found;
}
