import { around, runsOf, widthOf } from '../reading/area';
import { runningText } from '../reading/paragraphs';
import type { Paragraph } from '../reading/paragraphs';
import { sizeOf } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import { blankWidth, newWidth } from './letter-widths';

interface FittedText {
  /** With what is added between their letters, and the line breaks that no room does. */
  words: PlacedWord[];
  /** Where the lines have to end. */
  right: number;
}

interface Wanted {
  /** Where the lines of the column end. */
  right: number;
  /** Whether these have to end there as well. */
  isFixed?: boolean;
  /** For programs that know one which only shows at the end of a line. */
  hyphen?: string;
}

/** Programs differ by this share in how wide they draw a line. */
const TOLERANCE = 0.006;
/** In points: Word knows no smaller difference between two letters. */
const STEP = 0.05;
/** In letter sizes: how much closer or further apart letters may stand before anybody sees it. */
const [CLOSEST, WIDEST] = [-0.06, 0.12];
/** Signs that fill a line, to write on or to lead the eye. */
const FILLER = /^([_.…·-])\1{3,}$/u;

/** What stands between two tabs of a line. */
interface Stretch {
  words: readonly PlacedWord[];
  start: number;
  /** How wide it is drawn, and how many letters share what is missing. */
  width: number;
  letters: number;
}

/**
 * A text in other fonts, whose lines are as wide as they were and end with the same words: the letters of a line that would
 * take in the next word, or lose its last one, stand closer or further apart.
 */
export function fittedText({ lines, align }: Pick<Paragraph, 'lines' | 'align'>, wanted: Wanted): FittedText {
  const { x0, x1 } = around(lines);
  const slack = 0.5 + TOLERANCE * (x1 - x0);
  const size = sizeOf(lines.flatMap(({ words }) => words));
  const [closest, widest] = [Math.ceil((CLOSEST * size) / STEP), Math.floor((WIDEST * size) / STEP)];
  const stretches = lines.map((line) =>
    runsOf(line.words.map(filled), ({ tab }) => !tab).map((words, index): Stretch => {
      const start = align === 'center' && index === 0 ? x0 : (words[0]?.x0 ?? 0);
      return { words, start, width: drawnWidth(words), letters: lettersIn(words) };
    }),
  );

  // Wide blanks fill the lines of a justified text, not its letters.
  const parts =
    align === 'justified'
      ? lines.flatMap(({ words }) => words.map((word) => [word]))
      : stretches.flat().map(({ words }) => words);
  const missing = parts.reduce((sum, words) => sum + widthOf(around(words)) - drawnWidth(words), 0);
  const usual = Math.round(
    missing /
      Math.max(
        1,
        parts.reduce((sum, words) => sum + lettersIn(words), 0),
      ) /
      STEP,
  );

  const ends = stretches.flat().map(({ start, width, letters }) => start + width + closest * STEP * letters);
  const least = Math.max(x1, ...ends) + (align === 'justified' ? 0 : slack);
  /** Where the lines would end with the first words of the next ones. */
  const most = lines.slice(1).map(({ words }, index) => (lines[index]?.x1 ?? 0) + widthOf(around(firstOf(words))));
  const middle = Math.max(least, (least + Math.min(...most)) / 2);
  const own = align === 'justified' ? least : Math.min(middle, Math.max(least, wanted.right));
  const right = wanted.isFixed ? wanted.right : own;

  let isBroken = false;
  const fitted = stretches.map((line, index) => ({
    words: line.flatMap(({ words, start, width, letters }, at) => {
      const follows = line[at + 1];
      const next = follows ? [] : firstOf(stretches[index + 1]?.[0]?.words ?? []);
      const stepsTo = (x: number): number => (x - start - width) / Math.max(1, letters) / STEP;
      const end = follows ? follows.start - slack : lines.length > 1 || wanted.isFixed ? right - slack : Infinity;
      const most = Math.min(widest, Math.floor(stepsTo(end)));
      const least =
        next.length > 0
          ? Math.max(closest, Math.ceil(stepsTo(right + slack - drawnWidth(next) - gapBefore(next[0], words.at(-1)))))
          : closest;
      const first = isBroken ? words[0] : undefined;
      isBroken = least > most && most > closest;
      const spacing = Math.max(closest, Math.min(most, isBroken ? usual : Math.max(least, usual))) * STEP;
      return words.map((word) => ({ spacing, ...word, ...(word === first && { isBroken: true }) }));
    }),
  }));
  return { words: runningText(fitted, wanted.hyphen), right };
}

const lettersIn = (words: readonly PlacedWord[]): number => words.reduce((sum, { text }) => sum + text.length + 1, -1);

/** In their new fonts; letters above or below the line keep their width, and so does what fills a room. */
const drawnWidth = (words: readonly PlacedWord[]): number =>
  words.reduce((sum, word, index) => {
    const isKept = word.script !== undefined || word.spacing !== undefined;
    return sum + gapBefore(word, words[index - 1]) + ((isKept ? undefined : newWidth(word)) ?? widthOf(word));
  }, 0);

/** A blank looks like the word before it. */
const gapBefore = (word: PlacedWord | undefined, last: PlacedWord | undefined): number =>
  !word || !last || word.isJoined ? 0 : blankWidth(last);

/** What the line before may take in: a word, or what of it stands before a sign at which lines may end. */
function firstOf([word]: readonly PlacedWord[]): PlacedWord[] {
  if (!word) return [];
  const text = /^.+?[-–—/\\$](?=.)/u.exec(word.text)?.[0] ?? word.text;
  return [{ ...word, text, x1: word.x0 + (widthOf(word) * text.length) / word.text.length }];
}

/** Signs that fill a room still do: a line consists of as many as it takes, and dots stand as far apart as they did. */
function filled(word: PlacedWord): PlacedWord {
  const [, sign] = FILLER.exec(word.text) ?? [];
  const width = sign && newWidth({ ...word, text: sign });
  if (!width) return word;
  const count = sign === '_' ? Math.ceil(widthOf(word) / width) : word.text.length;
  return { ...word, text: sign.repeat(count), spacing: widthOf(word) / count - width };
}
