import { quarterTurn } from '../layers';
import type { Matrix } from '../layers';
import { imageOf, possibleDpi } from '../pictures/drawing';
import { lib } from '../pdfium';
import type { Box, Character, PdfPage, Picture } from '../pdfium';
import { picturesOf } from '../pictures/shown-pictures';
import { withEvenLight } from './even-light';
import { showsLetters } from './letter-rows';
import { flatPicture, scaled } from './picture-parts';
import { lettersOf, lettersOnScans, readableLetters } from './scan';
import { slantOf } from './slant';

const DPI = 300;
/** The library draws pictures in coarse steps when it has to enlarge them more than that. */
const MOST_ENLARGED = 2.5;
/** Nobody could read a scan with fewer dots to an inch: its letters are those of a sharper mask. */
const LEAST_READABLE = 50;
/** Enough to see whether there are letters. */
const QUICK_LOOK = 0.5;

export interface PageImage {
  /** Gray, with straight lines. */
  picture: Picture;
  dpi: number;
  /** By how much the page had to be turned clockwise for that, in radians. */
  angle: number;
  /** Lead from the picture, in points with y upwards, to the page's own space; the last is to be applied first. */
  toPage: Matrix[];
}

/**
 * These places of the page as Tesseract reads them best. Letters that are text already aren't shown; undefined where a page with text
 * shows no others there.
 */
export async function pageImage(
  draw: <T>(use: (page: PdfPage) => T) => T,
  places: readonly Box[],
  everything: boolean,
): Promise<PageImage | undefined> {
  const { drawn, scale, dpi, toPage, hasText } = draw((page) => {
    const [scan, ...layers] = picturesOf(page).filter(
      ({ width, height }) => width * height > (page.width * page.height) / 2,
    );
    const wanted = Math.floor(possibleDpi(page, DPI));
    // Of a scan in layers, only a mask may be sharp: it holds the letters, and the others their colors.
    const isWhole = scan && layers.length === 0 && scan.dpi > LEAST_READABLE;
    const dpi = isWhole ? Math.min(wanted, MOST_ENLARGED * scan.dpi) : wanted;
    const letters = readableLetters(page, everything);
    const { picture, covered } = withoutText(page, letters, () => page.render(dpi, { gray: true }));
    const shownToPage = quarterTurn(page.box, page.rotation);
    const toPixels = pixelsOf(picture, shownToPage, 72 / dpi);
    for (const { ink } of covered) paintOver(picture, toPixels(ink));
    const part = onlyPlaces(picture, places.map(toPixels));
    const [left, top] = part.corner;
    const below = picture.height - top - part.height;
    const partToShown: Matrix = [1, 0, 0, 1, (left * 72) / dpi, (below * 72) / dpi];
    return {
      drawn: part,
      scale: wanted / dpi,
      dpi: wanted,
      toPage: [shownToPage, partToShown],
      hasText: letters.length > 0,
    };
  });
  if (hasText && !showsLetters(await scaled(drawn, QUICK_LOOK))) return undefined;
  // The rotation has to see the picture that was cut, not the rows behind it.
  const picture = await scaled(await flatPicture(imageOf(drawn)), scale);
  const angle = slantOf(withEvenLight(picture), dpi);
  const straight = angle === 0 ? picture : await flatPicture(imageOf(picture).rotate(angle, { background: '#fff' }));
  return {
    ...{ picture: straight, dpi, angle: (angle * Math.PI) / 180 },
    toPage: [...toPage, straightMatrix(angle, straight, picture, 72 / dpi)],
  };
}

/** Turns back about the middle of the picture. */
function straightMatrix(angle: number, straight: Picture, shown: Picture, points: number): Matrix {
  const sin = Math.sin((angle * Math.PI) / 180);
  const cos = Math.cos((angle * Math.PI) / 180);
  const x = (straight.width * points) / 2;
  const y = (straight.height * points) / 2;
  const middleX = (shown.width * points) / 2;
  const middleY = (shown.height * points) / 2;
  return [cos, sin, -sin, cos, middleX - x * cos + y * sin, middleY - x * sin - y * cos];
}

/**
 * Draws the page without these letters, so that a stamp can be read beneath them. What a scan shows beneath them is
 * covered, and so are those that are drawn in one piece with others.
 */
function withoutText(
  page: PdfPage,
  letters: readonly Character[],
  draw: () => Picture,
): { picture: Picture; covered: readonly Character[] } {
  return page.withText((text) => {
    const objectOf = ({ index }: Character): number => lib.FPDFText_GetTextObject(text, index);
    const hidden = new Set(letters.map(objectOf));
    const known = new Set(letters.map(({ index }) => index));
    for (const letter of lettersOf(page)) if (!known.has(letter.index)) hidden.delete(objectOf(letter));
    for (const object of hidden) lib.FPDFPageObj_SetIsActive(object, false);
    const picture = draw();
    for (const object of hidden) lib.FPDFPageObj_SetIsActive(object, true);
    const covered = [...lettersOnScans(page, letters), ...letters.filter((letter) => !hidden.has(objectOf(letter)))];
    return { picture, covered };
  });
}

/** Left, top, right and bottom of a place, a little enlarged. */
type Pixels = readonly [left: number, top: number, right: number, bottom: number];

/** These matrices only turn by quarters, so that their transpose leads back. */
const pixelsOf =
  ({ width, height }: Picture, [a, b, c, d, e, f]: Matrix, points: number) =>
  ([x0, y0, x1, y1]: Box): Pixels => {
    const toPixel = (x: number, y: number): [number, number] => [
      (a * (x - e) + b * (y - f)) / points,
      height - (c * (x - e) + d * (y - f)) / points,
    ];
    const [x, y] = toPixel(x0, y0);
    const [otherX, otherY] = toPixel(x1, y1);
    const side = (value: number, limit: number): number => Math.min(limit, Math.max(0, Math.round(value)));
    return [
      side(Math.min(x, otherX) - 1, width),
      side(Math.min(y, otherY) - 1, height),
      side(Math.max(x, otherX) + 1, width),
      side(Math.max(y, otherY) + 1, height),
    ];
  };

function paintOver({ data, stride }: Picture, [left, top, right, bottom]: Pixels): void {
  for (let row = top; row < bottom; row += 1) data.fill(255, row * stride + left, row * stride + right);
}

/** The smallest picture with all of the places, and nothing else. */
function onlyPlaces(
  { data, stride }: Picture,
  places: readonly Pixels[],
): Picture & { corner: readonly [left: number, top: number] } {
  const left = Math.min(...places.map((place) => place[0]));
  const top = Math.min(...places.map((place) => place[1]));
  const right = Math.max(...places.map((place) => place[2]));
  const bottom = Math.max(...places.map((place) => place[3]));
  const width = Math.max(1, right - left);
  const height = Math.max(1, bottom - top);
  const part = Buffer.alloc(width * height, 255);
  for (const [x0, y0, x1, y1] of places) {
    for (let row = y0; row < y1; row += 1) {
      data.copy(part, (row - top) * width + x0 - left, row * stride + x0, row * stride + x1);
    }
  }
  return { data: part, width, height, stride: width, channels: 1, corner: [left, top] };
}
