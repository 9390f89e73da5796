import { around, heightOf, near } from '../area';
import { MIRRORED, mirroredText } from '../reading/texts/paragraphs';
import type { Paragraph } from '../reading/texts/paragraphs';
import type { Word } from '../reading/lines';
import { isLeftward, runsLeft } from '../reading/letters/right-to-left';
import type { PlacedWord, TextLine } from '../reading/texts/text-lines';
import { fittedText } from './fitted-text';
import { blankWidth } from '../reading/letters/letter-widths';

/** The sides of a column, and the white above a paragraph in it. */
export interface Place {
  left: number;
  right: number;
  gap: number;
}

/** A paragraph as a program needs it to put each line where it stood; in points. */
export interface LaidParagraph {
  words: PlacedWord[];
  align: Paragraph['align'];
  /** Whether it is read from the right: the sides below are those of a mirror then. */
  isLeftward: boolean;
  /** What the program itself writes before the first line. */
  sign: Word | undefined;
  /** How far its lines stand from the sides of the column, and its first line from the others. */
  left: number;
  right: number;
  first: number;
  tabs: { at: number; isAtRight: boolean; hasDots: boolean }[];
  /** The white above it, and from one line to the next. */
  before: number;
  pitch: number;
  /** How far its font puts two lines apart. */
  natural: number;
}

interface Program {
  /** What it calls a sign that it writes before the entries of a list. */
  signOf(word: Word): string | undefined;
  hyphen?: string;
  /** Whether all texts of a column end at its side. */
  isFixed?: boolean;
}

/** In blanks: from here on, white between two words is there on purpose. */
const WIDE = 2.5;
const DOT = '•';
/** How far a drawn sign stands from its text. */
const DRAWN_SIGN = 12;
/** How high the lines of a font are, measured in the size of its letters. */
const LINE_HEIGHTS: Readonly<Record<string, number>> = { Calibri: 1.22, Cambria: 1.17 };
const USUAL_HEIGHT = 1.15;

const naturalHeight = (words: readonly Word[]): number =>
  (Math.max(0, ...words.map((word) => word.size)) || 10) * (LINE_HEIGHTS[words[0]?.font.family ?? ''] ?? USUAL_HEIGHT);

export function laidParagraph(found: Paragraph, place: Place, program: Program): LaidParagraph {
  if (!isLeftward(found.lines.flatMap(({ words }) => words))) return laid(found, place, program);
  const text = laid(mirroredText(found), { ...place, left: -place.right, right: -place.left }, program);
  return { ...text, align: MIRRORED[text.align], isLeftward: true };
}

function laid(found: Paragraph, place: Place, program: Program): LaidParagraph {
  const lines = withTabs(found);
  const hasTabs = lines.some((line) => line.words.some(({ tab }) => tab));
  const align = hasTabs && found.align !== 'justified' ? 'left' : found.align;
  const paragraph = { ...found, lines, align };
  const { hasBullet } = found;
  const { words, right } = fittedText(paragraph, { ...program, right: place.right });
  const end = lines.length > 1 ? right : right + (words[0]?.size ?? 0);
  const [sign, second, ...others] = words;
  const written = sign && second ? program.signOf(sign) : undefined;
  const [first] = lines;
  // Lines with a few larger letters stand as far apart as the others.
  const natural = Math.min(...lines.map((line) => naturalHeight(line.words)));
  const room = heightOf(first ?? paragraph) + place.gap;
  // Each line takes as much, also the first one, above which there may be less room.
  const usual = pitchOf(paragraph) || natural;
  const pitch = Math.max(0.8 * natural, usual - Math.max(0, usual - room) / lines.length);
  const result = {
    words,
    align,
    isLeftward: false,
    sign: undefined,
    ...sidesOf(paragraph, place, end),
    before: Math.max(0, room - pitch),
    pitch,
    natural,
  };
  if (hasBullet && sign) return { ...result, sign: { ...sign, text: DOT }, first: -DRAWN_SIGN };
  // In the middle or at the right, a sign moves with its text.
  if (!sign || !second || !written || align === 'center' || align === 'right') return result;
  // The text of an entry stands where it did, and so does its sign.
  const text = { left: second.x0 - place.left, first: sign.x0 - second.x0, tabs: [] };
  return { ...result, ...text, words: [{ ...second, tab: undefined }, ...others], sign: { ...sign, text: written } };
}

/** Tabs lead to what stands at a place of its own: behind wide white, and behind the number of a text that hangs. */
const withTabs = ({ lines, align }: Paragraph): TextLine[] =>
  lines.map((line, index) => {
    const next = index === 0 ? lines[1]?.x0 : undefined;
    const words = line.words.map((word, at): PlacedWord => {
      const last = line.words[at - 1];
      if (!last || word.tab || word.isJoined || word.script) return word;
      const hangs = at === 1 && next !== undefined && line.x0 < next - 1 && near(word.x0, next, 1.5);
      // The blanks of a justified text may be as wide, and another text stands where texts of both ways meet.
      const isTurn = runsLeft(word.text) !== runsLeft(last.text);
      const isApart = align !== 'justified' && !isTurn && word.x0 - last.x1 > WIDE * blankWidth(last);
      return hangs || isApart ? { ...word, tab: { at: word.x0, isAtRight: false, hasDots: false } } : word;
    });
    return { ...line, words };
  });

/** Indents and tab stops; in a narrow cell, a text may reach beyond its sides. */
function sidesOf(
  { lines, align }: Paragraph,
  { left, right }: Place,
  end: number,
): Pick<LaidParagraph, 'left' | 'right' | 'first' | 'tabs'> {
  const [first, ...others] = lines;
  const { x0, x1 } = around(lines);
  const none = { first: 0, tabs: [] };
  if (align === 'center') {
    // The middle of a cell isn't always that of its text.
    const middle = (x0 + x1) / 2;
    const half = Math.max((end - x0) / 2, others.length > 0 ? 0 : (right - left) / 2);
    return { ...none, left: middle - half - left, right: right - middle - half };
  }
  if (align === 'right') return { ...none, left: Math.min(0, x0 - left - (end - x1)), right: right - x1 };
  const rest = Math.min(...(others.length > 0 ? others : lines).map((line) => line.x0));
  return {
    left: rest - left,
    first: (first?.x0 ?? rest) - rest,
    // A single line may go on as far as its column does.
    right: others.length > 0 ? right - end : Math.min(0, right - end),
    tabs: lines
      .flatMap(({ words }) => words.flatMap(({ tab }) => (tab ? [{ ...tab, at: tab.at - left }] : [])))
      .filter(({ at }, index, all) => all.findIndex((tab) => near(tab.at, at, 1)) === index),
  };
}

/** Between the heads of two lines; 0 for a single one. The rest of a text may stand at the head of the next page. */
export function pitchOf({ lines }: { lines: readonly TextLine[] }): number {
  const steps = lines.slice(1).map(({ y0 }, index) => y0 - (lines[index]?.y0 ?? y0));
  const down = steps.filter((step) => step > 0);
  return down.reduce((sum, step) => sum + step, 0) / Math.max(1, down.length);
}
