import { around, runsOf, widthOf } from '../area';
import { runningText } from '../reading/texts/paragraphs';
import type { Paragraph } from '../reading/texts/paragraphs';
import { isBullet, sizeOf } from '../reading/texts/text-lines';
import type { PlacedWord } from '../reading/texts/text-lines';
import { blankWidth, newWidth } from '../reading/letters/letter-widths';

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
const CLOSEST = -0.06;
const WIDEST = 0.12;
/** The same for a line beside those of its text. */
const WIDER = 0.04;
/** Signs that fill a line, to write on or to lead the eye. */
const FILLER = /_{4,}|^([.…·-])\1{3,}$/u;

/** What stands between two tabs of a line, and how wide it is drawn. */
interface Stretch {
  words: readonly PlacedWord[];
  start: number;
  width: number;
}

/**
 * A text in other fonts, whose lines are as wide as they were and end with the same words: the letters of a line that would
 * take in the next word, or lose its last one, stand closer or further apart.
 */
export function fittedText({ lines, align }: Pick<Paragraph, 'lines' | 'align'>, wanted: Wanted): FittedText {
  const { x0, x1 } = around(lines);
  const slack = 0.5 + TOLERANCE * (x1 - x0);
  const size = sizeOf(lines.flatMap(({ words }) => words));
  const closest = Math.ceil((CLOSEST * size) / STEP);
  const widest = Math.floor((WIDEST * size) / STEP);
  const stretches = lines.map((line) =>
    runsOf(line.words.map(filled), ({ tab }) => !tab).map((words, index): Stretch => {
      const start = align === 'center' && index === 0 ? x0 : (words[0]?.x0 ?? 0);
      return { words, start, width: drawnWidth(words) };
    }),
  );
  // The sign of a list is as wide as its font draws it.
  const all = stretches.flatMap((line) => line.flatMap(({ words }) => (words.every(isBullet) ? [] : [words])));
  // Wide blanks fill the lines of a justified text, not its letters.
  const usual = Math.round(missingIn(align === 'justified' ? all.flat().map((word) => [word]) : all) / STEP);

  const ends = stretches.flat().map((own) => own.start + own.width + closest * STEP * lettersIn(own.words));
  const least = Math.max(x1, ...ends) + (align === 'justified' ? 0 : slack);
  const room = align === 'justified' ? least : Math.max(least, (least + roomOf(lines)) / 2);
  const right = wanted.isFixed ? wanted.right : Math.min(room, Math.max(least, wanted.right));

  let isBroken = false;
  const fitted = stretches.map((line, index) => ({
    words: line.flatMap(({ words, start, width }, at) => {
      const stepsTo = (x: number): number => (x - start - width) / Math.max(1, lettersIn(words)) / STEP;
      const tab = line[at + 1];
      const end = tab ? tab.start - slack : lines.length > 1 || wanted.isFixed ? right - slack : Infinity;
      const next = tab ? [] : firstOf(stretches[index + 1]?.[0]?.words ?? []);
      // With the next word, the line would reach beyond its end.
      const beyond = right + slack - drawnWidth(next) - gapAtEnd(next[0], words.at(-1));
      const from = next.length > 0 ? Math.max(closest, Math.ceil(stepsTo(beyond))) : closest;
      const apart = align === 'justified' ? widest : Math.min(widest, usual + Math.ceil((WIDER * size) / STEP));
      const to = Math.min(apart, Math.floor(stepsTo(end)));
      const first = isBroken ? words[0] : undefined;
      isBroken = from > to && to > closest;
      const spacing = Math.max(closest, Math.min(to, isBroken ? usual : Math.max(from, usual))) * STEP;
      return words.map((word) => ({ spacing, ...word, ...(word === first && { isBroken: true }) }));
    }),
  }));
  return { words: runningText(fitted, wanted.hyphen), right };
}

/** How much further apart their letters have to stand for these texts to be as wide as they were. */
function missingIn(texts: readonly (readonly PlacedWord[])[]): number {
  const missing = texts.reduce((sum, words) => sum + widthOf(around(words)) - drawnWidth(words), 0);
  return (
    missing /
    Math.max(
      1,
      texts.reduce((sum, words) => sum + lettersIn(words), 0),
    )
  );
}

/** Where the first line would end that had room for the next word. */
const roomOf = (lines: Paragraph['lines']): number =>
  Math.min(...lines.slice(1).map(({ words }, index) => (lines[index]?.x1 ?? 0) + widthOf(around(firstOf(words)))));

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

/** The same at the end of a line, where the hyphen of a word would go, which is as wide. */
const gapAtEnd = (word: PlacedWord | undefined, last: PlacedWord | undefined): number =>
  /\p{L}[-‐]$/u.test(last?.text ?? '') ? -gapBefore(word, last) : gapBefore(word, last);

/** What the line before may take in: a word, or what of it stands before a sign at which lines may end. */
function firstOf([word]: readonly PlacedWord[]): PlacedWord[] {
  if (!word) return [];
  const text = /^.+?[-–—/\\$](?=.)/u.exec(word.text)?.[0] ?? word.text;
  return [{ ...word, text, x1: word.x0 + (widthOf(word) * text.length) / word.text.length }];
}

/** Signs that fill a room still do: a line consists of as many as it takes, and dots stand as far apart as they did. */
function filled(word: PlacedWord): PlacedWord {
  const [signs = ''] = FILLER.exec(word.text) ?? [];
  const [drawn, width] = [word.text, signs.slice(0, 1)].map((text) => newWidth({ ...word, text }));
  if (!drawn || !width) return word;
  const more = signs.startsWith('_') ? Math.max(1 - signs.length, Math.ceil((widthOf(word) - drawn) / width)) : 0;
  const text = word.text.replace(signs, signs.slice(0, 1).repeat(signs.length + more));
  return { ...word, text, spacing: (widthOf(word) - drawn - more * width) / text.length };
}
