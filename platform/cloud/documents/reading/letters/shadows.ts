import { OBJECT, objectsOf } from '../../page-objects';
import type { PageObject } from '../../page-objects';
import { colorOf } from '../../object-color';
import { lib, readFloats, scratch } from '../../pdfium';
import type { Character, PdfPage } from '../../pdfium';

/** How far a shadow lies from its text at most, measured in the smaller side of it, or in its letters. */
const SHADOW = 0.35;
const FILL = 'FPDFPageObj_GetFillColor';

/**
 * Of the page's height. A text above another one reaches over its middle: to look for it in that stripe alone is much
 * faster, since some programs write each letter as a text of its own.
 */
const STRIPES = 100;

/** Some programs write a text twice, for a shadow or a bolder look: by what is drawn first, the text above it. */
export type Shadows = ReadonlyMap<number, number>;

const FAR_AWAY = 2 ** 14;

/** Reads the page without shadows: the library would take the text itself for a repetition, or read each letter twice. */
export function withoutShadows<T>(page: PdfPage, read: (shadows: Shadows) => T): T {
  const shadows = shadowsOn(page);
  const move = (by: number): void => {
    for (const handle of shadows.keys()) lib.FPDFPageObj_Transform(handle, 1, 0, 0, 1, by, 0);
  };
  move(FAR_AWAY);
  try {
    return read(shadows);
  } finally {
    move(-FAR_AWAY);
  }
}

export const isShadow = ({ box }: Pick<Character, 'box'>): boolean => box[0] > FAR_AWAY / 2;

function shadowsOn(page: PdfPage): Shadows {
  const texts = objectsOf(page).filter(({ type }) => type === OBJECT.text);
  const [, bottom, , top] = page.box;
  const stripeAt = (y: number): number =>
    Math.min(STRIPES - 1, Math.max(0, Math.floor(((y - bottom) / (top - bottom)) * STRIPES)));
  const stripes = Array.from({ length: STRIPES }, (): (PageObject & { index: number })[] => []);
  texts.forEach((text, index) => {
    const last = stripeAt(text.bounds[3]);
    for (let at = stripeAt(text.bounds[1]); at <= last; at += 1) stripes[at]?.push({ ...text, index });
  });
  return new Map(
    texts.flatMap((text, index) => {
      const beside = stripes[stripeAt((text.bounds[1] + text.bounds[3]) / 2)] ?? [];
      const above = beside.findLast((other) => other.index > index && isBelow(text, other));
      return above ? [[text.handle, above.handle] as const] : [];
    }),
  );
}

function isBelow(below: PageObject, above: PageObject): boolean {
  const [left, bottom, right, top] = above.bounds;
  const isWithin = (reach: number): boolean =>
    below.bounds.every((side, at) => Math.abs(side - (above.bounds[at] ?? 0)) < reach);
  if (isWithin(SHADOW * Math.min(right - left, top - bottom))) return true;
  // A letter by itself may be smaller than its shadow is far away, which has another color than the next letter.
  return isWithin(SHADOW * sizeOf(above)) && colorOf(below, FILL) !== colorOf(above, FILL);
}

const sizeOf = ({ handle, matrix }: PageObject): number =>
  scratch(4, (p) => (lib.FPDFTextObj_GetFontSize(handle, p), readFloats(p, 1)[0] ?? 0)) *
  Math.hypot(matrix[2], matrix[3]);
