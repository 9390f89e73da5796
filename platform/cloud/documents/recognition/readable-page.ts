import type { Picture } from '../pdfium';
import { heightOf, holds, widthOf } from '../area';
import type { Area } from '../area';
import { median } from '../usual-values';
import { CERTAIN } from './checked-words';
import { shadesOf } from './clean-picture';
import type { Spot } from './spots';
import type { Word } from './tesseract';
import type { Use } from './text-layer';

/** The share of a page's letters that has to be read for certain to write it anew, and about for anybody to count on them. */
const LEAST = 0.93;
const LEAST_SURE = 0.82;
/** One doubtful word in so many is found and mended by whoever reads the page; more are sent on. */
const WORDS_FOR_DOUBT = 250;
/** Nobody takes it for anything else, however sure Tesseract is. */
const DASH = /^:?[-–—]$/;
/** The small number of a note behind a sentence is read as any sign; that in “No.5” or “Art.5” is none. */
const NOTED = /\p{Ll}{3}[’”)]*[.,;][’”)]*[\d!?°]+$/u;
/** By how much of its height the figures of a number stand higher or lower, at most. */
const HANGING = 0.2;
/** In percent: how sure Tesseract has to be of a word that somebody will read anyway. */
const LIKELY = 60;
/** In heights of the page's words: how high a letter is, at least and at most. */
const LOWEST = 0.3;
const HIGHEST = 4;
/** More lines that run down a page make boxes. */
const MOST_UPRIGHT = 4;
/** Of a piece's dots, how many are lighter than its paper, and at how many pieces from the edge a scan shows no shadow. */
const LIGHTER = 0.15;
const EDGE = 3;
/** Where a piece of the paper is by that much darker than the next one, a picture or a coloured ground begins. */
const DARKER = 0.94;
/** The share of the page's pieces where one may begin, such as a seal. */
const MOST_GROUNDS = 0.003;

/**
 * A page that is nothing but text, and was read for certain, is written anew. All others stay the picture that they were, with
 * their words hidden over it: nobody wants a mix of typed scraps and remains of a form.
 */
export function useOfPage(
  words: readonly Word[],
  spots: readonly Spot[],
  lines: readonly Area[],
  scan: Picture,
): Exclude<Use, 'Found'> {
  const height = median(words.map(heightOf));
  const letters = spots.filter((spot) => heightOf(spot) > LOWEST * height && heightOf(spot) < HIGHEST * height);
  // A fraction reaches lower than the figures before it, and is read as another one: “16½” becomes “164”.
  const hasFraction = (word: Word): boolean => {
    const figures = /^[\d.,]+$/.test(word.text) ? letters.filter((spot) => holds(word, spot)) : [];
    const feet = figures.filter((spot) => 2 * heightOf(spot) > heightOf(word)).map(({ y1 }) => y1);
    return Math.max(...feet) - Math.min(...feet) > HANGING * heightOf(word);
  };
  const certain = words.filter(({ text, confidence }) => confidence >= CERTAIN || DASH.test(text));
  const shareIn = (own: readonly Word[]): number =>
    letters.filter((spot) => own.some((word) => holds(word, spot))).length / Math.max(1, letters.length);
  const likely = words.filter(({ confidence }) => confidence >= LIKELY);
  if (shareIn(likely) <= LEAST_SURE) return 'Doubtful';
  const isText =
    !words.some((word) => NOTED.test(word.text) || hasFraction(word)) &&
    lines.filter((line) => heightOf(line) > 2 * widthOf(line)).length <= MOST_UPRIGHT &&
    groundsIn(scan) < MOST_GROUNDS;
  const isCertain = WORDS_FOR_DOUBT * (words.length - certain.length) < words.length;
  return isText && isCertain && shareIn(certain) > LEAST ? 'Anew' : 'Hidden';
}

/** The share of the page's pieces at which a picture or a coloured ground begins. */
function groundsIn({ data, width, height }: Picture): number {
  const shades = shadesOf(data, width, height, LIGHTER)
    .slice(EDGE, -EDGE)
    .map((row) => row.slice(EDGE, -EDGE));
  const isOther = (a: number, b = a): boolean => Math.min(a, b) < DARKER * Math.max(a, b);
  const edges = shades.flatMap((row, down) =>
    row.filter((shade, across) => isOther(shade, row[across + 1]) || isOther(shade, shades[down + 1]?.[across])),
  );
  return edges.length / Math.max(1, shades.flat().length);
}
