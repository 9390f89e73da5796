import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { sayingOf } from '../forms/field-values';
import { changeTexts } from './file-texts';
import { HiddenWords } from './hidden-words';

it.each(['latin1', 'utf8'] as const)('a choice that was ticked says no hidden word, in %s', async (encoding) => {
  const document = await PDFDocument.create();
  document.addPage();
  const choice = Buffer.from('Müller', encoding).toString('latin1');
  const field = document.context.obj({ V: choice, AS: choice, AP: { N: { [choice]: 1, Off: 2 } } });
  document.context.register(field);
  changeTexts(document, new HiddenWords(['Müller', 'Off']).without);
  const state = field.lookup(PDFName.of('AS'), PDFName);
  expect(sayingOf(state)).toBe('█');
  expect(field.toString().match(/#E2#96#88/g)).toHaveLength(3);
  expect(field.toString()).toContain('/Off 2');
});
