import type { Word } from '../reading/lines';

interface Size {
  width: number;
  height: number;
}

/** In points: PowerPoint takes no smaller or larger slide. */
const [SMALLEST, LARGEST] = [72, 4032];

/** All slides of a file have one size: that of the first page, as far as PowerPoint takes it. */
export function slideSizeOf([first]: readonly Size[]): Size {
  const { width, height } = first ?? { width: 960, height: 540 };
  const scale = Math.min(LARGEST / Math.max(width, height), Math.max(1, SMALLEST / Math.min(width, height)));
  return { width: width * scale, height: height * scale };
}

/** Where a page lies on the slide: as large as it fits, and in the middle. */
export interface PagePlace {
  left: number;
  top: number;
  scale: number;
}

export function placeOn(slide: Size, page: Size): PagePlace {
  const scale = Math.min(slide.width / page.width, slide.height / page.height);
  return { scale, left: (slide.width - page.width * scale) / 2, top: (slide.height - page.height * scale) / 2 };
}

export const movedWords = (words: readonly Word[], { left, top, scale }: PagePlace): Word[] =>
  words.map((word) => ({
    ...word,
    x0: left + word.x0 * scale,
    x1: left + word.x1 * scale,
    y0: top + word.y0 * scale,
    y1: top + word.y1 * scale,
    ...(word.base !== undefined && { base: top + word.base * scale }),
    size: word.size * scale,
  }));
