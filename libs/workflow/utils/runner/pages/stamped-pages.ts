import type { PageSize } from '@orvend/bridge-contract';
import type { ParameterValues } from '@orvend/core-utils';
import { StepFailureKind } from '@orvend/core-utils';
import { parseBoundingBox, parsePageIndexCsv } from '../../local-engine/parse-values';
import { StepFailureError } from '../failures';
import type { StampBox } from './watermark-placement';
import { chosenPosition, REFERENCE_PAGE, stampBox } from './watermark-placement';

/** Pages that differ by no more than A4 from Letter share a box. */
const MOST_GROWTH = 1.08;
/** By as much a page may be smaller than the one that its box is for: half the margin. */
const MOST_SHRINKAGE = 12;

interface Place {
  readonly page: PageSize;
  readonly box: StampBox;
  readonly indices: number[];
}

/**
 * A watermark step's values, once for each box that the document's pages need. Both the engine and the service take a
 * box as it stands, and the stored one is for portrait A4 and Letter pages.
 */
export function valuesForPages(values: ParameterValues, pages: readonly PageSize[]): readonly ParameterValues[] {
  const stored = parseBoundingBox(values['boundingBox'] ?? '');
  if (!stored || values['centerOnPage'] === 'true' || values['fitToPageWidth'] === 'true') return [values];
  const listed = parsePageIndexCsv(values['pageIndices'] ?? '') ?? [];
  const indices = listed.length > 0 ? [...new Set(listed)] : [...pages.keys()];
  const stamped = indices.flatMap((index) => pages[index] ?? []);
  // Whoever stamps the document says best what is wrong with it, or with the page list.
  if (stamped.length === 0 || stamped.length < indices.length) return [values];

  const position = chosenPosition(stored);
  if (!position) {
    refuseBoxOutside(stored, indices, stamped);
    return [values];
  }
  const [x0, y0, x1, y1] = stored;
  const stamp = { width: x1 - x0, height: y1 - y0 };
  const places: Place[] = [{ page: REFERENCE_PAGE, box: stored, indices: [] }];
  for (const [i, page] of stamped.entries()) {
    let place = places.find((known) => serves(known, page));
    if (!place) places.push((place = { page, box: stampBox(position, stamp, page), indices: [] }));
    place.indices.push(indices[i] ?? 0);
  }
  const needed = places.filter((place) => place.indices.length > 0);
  return needed.map(({ box, indices }) => ({
    ...values,
    boundingBox: box.join(','),
    ...(needed.length > 1 && { pageIndices: indices.join(',') }),
  }));
}

function serves({ page, box: [, , right, bottom] }: Place, { width, height }: PageSize): boolean {
  const isLike = (length: number, other: number) => length >= other - MOST_SHRINKAGE && length <= other * MOST_GROWTH;
  return isLike(width, page.width) && isLike(height, page.height) && right <= width && bottom <= height;
}

/** A box from elsewhere stays where it is, but a stamp that nobody sees must not pass for one. */
function refuseBoxOutside(box: StampBox, indices: readonly number[], pages: readonly PageSize[]): void {
  const [x0, y0, x1, y1] = box;
  const at = pages.findIndex(({ width, height }) => x0 >= width || y0 >= height || x1 <= 0 || y1 <= 0);
  if (at < 0) return;
  const message = `The watermark's bounding box ${box.join(',')} lies outside page ${(indices[at] ?? 0) + 1}.`;
  throw new StepFailureError(StepFailureKind.CONFIG_INVALID, message, undefined, BOX_OUTSIDE);
}

const BOX_OUTSIDE = "The watermark would lie outside the page. Choose one of the positions in the step's settings.";
