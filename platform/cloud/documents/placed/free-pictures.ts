import { OBJECT, objectsOf, shownPart } from '../page-objects';
import type { PageObject } from '../page-objects';
import type { Box, PdfPage, Picture } from '../pdfium';
import type { Area } from '../reading/area';

/** A picture that a person can move or exchange, in points as the page is shown. */
export interface FreePicture extends Area {
  image: Picture;
}

/** In points; smaller ones belong to the design. */
const MIN_SIDE = 30;
/** In parts of the page; a larger one is its ground. */
const MAX_SHARE = 0.6;

/** The pictures of a page that touch nothing else that is drawn, but for the text that will stand above them. */
export function looseObjects(page: PdfPage, written: ReadonlySet<number>): Map<number, Box> {
  const objects = objectsOf(page).filter(({ type, handle }) => type !== OBJECT.form && !written.has(handle));
  const isLoose = (picture: PageObject, index: number): boolean => {
    const [left, bottom, right, top] = picture.bounds;
    const [width, height] = [right - left, top - bottom];
    if (picture.type !== OBJECT.image || Math.min(width, height) < MIN_SIDE) return false;
    if (width * height > MAX_SHARE * page.width * page.height) return false;
    // What lies below it shows when it is moved; only another picture may be a part of the same one.
    return objects.every(
      (other, at) =>
        at === index || (at < index && other.type !== OBJECT.image) || !touch(picture.bounds, other.bounds),
    );
  };
  return new Map(objects.filter(isLoose).map((picture) => [picture.handle, shownPart(picture)]));
}

const touch = (a: Box, b: Box): boolean => a[0] <= b[2] && b[0] <= a[2] && a[1] <= b[3] && b[1] <= a[3];

/** This part of the drawn page; undefined where nobody sees it. */
export function cutOut(
  { data, stride, channels, ...whole }: Picture,
  area: Area,
  scale: number,
): FreePicture | undefined {
  // What is drawn fills each dot that it touches.
  const [x0, y0] = [area.x0, area.y0].map((side) => Math.max(0, Math.floor(side * scale))) as [number, number];
  const [x1, y1] = [
    Math.min(whole.width, Math.ceil(area.x1 * scale)),
    Math.min(whole.height, Math.ceil(area.y1 * scale)),
  ];
  const [width, height] = [x1 - x0, y1 - y0];
  if (width <= 0 || height <= 0) return undefined;
  const rows = Array.from({ length: height }, (_, y) => {
    const from = (y0 + y) * stride + x0 * channels;
    return data.subarray(from, from + width * channels);
  });
  const image = { data: Buffer.concat(rows), width, height, stride: width * channels, channels };
  return { x0: x0 / scale, y0: y0 / scale, x1: x1 / scale, y1: y1 / scale, image };
}
