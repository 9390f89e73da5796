import type { Character, PdfPage } from '../pdfium';
import { withAccents } from './accents';
import { around, heightOf, overlapAcross, widthOf } from './area';
import type { Area } from './area';
import { isApart, isLineEndHyphen, letterBoxes } from './letter-boxes';
import { inReadingOrder } from './right-to-left';
import { spacedLetters } from './spaced-letters';
import type { Joints } from './spaced-letters';
import { uprightOf } from './upright';
import type { BoundingBox, Upright } from './upright';

/** Stands for a hyphen at the end of a line, which belongs to the word or doesn't: nobody knows. */
export const HYPHEN = '\u00AD';
/** Between a value and its head, in heights of a line. */
const MAX_GAP = 2;
const MAX_WORDS = 6;
const SIGN = /[\p{L}\p{N}]/u;
/** How wide a line of running text is at least, in heights of it. */
const MIN_RUNNING = 15;

/** The text of a page, for searches whose hits lead back to places on it. */
export interface PageText {
  /**
   * Without doubled blanks; where a line or a column ends stands a line break. Letters are in their plain form, and
   * typographic quotes and dashes are those of a keyboard.
   */
  text: string;
  /** One box for each line that this piece of the text stands in. */
  boxesOf(from: number, to: number): BoundingBox[];
  /** What may name the value that begins here, in a form or a table: the short texts above it, the nearest first. */
  above(at: number): readonly string[];
}

export function pageText(page: PdfPage): PageText {
  const drawn = withAccents(page.characters());
  const upright = uprightOf(page, drawn);
  const characters = inReadingOrder(drawn, upright);
  const joints = spacedLetters(
    characters.map((character) => (SIGN.test(character.text) ? upright.placeInLine(character) : undefined)),
  );
  const { text: broken, places } = plainText(characters, upright, joints);
  const pieces = piecesOf(
    broken,
    places.map((place) => characters[place]),
    upright,
  );
  const text = withoutWraps(broken, pieces);
  const boxesOf = letterBoxes(page, characters, upright, joints);
  return {
    text,
    boxesOf: (from, to) => {
      const [first = 0, last = first] = [places[from], places[to - 1]];
      return boxesOf(first, last).map((area) => upright.toBoundingBox(area));
    },
    above: (at) => {
      const piece = pieces.findLast(({ from }) => from <= at);
      return piece && !/\p{L}/u.test(text.slice(piece.from, at)) ? columnAbove(piece, pieces) : [];
    },
  };
}

/** Text up to the next break. */
interface Piece extends Area {
  from: number;
  text: string;
  above?: readonly string[];
}

function piecesOf(text: string, characters: readonly (Character | undefined)[], upright: Upright): Piece[] {
  return Array.from(text.matchAll(/[^\n]+/g), ({ 0: piece, index }) => {
    const letters = characters.slice(index, index + piece.length).filter((letter) => letter?.text.trim());
    return {
      from: index,
      text: piece,
      ...around(letters.map((letter) => upright.toArea(letter?.box ?? [0, 0, 0, 0]))),
    };
  });
}

/** Between the lines of running text stand blanks: it went on below because the line was full. */
function withoutWraps(text: string, pieces: readonly Piece[]): string {
  const wraps = new Set<number>();
  pieces.forEach((piece, index) => {
    const next = pieces[index + 1];
    if (!next || widthOf(piece) < MIN_RUNNING * heightOf(piece)) return;
    const word = (widthOf(next) * (next.text.indexOf(' ') + 1 || next.text.length)) / next.text.length;
    const right = Math.max(
      ...pieces
        .slice(Math.max(0, index - 3), index + 4)
        .filter((other) => Math.abs(other.x0 - next.x0) < 2)
        .map((other) => other.x1),
    );
    const follows = next.y0 > piece.y0 && next.y0 - piece.y1 < heightOf(piece) && next.x0 < piece.x0 + 2;
    if (follows && piece.x1 + word > right) wraps.add(next.from - 1);
  });
  return text.replace(/\n/g, (sign, at: number) => (wraps.has(at) ? ' ' : sign));
}

function columnAbove(piece: Piece, pieces: readonly Piece[]): readonly string[] {
  if (piece.above) return piece.above;
  const nearest = pieces
    .filter((other) => overlapAcross(piece, other) > 0 && other.y1 < piece.y0 + 2 && other.y0 < piece.y0)
    .filter((other) => piece.y0 - other.y1 < MAX_GAP * heightOf(piece) && other.text.split(' ').length <= MAX_WORDS)
    .reduce<Piece | undefined>((best, other) => (best && best.y1 >= other.y1 ? best : other), undefined);
  piece.above = nearest ? [nearest.text, ...columnAbove(nearest, pieces)] : [];
  return piece.above;
}

/** Letters in their plain form, with the quotes and dashes of a keyboard. */
export const plainLetters = (text: string): string =>
  text
    .normalize('NFKC')
    // An accent that is drawn by itself, beside its letter.
    .replace(/ (?=\p{M})/gu, '')
    .replace(/[‘’“”–—‐‑\u00AD]/g, (sign) => PLAIN[sign] ?? '');

const PLAIN: Record<string, string> = {
  '‘': "'",
  '’': "'",
  '“': '"',
  '”': '"',
  '–': '-',
  '—': '-',
  '‐': '-',
  '‑': '-',
};

/** `places` leads from each letter of the text to its character. */
function plainText(
  characters: readonly Character[],
  upright: Upright,
  joints: Joints,
): { text: string; places: number[] } {
  // One by one: to look at the end of a text that grows takes the longer, the longer it is.
  const signs: string[] = [];
  const places: number[] = [];
  const endsBlank = (): boolean => signs.at(-1)?.trim() === '';
  let last: Area | undefined;
  characters.forEach((character, index) => {
    if (!character.text.trim()) {
      if (signs.length > 0 && !endsBlank()) {
        signs.push(' ');
        places.push(index);
      }
      return;
    }
    const area = upright.placeInLine(character);
    const joint = joints.get(index);
    // Whatever stood between two characters that are far apart is a break.
    if (joint === undefined && last && endsBlank() && isApart(last, area)) signs[signs.length - 1] = '\n';
    if (joint === '' && endsBlank()) {
      signs.pop();
      places.pop();
    }
    last = area;
    const letters = isLineEndHyphen(character.text) ? HYPHEN : plainLetters(character.text);
    const joined = /^\p{M}$/u.test(letters) ? (signs.at(-1) ?? '').concat(letters).normalize('NFC') : '';
    if (joined.length === 1) signs[Math.max(0, signs.length - 1)] = joined;
    else {
      for (const sign of letters.split('')) {
        signs.push(sign);
        places.push(index);
      }
    }
  });
  return { text: signs.join(''), places };
}
