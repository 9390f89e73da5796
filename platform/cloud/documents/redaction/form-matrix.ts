/*
 * Moves a form's matrix into its content: the stream returned draws the same without a Matrix
 * entry, with its box recalculated to fit.
 */
import {
  PDFArray,
  PDFName,
  PDFNumber,
  PDFRawStream,
  clip,
  concatTransformationMatrix,
  decodePDFRawStream,
  endPath,
  popGraphicsState,
  pushGraphicsState,
  rectangle,
} from '@cantoo/pdf-lib';
import type { PDFContext } from '@cantoo/pdf-lib';

const MATRIX = PDFName.of('Matrix');
const BOX = PDFName.of('BBox');

/** The library writes a changed form as if nothing moved it afterwards, so its content has to do that by itself. */
export function withoutMatrix(context: PDFContext, form: PDFRawStream): PDFRawStream {
  const matrix = form.dict.lookup(MATRIX);
  const box = form.dict.lookup(BOX);
  // Without both entries the same object comes back, not a copy.
  if (!(matrix instanceof PDFArray) || !(box instanceof PDFArray)) return form;
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = numbersOf(matrix);
  const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = numbersOf(box);
  // The matrix comes before the clip, since the old box is given in the form's own coordinates.
  const before = [
    pushGraphicsState(),
    concatTransformationMatrix(a, b, c, d, e, f),
    rectangle(x0, y0, x1 - x0, y1 - y0),
    clip(),
    endPath(),
  ];
  let content: Uint8Array;
  try {
    content = decodePDFRawStream(form).decode();
  } catch {
    return form;
  }
  // All four corners count, since a turned box may reach furthest at any: with the matrix 0 1 -1 0
  // 0 0, the box 0 0 10 20 becomes -20 0 0 10.
  const xs = [x0, x1].flatMap((x) => [y0, y1].map((y) => a * x + c * y + e));
  const ys = [x0, x1].flatMap((x) => [y0, y1].map((y) => b * x + d * y + f));
  const dict = form.dict.clone(context);
  // A Matrix left here would move the content twice, and the content is already decoded.
  for (const key of ['Matrix', 'Filter', 'DecodeParms']) dict.delete(PDFName.of(key));
  dict.set(BOX, context.obj([Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]));
  const moved = [Buffer.from(`${before.join('\n')}\n`), content, Buffer.from(`\n${String(popGraphicsState())}`)];
  return PDFRawStream.of(dict, Buffer.concat(moved));
}

const numbersOf = (list: PDFArray): number[] =>
  Array.from({ length: list.size() }, (_, index) => {
    const value = list.lookup(index);
    return value instanceof PDFNumber ? value.asNumber() : 0;
  });
