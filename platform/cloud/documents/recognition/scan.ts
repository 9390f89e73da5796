import { OBJECT, objectsOf } from '../page-objects';
import type { Box, Character, PdfPage } from '../pdfium';

const FEW_LETTERS = 10;
/** What a stamp, a page number or a case number may have. */
const SOME_LETTERS = 150;

/**
 * Whether there is text to recognise: the page has drawings and hardly any letters, or a picture that covers most of
 * it and no more letters than a stamp.
 */
export function isScan(page: PdfPage): boolean {
  const letters = lettersOf(page).length;
  if (letters >= SOME_LETTERS) return false;
  const objects = objectsOf(page);
  if (letters < FEW_LETTERS) return objects.length > 0;
  const half = 0.5 * areaOf(page.box);
  return objects.some(({ type, bounds }) => type === OBJECT.image && areaOf(bounds) > half);
}

export const lettersOf = (page: PdfPage): Character[] =>
  page.characters().filter(({ text, invented }) => !invented && text.trim());

const areaOf = ([left, bottom, right, top]: Box): number => (right - left) * (top - bottom);
