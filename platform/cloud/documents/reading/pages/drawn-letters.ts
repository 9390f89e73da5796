import { OBJECT, objectsOf } from '../../page-objects';
import { lib } from '../../pdfium';
import type { Character, PdfPage } from '../../pdfium';
import { isPrivate } from '../letters/replaced-texts';
import type { Shape } from './shapes';
import type { Upright } from '../upright';

/** The signs of lists. */
const KNOWN = /^[\uF0B7\uF0A7]$/u;
/** Whether no font but the document's has a letter. */
export const isUnwritable = (letter: string): boolean => isPrivate(letter) && !KNOWN.test(letter);

/** Narrower or wider letters, measured in their size, are braces around several lines, or other drawings. */
const NARROWEST = 0.3;
const WIDEST = 3;

/** Icons and small capitals without a name are drawings, since any other font shows boxes or letters in their place. */
export function withDrawnLetters(
  page: PdfPage,
  characters: readonly Character[],
  upright: Upright,
): { characters: readonly Character[]; drawings: Shape[] } {
  const objects = objectsOf(page);
  const bent = new Set(
    objects
      .filter(({ type, matrix: [a, b, c, d] }) => {
        const stretch = Math.hypot(a, b) / Math.hypot(c, d);
        return type === OBJECT.text && (stretch < NARROWEST || stretch > WIDEST);
      })
      .map(({ handle }) => handle),
  );
  if (bent.size === 0 && !characters.some(({ text }) => isUnwritable(text))) return { characters, drawings: [] };
  const texts = page.withText(
    (text) => new Map(characters.map((letter) => [letter, lib.FPDFText_GetTextObject(text, letter.index)])),
  );
  /** By how much the private letters of each text outnumber the others. */
  const surplus = new Map<number, number>();
  for (const [letter, text] of texts) {
    if (letter.text.trim()) surplus.set(text, (surplus.get(text) ?? 0) + (isUnwritable(letter.text) ? 1 : -1));
  }
  const isDrawn = (text: number | undefined): boolean => bent.has(text ?? 0) || (surplus.get(text ?? 0) ?? -1) >= 0;
  const drawings = objects.flatMap(({ handle, bounds }, index) =>
    isDrawn(handle) ? [{ ...upright.toArea(bounds), objects: [index] }] : [],
  );
  return { characters: characters.filter((character) => !isDrawn(texts.get(character))), drawings };
}
