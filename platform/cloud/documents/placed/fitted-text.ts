import { widthOf } from '../reading/area';
import { runningText } from '../reading/paragraphs';
import type { PlacedWord, TextLine } from '../reading/text-lines';
import { TOLERANCE, drawnWidth, gapBefore, roomFor, spacingFor, withBlanks, wrappedLines } from './line-ends';

type AnyLine = TextLine & { size: number };

export interface FittedText {
  words: PlacedWord[];
  /** What is added between two letters, in points. */
  spacing: number;
  /** How many lines it takes, and how wide they may be. */
  lineCount: number;
  room: number;
}

interface Wanted {
  /** How wide the lines may be. */
  room: number;
  /** Whether that may change, so that they end where they did. */
  isRagged?: boolean;
  /** For programs that know one which only shows at the end of a line. */
  hyphen?: string | undefined;
}

/** In letter sizes: how much closer or further apart letters may stand before anybody sees it. */
const [CLOSEST, WIDEST] = [-0.06, 0.12];
/** The same for text that nobody set closer or further apart: slanted letters only seem so. */
const UNSEEN = 0.03;

/** Spaces the letters so that the paragraph is as wide as it was, and its lines end with the same words. */
export function fitText(
  { lines: given, left }: { lines: readonly AnyLine[]; left: number },
  { room, isRagged = false, hyphen }: Wanted,
): FittedText {
  const lines = withBlanks(given);
  const words = runningText(lines, hyphen);
  const [first] = lines;
  if (!first) return { words, spacing: 0, lineCount: 0, room };
  const within = (spacing: number): number => Math.min(WIDEST * first.size, Math.max(CLOSEST * first.size, spacing));
  if (lines.length === 1) {
    const letters = Math.max(
      1,
      words.reduce((sum, { text }) => sum + text.length + 1, -1),
    );
    const natural = naturalWidth(first);
    // In a box with longer paragraphs it would wrap.
    const widest = (room * (1 - TOLERANCE) - (first.x0 - left) - natural) / letters;
    const spacing = within(Math.min((widthOf(first) - natural) / letters, widest));
    return { words, spacing, lineCount: 1, room };
  }

  // The blanks of justified text are wide, its letters aren't.
  const wider = words.reduce((sum, word) => sum + widthOf(word) - drawnWidth(word), 0);
  const usual = within(wider / words.reduce((sum, { text }) => sum + text.length, 0));
  const spacing = Math.abs(usual) < UNSEEN * first.size ? 0 : usual;
  const starts = lines.map((_, at) => lines.slice(0, at).reduce((sum, line) => sum + line.words.length, 0));
  const place = { width: room, indent: first.x0 - left, starts };
  const own = isRagged ? roomFor(words, spacing, place) : undefined;
  if (own !== undefined) return { words, spacing, lineCount: lines.length, room: own };
  const chosen = spacingFor(words, spacing, place);
  return { words, spacing: chosen, lineCount: wrappedLines(words, chosen, place).length, room };
}

/** What stands behind a tab keeps its place. */
const naturalWidth = ({ words }: AnyLine): number =>
  words.reduce((sum, word, i) => {
    const gap = word.tab ? word.x0 - (words[i - 1]?.x1 ?? word.x0) : gapBefore(word);
    return sum + drawnWidth(word) + (i > 0 ? gap : 0);
  }, 0);
