import { expect, it } from 'vitest';
import type { PdfPage } from '../pdfium';
import type { PageContent } from '../reading/page-content';
import { seenPage } from './seen-page';

it('leaves out white words on white paper, but none on a picture or a gradient', () => {
  const font = { bold: false, italic: false, family: 'Arial', color: 'ffffff' };
  const words = ['Harbour', 'secret'].map((text, at) => ({ text, font, x0: 60 * at, x1: 60 * at + 40, y0: 2, y1: 12 }));
  const content = {
    words: words.map((word, order) => ({ ...word, order, size: 10 })),
    upright: { width: 100, height: 20 },
  };
  const data = Buffer.alloc(100 * 20, 255);
  for (let row = 0; row < 20; row += 1) data.fill(90, row * 100, row * 100 + 50);
  const page = { rotation: 0, render: () => ({ data, stride: 100 }) } as unknown as PdfPage;
  const seen = seenPage(content as unknown as PageContent, (use) => use(page));
  expect(seen.words.map(({ text }) => text)).toEqual(['Harbour']);
});
