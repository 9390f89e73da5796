/*
 * Tests `restoreLetters` with two small PDFs built in memory: one as the source, and one that
 * stands for its conversion, with slightly moved letters and a faulty table of meanings.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import type { PDFDict } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { readMeanings, writeMeanings } from '../letter-meanings';
import { restoreLetters } from './letters';

/** Letters in a row, each at its place, in a font that says what some of them mean. */
async function lineOf(letters: string, places: number[], meanings: [string, string][] = []) {
  const document = await PDFDocument.create();
  const { context } = document;
  const table = new Map(meanings.map(([letter, text]) => [letter.charCodeAt(0), text]));
  const ToUnicode = context.register(context.stream(writeMeanings(table, 1)));
  // Codes 32 to 126 make 95 widths. `FirstChar` matters too: without it, `restoreLetters` passes
  // over a simple font.
  const widths = { FirstChar: 32, LastChar: 126, Widths: Array.from({ length: 95 }, () => 500) };
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', ...widths, ToUnicode };
  const page = document.addPage([200, 100]);
  page.node.setFontDictionary(PDFName.of('F'), context.register(context.obj(font)));
  const shown = places.map((place, at) => `1 0 0 1 ${place} 50 Tm (${letters[at] ?? ''}) Tj`);
  page.node.addContentStream(context.register(context.stream(`BT /F 12 Tf ${shown.join(' ')} ET`)));
  // Looked up anew on each call, since `restoreLetters` puts another table in the font.
  const fontOf = () => page.node.Resources()?.lookup(PDFName.of('Font')) as PDFDict;
  return { document, meanings: () => readMeanings(fontOf().lookup(PDFName.of('F')) as PDFDict) };
}

it('gives letters their meaning back, also where blanks or accents stand at their place', async () => {
  // At 50 stand both “1” and a blank, and at 100 an “x” with a comma 0.4 beside it.
  const source = await lineOf('14abc x,', [50, 60, 70, 80, 90, 50, 100, 100.4], [['c', '\uFFFD']]);
  const wrong: [string, string][] = [
    ['1', '\x15'],
    ['c', '\uFFFD'],
    ['x', 'x'],
  ];
  // “x” keeps its meaning because the source has an “x” there; “1” has an unusable one, so the
  // letters found at its place decide.
  const { document, meanings } = await lineOf('14abcx', [50.4, 60, 70, 80, 90, 100.4], wrong);
  await restoreLetters(document, await source.document.save());
  const found = Object.fromEntries([...meanings()].map(([code, text]) => [String.fromCharCode(code), text]));
  // Some readers know what a letter is called that means nothing here.
  expect(found).toEqual({ 1: '1', 4: '4', a: 'a', b: 'b', x: 'x' });
});
