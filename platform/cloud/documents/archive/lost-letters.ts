import { lib, withDocument } from '../pdfium';
import type { Box, PdfPage, Picture } from '../pdfium';
import { INVISIBLE } from './missing-fonts';

const DPI = 72;
/** Gray of paper, and of the darkest dot that may still be paper. */
const PAPER = 250;
const INK = 160;
/** The conversion may move a letter by so many dots, so one that stood close to others isn't missed. */
const REACH = 2;

/** Finds pages on which letters are gone: Ghostscript can't write every font that it can draw. */
export const pagesWithLostLetters = (before: Uint8Array, after: Uint8Array): number[] =>
  withDocument(before, (source) =>
    withDocument(after, (result) =>
      Array.from({ length: result.pageCount }, (_, index) => index).filter((index) => {
        const shown = source.page(index, (page) => ({ picture: draw(page), letters: lettersOn(page) }));
        const left = result.page(index, draw);
        return shown.letters.some(
          (letter) => darkest(shown.picture, letter, 0) < INK && darkest(left, letter, REACH) > PAPER,
        );
      }),
    ),
  );

const draw = (page: PdfPage): Picture => page.render(DPI, { gray: true });

/** What a person sees, in dots from the upper left corner; the pages aren't turned. */
function lettersOn(page: PdfPage): Box[] {
  const [left, , , top] = page.box;
  const letters = page.characters().filter(({ text }) => text.trim());
  return page
    .withText((text) =>
      letters.filter(
        ({ index }) => lib.FPDFTextObj_GetTextRenderMode(lib.FPDFText_GetTextObject(text, index)) !== INVISIBLE,
      ),
    )
    .map(({ ink: [x0, y0, x1, y1] }) => [x0 - left, top - y1, x1 - left, top - y0]);
}

function darkest({ data, width, height, stride }: Picture, [x0, y0, x1, y1]: Box, reach: number): number {
  let found = 255;
  for (let y = Math.max(0, Math.floor(y0) - reach); y < Math.min(height, y1 + reach); y += 1) {
    for (let x = Math.max(0, Math.floor(x0) - reach); x < Math.min(width, x1 + reach); x += 1) {
      found = Math.min(found, data[y * stride + x] ?? 255);
    }
  }
  return found;
}
