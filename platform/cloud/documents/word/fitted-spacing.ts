import { widthOf } from '../reading/area';
import type { Paragraph } from '../reading/paragraphs';
import type { PlacedWord } from '../reading/text-lines';
import { blankWidth, newWidth } from '../slides/letter-widths';

/** In letter sizes: how much closer or further apart letters may stand before anybody sees it. */
const [CLOSEST, WIDEST] = [-0.07, 0.08];
/** In points: Word knows no smaller steps. */
const STEP = 0.05;
const STEPS = 21;
/** Programs differ by this share in how wide they draw a line. */
const TOLERANCE = 0.01;

/**
 * What stands between two letters, in points, so that the paragraph takes as many lines as it did: the fonts that everybody
 * has are wider or narrower than those of the document. `room` is how wide its lines are.
 */
export function fittedSpacing({ lines }: Paragraph, words: readonly PlacedWord[], room: number): number {
  const size = words[0]?.size ?? 0;
  const widths = words.map((word) => newWidth(word));
  const letters = words.reduce((sum, { text }) => sum + text.length, 0);
  // A word that was parted at the end of a line has the place of its first half.
  const own = lines.flatMap((line) => line.words);
  const before = own.reduce((sum, word) => sum + (word.script ? (newWidth(word) ?? 0) : widthOf(word)), 0);
  const after = own.reduce((sum, word) => sum + (newWidth(word) ?? widthOf(word)), 0);
  const usual = Math.min(WIDEST * size, Math.max(CLOSEST * size, (before - after) / Math.max(1, letters)));
  if (lines.length === 1) return usual;
  const first = (lines[0]?.x0 ?? 0) - (lines[1]?.x0 ?? 0);
  const linesAt = (spacing: number, share: number): number => {
    let [count, x] = [1, first];
    words.forEach((word, index) => {
      const width = (widths[index] ?? widthOf(word)) + word.text.length * spacing;
      const blank = index === 0 || word.isJoined ? 0 : blankWidth(word) + spacing;
      if (index > 0 && !word.isJoined && x + blank + width > room * share) [count, x] = [count + 1, width];
      else x += blank + width;
    });
    return count;
  };
  const spacings = Array.from({ length: STEPS }, (_, at) => usual + (at % 2 ? -1 : 1) * Math.ceil(at / 2) * STEP);
  const isAsBefore = (spacing: number): boolean =>
    linesAt(spacing, 1 - TOLERANCE) === lines.length && linesAt(spacing, 1 + TOLERANCE) === lines.length;
  return (
    spacings.find(isAsBefore) ?? spacings.find((spacing) => linesAt(spacing, 1 - TOLERANCE) <= lines.length) ?? usual
  );
}
