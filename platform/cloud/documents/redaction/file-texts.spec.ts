/*
 * Runs changeTexts on small documents built in memory and checks which names and strings it
 * replaces and which it leaves.
 */
import { PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { sayingOf } from '../forms/field-values';
import { changeTexts } from './file-texts';
import { HiddenWords } from './hidden-words';

it.each(['latin1', 'utf8'] as const)('a choice that was ticked says no hidden word, in %s', async (encoding) => {
  const document = await PDFDocument.create();
  document.addPage();
  // One character for each byte: in UTF-8 the ü becomes two.
  const choice = Buffer.from('Müller', encoding).toString('latin1');
  const field = document.context.obj({ V: choice, AS: choice, AP: { N: { [choice]: 1, Off: 2 } } });
  document.context.register(field);
  changeTexts(document, new HiddenWords(['Müller', 'Off']).without);
  const state = field.lookup(PDFName.of('AS'), PDFName);
  expect(sayingOf(state)).toBe('█');
  // The three are V, AS and the key within N, which have to stay equal; these are the UTF-8 bytes
  // of █.
  expect(field.toString().match(/#E2#96#88/g)).toHaveLength(3);
  expect(field.toString()).toContain('/Off 2');
});

it('takes a number for a date only where a date stands', async () => {
  const document = await PDFDocument.create();
  // Both values look like dates, so only the key ModDate spares the second.
  const info = document.context.obj({
    Title: PDFString.of('2309-11'),
    ModDate: PDFString.of("D:20260411120000+02'00'"),
  });
  document.context.register(info);
  changeTexts(document, new HiddenWords(['2309-11', '20260411']).without);
  expect(info.toString()).not.toContain('2309');
  expect(info.toString()).toContain('D:20260411');
});
