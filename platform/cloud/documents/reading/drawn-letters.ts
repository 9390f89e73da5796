import { objectsOf } from '../page-objects';
import { lib } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { PRIVATE } from './replaced-texts';
import type { Shape } from './shapes';
import type { Upright } from './upright';

/** The signs of lists. */
const KNOWN = /^[\uF0B7\uF0A7]$/u;

/** Icons and small capitals without a name are drawings, since any other font shows boxes in their place. */
export function withDrawnLetters(
  page: PdfPage,
  characters: readonly Character[],
  upright: Upright,
): { characters: readonly Character[]; drawings: Shape[] } {
  const isPrivate = ({ text }: Character): boolean => PRIVATE.test(text) && !KNOWN.test(text);
  if (!characters.some(isPrivate)) return { characters, drawings: [] };
  const texts = page.withText(
    (text) => new Map(characters.map((letter) => [letter, lib.FPDFText_GetTextObject(text, letter.index)])),
  );
  /** By how much the private letters of each text outnumber the others. */
  const surplus = new Map<number, number>();
  for (const [letter, text] of texts) {
    if (letter.text.trim()) surplus.set(text, (surplus.get(text) ?? 0) + (isPrivate(letter) ? 1 : -1));
  }
  const isDrawn = (text: number | undefined): boolean => (surplus.get(text ?? 0) ?? 0) > 0;
  const drawings = objectsOf(page).flatMap(({ handle, bounds }, index) =>
    isDrawn(handle) ? [{ ...upright.toArea(bounds), objects: [index] }] : [],
  );
  return { characters: characters.filter((character) => !isDrawn(texts.get(character))), drawings };
}
