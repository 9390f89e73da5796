import { widthOf } from '../reading/area';
import { runningText } from '../reading/paragraphs';
import type { PlacedWord, TextLine } from '../reading/text-lines';
import { TOLERANCE, drawnWidth, gapBefore, lineEnds, spacingFor } from './line-ends';

type AnyLine = TextLine & { size: number };

export interface FittedText {
  words: PlacedWord[];
  /** What is added between two letters, in points. */
  spacing: number;
  /** How many lines it takes. */
  lineCount: number;
}

/** In letter sizes: how much closer or further apart letters may stand before anybody sees it. */
const [CLOSEST, WIDEST] = [-0.06, 0.12];

/**
 * Sizes and spaces the letters so that the paragraph is as wide as it was, and takes as many lines. Programs that know a
 * `hyphen` which only shows at the end of a line get it.
 */
export function fitText(
  { lines, left }: { lines: readonly AnyLine[]; left: number },
  room: number,
  hyphen?: string,
): FittedText {
  const words = runningText(lines, hyphen);
  const [first] = lines;
  if (!first) return { words, spacing: 0, lineCount: 0 };
  const usual = (sumOf(lines, widthOf) - sumOf(lines, naturalWidth)) / Math.max(1, sumOf(lines, lettersOf));
  const spacing = Math.min(WIDEST * first.size, Math.max(CLOSEST * first.size, usual));
  if (lines.length === 1) {
    // In a box with longer paragraphs it would wrap.
    const widest = (room * (1 - TOLERANCE) - (first.x0 - left) - naturalWidth(first)) / Math.max(1, lettersOf(first));
    return { words, spacing: Math.max(CLOSEST * first.size, Math.min(spacing, widest)), lineCount: 1 };
  }

  const ends = lines.map((_, at) => lines.slice(0, at + 1).reduce((sum, line) => sum + line.words.length, 0));
  const place = { width: room, indent: first.x0 - left, ends };
  const chosen = spacingFor(words, spacing, place) ?? CLOSEST * first.size;
  return { words, spacing: chosen, lineCount: lineEnds(words, chosen, place).length };
}

const sumOf = (lines: readonly AnyLine[], measure: (line: AnyLine) => number): number =>
  lines.reduce((sum, line) => sum + measure(line), 0);

/** What stands behind a tab keeps its place. */
const naturalWidth = ({ words }: AnyLine): number =>
  words.reduce((sum, word, i) => {
    const gap = word.tab ? word.x0 - (words[i - 1]?.x1 ?? word.x0) : gapBefore(word);
    return sum + drawnWidth(word) + (i > 0 ? gap : 0);
  }, 0);

const lettersOf = ({ words }: AnyLine): number => words.reduce((sum, { text }) => sum + text.length + 1, -1);
