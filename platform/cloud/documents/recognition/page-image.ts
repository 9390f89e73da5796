import type { Matrix } from '../layers';
import { imageOf, possibleDpi } from '../pictures/drawing';
import type { PdfPage, Picture } from '../pdfium';
import { lettersOf } from './scan';
import { slantOf } from './slant';

const DPI = 300;

export interface PageImage {
  /** A gray picture in the "pgm" format, with straight lines. */
  file: Buffer;
  dpi: number;
  /** Lead from the picture, in points with y upwards, to the page's own space; the last is to be applied first. */
  toPage: Matrix[];
}

/** The page as Tesseract reads it best. Letters that are text already are painted over. */
export async function pageImage(draw: <T>(use: (page: PdfPage) => T) => T): Promise<PageImage> {
  const { picture, dpi, shownToPage } = draw((page) => {
    const dpi = Math.floor(possibleDpi(page, DPI));
    const picture = page.render(dpi, { gray: true });
    const toPage = pageMatrix(page);
    hideLetters(page, picture, toPage, 72 / dpi);
    return { picture, dpi, shownToPage: toPage };
  });
  const angle = slantOf(picture, dpi);
  const image = imageOf(picture);
  // The rotation has to see the picture that was cut, not the rows behind it.
  const turned = angle === 0 ? image : imageOf(await flat(image)).rotate(angle, { background: '#fff' });
  const straight = await flat(turned);
  return {
    file: Buffer.concat([Buffer.from(`P5 ${straight.width} ${straight.height} 255\n`), straight.data]),
    dpi,
    toPage: [shownToPage, straightMatrix(angle, straight, picture, 72 / dpi)],
  };
}

async function flat(image: ReturnType<typeof imageOf>): Promise<Picture> {
  const { data, info } = await image.toColourspace('b-w').raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height, stride: info.width, channels: 1 };
}

/** From the page as it is shown to its own space. */
function pageMatrix(page: PdfPage): Matrix {
  const [left, bottom, right, top] = page.box;
  const matrices: Matrix[] = [
    [1, 0, 0, 1, left, bottom],
    [0, 1, -1, 0, right, bottom],
    [-1, 0, 0, -1, right, top],
    [0, -1, 1, 0, left, top],
  ];
  return matrices[page.rotation] ?? [1, 0, 0, 1, left, bottom];
}

/** Turns back about the middle of the picture. */
function straightMatrix(angle: number, straight: Picture, shown: Picture, points: number): Matrix {
  const [sin, cos] = [Math.sin((angle * Math.PI) / 180), Math.cos((angle * Math.PI) / 180)];
  const [x, y] = [(straight.width * points) / 2, (straight.height * points) / 2];
  const [middleX, middleY] = [(shown.width * points) / 2, (shown.height * points) / 2];
  return [cos, sin, -sin, cos, middleX - x * cos + y * sin, middleY - x * sin - y * cos];
}

function hideLetters(page: PdfPage, { data, width, height, stride }: Picture, toPage: Matrix, points: number): void {
  const [a, b, c, d, e, f] = toPage;
  // These matrices only turn by quarters, so that their transpose leads back.
  const toPixel = (x: number, y: number) => [
    (a * (x - e) + b * (y - f)) / points,
    height - (c * (x - e) + d * (y - f)) / points,
  ];
  for (const { ink } of lettersOf(page)) {
    const [x0 = 0, y0 = 0] = toPixel(ink[0], ink[1]);
    const [x1 = 0, y1 = 0] = toPixel(ink[2], ink[3]);
    const [left, right] = [Math.min(x0, x1) - 1, Math.max(x0, x1) + 1].map((x) => clamp(Math.round(x), width));
    const [top = 0, bottom = 0] = [Math.min(y0, y1) - 1, Math.max(y0, y1) + 1].map((y) => clamp(Math.round(y), height));
    for (let row = top; row < bottom; row += 1) data.fill(255, row * stride + (left ?? 0), row * stride + (right ?? 0));
  }
}

const clamp = (value: number, limit: number): number => Math.min(limit, Math.max(0, value));
