/*
 * Renders small SVG pages to gray pictures and samples them after withEvenLight: one page is half
 * in shadow, the other evenly lit.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import type { Picture } from '../pdfium';
import { withEvenLight } from './even-light';
import { flatPicture } from './picture-parts';

const drawn = (content: string): Promise<Picture> =>
  flatPicture(
    sharp(
      Buffer.from(
        `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"><rect width="900" height="600" fill="#f4f4f4"/>${content}</svg>`,
      ),
    ).flatten(),
  );
/**
 * Counts rows by width and not by stride, which are equal in an evened picture.
 */
const at = ({ data, width }: Picture, x: number, y: number): number => data[y * width + x] ?? 0;

it('takes a shadow from the paper, and leaves ink and dark bars with white letters', async () => {
  // Half of the cells stay lit, between the quarter and the whole at which the picture would be
  // returned untouched. The bar is 90 dots high, less than the 144 that the spreading closes, so
  // its ground counts as paper and it stays dark.
  const shaded = await drawn(`<rect x="450" width="450" height="600" fill="#6e6e6e"/>
    <rect x="100" y="100" width="8" height="30"/><rect x="700" y="100" width="8" height="30"/>
    <rect x="20" y="300" width="400" height="90" fill="#333"/><rect x="60" y="330" width="8" height="30" fill="#fff"/>`);
  const even = withEvenLight(shaded);
  const [paper, shadow, ink, inkInShadow, bar, letter] = [
    ...[at(even, 200, 50), at(even, 800, 50), at(even, 104, 110), at(even, 704, 110)],
    ...[at(even, 100, 340), at(even, 64, 340)],
  ];
  expect([paper, shadow, letter].every((value) => (value ?? 0) > 230)).toBe(true);
  expect([ink, inkInShadow, bar].every((value) => (value ?? 255) < 90)).toBe(true);
});

it('leaves a page as it is that lies in the light', async () => {
  const light = await drawn('<rect x="100" y="100" width="300" height="40"/>');
  // Compares identity: where all paper is lit, the same object comes back, not a copy.
  expect(withEvenLight(light)).toBe(light);
});
