import { isDrawn, lib, scratch } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { around, heightOf, widthOf } from './area';
import type { Area } from './area';
import type { Joints } from './spaced-letters';
import type { Upright } from './upright';

/** How the library gives a hyphen that parts a word at the end of a line. */
export const isLineEndHyphen = (text: string): boolean => text === '\u0002' || text === '\uFFFE';

/** Whether two letters are further apart than by a blank, or on different lines. */
export const isApart = (a: Area, b: Area): boolean =>
  Math.max(b.x0 - a.x1, a.x0 - b.x1) > 1.1 * heightOf(a) || Math.abs(b.y1 - a.y1) > 0.7 * heightOf(a);

/** How far tails reach below a line, in heights of it. */
const HANGING = 0.2;

/** The invisible letters that text recognition lays over a scan. */
export const RECOGNISED_FONT = 'GlyphLessFont';

/** Answers the places of the characters between two, both included: one for each line. */
export function letterBoxes(
  page: PdfPage,
  characters: readonly Character[],
  upright: Upright,
  joints: Joints,
): (first: number, last: number) => Area[] {
  const recognised = recognisedLetters(page, characters);
  return (first, last) => {
    const lines: Area[] = [];
    let previous: Area | undefined;
    let isRecognised = false;
    // Recognised words are as wide as the word and the blank after it, and all their letters are of one width.
    const addRoom = (): void => {
      const line = lines.at(-1);
      if (isRecognised && line && previous) line.x1 += widthOf(previous);
    };
    for (let at = first; at <= wordEnd(characters, last, recognised); at += 1) {
      const character = characters[at];
      if (!character) break;
      const { text, box, ink } = character;
      if (!text.trim() || isLineEndHyphen(text) || ink[2] <= ink[0]) continue;
      // The ink alone: the full height of a line reaches into its neighbours, which would be redacted too. A letter that
      // only other programs can draw has no ink here.
      const area = upright.toArea(isDrawn(character) ? ink : box);
      // A recognised letter ends at its line's foot, and its picture may hang below.
      if (recognised.has(character)) area.y1 += HANGING * heightOf(area);
      const place = upright.placeInLine(character);
      const line = lines.at(-1);
      if (line && previous && (joints.has(at) || !isApart(previous, place))) Object.assign(line, around([line, area]));
      else {
        addRoom();
        lines.push({ ...area });
      }
      previous = place;
      isRecognised = recognised.has(character);
    }
    addRoom();
    return lines;
  };
}

/** A comma takes as much of a recognised word as a letter, so that the letter before it lies under its place. */
function wordEnd(characters: readonly Character[], last: number, recognised: ReadonlySet<Character>): number {
  const character = characters[last];
  const next = characters[last + 1];
  const isSign = next && recognised.has(next) && /^[^\p{L}\p{N}\s]$/u.test(next.text);
  return character && isSign && recognised.has(character) ? wordEnd(characters, last + 1, recognised) : last;
}

function recognisedLetters(page: PdfPage, characters: readonly Character[]): Set<Character> {
  return page.withText((text) => {
    const fonts = new Map<number, string>();
    const recognised = characters.filter(({ index }) => {
      const object = lib.FPDFText_GetTextObject(text, index);
      const font = fonts.get(object) ?? fontOf(text, index);
      fonts.set(object, font);
      return font === RECOGNISED_FONT;
    });
    return new Set(recognised);
  });
}

const fontOf = (text: number, index: number): string =>
  scratch(256, (p) => (lib.FPDFText_GetFontInfo(text, index, p, 250, p + 252) ? lib.pdfium.UTF8ToString(p) : ''));
