import { median } from '../usual-values';
import { around, near, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { FilledPage } from './page-parts';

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
export function pageFrames(pages: readonly FilledPage[]): PageFrames {
  const own = pages.map(({ content, text, tables, figures, notes }) => {
    const level = [...text, ...tables, ...figures];
    const all = level.length > 0 ? level : notes;
    if (all.length === 0) return undefined;
    const { x0, x1, ...heights } = around(all);
    const right = content.upright.width - MIN_MARGIN;
    return { ...heights, x0: Math.min(right, Math.max(MIN_MARGIN, x0)), x1: Math.max(MIN_MARGIN, Math.min(right, x1)) };
  });
  const frames = own.map((frame, index) => {
    const width = pages[index]?.content.upright.width ?? 0;
    // Left and right pages differ.
    const like = own.filter(
      (other, place): other is Area =>
        !!other && place % 2 === index % 2 && near(pages[place]?.content.upright.width ?? 0, width, 1),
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
