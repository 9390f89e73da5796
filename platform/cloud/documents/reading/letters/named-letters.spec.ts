/*
 * Checks that letters get the right meaning when a font tells it only by names, by numbers or by
 * the order of its places. Most cases build a bare font, hand the unknown codes straight to
 * `nameLetters` and read back the table it wrote; one sends a whole document through
 * `withNamedLetters` and reads the page again.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { readMeanings } from '../../letter-meanings';
import { withDocument } from '../../pdfium';
import { nameLetters, withNamedLetters } from './named-letters';

it.each([
  [undefined, '–ä'],
  ['WinAnsiEncoding', '–ä'],
  ['MacRomanEncoding', 'ñ‰'],
])('says what the letters of a font mean that numbers them by %s', async (Encoding, letters) => {
  const document = await PDFDocument.create();
  const { context } = document;
  const font = context.obj({ Type: 'Font', Subtype: 'TrueType', BaseFont: 'Own', ...(Encoding && { Encoding }) });
  // Only indirect objects are searched for fonts, so an unregistered one would get no table.
  context.register(font);
  // One unknown code is enough: the table covers 128 to 255, so 0x96 and 0xe4 have meanings too.
  expect(nameLetters(document, new Map([['Own', new Set([0xf1])]]))).toBe(true);
  const meanings = readMeanings(font);
  expect([0x96, 0xe4].map((code) => meanings.get(code)).join('')).toBe(letters);
});

it('keeps accented letters that a font of signs calls by their usual names', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const { node } = document.addPage([100, 100]);
  // Flag 4 makes both letters doubtful, yet adds no codes. With codes, “Eacute” would count as a
  // mere word and become U+FFFD.
  const FontDescriptor = context.register(context.obj({ Type: 'FontDescriptor', FontName: 'Own', Flags: 4 }));
  const Encoding = { Type: 'Encoding', Differences: [169, 'copyright', 201, 'Eacute'] };
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Own', FontDescriptor, Encoding };
  node.setFontDictionary(PDFName.of('F'), context.register(context.obj(font)));
  node.addContentStream(context.register(context.stream('BT /F 12 Tf 20 50 Td <A9C9> Tj ET')));
  const bytes = await withNamedLetters(Buffer.from(await document.save()));
  const letters = withDocument(bytes, (read) => read.page(0, (page) => page.characters().map(({ text }) => text)));
  expect(letters.join('')).toBe('©É');
});

it('knows the letters that a font of dots only numbers', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const meaningsOf = (...codes: readonly number[]): string => {
    // Without 97 and 101, “a” and “e”, the numbering isn't recognised.
    const Differences = [...codes, 97, 101].flatMap((code) => [code, `a${code}`]);
    const Encoding = { Type: 'Encoding', Differences };
    const font = context.obj({ Type: 'Font', Subtype: 'Type3', Name: 'Own', CharProcs: {}, Encoding });
    const reference = context.register(font);
    // Without a BaseFont, the font is looked up by an empty name.
    nameLetters(document, new Map([['', new Set(codes)]]));
    context.delete(reference);
    return [...readMeanings(font).values()].join('');
  };
  // 21 is the sixth from 16 on, “–”; 29 is the third from 27 on, a ligature split into “fl”.
  expect(meaningsOf(16, 21, 29)).toBe('“–fl');
  // Here 12 is “fi”, and 16 is “ı”.
  expect(meaningsOf(12, 16)).toBe('');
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
  // Places count from 3 for the blank, so 69 is 32 + 66 = 98, “b”; from 98 on they follow Mac's
  // 128, so 112 is 142, “é”.
  expect([69, 112, 113, 72].map((code) => meanings.get(code)).join('')).toBe('béèe');
});
