import { annotationRect, lib, scratch } from '../pdfium';

const NORMAL_LOOK = 0;
const TEXT = /\bBT\b[^]*?\bET\b/g;

/**
 * The library merges no look that depends on a state, as boxes to tick have it: afterwards the present one is the only one.
 * Its mark is a letter of a font that gets lost with the others, and so is drawn as a cross.
 */
export function keepState(annotation: number): boolean {
  const size = lib.FPDFAnnot_GetAP(annotation, NORMAL_LOOK, 0, 0);
  const look = scratch(size + 2, (p) => {
    lib.FPDFAnnot_GetAP(annotation, NORMAL_LOOK, p, size);
    return lib.pdfium.UTF16ToString(p);
  });
  if (!look.trim()) return false;
  const [x0, y0, x1, y1] = annotationRect(annotation);
  const [left, right, bottom, top] = [0.2 * (x1 - x0), 0.8 * (x1 - x0), 0.2 * (y1 - y0), 0.8 * (y1 - y0)];
  const cross = `0 G 1 w ${left} ${bottom} m ${right} ${top} l ${left} ${top} m ${right} ${bottom} l S`;
  const own = `q 1 0 0 1 ${x0} ${y0} cm ${look.replace(TEXT, cross)} Q`;
  return scratch(2 * own.length + 2, (p) => {
    lib.pdfium.stringToUTF16(own, p, 2 * own.length + 2);
    return lib.FPDFAnnot_SetAP(annotation, NORMAL_LOOK, p);
  });
}
