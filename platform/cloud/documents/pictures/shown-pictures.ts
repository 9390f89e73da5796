import type { Matrix } from '../layers';
import { OBJECT, objectsOf } from '../page-objects';
import type { PageObject } from '../page-objects';
import { lib, scratch } from '../pdfium';
import type { PdfDocument, PdfPage } from '../pdfium';

export interface ShownPicture {
  /** In points, where it is shown largest. */
  longestSide: number;
  /** Whether a page shows nothing but this picture. */
  isScan: boolean;
}

/** What a picture is known by in the page's objects as well as in the file. */
export const pictureKey = (width: number, height: number, packedBytes: number): string =>
  `${width}x${height}:${packedBytes}`;

export function shownPictures(document: PdfDocument): Map<string, ShownPicture> {
  const shown = new Map<string, ShownPicture>();
  for (let index = 0; index < document.pageCount; index += 1) {
    document.page(index, (page) => {
      const pictures = picturesOf(page);
      for (const { key, width, height } of pictures) {
        const known = shown.get(key);
        const longestSide = Math.max(width, height, known?.longestSide ?? 0);
        const isScan = pictures.length === 1 && width * height > 0.7 * page.width * page.height;
        shown.set(key, { longestSide, isScan: isScan || (known?.isScan ?? false) });
      }
    });
  }
  return shown;
}

interface PagePicture {
  key: string;
  object: PageObject;
  /** In points. */
  width: number;
  height: number;
  matrix: Matrix;
  dpi: number;
}

export function picturesOf(page: PdfPage): PagePicture[] {
  const images = objectsOf(page).filter(({ type }) => type === OBJECT.image);
  return images.map((object) => {
    const { handle, matrix } = object;
    const [a, b, c, d] = matrix;
    const [width = 0, height = 0] = scratch(8, (p) => {
      lib.FPDFImageObj_GetImagePixelSize(handle, p, p + 4);
      return [0, 4].map((offset) => lib.pdfium.getValue(p + offset, 'i32'));
    });
    const key = pictureKey(width, height, lib.FPDFImageObj_GetImageDataRaw(handle, 0, 0));
    const shown = Math.hypot(a, b);
    return { key, object, width: shown, height: Math.hypot(c, d), matrix, dpi: (72 * width) / shown };
  });
}
