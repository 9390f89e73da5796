import { PDFArray, PDFDict, PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { OBJECT, objectsOf } from '../page-objects';
import { lib, scratch } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { dictsOf } from './all-objects';

const name = (text: string): PDFName => PDFName.of(text);
/** What the library writes as black when it writes a page anew. */
const UNWRITTEN = ['CalGray', 'CalRGB', 'Lab', 'Separation', 'DeviceN', 'Indexed'].map(name);
const COLORS = [
  ['FPDFPageObj_GetFillColor', 'FPDFPageObj_SetFillColor'],
  ['FPDFPageObj_GetStrokeColor', 'FPDFPageObj_SetStrokeColor'],
] as const;

/** Whether the document names colors that would turn black: those of printers, such as spot colors. */
export const hasSpecialColors = ({ context }: PDFDocument): boolean =>
  dictsOf(context).some((dict) => {
    const spaces = dict.lookup(name('ColorSpace'));
    if (!(spaces instanceof PDFDict)) return false;
    return spaces.keys().some((key) => {
      const space = spaces.lookup(key);
      return space instanceof PDFArray && UNWRITTEN.includes(space.lookup(0) as PDFName);
    });
  });

/** Gives everything on the page the color that it is shown in, as red, green and blue. */
export function writeColorsPlainly(page: PdfPage): void {
  scratch(16, (p) => {
    for (const { handle, type } of objectsOf(page)) {
      if (type === OBJECT.form || type === OBJECT.shading) continue;
      for (const [get, set] of COLORS) {
        if (!lib[get](handle, p, p + 4, p + 8, p + 12)) continue;
        const [red = 0, green = 0, blue = 0, alpha = 255] = [0, 4, 8, 12].map((at) =>
          lib.pdfium.getValue(p + at, 'i32'),
        );
        lib[set](handle, red, green, blue, alpha);
      }
    }
  });
}
