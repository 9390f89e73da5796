import type { Matrix } from '../layers';
import { movedBox } from '../page-objects';
import type { Box, PdfDocument } from '../pdfium';
import { picturesOf } from '../pictures/shown-pictures';
import { touches } from './regions';
import type { Regions } from './regions';

/**
 * Several pages may draw one picture of which each shows another part, such as the halves of a scanned double page. What
 * the boxes hide on one page lies beyond the edge of the other then, where nobody sees it and everybody can fetch it.
 */
export function withPartsBeyondPages(document: PdfDocument, regions: Regions): Regions {
  const hidden = new Map<string, Box[]>();
  for (const [index, boxes] of regions) {
    for (const { key, matrix } of document.page(index, picturesOf)) {
      const back = inverse(matrix);
      if (back) hidden.set(key, [...(hidden.get(key) ?? []), ...boxes.map((box) => movedBox(box, back))]);
    }
  }
  const all = new Map(regions);
  for (let index = 0; index < document.pageCount; index += 1) {
    const beyond = document.page(index, (page) =>
      picturesOf(page)
        .flatMap(({ key, matrix }) =>
          (hidden.get(key) ?? []).filter((part) => touches(part, WHOLE)).map((part) => movedBox(part, matrix)),
        )
        .filter((part) => !touches(part, page.box)),
    );
    if (beyond.length > 0) all.set(index, [...(all.get(index) ?? []), ...beyond]);
  }
  return all;
}

/** Of a picture, in its own space. */
export const WHOLE: Box = [0, 0, 1, 1];

export function inverse([a, b, c, d, e, f]: Matrix): Matrix | undefined {
  const size = a * d - b * c;
  if (size === 0) return undefined;
  return [d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size];
}
