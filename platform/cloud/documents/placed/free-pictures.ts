import { OBJECT, objectsOf, shownPart } from '../page-objects';
import type { PageObject } from '../page-objects';
import type { Box, PdfPage, Picture } from '../pdfium';
import type { Area } from '../area';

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
    const width = right - left;
    const height = top - bottom;
    if (picture.type !== OBJECT.image || Math.min(width, height) < MIN_SIDE) return false;
    if (!touch(picture.bounds, page.box) || width * height > MAX_SHARE * page.width * page.height) return false;
    // What lies below it shows when it is moved; only another picture may be a part of the same one.
    return objects.every(
      (other, at) =>
        at === index || (at < index && other.type !== OBJECT.image) || !touch(picture.bounds, other.bounds),
    );
  };
  return new Map(objects.filter(isLoose).map((picture) => [picture.handle, shownPart(picture)]));
}

const touch = (a: Box, b: Box): boolean => a[0] <= b[2] && b[0] <= a[2] && a[1] <= b[3] && b[1] <= a[3];
