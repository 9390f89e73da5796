import type { Area } from '../area';
import type { Word } from '../reading/lines';

interface Size {
  width: number;
  height: number;
}

/** In points: PowerPoint takes no smaller or larger slide. */
const SMALLEST = 72;
const LARGEST = 4032;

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

export const movedArea = ({ x0, y0, x1, y1 }: Area, { left, top, scale }: PagePlace): Area => ({
  x0: left + x0 * scale,
  x1: left + x1 * scale,
  y0: top + y0 * scale,
  y1: top + y1 * scale,
});

/** Slides have no wider or narrower letters, but larger and smaller ones; the rest goes between them. */
const LEAST_CHANGE = 0.75;
const MOST_CHANGE = 1.2;

export const slideWords = (words: readonly Word[]): Word[] =>
  words.map(({ font: { stretch = 1, ...font }, ...word }) => ({
    ...word,
    font,
    size: word.size * Math.min(MOST_CHANGE, Math.max(LEAST_CHANGE, stretch)),
  }));
