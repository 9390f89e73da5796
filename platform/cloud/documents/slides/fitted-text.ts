import { widthOf } from '../reading/area';
import { runningText } from '../reading/paragraphs';
import type { PlacedWord } from '../reading/text-lines';
import { blankWidth, newWidth } from './letter-widths';
import type { Paragraph } from './text-boxes';
import type { SlideLine } from './slide-lines';

export interface FittedText {
  words: PlacedWord[];
  /** What is added between two letters, in points. */
  spacing: number;
  /** How many lines it takes. */
  lineCount: number;
}

/** In letter sizes: how much closer or further apart letters may stand before anybody sees it. */
const [CLOSEST, WIDEST] = [-0.06, 0.12];
/** Text that would be wider than this share of its room allows gets smaller, but never by more than that. */
const [LEAST_SHARE, SMALLEST] = [0.96, 0.75];
const STEP = 0.004;
const STEPS = 25;
/** Programs differ by this share in how wide they draw a line. */
export const TOLERANCE = 0.012;

/** Sizes and spaces the letters so that the paragraph is as wide as it was, and takes as many lines. */
export function fitText(paragraph: Paragraph, room: number): FittedText {
  const { left } = paragraph;
  const lines = withRoom(paragraph.lines);
  const words = runningText(lines);
  const [first] = lines;
  if (!first) return { words, spacing: 0, lineCount: 0 };
  const usual = (sumOf(lines, widthOf) - sumOf(lines, naturalWidth)) / Math.max(1, sumOf(lines, lettersOf));
  const spacing = Math.min(WIDEST * first.size, Math.max(CLOSEST * first.size, usual));
  if (lines.length === 1) {
    // In a box with longer paragraphs it would wrap.
    const widest = (room * (1 - TOLERANCE) - (first.x0 - left) - naturalWidth(first)) / Math.max(1, lettersOf(first));
    return { words, spacing: Math.min(spacing, widest), lineCount: 1 };
  }

  const linesAt = (by: number, share = 1): number => wrappedLines(words, by, room * share, first.x0 - left);
  // From the usual spacing outwards: the first with which the lines end as they did, however exactly they are drawn.
  const spacings = Array.from(
    { length: STEPS },
    (_, i) => spacing + (i % 2 ? 1 : -1) * Math.ceil(i / 2) * STEP * first.size,
  );
  const chosen =
    spacings.find((by) => [1 - TOLERANCE, 1 + TOLERANCE].every((share) => linesAt(by, share) === lines.length)) ??
    spacings.find((by) => linesAt(by, 1 - TOLERANCE) <= lines.length) ??
    CLOSEST * first.size;
  return { words, spacing: chosen, lineCount: linesAt(chosen) };
}

const sumOf = (lines: readonly SlideLine[], measure: (line: SlideLine) => number): number =>
  lines.reduce((sum, line) => sum + measure(line), 0);

/** Smaller letters can be read more easily than ones that touch each other. */
function withRoom(lines: readonly SlideLine[]): readonly SlideLine[] {
  const share = sumOf(lines, widthOf) / sumOf(lines, naturalWidth);
  if (!(share < LEAST_SHARE)) return lines;
  const smaller = ({ size }: { size: number }): number => size * Math.max(SMALLEST, share);
  return lines.map((line) => ({
    ...line,
    size: smaller(line),
    words: line.words.map((word) => ({ ...word, size: smaller(word) })),
  }));
}

const wordWidth = (word: PlacedWord): number => (word.script ? widthOf(word) : (newWidth(word) ?? widthOf(word)));
const gapBefore = (word: PlacedWord): number => (word.isJoined ? 0 : blankWidth(word));

const naturalWidth = ({ words }: SlideLine): number =>
  words.reduce((sum, word, i) => sum + wordWidth(word) + (i > 0 ? gapBefore(word) : 0), 0);

const lettersOf = ({ words }: SlideLine): number => words.reduce((sum, { text }) => sum + text.length + 1, -1);

function wrappedLines(words: readonly PlacedWord[], spacing: number, room: number, indent: number): number {
  let lines = 1;
  let x = indent;
  words.forEach((word, i) => {
    const width = wordWidth(word) + word.text.length * spacing;
    const blank = i > 0 ? gapBefore(word) + spacing : 0;
    if (i > 0 && !word.isJoined && x + blank + width > room) {
      lines += 1;
      x = width;
    } else x += blank + width;
  });
  return lines;
}
