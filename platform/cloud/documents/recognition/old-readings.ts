import { OBJECT, fontName, isInvisible, objectsOf } from '../page-objects';
import { lib } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { useOf } from './text-layer';

/** So many letters of a page tell what all are, if this share of them does. */
const SAMPLE = 200;
const MOST = 0.9;
const FAR_AWAY = 1e5;

/** Whether another program has read this scan: nobody sees its letters. What isn't Latin it could read better. */
export function wasRead(page: PdfPage): boolean {
  return page.withText((text) => {
    const count = Math.max(0, lib.FPDFText_CountChars(text));
    const step = Math.max(1, Math.ceil(count / SAMPLE));
    const letters = Array.from({ length: Math.ceil(count / step) }, (_, at) => at * step).filter(
      (index) => !lib.FPDFText_IsGenerated(text, index),
    );
    const isOld = (index: number): boolean =>
      /[\p{sc=Latin}\p{sc=Common}]/u.test(String.fromCodePoint(lib.FPDFText_GetUnicode(text, index))) &&
      isInvisible(lib.FPDFText_GetTextObject(text, index));
    return letters.length > 0 && letters.filter(isOld).length > MOST * letters.length;
  });
}

/** Moves what another program has read out of the page, where nobody looks for letters; our own reading stays. */
export function removeOldReading(page: PdfPage): void {
  for (const { handle, type } of objectsOf(page)) {
    const isOwn = (): boolean => useOf(fontName(lib.FPDFTextObj_GetFont(handle))) !== undefined;
    if (type === OBJECT.text && isInvisible(handle) && !isOwn())
      lib.FPDFPageObj_Transform(handle, 1, 0, 0, 1, FAR_AWAY, 0);
  }
}
