import { isDrawn, isLineEndHyphen, lib, scratch } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { newWidth } from '../slides/letter-widths';
import { median } from '../usual-values';
import { holds, around, heightOf, near, widthOf } from './area';
import type { Area } from './area';
import { stylesIn } from './letter-styles';
import type { Style } from './letter-styles';
import { linesOf, looksLike } from './lines';
import type { Word } from './lines';
import { inReadingOrder, runsLeft } from './right-to-left';
import { spacedLetters } from './spaced-letters';
import type { Upright } from './upright';

/** One that is drawn stands in the text like any other. */
const SOFT_HYPHEN = '\u00AD';

/** Some fonts claim more room than their lines have, in letter sizes. */
const MOST_HEIGHT = 1.35;
/** By how much letters of one word differ in size, unless some are raised, lowered or small capitals. */
const MAX_CHANGE = 0.12;
/** In letter sizes: how close a letter stands to its word, and how close in a text whose blanks belong to it. */
const [REACH, FAR_REACH] = [0.28, 0.9];
/** The same between letters that are set wide. */
const SPREAD_REACH = 0.6;
/** Some programs write a blank that takes no room, such as before the hyphen at the end of a line. */
const NO_ROOM = 0.05;
/** So many letters tell the size of a recognised word by its width. */
const LONG = 3;
const LETTER = /^\p{L}$/u;
const POINT = /^[.,]$/;

/** A word with its letters, for those who look for places within it. */
export interface SpelledWord {
  word: Word;
  /** The blanks among them belong to a text that counts as one word. */
  letters: Character[];
  /** What parts it from the word before. */
  before: '' | ' ' | '\n';
  /** Whether it begins another line or column. */
  isApart: boolean;
}

/** In the order of reading. A text that is read from the right, or turned, is one word with its blanks. */
export function spelledWords(page: PdfPage, characters: readonly Character[], upright: Upright): SpelledWord[] {
  const letters = inReadingOrder(characters, upright);
  const places = letters.map((letter) => (letter.text.trim() ? upright.placeInLine(letter) : undefined));
  const joints = spacedLetters(letters, places);
  return page.withText((text) => {
    const styleOf = stylesIn(text);
    const words: SpelledWord[] = [];
    let last: Area | undefined;
    let blank: Character | undefined;
    letters.forEach((character, order) => {
      const place = places[order];
      const style = place && styleOf(character);
      if (!style || isBlank(character, style)) {
        blank = character;
        return;
      }
      const turn = upright.turnOf(character);
      const angle = Math.abs(Math.cos(turn)) < 0.9 ? turn : undefined;
      const box = Math.cos(turn) > 0.9 ? place : upright.toArea(character.box);
      const size = character.size * style.scale || heightOf(box);
      const baseline = (): number => baseOf(text, character.index, upright);
      const area = isTooHigh(character, box, size, upright) ? lowered(box, baseline(), size) : box;
      const sign = isLineEndHyphen(character.text) || character.text === SOFT_HYPHEN ? '-' : character.text;
      const joint = joints.get(order);
      const isFar = last !== undefined && joint === undefined && isApart(last, place);
      const isTouching = last && near(place.x0, last.x1, NO_ROOM * size) && near(place.y1, last.y1, NO_ROOM * size);
      if (isTouching && angle === undefined && blank?.invented === false) blank = undefined;

      const spelled = words.at(-1);
      const word = spelled?.word;
      const isLeftward = runsLeft(sign);
      const isPhrase = isLeftward || angle !== undefined;
      const isSpread = joint === '' && LETTER.test(sign) && LETTER.test(word?.text.slice(-1) ?? '');
      const reach = size * (isSpread ? SPREAD_REACH : blank && isLeftward ? FAR_REACH : REACH);
      const isBeside = (): boolean => {
        if (!word || !last || word.angle !== angle || isLeftward !== runsLeft(word.text)) return false;
        if (angle !== undefined) return !isFar;
        if (!near(area.y1, word.y1, size * 0.6)) return false;
        // The letters of a ligature all have its whole width.
        return isLeftward
          ? area.x0 < last.x0 + reach && area.x1 > word.x0 - reach
          : area.x0 > last.x0 - reach && area.x0 < word.x1 + reach;
      };
      const isNext = isBeside();
      // A family may come in several parts, each with some of its letters, and points have fonts of their own.
      const isAlike = (other: Word): boolean =>
        (POINT.test(sign) || looksLike({ ...other.font, family: style.font.family }, style.font)) &&
        near(other.size, size, other.size * MAX_CHANGE);
      if (spelled && word && isNext && (isPhrase || ((!blank || isSpread) && isAlike(word)))) {
        const within = blank && isPhrase ? [blank] : [];
        Object.assign(word, around([word, area]), { text: word.text + (within.length > 0 ? ' ' : '') + sign });
        spelled.letters.push(...within, character);
      } else {
        words.push({
          word: {
            ...{ text: sign, ...area, size, order, font: style.font },
            ...(angle === undefined ? { base: baseline() } : { angle }),
            ...(isNext && !blank && { isJoined: true }),
            ...(blank && !blank.invented && { isSpaced: true }),
            ...(style.isRecognised && { isRead: true }),
          },
          letters: [character],
          before: joint ?? (blank ? (isFar ? '\n' : ' ') : ''),
          isApart: isFar,
        });
      }
      last = place;
      blank = undefined;
    });
    return words;
  });
}

/** Whether two letters are further apart than by a blank, or on different lines. */
const isApart = (a: Area, b: Area): boolean =>
  Math.max(b.x0 - a.x1, a.x0 - b.x1) > 1.1 * heightOf(a) || Math.abs(b.y1 - a.y1) > 0.7 * heightOf(a);

/** A sign that draws nothing is a blank in its font. Text recognition reads the drawn lines of a scan as “|”. */
const isBlank = (character: Character, { isRecognised }: Style): boolean =>
  isRecognised
    ? character.text === '|'
    : !isDrawn(character) && /^[^\p{L}\p{M}\p{N}]$/u.test(character.text) && !isLineEndHyphen(character.text);

/** Where letters are larger than their size, that says nothing about them. */
const isTooHigh = ({ ink }: Character, area: Area, size: number, upright: Upright): boolean =>
  heightOf(area) > MOST_HEIGHT * size && (heightOf(area) < 2 * size || heightOf(upright.toArea(ink)) < size);

const lowered = (area: Area, base: number, size: number): Area => ({
  ...area,
  y0: Math.max(area.y0, base - 0.95 * size),
  y1: Math.min(area.y1, base + 0.25 * size),
});

/** Where the letters of a line stand. */
function baseOf(text: number, index: number, upright: Upright): number {
  return scratch(16, (p) => {
    lib.FPDFText_GetCharOrigin(text, index, p, p + 8);
    const [x, y] = [lib.pdfium.getValue(p, 'double'), lib.pdfium.getValue(p + 8, 'double')];
    return upright.toArea([x, y, x, y]).y0;
  });
}

/** The words as the page shows them. */
export function wordsOf(page: PdfPage, characters: readonly Character[], upright: Upright): Word[] {
  const words = spelledWords(page, characters, upright).map(({ word }) => word);
  // A word may be read twice.
  const isAgain = (word: Word, index: number): boolean =>
    words.some((other, at) => at < index && other.isRead && other.text === word.text && holds(other, word));
  const read = words.filter((word, index) => word.isRead && !isAgain(word, index));
  return inRows([...words.filter((word) => !word.isRead), ...(read.length > 0 ? withUsualSize(read) : [])]);
}

/** Some programs write what stands side by side font by font: all commas, then the names between them. */
function inRows(words: readonly Word[]): Word[] {
  const parts = linesOf(words.filter(({ angle }) => angle === undefined)).flatMap((line) => line.parts);
  const rows = parts.flatMap((part) => {
    const order = Math.min(...part.words.map((word) => word.order));
    return part.words.map((word, place) => ({ ...word, order: order + place / part.words.length }));
  });
  return [...rows, ...words.filter(({ angle }) => angle !== undefined)];
}

/**
 * Recognised words are as high as their own letters, with a “g” or an “h” among them or not, and sometimes as high as two
 * lines: then their width tells more, if there are enough letters.
 */
function withUsualSize(words: readonly Word[]): Word[] {
  const usual = median(words.map((word) => word.size));
  const isLong = ({ text }: Word): boolean => text.length >= LONG;
  const byWidth = (word: Word): number => widthOf(word) / (newWidth({ ...word, size: 1 }) ?? Infinity);
  // Fonts are narrow or wide.
  const share = median(words.filter(isLong).map((word) => word.size / byWidth(word)));
  const sizeOf = (own: readonly Word[], otherwise: number): number =>
    median(
      own.filter(isLong).map((word) => {
        const expected = byWidth(word) * share;
        return near(word.size, expected, expected * 0.4) ? word.size : expected;
      }),
      otherwise,
    );
  return (
    linesOf(words)
      .flatMap((line) => {
        const inLine = sizeOf(line.words, usual);
        return line.parts.flatMap((part) => {
          const size = sizeOf(part.words, inLine);
          return part.words.map((word) => ({ ...word, size: near(size, usual, usual * 0.25) ? usual : size }));
        });
      })
      // They take the place of the blank behind them as well, and their last letter seems to end too early.
      .map((word) => ({ ...word, x1: word.x1 + widthOf(word) / word.text.length }))
  );
}
