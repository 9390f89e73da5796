import { newWidth } from './letter-widths';
import { median } from '../../usual-values';
import { around, heightOf, overlapAcross, overlapDown, widthOf } from '../../area';
import type { Area } from '../../area';
import { linesOf } from '../lines';
import type { Word } from '../lines';

const FAMILIES = ['Arial', 'Times New Roman', 'Calibri', 'Cambria', 'Courier New'];
/** So many letters tell the size of a word by its width. */
const LONG = 3;
/** So many words tell that of their line. */
const MANY = 5;
/** What a word's width in its font holds besides its letters, in sizes of them. */
const SIDES = 0.07;
/** By how much the sizes of one text seem to differ. */
const ALIKE = 1.12;
const NEAR = 1.25;
/** In heights of a line: how far the next one of its text is. */
const NEXT = 0.8;

/**
 * Recognised words are as high as their own letters, with a “g” or an “h” among them or not, and know no font. Their
 * widths tell both: in the right font, all words of a line have one size.
 */
export function withLikelyFonts(words: readonly Word[]): Word[] {
  const lines = linesOf(words).flatMap((line) => line.parts.map((part) => part.words));
  const doubts = FAMILIES.map((family) => {
    const doubt = lines.reduce((sum, line) => {
      const sizes = sizesIn(line, family).map(Math.log);
      const usual = median(sizes);
      return sizes.reduce((all, size) => all + Math.abs(size - usual), sum);
    }, 0);
    return { family, doubt };
  });
  const { family = '' } = doubts.toSorted((a, b) => a.doubt - b.doubt)[0] ?? {};
  // A typewriter has no bold letters, only new ribbons.
  const isTyped = family === 'Courier New';
  const parts = lines.map((line) =>
    line.map((word) => ({ ...word, font: { ...word.font, family, bold: word.font.bold && !isTyped } })),
  );
  // A few words are as wide as their style makes them. The heights of their letters tell more, once it is known what these mean.
  const found = parts.map((part) => ({ height: part[0]?.size ?? 0, sizes: sizesIn(part) }));
  const share = median(
    found.flatMap(({ height, sizes }) => sizes.map((size) => size / height)),
    1,
  );
  const sizes = found.map((line) => (line.sizes.length < MANY ? line.height * share : median(line.sizes)));
  const usual = median(sizes);
  const areas = parts.map(around);
  /** The lines of a text are of one size, though their letters tell it only about. */
  const sizeOf = (index: number): number => {
    const own = sizes[index] ?? usual;
    const area = areas[index] as Area;
    const isNear = (other: Area): boolean =>
      overlapAcross(area, other) > 0 && overlapDown(area, other) > -NEXT * heightOf(area);
    return median(
      sizes.filter((size, at) => isAlike(size, own, NEAR) && isNear(areas[at] as Area)),
      own,
    );
  };
  const texts = parts.map((_, index) => sizeOf(index));
  const steps = stepsOf([usual, ...texts]);
  return parts.flatMap((part, index) => {
    const farFrom = (step: number): number => Math.abs(Math.log(step / (texts[index] ?? usual)));
    const size = steps.reduce((near, step) => (farFrom(step) < farFrom(near) ? step : near), usual);
    return part.map((word) => ({ ...word, size }));
  });
}

function sizesIn(words: readonly Word[], family?: string): number[] {
  return words
    .filter(({ text }) => text.length >= LONG)
    .flatMap((word) => {
      const width = newWidth({ ...word, size: 1, font: { ...word.font, ...(family && { family }) } });
      return width ? [widthOf(word) / (width - SIDES)] : [];
    });
}

const isAlike = (a: number, b: number, by = ALIKE): boolean => Math.max(a, b) / Math.min(a, b) < by;

/** The sizes that a page has, the first one before all others. */
function stepsOf(sizes: readonly number[]): number[] {
  const [first] = sizes;
  if (first === undefined) return [];
  const step = Math.round(2 * median(sizes.filter((size) => isAlike(size, first)))) / 2;
  return [step, ...stepsOf(sizes.filter((size) => !isAlike(size, first)))];
}
