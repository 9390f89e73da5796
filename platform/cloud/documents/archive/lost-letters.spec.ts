/*
 * Compares pages of one word each before and after a pretended conversion.
 */
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { pagesWithLostLetters } from './lost-letters';

async function pagesOf(...words: string[]): Promise<Buffer> {
  const document = await PDFDocument.create();
  const font = await document.embedFont(StandardFonts.Helvetica);
  for (const word of words) document.addPage([200, 100]).drawText(word, { x: 20, y: 40, size: 12, font });
  return Buffer.from(await document.save());
}

it('finds the pages on which a word is gone, not those on which one looks a little different', async () => {
  const before = await pagesOf('Invoice', 'Total 4711', 'Paid');
  // “lnvoice” starts with a small L, whose stroke covers nearly the same dots as the capital I.
  // “4711” leaves blank paper, so index 1 is reported.
  expect(pagesWithLostLetters(before, await pagesOf('lnvoice', 'Total', 'Paid'))).toEqual([1]);
});
