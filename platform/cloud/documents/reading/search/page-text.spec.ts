/*
 * Draws pages with one library, reads them back through PdfDocument and checks what pageText makes
 * of them. One page is big enough to show whether reading time stays bearable, the other stacks
 * short labels and running text in one column.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { PdfDocument } from '../../pdfium';
import { pageText } from './page-text';

it('reads a page with a hundred times as many words as usual in seconds', async () => {
  const drawing = await PDFDocument.create();
  const lines = Array.from({ length: 500 }, (_, line) => `${`word${line} `.repeat(80)}end`);
  drawing.addPage([1000, 1500]).drawText(lines.join('\n'), { x: 10, y: 1450, size: 2, lineHeight: 2.5 });
  const document = PdfDocument.open(await drawing.save());
  // The processor's time, since a busy machine is no fault.
  const before = process.cpuUsage();
  const { text } = document.page(0, pageText);
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(20);
  document.close();
  // 500 lines of 80 words make 40,000; the “end” that closes each line doesn't match.
  expect(text.match(/word\d+/g)).toHaveLength(40_000);
});

it('takes what stands above a value for its head, but not across running text', async () => {
  const drawing = await PDFDocument.create();
  const lines = ['Password:', 'Kingfisher', 'Password:', 'We open all accounts in the first week of May.', 'Access'];
  drawing.addPage([400, 200]).drawText(lines.join('\n'), { x: 20, y: 150, size: 12, lineHeight: 13 });
  const document = PdfDocument.open(await drawing.save());
  const { text, above } = document.page(0, pageText);
  document.close();
  // One word passes as a head, but the ten words above “Access” exceed the limit of six, which
  // also ends the climb up the column.
  expect([above(text.indexOf('Kingfisher')), above(text.indexOf('Access'))]).toEqual([['Password:'], []]);
});
