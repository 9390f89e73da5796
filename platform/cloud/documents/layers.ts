import { PDFArray, concatTransformationMatrix, drawObject, popGraphicsState, pushGraphicsState } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFOperator, PDFRef } from '@cantoo/pdf-lib';
import type { Box } from './pdfium';

/** `a b c d e f` as in PDF: x' = a·x + c·y + e, y' = b·x + d·y + f. */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

/** Leads back; undefined for what has no size. */
export function inverse([a, b, c, d, e, f]: Matrix): Matrix | undefined {
  const size = a * d - b * c;
  if (size === 0) return undefined;
  return [d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size];
}

/** Leads from an area as it is shown, turned clockwise by so many quarters, to its own space. */
export function quarterTurn([left, bottom, right, top]: Box, turns: number): Matrix {
  const matrices: Matrix[] = [
    [1, 0, 0, 1, left, bottom],
    [0, 1, -1, 0, right, bottom],
    [-1, 0, 0, -1, right, top],
    [0, -1, 1, 0, left, top],
  ];
  return matrices[turns] ?? [1, 0, 0, 1, left, bottom];
}

/**
 * Draws a form, such as another page, beneath all that this one shows; the last matrix is applied first. At the bottom
 * nothing has moved the page's coordinates yet, whatever its content does with them.
 */
export function layBeneath(document: PDFDocument, index: number, layer: PDFRef, matrices: Matrix[]): void {
  const { node } = document.getPage(index);
  node.normalize();
  const operators = [
    pushGraphicsState(),
    ...matrices.map((matrix) => concatTransformationMatrix(...matrix)),
    drawObject(node.newXObject('Layer', layer)),
    popGraphicsState(),
  ];
  const content = document.context.register(document.context.contentStream(operators));
  const contents = node.Contents();
  if (contents instanceof PDFArray) contents.insert(0, content);
  else node.addContentStream(content);
}

/** Turns all that a page shows clockwise about its middle, in radians, as if its paper had been laid down again. */
export function turnContent(document: PDFDocument, index: number, [x0, y0, x1, y1]: Box, angle: number): void {
  const { node } = document.getPage(index);
  const sin = Math.sin(angle);
  const cos = Math.cos(angle);
  const x = (x0 + x1) / 2;
  const y = (y0 + y1) / 2;
  const turn = concatTransformationMatrix(cos, -sin, sin, cos, x - x * cos - y * sin, y + x * sin - y * cos);
  const stream = (...operators: PDFOperator[]): PDFRef =>
    document.context.register(document.context.contentStream(operators));
  node.normalize();
  node.wrapContentStreams(stream(pushGraphicsState(), turn), stream(popGraphicsState()));
}
