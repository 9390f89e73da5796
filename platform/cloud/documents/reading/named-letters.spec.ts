import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { readMeanings } from '../letter-meanings';
import { nameLetters } from './named-letters';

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
