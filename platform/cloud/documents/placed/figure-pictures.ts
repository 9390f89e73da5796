import sharp from 'sharp';
import type { Sharp } from 'sharp';
import { OBJECT, objectsOf } from '../page-objects';
import type { PageObject } from '../page-objects';
import { lib } from '../pdfium';
import type { PdfPage, Picture } from '../pdfium';
import { holds } from '../area';
import type { Area } from '../area';
import { figuresIn } from '../reading/texts/blocks';
import type { Figure } from '../reading/texts/blocks';
import type { PageTree } from '../reading/tree/document-tree';
import type { UsePage } from '../reading/pages/read-document';
import type { Upright } from '../reading/upright';
import { dotsOf, imageOf, scaled } from '../pictures/drawing';
import { wipedPaper } from './wiped-paper';

export interface PackedPicture {
  type: 'png' | 'jpg';
  data: Buffer;
}

export type FigurePicture = Area & PackedPicture;

const DPI = 200;
const MAX_PIXELS = 30e6;
/** In points: lines hide nothing. */
const THINNEST = 3;
/** In bytes: a larger picture is a photograph, which packs better as JPEG. */
const MAX_LOSSLESS = 300_000;

/** The pictures of all figures, one page after the other: each takes its memory. */
export async function treeFigures(
  pages: readonly (PageTree | undefined)[],
  usePage: UsePage,
): Promise<Map<Figure, FigurePicture>> {
  const pictures = new Map<Figure, FigurePicture>();
  for (const [index, page] of pages.entries()) {
    if (!page) continue;
    const { parts, ground, content } = page;
    const figures = [...figuresIn(parts.flat().flatMap(({ blocks }) => blocks)), ...(ground ? [ground] : [])];
    if (figures.length === 0) continue;
    const found = await usePage(index, (page) => figurePictures(page, content.upright, figures));
    for (const [figure, picture] of found) pictures.set(figure, picture);
  }
  return pictures;
}

/** The figures as the page shows them, each with its own labels, but without the texts around it. */
export async function figurePictures(
  page: PdfPage,
  upright: Upright,
  figures: readonly Figure[],
): Promise<Map<Figure, FigurePicture>> {
  const { width, height } = upright;
  const scale = Math.min(DPI / 72, Math.sqrt(MAX_PIXELS / (width * height)));
  const turns = (upright.turns - page.rotation + 4) % 4;
  const objects = objectsOf(page);
  // All are drawn before anything waits, since the page may only be used until then.
  const drawn = figures.map((figure) => {
    const own = figure.objects && new Set(figure.objects);
    const isOwn = ({ type, bounds }: PageObject, index: number): boolean =>
      own
        ? own.has(index) || hidesPart(objects, own, index)
        : type !== OBJECT.text || holds(figure, upright.toArea(bounds));
    const others = objects.filter((object, index) => object.type !== OBJECT.form && !isOwn(object, index));
    // The paper of a scan is known by the whole of it.
    const part = dotsOf(figure.paper ? { x0: 0, y0: 0, x1: width, y1: height } : figure, scale, upright);
    const handles = others.map(({ handle }) => handle);
    return { figure, part, picture: without(handles, () => page.render(72 * scale, { turns, part })) };
  });
  const found = drawn.map(async ({ figure, part, picture }) => {
    const image = imageOf(picture);
    if (!figure.paper?.words.length)
      return [[figure, { ...scaled(part, 1 / scale), ...(await packed(image)) }] as const];
    const rest = wipedPaper(await image.raw().toBuffer({ resolveWithObject: true }), figure.paper, scale);
    if (!rest) return [];
    const own = await packed(sharp(rest.data, { raw: rest.info }));
    return [[figure, { ...scaled(rest.area, 1 / scale), ...own }] as const];
  });
  return new Map((await Promise.all(found)).flat());
}

/** Whether something lies over pictures, such as a bar over a name: without it, they would show what nobody shall see. */
function hidesPart(objects: readonly PageObject[], pictures: ReadonlySet<number>, index: number): boolean {
  const cover = objects[index];
  if (!cover || cover.type === OBJECT.text) return false;
  const [left, bottom, right, top] = cover.bounds;
  if (Math.min(right - left, top - bottom) < THINNEST) return false;
  return [...pictures].some((at) => {
    const { type, bounds: [l, b, r, t] = [0, 0, 0, 0] } = objects[at] ?? {};
    return type === OBJECT.image && at < index && l < right && left < r && b < top && bottom < t;
  });
}

/** As small as it can be without a loss that anybody sees. */
export async function packed(image: Sharp): Promise<PackedPicture> {
  const png = await image.clone().png().toBuffer();
  if (png.length < MAX_LOSSLESS) return { type: 'png', data: png };
  const flat = image.flatten({ background: 'white' });
  return { type: 'jpg', data: await flat.jpeg({ quality: 90, chromaSubsampling: '4:4:4' }).toBuffer() };
}

/** Draws the page without these objects. */
export function without(objects: Iterable<number>, draw: () => Picture): Picture {
  const hidden = [...objects];
  for (const object of hidden) lib.FPDFPageObj_SetIsActive(object, false);
  try {
    return draw();
  } finally {
    // The library gives no letters of what it doesn't draw.
    for (const object of hidden) lib.FPDFPageObj_SetIsActive(object, true);
  }
}
