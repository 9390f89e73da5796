import type { Browser } from 'playwright-core';
import sharp from 'sharp';
import { PdfDocument } from '../../../platform/cloud/documents/pdfium';
import type { PdfPage } from '../../../platform/cloud/documents/pdfium';
import { imageOf } from '../../../platform/cloud/documents/pictures/drawing';
import { readPage } from '../../../platform/cloud/documents/reading/pages/page-content';
import { missingWords, wordsOf } from './words';

const DPI = 110;
/** So many words tell a page from others. */
const DISTINCT = 50;
/** By this a page's number counts less than a single word. */
const MANY_PAGES = 1e6;
/** In pixels, with the shape of A4. */
const WINDOW = { width: 900, height: 1273 };

/** What a person sees of a document. */
export interface Look {
  picture: Buffer;
  /** What this page says. */
  text: string;
}

export const lookAtPicture = async (bytes: Buffer, page = 1): Promise<Look> => ({
  picture: await sharp(bytes, { page: page - 1 })
    .rotate()
    .png()
    .toBuffer(),
  text: '',
});

export async function lookInBrowser(browser: Browser, html: string): Promise<Look> {
  const page = await browser.newPage({ viewport: WINDOW, offline: true });
  await page.setContent(html);
  const look = { picture: await page.screenshot(), text: await page.locator('body').innerText() };
  await page.close();
  return look;
}

export function lookAtPdf(pdf: Buffer, page: number): Promise<Look> {
  return withDocument(pdf, (document) => document.page(page - 1, lookAt));
}

/** The page that begins as `text` does, if possible with the same number, and what the whole document says. */
export function findLook(
  pdf: Buffer,
  text: string,
  page: number,
): Promise<Look & { whole: string; pageCount: number }> {
  const beginning = wordsOf(text).slice(0, DISTINCT).join(' ');
  return withDocument(pdf, async (document) => {
    const texts = textsOf(document);
    const scores = texts.map((said, index) => {
      return missingWords(beginning, said).length + Math.abs(index + 1 - page) / MANY_PAGES;
    });
    const look = await document.page(scores.indexOf(Math.min(...scores)), lookAt);
    return { ...look, whole: texts.join('\n'), pageCount: texts.length };
  });
}

/** What each page says. */
export const wholeText = (pdf: Buffer): Promise<string[]> => withDocument(pdf, textsOf);

const textsOf = (document: PdfDocument): string[] =>
  Array.from({ length: document.pageCount }, (_, index) => document.page(index, textOf));

/** Words of a page that a picture of it doesn't show. */
export async function undrawnWords(pdf: Buffer, page: number, picture: Buffer): Promise<string[]> {
  const { words, width, height } = await withDocument(pdf, (document) =>
    document.page(page - 1, (shown) => ({ words: readPage(shown).words, width: shown.width, height: shown.height })),
  );
  const { data, info } = await sharp(picture).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  const scale = Math.min(info.width / width, info.height / height);
  const undrawn = await Promise.all(
    words.map(async ({ text, x0, y0, x1, y1 }) => {
      const [left = 0, top = 0, right = 0, bottom = 0] = [x0, y0, x1, y1].map((side) => Math.round(side * scale));
      const box = { left, top, width: right - left, height: bottom - top };
      const { channels } = await sharp(data, { raw: info }).extract(box).stats();
      return channels.every(({ stdev }) => stdev < 1) ? text : '';
    }),
  );
  return undrawn.flatMap(wordsOf);
}

async function withDocument<T>(pdf: Buffer, use: (document: PdfDocument) => T | Promise<T>): Promise<T> {
  const document = PdfDocument.open(pdf);
  try {
    return await use(document);
  } finally {
    document.close();
  }
}

const textOf = (page: PdfPage): string =>
  page
    .characters()
    .map(({ text }) => text)
    .join('');

async function lookAt(page: PdfPage): Promise<Look> {
  const text = textOf(page);
  const drawing = imageOf(page.render(DPI));
  return { text, picture: await drawing.png().toBuffer() };
}
