import { median } from '../usual-values';
import { near, widthOf } from './area';
import type { Area } from './area';

/** In points: what stands further out moves in. */
export const MIN_MARGIN = 24;

export interface PageFrames {
  /** Where each page has text, if it has any. */
  frames: readonly (Area | undefined)[];
  /** Where the text of most pages begins, and where that of a full page ends. */
  top: number;
  bottom: number;
}

/** Where text stands on each page that has any; on a page with little, its sides are those of its neighbours. */
export function pageFrames(areas: readonly (Area | undefined)[], widths: readonly number[]): PageFrames {
  const own = areas.map((area, index) => {
    const right = (widths[index] ?? 0) - MIN_MARGIN;
    const within = (x: number): number => Math.max(MIN_MARGIN, Math.min(right, x));
    return area && { ...area, x0: within(area.x0), x1: within(area.x1) };
  });
  const frames = own.map((frame, index) => {
    const width = widths[index] ?? 0;
    // Left and right pages differ.
    const like = own.filter(
      (other, place): other is Area => !!other && place % 2 === index % 2 && near(widths[place] ?? 0, width, 1),
    );
    const usual = median(like.map(widthOf));
    if (!frame || widthOf(frame) > usual * 0.95) return frame;
    const x0 = Math.min(frame.x0, median(like.map((other) => other.x0)));
    return { ...frame, x0, x1: Math.max(frame.x1, Math.min(width, x0 + usual)) };
  });
  const filled = frames.filter((frame) => frame !== undefined);
  return {
    frames,
    top: median(filled.map(({ y0 }) => y0)),
    bottom: filled.map(({ y1 }) => y1).sort((a, b) => b - a)[Math.floor(filled.length / 8)] ?? 0,
  };
}
