/*
 * Builds small PDF documents in memory, each with a font whose letters have to be found from its
 * encoding, its drawings or its name. Most cases hand nameLetters the document and the codes in
 * use, then ask readMeanings about the same font object. That order matters, as nameLetters
 * changes the document in place. One case goes through saved bytes and PDFium instead, to see what
 * a reader gets.
 */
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
  // Without an encoding the spread adds nothing, so the entry is left out rather than written
  // empty.
  const font = context.obj({ Type: 'Font', Subtype: 'TrueType', BaseFont: 'Own', ...(Encoding && { Encoding }) });
  context.register(font);
  expect(nameLetters(document, new Map([['Own', new Set([0xf1])]]))).toBe(true);
  const meanings = readMeanings(font);
  // Neither code is in the set handed over, which holds 0xf1 alone, so codes outside of it must
  // get their meanings too.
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
  // Codes 169 and 201 of the differences are A9 and C9 in this hexadecimal string.
  node.addContentStream(context.register(context.stream('BT /F 12 Tf 20 50 Td <A9C9> Tj ET')));
  const bytes = await withNamedLetters(Buffer.from(await document.save()));
  const letters = withDocument(bytes, (read) => read.page(0, (page) => page.characters().map(({ text }) => text)));
  expect(letters.join('')).toBe('©É');
});

it('knows drawn letters by their numbers, and quotes and dashes by their places', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  // Before d1 stand the width of the letter, a zero, and the left, lower, right and upper edges of
  // its frame.
  const drawing = (frame: string) => context.register(context.stream(`500 0 ${frame} d1 0 0 m f`));
  // Codes 0 and 3 are told by their frames: one from 450 up to 666 hangs high like a quote, one
  // from 220 to 280 that is 390 wide lies flat like a dash.
  const CharProcs = { 0: drawing('75 450 175 666'), 3: drawing('98 220 488 280'), 101: drawing('30 -10 500 520') };
  const Encoding = { Type: 'Encoding', Differences: [0, '0', 3, '3', 101, '101'] };
  const font = context.obj({ Type: 'Font', Subtype: 'Type3', Name: 'Own', CharProcs, Encoding });
  context.register(font);
  expect(nameLetters(document, new Map([['', new Set([101])]]))).toBe(true);
  expect([...readMeanings(font).values()].join('')).toBe('’–e');
  expect(font.lookup(PDFName.of('BaseFont'))).toBe(PDFName.of('Own'));
});

it('tells by their drawings which letters a font of dots only numbers, where none is accented', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const meaningsOf = (frames: Readonly<Record<number, string>>): string => {
    const codes = Object.keys(frames).map(Number);
    const drawing = (code: number) => context.register(context.stream(`50 0 ${frames[code] ?? ''} d1`));
    const CharProcs = Object.fromEntries(codes.map((code) => [`a${code}`, drawing(code)]));
    const Differences = [...codes, 97, 101].flatMap((code) => [code, `a${code}`]);
    const font = context.obj({
      ...{ Type: 'Font', Subtype: 'Type3', Name: 'Own', FontMatrix: [0.011, 0, 0, 0.011, 0, 0] },
      ...{ CharProcs, Encoding: { Type: 'Encoding', Differences } },
    });
    const reference = context.register(font);
    nameLetters(document, new Map([['', new Set(codes)]]));
    // The calls share one document, so a font that stayed would still be there in the next one.
    context.delete(reference);
    return [...readMeanings(font).values()].join('');
  };
  // The frame of 29 equals that of 28 in a later check, so the code has to decide between “fl” and
  // “fi”.
  expect(meaningsOf({ 16: '0 36 29 63', 29: '1 0 48 64' })).toBe('“fl');
  expect(meaningsOf({ 21: '0 23 45 25' })).toBe('–');
  expect(meaningsOf({ 28: '1 0 48 64' })).toBe('fi');
  // Here they are “ı”, “˘” and “ø”.
  expect(meaningsOf({ 16: '1 0 22 40', 21: '8 47 36 63', 28: '2 -10 43 49' })).toBe('');
});

it('knows the letters of a usual font that isn’t part of the document by their places', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const part = context.obj({ Type: 'Font', Subtype: 'CIDFontType2', BaseFont: 'TimesNewRoman' });
  const DescendantFonts = [context.register(part)];
  const font = context.obj({ Type: 'Font', Subtype: 'Type0', BaseFont: 'TimesNewRoman', DescendantFonts });
  context.register(font);
  expect(nameLetters(document, new Map([['TimesNewRoman', new Set([69])]]))).toBe(true);
  const meanings = readMeanings(font);
  // Only 69 was handed over as in use, yet the other three must be known as well.
  expect([69, 112, 113, 72].map((code) => meanings.get(code)).join('')).toBe('béèe');
});
