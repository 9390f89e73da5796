import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { readMeanings } from '../letter-meanings';
import { withDocument } from '../pdfium';
import { nameLetters, withNamedLetters } from './named-letters';

it.each([
  [undefined, '–ä'],
  ['WinAnsiEncoding', '–ä'],
  ['MacRomanEncoding', 'ñ‰'],
])('says what the letters of a font mean that numbers them by %s', async (Encoding, letters) => {
  const document = await PDFDocument.create();
  const { context } = document;
  const font = context.obj({ Type: 'Font', Subtype: 'TrueType', BaseFont: 'Own', ...(Encoding && { Encoding }) });
  context.register(font);
  expect(nameLetters(document, new Map([['Own', new Set([0xf1])]]))).toBe(true);
  const meanings = readMeanings(font);
  expect([0x96, 0xe4].map((code) => meanings.get(code)).join('')).toBe(letters);
});

it('keeps accented letters that a font of signs calls by their usual names', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const { node } = document.addPage([100, 100]);
  const FontDescriptor = context.register(context.obj({ Type: 'FontDescriptor', FontName: 'Own', Flags: 4 }));
  const Encoding = { Type: 'Encoding', Differences: [169, 'copyright', 201, 'Eacute'] };
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Own', FontDescriptor, Encoding };
  node.setFontDictionary(PDFName.of('F'), context.register(context.obj(font)));
  node.addContentStream(context.register(context.stream('BT /F 12 Tf 20 50 Td <A9C9> Tj ET')));
  const bytes = await withNamedLetters(Buffer.from(await document.save()));
  const letters = withDocument(bytes, (read) => read.page(0, (page) => page.characters().map(({ text }) => text)));
  expect(letters.join('')).toBe('©É');
});
