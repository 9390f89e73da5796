import { around, widthOf } from '../reading/area';
import { runningText } from '../reading/paragraphs';
import type { Paragraph } from '../reading/paragraphs';
import { sizeOf } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import { SOFT_HYPHEN } from '../placed/letter-widths';
import { TOLERANCE, drawnWidth, gapBefore, withBlanks } from '../placed/line-ends';

interface BrokenText {
  words: PlacedWord[];
  /** What is added between two letters, in points. */
  spacing: number;
  /** Where its lines have to end. */
  right: number;
}

/** They hold together what stays in one line. */
export const [HOLDING_BLANK, HOLDING_HYPHEN] = ['\u00A0', '\u2011'];
/** So many words at most: more would be hard to write in. */
const MOST_HELD = 3;
/** In letter sizes: how much closer or further apart letters may stand before anybody sees it. */
const [CLOSEST, WIDEST] = [-0.06, 0.12];
/** In points: how far beyond its longest line a text may reach. */
const MOST_ROOM = 20;

/** The words of a paragraph, and where its lines have to end to break where they did. */
export function brokenText({ lines, align }: Pick<Paragraph, 'lines' | 'align'>): BrokenText {
  const { x0, x1 } = around(lines);
  const slack = 1 + TOLERANCE * (x1 - x0);
  const own = withBlanks(lines).map((line) => {
    const start = align === 'center' ? x0 : line.x0;
    const [width, letters] = [
      widthOfWords(line.words),
      line.words.reduce((sum, { text }) => sum + text.length + 1, -1),
    ];
    return { words: line.words, end: start + width, letters, missing: widthOf(line) - width };
  });
  const sum = (of: 'missing' | 'letters'): number => own.reduce((all, line) => all + line[of], 0);
  // Wider blanks fill the lines of a justified text, unless they have no room for all words.
  const needed =
    align === 'justified'
      ? Math.min(0, ...own.map(({ end, letters }) => (x1 - slack / 2 - end) / letters))
      : sum('missing') / Math.max(1, sum('letters'));
  const size = sizeOf(lines.flatMap(({ words }) => words));
  const spacing = Math.min(WIDEST * size, Math.max(CLOSEST * size, needed));

  const longest = Math.max(...own.map(({ end, letters }) => end + spacing * letters));
  /** Where the line above would end with these words. */
  const endWith = (index: number, words: readonly PlacedWord[]): number => {
    const [last, [first]] = [own[index - 1], words];
    return last && first ? last.end + spacing * last.letters + gapBefore(first) + widthOfWords(words) : Infinity;
  };
  const room = Math.min(...own.map(({ words }, index) => endWith(index, words.slice(0, 1).map(untilHyphen)))) - longest;
  const right = align === 'justified' ? x1 : longest + Math.max(slack / 2, Math.min(room / 2, MOST_ROOM));
  const held = own.map(({ words }, index) => {
    const fits = (part: readonly PlacedWord[]): boolean => endWith(index, part) < right + slack / 2;
    const isTorn = fits(words.slice(0, 1).map(untilHyphen));
    let count = 1;
    while (count < MOST_HELD && fits(words.slice(0, count))) count += 1;
    return { words: isTorn ? words.map((word, at) => heldWord(word, at, count)) : words };
  });
  return { words: runningText(held, SOFT_HYPHEN), spacing, right };
}

/** A line may end behind a hyphen. */
function untilHyphen(word: PlacedWord): PlacedWord {
  const text = /^.+?-(?=.)/u.exec(word.text)?.[0] ?? word.text;
  return { ...word, text, x1: word.x0 + (widthOf(word) * text.length) / word.text.length };
}

const heldWord = (word: PlacedWord, at: number, count: number): PlacedWord => ({
  ...word,
  text:
    (at === 0 ? word.text.replace(/(?<=.)-(?=.)/gu, HOLDING_HYPHEN) : word.text) +
    (at < count - 1 ? HOLDING_BLANK : ''),
  ...(at > 0 && at < count && { isJoined: true }),
});

/** What stands behind a tab keeps its place. */
const widthOfWords = (words: readonly PlacedWord[]): number =>
  words.reduce((sum, word, index) => {
    const gap = word.tab ? word.x0 - (words[index - 1]?.x1 ?? word.x0) : gapBefore(word);
    return sum + drawnWidth(word) + (index > 0 ? gap : 0);
  }, 0);
