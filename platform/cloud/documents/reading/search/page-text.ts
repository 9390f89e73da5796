import { isDrawn, isLineEndHyphen } from '../../pdfium';
import type { Box, Character, PdfPage } from '../../pdfium';
import { withAccents } from '../letters/accents';
import { around, heightOf, levelOf, overlapAcross, overlapDown, widthOf } from '../../area';
import type { Area } from '../../area';
import { isSlanted, uprightOf } from '../upright';
import type { BoundingBox, Upright } from '../upright';
import { isShadow, withoutShadows } from '../letters/shadows';
import { spelledWords } from '../letters/words';
import type { SpelledWord } from '../letters/words';

/** Stands for a hyphen at the end of a line, which belongs to the word or doesn't: nobody knows. */
export const HYPHEN = '\u00AD';
/** Between a value and its head, in heights of a line. */
const MAX_GAP = 2;
const MAX_WORDS = 6;
/** How wide a line of running text is at least, in heights of it. */
const MIN_RUNNING = 15;
/** In heights of the word behind it: how high a letter is that reaches over several lines. */
const INITIAL = 2;
/** How far tails reach below a line, in heights of it. */
const HANGING = 0.2;

/** The text of a page, for searches whose hits lead back to places on it. */
export interface PageText {
  /**
   * Without doubled blanks; where a line or a column ends stands a line break. Letters are in their plain form, and
   * typographic quotes and dashes are those of a keyboard.
   */
  text: string;
  /** One box for each line that this piece of the text stands in. */
  boxesOf(from: number, to: number): BoundingBox[];
  /** All letters in the order in which the page's content has them. */
  characters: readonly Character[];
  toBoundingBox(box: Box): BoundingBox;
  /** As they follow each other in the text. */
  lines: readonly TextLine[];
  /** What may name the value that begins here, in a form or a table: the short texts above it, the nearest first. */
  above(at: number): readonly string[];
}

/** Text in one row, up to the next break. */
export interface TextLine extends Area {
  from: number;
  text: string;
  /** Its place as it is read: those of texts that are turned alike can be compared. */
  asRead: Area;
}

interface Piece extends TextLine {
  above?: readonly string[];
}

export const pageText = (page: PdfPage): PageText => withoutShadows(page, () => readText(page));

function readText(page: PdfPage): PageText {
  const characters = withAccents(page.characters().filter((letter) => !isShadow(letter)));
  const upright = uprightOf(page, characters);
  const letters: Letter[] = [];
  const pieces: Piece[] = [];
  // One by one: to look at the end of a text that grows takes the longer, the longer it is.
  const signs: string[] = [];
  /** The letter of each sign; a blank stands between two of them. */
  const places: number[] = [];
  let last: Area | undefined;
  for (const spelled of spelledWords(page, characters, upright)) {
    const { word, before } = spelled;
    if (before && letters.length > 0) {
      signs.push(before);
      places.push(letters.length - 0.5);
    }
    const from = signs.length;
    for (const character of spelled.letters) {
      const plain = isLineEndHyphen(character.text) ? HYPHEN : plainLetters(character.text);
      const joined = /^\p{M}$/u.test(plain) ? (signs.at(-1) ?? '').concat(plain).normalize('NFC') : '';
      if (joined.length === 1) signs[signs.length - 1] = joined;
      else {
        for (const sign of plain.split('')) {
          signs.push(sign);
          places.push(letters.length);
        }
      }
      letters.push({ character, word: spelled });
    }
    const text = signs.slice(from).join('');
    const asRead = around(spelled.letters.filter((letter) => letter.text.trim()).map(upright.placeInLine));
    const piece = pieces.at(-1);
    if (!piece || before === '\n' || !isInRow(word, last ?? word))
      pieces.push({ ...around([word]), from, text, asRead });
    else {
      const whole = { text: `${piece.text}${before}${text}`, asRead: around([piece.asRead, asRead]) };
      Object.assign(piece, around([piece, word]), whole);
    }
    last = word;
  }
  // Between the lines of running text stand blanks.
  pieces.forEach((piece, index) => {
    if (signs[piece.from - 1] === '\n' && isWrapped(index, pieces)) signs[piece.from - 1] = ' ';
  });
  const text = signs.join('');
  return {
    text,
    characters,
    lines: pieces,
    toBoundingBox: (box) => upright.toBoundingBox(upright.toArea(box)),
    boxesOf: (from, to) =>
      boxesOf(letters, Math.ceil(places[from] ?? 0), Math.floor(places[to - 1] ?? 0), upright).map(
        upright.toBoundingBox,
      ),
    above: (at) => {
      const piece = pieces.findLast(({ from }) => from <= at);
      return piece && !/\p{L}/u.test(text.slice(piece.from, at)) ? columnAbove(piece, pieces) : [];
    },
  };
}

/** Whether a word stands in one row with the one before it: a large initial has its own. */
const isInRow = (word: Area, last: Area): boolean =>
  heightOf(last) < INITIAL * heightOf(word) && 2 * overlapDown(word, last) > Math.min(heightOf(word), heightOf(last));

/** Whether a line went on here because the one before was full. */
function isWrapped(index: number, pieces: readonly Piece[]): boolean {
  const piece = pieces[index - 1];
  const next = pieces[index];
  if (!piece || !next || widthOf(piece) < MIN_RUNNING * heightOf(piece)) return false;
  const word = (widthOf(next) * (next.text.indexOf(' ') + 1 || next.text.length)) / next.text.length;
  const right = Math.max(
    ...pieces
      .slice(Math.max(0, index - 4), index + 3)
      .filter((other) => Math.abs(other.x0 - next.x0) < 2)
      .map((other) => other.x1),
  );
  const follows = next.y0 > piece.y0 && next.y0 - piece.y1 < heightOf(piece) && next.x0 < piece.x0 + 2;
  return follows && piece.x1 + word > right;
}

function columnAbove(piece: Piece, pieces: readonly Piece[]): readonly string[] {
  if (piece.above) return piece.above;
  const nearest = nearestAbove(piece, pieces, MAX_GAP);
  // What stands below running text goes on with it, whatever a form names further up.
  const isHead = nearest && nearest.text.split(' ').length <= MAX_WORDS;
  piece.above = isHead ? [nearest.text, ...columnAbove(nearest, pieces)] : [];
  return piece.above;
}

/** The line above in the same column, if it is no further away than so many heights. */
export const nearestAbove = <T extends TextLine>(line: T, lines: readonly T[], gap: number): T | undefined =>
  lines
    .filter((other) => overlapAcross(line, other) > 0 && levelOf(other) < line.y0)
    .filter((other) => line.y0 - other.y1 < gap * heightOf(line))
    .reduce<T | undefined>((best, other) => (best && best.y1 >= other.y1 ? best : other), undefined);

/** Letters in their plain form, with the quotes and dashes of a keyboard. */
const plainLetters = (text: string): string =>
  text
    .normalize('NFKC')
    // An accent that is drawn by itself, beside its letter.
    .replace(/ (?=\p{M})/gu, '')
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')
    .replace(/[–—‐‑\u00AD]/g, '-');

interface Letter {
  character: Character;
  word: SpelledWord;
}

/** The places of the letters between two, both included: one for each line. */
function boxesOf(letters: readonly Letter[], first: number, last: number, upright: Upright): Area[] {
  const lines: Area[] = [];
  let word: SpelledWord | undefined;
  for (let at = first; at <= last || isTakenAlong(letters[at - 1], letters[at]); at += 1) {
    const letter = letters[at];
    if (!letter) break;
    const { text, box, ink } = letter.character;
    const isBlank = !text.trim() || isLineEndHyphen(text) || ink[2] <= ink[0];
    if (isBlank) continue;
    // The ink alone: the full height of a line reaches into its neighbours, which would be redacted too. A letter that
    // only other programs can draw has no ink here.
    const area = upright.toArea(isDrawn(letter.character) ? ink : box);
    if (letter.word.word.isRead) Object.assign(area, pictureOf(area, upright.turnOf(letter.character)));
    const line = lines.at(-1);
    const isNext = !letter.word.isApart && word && isInRow(letter.word.word, word.word);
    // One box around a slanted word would hide half the page.
    if (line && !isSlanted(letter.character) && (letter.word === word || isNext))
      Object.assign(line, around([line, area]));
    else lines.push(area);
    word = letter.word;
  }
  return lines;
}

/**
 * Where the picture of a recognised letter may lie: it hangs below its line's foot, and all letters of its word are of one
 * width and take the place of the blank behind it as well. Beside upright text, these may lie on either side.
 */
function pictureOf({ x0, y0, x1, y1 }: Area, turn: number): Area {
  if (Math.cos(turn) > 0.5) return { x0, y0, x1: x1 + (x1 - x0), y1: y1 + HANGING * (y1 - y0) };
  const runsDown = Math.abs(Math.sin(turn)) > 0.5;
  const x = (runsDown ? HANGING : 1) * (x1 - x0);
  const y = (runsDown ? 1 : HANGING) * (y1 - y0);
  return { x0: x0 - x, y0: y0 - y, x1: x1 + x, y1: y1 + y };
}

/** A comma takes as much of a recognised word as a letter, so that the letter before it lies under its place. */
const isTakenAlong = (letter: Letter | undefined, next: Letter | undefined): boolean =>
  next?.word.word.isRead === true && next.word === letter?.word && /^[^\p{L}\p{N}\s]$/u.test(next.character.text);
