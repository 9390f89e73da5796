/*
 * Describes how the watermark step is set, and checks the colours of single pixels in the rendered
 * pages. The images are plain red, so that the expected colour can be calculated from the opacity
 * and from what lies beneath. Each entry of a table becomes a case whose box serves twice, as the
 * stored setting and as the place where pixels are read. The image files have to be written before
 * a case attaches one of them. A separate case covers pages of different sizes.
 */
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PDFDocument, PageSizes, degrees } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { drawnDocument } from '../../../platform/cloud/documents/testing/drawn-document';
import { pictures } from '../../../platform/paxlin/fixtures/judges';
import type { Picture } from '../../../platform/paxlin/fixtures/judges';
import { localFolder } from '../../../scripts/setup.mjs';
import { attach, choose, press, type } from './choices';
import type { FormCase } from './form-case';

/**
 * Images are written to this folder and attached from it under the same names, so both places have
 * to agree on `Stamp.` and the format.
 */
const folder = localFolder('stamps');
/**
 * The sides have the ratio 10 to 3, as do all boxes below: 80 × 24, 120 × 36 and 180 × 54. With
 * another ratio the boxes would no longer fit.
 */
const STAMP =
  '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="90"><rect width="300" height="90" fill="#f00"/></svg>';

/** Writes a plain red image in each format that the form accepts. */
export async function writeStamps(): Promise<void> {
  for (const format of ['png', 'jpg', 'gif', 'tiff']) {
    await sharp(Buffer.from(STAMP)).toFile(join(folder, `Stamp.${format}`));
  }
  // sharp reads SVG but can't write it, so the source is saved as it is.
  writeFileSync(join(folder, 'Stamp.svg'), STAMP);
}

type Colour = readonly [red: number, green: number, blue: number];
const WHITE: Colour = [255, 255, 255];
const BLACK: Colour = [0, 0, 0];

function assertColour({ at }: Picture, x: number, y: number, wanted: Colour = WHITE): void {
  const seen = at(x, y);
  // Each channel may be off by less than 12, which leaves room for rounding and for lossy formats
  // such as JPG.
  const isLike = wanted.every((part, index) => Math.abs(part - (seen[index] ?? 0)) < 12);
  assert(isLike, `${x}, ${y} is ${seen.join(' ')} instead of ${wanted.join(' ')}`);
}

type Look = readonly [
  position: string,
  size: string,
  opacity: string,
  layer: string,
  format: string,
  /** The expected position in the stored form, measured from the upper left corner. */
  box: readonly [left: number, top: number, right: number, bottom: number],
  pages?: string,
];

/** A case with a black bar on each page, which crosses the watermark's position and shows whether it is on top. */
function stamps([position, size, opacity, layer, format, box, pages]: Look): FormCase {
  const path = join(folder, `Stamp.${format}`);
  const [left, top, right, bottom] = box;
  const middle = Math.round((left + right) / 2);
  const height = Math.round((top + bottom) / 2);
  // “75%” becomes 0.75. Full opacity is stored as “1.0”, which the number 1 wouldn't give as text.
  const share = Number.parseInt(opacity) / 100;
  const isBehind = layer === 'Behind content';
  // Seven lines side by side form the bar. It extends 20 beyond the box, which still fits on the
  // page, since the boxes keep 24 from the edge.
  const bar = [-3, -2, -1, 0, 1, 2, 3].map((x) => [middle + x, top - 20, middle + x, bottom + 20] as const);
  const page = { texts: [], lines: bar };
  return {
    name: `Stamp ${position}, ${size}, ${opacity}, ${layer}`,
    offer: 'Watermark PDF',
    search: 'stamp',
    choices: [
      attach('Choose image…', path),
      choose(position),
      press(size),
      press(opacity),
      press(layer),
      ...(pages ? [choose('Specific pages'), type('Pages', pages)] : []),
    ],
    stored: {
      'Watermark PDF': {
        secondFilePath: path,
        boundingBox: box.join(','),
        opacity: share === 1 ? '1.0' : `${share}`,
        contentDepth: isBehind ? 'below_existing' : 'above_existing',
        ...(pages && { pageIndices: '0,2' }),
      },
    },
    documents: { 'letter.pdf': () => drawnDocument([page, page, page]) },
    judge: ([file]) => {
      const [first, second, third] = pictures(file?.bytes ?? Buffer.alloc(0));
      assert(first && second && third);
      // The form's pages “1, 3” are stored as “0,2”, so the second page is left out here and
      // checked on its own below.
      for (const shown of pages ? [first, third] : [first, second, third]) {
        for (const x of [left + 3, right - 3]) {
          // Reads 3 inside each corner, away from the bar. Red over white at 25% gives 255, 191,
          // 191.
          for (const y of [top + 3, bottom - 3]) assertColour(shown, x, y, [255, 255 * (1 - share), 255 * (1 - share)]);
        }
        // Where the bar crosses the box, a watermark behind it leaves black. One on top mixes red
        // with black, so 75% gives about 191, 0, 0.
        assertColour(shown, middle, height, isBehind ? BLACK : [255 * share, 0, 0]);
        // Just outside the box the page has to be white, so a watermark that is too wide or
        // shifted sideways fails.
        for (const x of [left - 3, right + 3]) assertColour(shown, x, height);
      }
      if (pages) assertColour(second, left + 3, height);
    },
  };
}

const ON_TOP = 'On top of content';
const BEHIND = 'Behind content';

/** Covers each position, each size in each row and column, and each value of the other settings. */
const LOOKS: readonly Look[] = [
  ['Top left', 'Small', '100%', ON_TOP, 'png', [24, 24, 104, 48]],
  ['Top center', 'Medium', '75%', ON_TOP, 'jpg', [238, 24, 358, 60]],
  ['Top right', 'Large', '50%', BEHIND, 'gif', [391, 24, 571, 78]],
  ['Middle left', 'Medium', '25%', BEHIND, 'tiff', [24, 378, 144, 414]],
  ['Center', 'Large', '100%', ON_TOP, 'svg', [208, 369, 388, 423]],
  ['Middle right', 'Small', '75%', BEHIND, 'png', [491, 384, 571, 408]],
  ['Bottom left', 'Large', '50%', ON_TOP, 'jpg', [24, 714, 204, 768], '1, 3'],
  ['Bottom center', 'Small', '25%', ON_TOP, 'gif', [258, 744, 338, 768]],
  ['Bottom right', 'Medium', '100%', BEHIND, 'tiff', [451, 732, 571, 768]],
];

/** Pages of every size in one document, as a folder of papers from everywhere holds them. */
const MIXED_SIZES: FormCase = {
  ...stamps(['Bottom right', 'Medium', '100%', ON_TOP, 'png', [451, 732, 571, 768]]),
  name: 'Stamp pages of different sizes',
  documents: {
    'mixed.pdf': async () => {
      const document = await PDFDocument.create();
      for (const size of [PageSizes.A4, [842, 595], PageSizes.A3, [200, 100]] as const) document.addPage([...size]);
      // This page has the same size as the first, but is displayed in landscape.
      document.addPage(PageSizes.A4).setRotation(degrees(90));
      return Buffer.from(await document.save());
    },
  },
  judge: ([file]) => {
    const pages = pictures(file?.bytes ?? Buffer.alloc(0));
    assert.equal(pages.length, 5);
    for (const [i, shown] of pages.entries()) {
      // The stored place serves A4, which is taller than the page that it was made for.
      const above = i === 0 ? 80 : 30;
      // On the first page the stored box lies about 74 to 110 above the lower edge, as 842 − 768
      // and 842 − 732, so 80 is inside it. On the others, 30 is only red if the stamp follows the
      // page's own corner.
      assertColour(shown, shown.width - 30, shown.height - above, [255, 0, 0]);
      assertColour(shown, shown.width - 5, shown.height - 5);
    }
  },
  isQuick: true,
};

/**
 * Only the entry with chosen pages has a seventh element, so it is the only one of the table in
 * the quick run.
 */
export const WATERMARK_CASES = [...LOOKS.map((look) => ({ ...stamps(look), isQuick: look.length > 6 })), MIXED_SIZES];
