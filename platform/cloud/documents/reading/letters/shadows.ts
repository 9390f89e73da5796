import { OBJECT, objectsOf } from '../../page-objects';
import type { PageObject } from '../../page-objects';
import { lib } from '../../pdfium';
import type { Box, PdfPage } from '../../pdfium';

/** How far a shadow lies from its text at most, measured in the smaller side of it. */
const SHADOW = 0.35;

/**
 * Of the page's height. A text above another one reaches over its middle: to look for it in that stripe alone is much
 * faster, since some programs write each letter as a text of its own.
 */
const STRIPES = 100;

/** Some programs write a text twice, for a shadow or a bolder look: by what is drawn first, the text above it. */
export type Shadows = ReadonlyMap<number, number>;

const FAR_AWAY = 1e5;

/** Takes shadows out of the page: the library would take the text itself for a repetition, and leave out its letters. */
export const removeShadows = (shadows: Shadows): void => {
  for (const handle of shadows.keys()) lib.FPDFPageObj_Transform(handle, 1, 0, 0, 1, FAR_AWAY, 0);
};

export function shadowsOn(page: PdfPage): Shadows {
  const texts = objectsOf(page).filter(({ type }) => type === OBJECT.text);
  const [, bottom, , top] = page.box;
  const stripeAt = (y: number): number =>
    Math.min(STRIPES - 1, Math.max(0, Math.floor(((y - bottom) / (top - bottom)) * STRIPES)));
  const stripes = Array.from(
    { length: STRIPES },
    (): (Pick<PageObject, 'bounds' | 'handle'> & { index: number })[] => [],
  );
  texts.forEach(({ bounds, handle }, index) => {
    const last = stripeAt(bounds[3]);
    for (let at = stripeAt(bounds[1]); at <= last; at += 1) stripes[at]?.push({ bounds, index, handle });
  });
  return new Map(
    texts.flatMap(({ bounds, handle }, index) => {
      const beside = stripes[stripeAt((bounds[1] + bounds[3]) / 2)] ?? [];
      const above = beside.findLast((other) => other.index > index && isShadow(bounds, other.bounds));
      return above ? [[handle, above.handle] as const] : [];
    }),
  );
}

function isShadow(below: Box, above: Box): boolean {
  const reach = SHADOW * Math.min(above[2] - above[0], above[3] - above[1]);
  return below.every((side, i) => Math.abs(side - (above[i] ?? 0)) < reach);
}
