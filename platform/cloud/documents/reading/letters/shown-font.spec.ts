/*
 * Builds a page with two fonts whose names differ only after the hyphen, reads it with `readPage`
 * and checks which usual family each word gets.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { withDocument } from '../../pdfium';
import { readPage } from '../pages/page-content';

it('tells the families of one name apart', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const { node } = document.addPage([300, 100]);
  // 34 is 32 with the serif bit, 2, added.
  for (const [key, name, Flags] of [
    ['A', 'Own-Sans', 32],
    ['B', 'Own-Serif', 34],
  ] as const) {
    const look = { Type: 'FontDescriptor', FontName: name, Flags, Ascent: 800, Descent: -200, ItalicAngle: 0 };
    const FontDescriptor = context.register(context.obj(look));
    // One width for each code from 32 to 126, which makes 95.
    const widths = { FirstChar: 32, LastChar: 126, Widths: Array.from({ length: 95 }, (_, at) => 400 + at) };
    const font = { Type: 'Font', Subtype: 'TrueType', BaseFont: name, Encoding: 'WinAnsiEncoding', ...widths };
    node.setFontDictionary(PDFName.of(key), context.register(context.obj({ ...font, FontDescriptor })));
  }
  const text = 'BT /A 12 Tf 20 70 Td (Ill will) Tj /B 12 Tf 0 -40 Td (Ill will) Tj ET';
  node.addContentStream(context.register(context.stream(text)));
  const words = withDocument(Buffer.from(await document.save()), (read) => read.page(0, readPage)).words;
  // Two words for each font. “Own-Sans” is Arial by its name; “Own-Serif” matches no known name,
  // so its strokes or flags must tell.
  expect(words.map(({ font }) => font.family)).toEqual(['Arial', 'Arial', 'Times New Roman', 'Times New Roman']);
});
