import type { PageObject } from './page-objects';
import { lib, scratch } from './pdfium';

/** Stands for the colour of what is painted with a pattern, which has none of its own. */
export const PATTERN = 'pattern';

/** As it looks on white paper. */
export function colorOf(
  { handle }: Pick<PageObject, 'handle'>,
  read: 'FPDFPageObj_GetFillColor' | 'FPDFPageObj_GetStrokeColor',
): string {
  const [alpha = 255, ...parts] = scratch(16, (p) => {
    if (!lib[read](handle, p, p + 4, p + 8, p + 12)) return [];
    return [12, 0, 4, 8].map((offset) => lib.pdfium.getValue(p + offset, 'i32') & 0xff);
  });
  const onWhite = (part: number): number => Math.round(255 + ((part - 255) * alpha) / 255);
  return parts.length === 0 ? PATTERN : parts.map((part) => onWhite(part).toString(16).padStart(2, '0')).join('');
}
