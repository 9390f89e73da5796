import { widthOf } from '../reading/area';
import type { Paragraph } from '../reading/paragraphs';
import type { PlacedWord } from '../reading/text-lines';
import { drawnWidth, spacingFor } from '../slides/line-ends';

/** In letter sizes: how much closer or further apart letters may stand before anybody sees it; more is meant so. */
const [CLOSEST, WIDEST, SPACED] = [-0.07, 0.08, 0.15];

/**
 * What stands between two letters, in points, so that the paragraph takes as many lines as it did: the fonts that everybody
 * has are wider or narrower than those of the document. `room` is how wide its lines are.
 */
export function fittedSpacing({ lines }: Paragraph, words: readonly PlacedWord[], room: number): number {
  const size = words[0]?.size ?? 0;
  const letters = words.reduce((sum, { text }) => sum + text.length, 0);
  // A word that was parted at the end of a line has the place of its first half.
  const placed = lines.flatMap((line) => line.words);
  const excess = placed.reduce((sum, word) => sum + widthOf(word) - drawnWidth(word), 0);
  // Nobody knows how wide the letters of a scan are without the white around them.
  const isRead = words[0]?.isRead === true;
  const own = excess / Math.max(1, letters);
  if (!isRead && lines.length === 1 && own > SPACED * size) return own;
  const usual = isRead ? 0 : Math.min(WIDEST * size, Math.max(CLOSEST * size, own));
  if (lines.length === 1) return usual;
  const indent = (lines[0]?.x0 ?? 0) - (lines[1]?.x0 ?? 0);
  return spacingFor(words, usual, { width: room, indent, lineCount: lines.length }) ?? usual;
}
