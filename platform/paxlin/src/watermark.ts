import { keepMarkUnder } from './archive-mark';
import { readPicture } from './images/read-picture';
import type { Picture } from './images/picture';
import type { PdfFile } from './objects/pdf-file';
import { PdfError, dictOf } from './objects/types';
import type { Ref } from './objects/types';
import { IDENTITY, clockwise, combineAll, operands, scaling, shift } from './pages/matrix';
import type { Matrix } from './pages/matrix';
import { PageContent } from './pages/page-content';
import { rotation, visibleBox } from './pages/page-tree';
import type { Box, Page } from './pages/page-tree';
import { ContentDepth, FlipMode } from './surface';
import type {
  SdkCustomContent,
  SdkEnumValue,
  SdkWatermarkAppearance,
  SdkWatermarkOptions,
  SdkWatermarkPlacement,
} from './surface';

export class CustomContent implements SdkCustomContent {
  readonly picture: Picture;
  readonly #stored = new WeakMap<PdfFile, { readonly image: Ref; readonly width: number }>();

  constructor(
    bytes: Uint8Array,
    type: SdkEnumValue,
    readonly name: string,
  ) {
    this.picture = readPicture(bytes, type);
  }

  getSize(): { width: number; height: number } {
    return { width: this.picture.width, height: this.picture.height };
  }

  /** The image as an object of this document, which stores it once however many places it gets. */
  addTo(file: PdfFile, width: number): Ref {
    let stored = this.#stored.get(file);
    if (!stored || stored.width < width) {
      stored = { image: this.picture.addTo(file, width), width };
      this.#stored.set(file, stored);
    }
    return stored.image;
  }

  close(): void {
    // Nothing to release: the garbage collector frees the image's memory.
  }
}

/** Turns a stored image upright within a square of size 1, by the number that cameras store for its orientation. */
const ORIENTATIONS: Record<number, Matrix> = {
  2: [-1, 0, 0, 1, 1, 0],
  3: [-1, 0, 0, -1, 1, 1],
  4: [1, 0, 0, -1, 0, 1],
  5: [0, -1, -1, 0, 1, 1],
  6: [0, -1, 1, 0, 0, 1],
  7: [0, 1, 1, 0, 0, 0],
  8: [0, 1, -1, 0, 1, 0],
};

export function addWatermark(
  file: PdfFile,
  pages: readonly Page[],
  content: SdkCustomContent,
  placement: SdkWatermarkPlacement,
  appearance: SdkWatermarkAppearance,
  options: SdkWatermarkOptions,
): void {
  if (!(content instanceof CustomContent)) throw new PdfError('A watermark needs content made by this library');
  const { picture } = content;
  const layouts = pages.map((page) => ({ page, ...layout(file, page, picture, placement, appearance.flip, options) }));
  const image = content.addTo(file, Math.max(...layouts.map(({ width }) => width), 1));
  const opacity = Math.min(1, Math.max(0, appearance.opacity));
  const state = opacity < 1 ? file.add(dictOf({ ca: opacity, CA: opacity })) : undefined;
  keepMarkUnder(file, image, state !== undefined);
  const drawer = new PageContent(file);
  for (const { page, matrix } of layouts) {
    const see = state ? `/${drawer.name(page, 'ExtGState', state)} gs ` : '';
    const drawing = `q ${see}${operands(matrix)} cm /${drawer.name(page, 'XObject', image)} Do Q\n`;
    if (appearance.depth.value === ContentDepth.BelowExisting.value) drawer.drawBelow(page, drawing);
    else drawer.drawAbove(page, drawing);
  }
}

/** The transformation of the image from a square of size 1 to its place on the page, and its width there. */
function layout(
  file: PdfFile,
  page: Page,
  picture: Picture,
  placement: SdkWatermarkPlacement,
  flip: SdkEnumValue,
  options: SdkWatermarkOptions,
): { matrix: Matrix; width: number } {
  const turn = options.rotateWithPage ? 0 : rotation(file, page);
  const [x0, y0, x1, y1] = visibleBox(file, page);
  const isSideways = turn % 180 !== 0;
  const pageWidth = isSideways ? y1 - y0 : x1 - x0;
  const pageHeight = isSideways ? x1 - x0 : y1 - y0;

  const { x, y, width, height } = fitted(picture, placement, pageWidth, pageHeight, options);
  const mirror = scaling(
    flip.value === FlipMode.Horizontal.value || flip.value === FlipMode.Both.value ? -1 : 1,
    flip.value === FlipMode.Vertical.value || flip.value === FlipMode.Both.value ? -1 : 1,
  );
  const matrix = combineAll(
    ORIENTATIONS[picture.orientation] ?? IDENTITY,
    shift(-0.5, -0.5),
    mirror,
    scaling(width, height),
    clockwise(placement.rotation),
    shift(x, pageHeight - y),
    fromViewed(turn, [x0, y0, x1, y1]),
  );
  return { matrix, width };
}

/** The image's centre and size on the page as a reader sees it. */
function fitted(
  picture: Picture,
  placement: SdkWatermarkPlacement,
  pageWidth: number,
  pageHeight: number,
  options: SdkWatermarkOptions,
): { x: number; y: number; width: number; height: number } {
  // The image keeps its proportions inside the box that it was given.
  const fit = Math.min(placement.width / picture.width, placement.height / picture.height);
  let width = picture.width * fit;
  let height = picture.height * fit;
  let { x, y } = placement.center;
  const top = y - height / 2;
  const angle = (placement.rotation * Math.PI) / 180;
  const cos = Math.abs(Math.cos(angle));
  const sin = Math.abs(Math.sin(angle));
  const scales = [
    ...(options.fitToPageWidth ? [pageWidth / (width * cos + height * sin)] : []),
    ...(options.fitToPageHeight ? [pageHeight / (width * sin + height * cos)] : []),
  ];
  if (scales.length > 0) {
    const scale = Math.min(...scales);
    width *= scale;
    height *= scale;
    x = pageWidth / 2;
    y = top + (width * sin + height * cos) / 2;
  }
  if (options.centerOnPage) [x, y] = [pageWidth / 2, pageHeight / 2];
  return { x, y, width, height };
}

/** Converts from the page as a reader sees it, measured from the lower left corner, to the page's own coordinates. */
function fromViewed(turn: number, [x0, y0, x1, y1]: Box): Matrix {
  switch (turn) {
    case 90:
      return [0, 1, -1, 0, x1, y0];
    case 180:
      return [-1, 0, 0, -1, x1, y1];
    case 270:
      return [0, -1, 1, 0, x0, y1];
    default:
      return [1, 0, 0, 1, x0, y0];
  }
}
