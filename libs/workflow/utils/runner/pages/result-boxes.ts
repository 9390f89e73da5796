import type { PageSize } from '@orvend/bridge-contract';
import { StepFailureKind } from '@orvend/core-utils';
import { StepFailureError } from '../failures';

/** A region that a finder step named, in points from the corner that the service counts from. */
export interface CapturedBox {
  readonly pageIndex: number;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Whether the four numbers are two corners as fractions of the page, and not origin and size in points. */
export function isFractionBox([a = NaN, b = NaN, c = NaN, d = NaN]: readonly number[]): boolean {
  return [a, b, c, d].every((value) => value >= 0 && value <= 1) && (c > a || d > b);
}

/** `pageSizes` are those of the very file in which the box was found; element i is page i. */
export function captureBox(pageIndex: number, box: readonly number[], pageSizes: readonly PageSize[]): CapturedBox {
  const [a, b, c, d] = box;
  if (a === undefined || b === undefined || c === undefined || d === undefined) {
    throw new StepFailureError(StepFailureKind.CLOUD_RESPONSE, 'A bounding box needs at least four values.');
  }
  if (!isFractionBox(box)) return { pageIndex, x: a, y: b, width: c, height: d };

  const page = pageSizes[pageIndex];
  // A guessed size would have Redact miss the text and report success.
  if (!page) {
    throw new StepFailureError(StepFailureKind.INPUT_UNUSABLE, `The size of page ${pageIndex + 1} can't be read.`);
  }
  return {
    pageIndex,
    x: a * page.width,
    y: b * page.height,
    width: (c - a) * page.width,
    height: (d - b) * page.height,
  };
}
