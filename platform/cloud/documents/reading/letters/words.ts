import { withFilledLines } from './filled-lines';
import { direct, isLineEndHyphen, lib, scratch } from '../../pdfium';
import type { Character, PdfPage } from '../../pdfium';
import type { Shadows } from './shadows';
import { numbersOf } from '../../page-objects';
import { around, heightOf, near, overlapAcross, overlapDown } from '../../area';
import type { Area } from '../../area';
import { stylesIn } from './letter-styles';
import type { Style } from './letter-styles';
import { looksLike } from '../lines';
import type { Word } from '../lines';
import { SOFT_HYPHEN } from './letter-widths';
import { withLikelyFonts } from './recognised-fonts';
import { blankAt, inReadingOrder, isSign, runsLeft } from './right-to-left';
import { spacedLetters } from './spaced-letters';
import { withStretch } from './stretched-fonts';
import type { Upright } from '../upright';

/** Some fonts claim more room than their lines have, in letter sizes. */
const MOST_HEIGHT = 1.35;
/** By how much letters of one word differ in size, unless some are raised, lowered or small capitals. */
const MAX_CHANGE = 0.12;
/** In letter sizes: how close a letter stands to its word. */
const REACH = 0.28;
/** In letter sizes, the white between two words where no blank is written, beyond that between their letters. */
const WHITE = 0.1;
/** The same where one is: some programs write them where letters leave none. */
const NO_ROOM = 0.05;
/** Between the words of a text, in letter sizes. */
const WIDEST_BLANK = 0.5;
/** By how much of its size a quote stands lower than its word that opens it, about. */
const LOWERED = 0.55;
const POINT = /^[.,]$/;

/** A word with its letters, for those who look for places within it. */
export interface SpelledWord {
  word: Word;
  /** The blanks among them belong to a text that counts as one word. */
  letters: Character[];
  /** What draws them. */
  objects: number[];
  /** What parts it from the word before. */
  before: '' | ' ' | '\n';
  /** Whether it begins another line or column. */
  isApart: boolean;
}

/** In the order of reading. A text that is turned is one word with its blanks. */
export function spelledWords(page: PdfPage, characters: readonly Character[], upright: Upright): SpelledWord[] {
  return page.withText((text) => {
    const styleOf = stylesIn(text, characters);
    const letters = inReadingOrder(characters, upright);
    const places = letters.map((letter) => (letter.text.trim() ? upright.placeInLine(letter) : undefined));
    const spaced = spacedLetters(letters, places);
    const drawn: Drawn[] = [];
    let blank: Character | undefined;
    letters.forEach((character, order) => {
      const place = places[order];
      const style = place && styleOf(character);
      if (!style || isBlank(character, style)) blank = character;
      else {
        drawn.push({ character, order, place, style, blank });
        blank = undefined;
      }
    });
    const hasLeftward = letters.some((letter) => runsLeft(letter.text));
    const gaps = drawn.map((letter, at) => gapBetween(drawn[at - 1], letter));
    const words: SpelledWord[] = [];
    drawn.forEach(({ character, order, place, style, blank: written }, at) => {
      const last = drawn[at - 1]?.place;
      const letter = letterOf(text, character, place, style, upright);
      const { size, angle } = letter;
      const objects = [character.index, character.accent].flatMap((number) =>
        number === undefined ? [] : direct.FPDFText_GetTextObject(text, number),
      );
      const isSpaced = spaced.has(order);
      const isFar = last !== undefined && !isSpaced && isApart(last, place);
      const gap = gaps[at];
      // The points of “...” are one word.
      const isAgain = character.text === '.' && drawn[at - 1]?.character.text === '.';
      // Two on each side, as far as the line goes.
      const nearest = [-1, 1].flatMap((side) => (gaps[at + side] === undefined ? [] : [side, 2 * side]));
      const others = isAgain ? [REACH] : nearest.flatMap((by) => gaps[at + by] ?? []);
      const hasWhite =
        (gap ?? 0) > Math.min(REACH, WHITE + Math.max(0, others.length > 0 ? Math.min(...others) : 0)) ||
        (written?.invented === false && (gap ?? 1) > NO_ROOM);
      const spelled = words.at(-1);
      const isQuoted = !!spelled && isLowQuote(spelled.word, letter);
      if (isQuoted) Object.assign(spelled.word, { text: '„', base: letter.base, y0: letter.y0, y1: letter.y1 });
      const isWritten = !isQuoted && (gap === undefined || hasWhite);
      const blank = isWritten ? (written ?? (hasWhite ? blankAt(character) : undefined)) : undefined;
      const isLeftward =
        hasLeftward && (runsLeft(letter.text) || (isSign(letter.text) && runsLeft(spelled?.word.text ?? '')));
      const isNext =
        !!spelled &&
        !!last &&
        !character.isAfterCut &&
        (angle === undefined
          ? isBeside(spelled.word, letter, last, isLeftward)
          : !isFar && spelled.word.angle === angle);
      // Where texts of both ways meet, the next letter isn't the closest.
      const isTurn = hasLeftward && !!spelled && isLevel(spelled.word, letter);
      if (spelled && isNext && (angle !== undefined || (!blank && isAlike(spelled.word, letter)))) {
        const { word } = spelled;
        const within = blank ? [blank] : [];
        Object.assign(word, around([word, letter]), {
          text: `${word.text}${within.length > 0 ? ' ' : ''}${letter.text}`,
        });
        spelled.letters.push(...within, character);
        for (const object of objects) if (!spelled.objects.includes(object)) spelled.objects.push(object);
      } else {
        words.push({
          word: {
            ...{ text: letter.text, x0: letter.x0, y0: letter.y0, x1: letter.x1, y1: letter.y1 },
            ...{ size, font: letter.font },
            ...(letter.base !== undefined && { base: letter.base }),
            ...(angle !== undefined && { angle }),
            ...(style.isRecognised && { isRead: true }),
            ...(character.isAfterCut && { isAfterCut: true }),
            ...((isNext || isTurn) && !blank && { isJoined: true }),
            ...(blank && !blank.invented && { isSpaced: true }),
          },
          letters: [character],
          objects,
          before: blank && !isSpaced ? (isFar ? '\n' : ' ') : '',
          isApart: isFar,
        });
      }
    });
    return words;
  });
}

interface Drawn {
  character: Character;
  order: number;
  place: Area;
  style: Style;
  /** What the document or the library has before it. */
  blank: Character | undefined;
}

/** In letter sizes, the white between two letters of a line; undefined where only blanks tell words. */
function gapBetween(a: Drawn | undefined, b: Drawn): number | undefined {
  const size = b.character.size * b.style.scale;
  const isAslant = Math.abs(Math.sin(2 * b.character.angle)) > 0.01;
  if (!a || isAslant || b.style.isRecognised || !near(a.place.y1, b.place.y1, 0.6 * size)) return undefined;
  const isBack = b.place.x0 < a.place.x0;
  const isLeftward = runsLeft(a.character.text) || runsLeft(b.character.text);
  if (isBack !== isLeftward) return undefined;
  if (isLeftward && [a, b].some(({ character: { text } }) => !runsLeft(text) && !isSign(text))) return undefined;
  // A “1” that has no box beyond its drawing seems to have white beside it.
  const gap = Math.max(b.place.x0 - a.place.x1, a.place.x0 - b.place.x1) / size;
  return gap > 1 || (isBare(a.character) && isBare(b.character)) ? undefined : gap;
}

/** So it is where a font doesn't tell how high its lines are. */
const isBare = ({ box, ink }: Character): boolean => box.every((side, at) => near(side, ink[at] ?? 0, 0.001));

interface Letter extends Area, Pick<Word, 'text' | 'size' | 'font'> {
  /** Undefined where it is turned. */
  base: number | undefined;
  angle: number | undefined;
}

/** How a letter stands on the page; `place` is where it does as its own line runs. */
function letterOf(text: number, character: Character, place: Area, style: Style, upright: Upright): Letter {
  const turn = upright.turnOf(character);
  const box = Math.cos(turn) > 0.9 ? place : upright.toArea(character.box);
  const size = character.size * style.scale || heightOf(box);
  const isTurned = Math.cos(turn) < 0.9;
  const base = isTurned ? undefined : originOf(text, character.index, upright).y0;
  const isLowered = base !== undefined && heightOf(box) > MOST_HEIGHT * size;
  const { x0, y0, x1, y1 } = isLowered ? lowered(box, base, size) : box;
  // One that is drawn stands in the text like any other.
  const isHyphen = isLineEndHyphen(character.text) || character.text === SOFT_HYPHEN;
  const sign = isHyphen ? '-' : character.text;
  // One by one: to spread objects takes longer than all else, and there are thousands.
  return { text: sign, x0, y0, x1, y1, size, font: style.font, base, angle: isTurned ? turn : undefined };
}

/** Whether a letter goes on where the word ends, or begins if it is read from the right; `last` is the letter before. */
function isBeside(word: Word, letter: Letter, last: Area, isLeftward: boolean): boolean {
  if (word.angle !== undefined || isLeftward !== runsLeft(word.text) || !isLevel(word, letter)) return false;
  const reach = REACH * letter.size;
  // The letters of a ligature all have its whole width.
  return isLeftward
    ? letter.x0 < last.x0 + reach && letter.x1 > word.x0 - reach
    : letter.x0 > last.x0 - reach && letter.x0 < word.x1 + reach;
}

const isLevel = (word: Word, letter: Letter): boolean => near(letter.y1, word.y1, letter.size * 0.6);

/** A family may come in several parts, each with some of its letters, and the points within numbers have fonts of their own. */
const isAlike = (word: Word, { text, font, size }: Letter): boolean =>
  ((POINT.test(text) && /\d$/.test(word.text)) ||
    looksLike({ ...word.font, family: font.family, stretch: font.stretch }, font)) &&
  near(word.size, size, word.size * MAX_CHANGE);

/** Fonts without a “„” have lowered “”” instead, which says nothing of where the word stands; a smaller letter is a note's. */
const isLowQuote = ({ text, base = 0, size, x1 }: Word, letter: Letter): boolean =>
  text === '”' &&
  near(letter.size, size, size * MAX_CHANGE) &&
  near(base - (letter.base ?? base), LOWERED * size, size / 4) &&
  near(letter.x0, x1, REACH * size);

/** Whether two letters are further apart than by a blank, or on different lines. */
const isApart = (a: Area, b: Area): boolean =>
  Math.max(b.x0 - a.x1, a.x0 - b.x1) > 1.1 * heightOf(a) || Math.abs(b.y1 - a.y1) > 0.7 * heightOf(a);

/** Text recognition reads the drawn lines of a scan as “|”. */
const isBlank = (character: Character, { isRecognised }: Style): boolean => isRecognised && character.text === '|';

const lowered = (area: Area, base: number, size: number): Area => ({
  ...area,
  y0: Math.max(area.y0, base - 0.95 * size),
  y1: Math.min(area.y1, base + 0.25 * size),
});

/** Where a letter begins, and its line stands. */
function originOf(text: number, index: number, upright: Upright): Area {
  return scratch(16, (p) => {
    direct.FPDFText_GetCharOrigin(text, index, p, p + 8);
    const x = lib.pdfium.getValue(p, 'double');
    const y = lib.pdfium.getValue(p + 8, 'double');
    return upright.toArea([x, y, x, y]);
  });
}

/** The words as the page shows them. */
export function wordsOf(
  page: PdfPage,
  characters: readonly Character[],
  upright: Upright,
  shadows: Shadows = new Map(),
): Word[] {
  const paper = { x0: 0, y0: 0, x1: upright.width, y1: upright.height };
  const numbers = numbersOf(page);
  const drawn = new Map([...numbers].map(([object, number]) => [object, [number]]));
  for (const [shadow, object] of shadows) drawn.get(object)?.push(...(drawn.get(shadow) ?? []));
  const words = spelledWords(page, characters, upright).flatMap(({ word, objects }) =>
    overlapAcross(word, paper) > 0 && overlapDown(word, paper) > 0
      ? [{ ...word, objects: objects.flatMap((object) => drawn.get(object) ?? []) }]
      : [],
  );
  const read = words.filter((word) => word.isRead);
  const written = withStretch(words.filter((word) => !word.isRead));
  return withFilledLines([written, read.length > 0 ? withLikelyFonts(read) : []].flatMap(withBegins));
}

/** Where a page writes its blanks, a word without one before it begins another text, however close it stands. */
function withBegins(words: readonly Word[]): Word[] {
  const inTexts = words.filter((word, index) => {
    const last = words[index - 1];
    const gap = (word.x0 - (last?.x1 ?? -Infinity)) / word.size;
    const isText = /\p{L}$/u.test(last?.text ?? '') && /^\p{L}/u.test(word.text);
    return isText && near(last?.y1 ?? 0, word.y1, 1) && gap > 0 && gap < WIDEST_BLANK;
  });
  // Some pages write one now and then.
  if (inTexts.filter(({ isSpaced }) => !isSpaced).length > Math.max(2, inTexts.length * 0.01)) return [...words];
  return words.map((word) =>
    word.isSpaced || word.isJoined || runsLeft(word.text) ? word : { ...word, isFirst: true },
  );
}
