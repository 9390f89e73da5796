/*
 * Checks how form fields are read, mended and drawn, on small documents that each test builds in
 * memory. A test makes a field with the library, then changes the raw entries of its dictionary
 * into a shape that the library itself wouldn't write, and compares what comes back. Most go
 * through `read`, which finds a field by its name; the last saves the document and opens the
 * result with the other engine.
 */
import { PDFDocument, PDFName, PDFRef, PDFString } from '@cantoo/pdf-lib';
import { beforeEach, expect, it } from 'vitest';
import { PdfDocument, lib } from '../pdfium';
import { withDrawnFields } from './drawn-fields';
import { mendFieldLists } from './field-lists';
import { readField } from './field-values';

const BOX = { x: 20, y: 20, width: 20, height: 20 };

let document: PDFDocument;
// Each test changes the document by hand, so each one gets its own, with a single page for the
// fields.
beforeEach(async () => {
  document = await PDFDocument.create();
  document.addPage([300, 300]);
});

const read = (name: string): unknown => readField(document.getForm().getField(name));

it('says what the person has chosen, not the code behind it', () => {
  const country = document.getForm().createDropdown('country');
  // An option is a pair: first the code that the field stores, then the words that are shown.
  const option = (code: string, name: string): PDFString[] => [PDFString.of(code), PDFString.of(name)];
  country.acroField.dict.set(PDFName.of('Opt'), document.context.obj([option('44', 'Wales'), option('49', 'Hesse')]));
  // Written past the library as the bare code, so that `readField` has to find “Hesse” by way of
  // the options.
  country.acroField.dict.set(PDFName.of('V'), PDFString.of('49'));
  expect(read('country')).toEqual({ type: 'dropdown', value: 'Hesse', options: ['Wales', 'Hesse'] });
});

it('tells which of several check boxes is ticked, whatever the encoding of its name', () => {
  const { context } = document;
  const field = document.getForm().createCheckBox('group');
  // One kid of the field: the key under `N` is its name when ticked, and `AS` is its present
  // state.
  const box = (name: string, state: string): PDFRef => {
    const AP = { N: { [name]: context.stream('') } };
    const AS = PDFName.of(state === name ? name : 'Off');
    return context.register(context.obj({ Subtype: 'Widget', Parent: field.ref, AP, AS }));
  };
  // E4 followed by “r” is no valid UTF-8, so `sayingOf` falls back to the library's decoding; C3
  // A4 is “ä” in UTF-8.
  const names = ['yes', 'M#E4rz', 'M#C3#A4dchen'];
  field.acroField.dict.set(PDFName.of('Kids'), context.obj(names.map((name) => box(name, 'M#C3#A4dchen'))));
  expect(read('group')).toEqual({ type: 'radio', value: 'Mädchen', options: ['yes', 'März', 'Mädchen'] });
});

it('takes a box for ticked that says so only by the value of its field', () => {
  const field = document.getForm().createCheckBox('paid');
  field.addToPage(document.getPage(0), BOX);
  field.check();
  // Without its own state the box counts as on because its name equals the value that `check` gave
  // the field.
  field.acroField.getWidgets()[0]?.dict.delete(PDFName.of('AS'));
  expect(read('paid')).toEqual({ type: 'checkbox', value: true });
});

it('finds fields that are in no list, past references to deleted ones', () => {
  const form = document.getForm();
  const name = form.createTextField('name');
  name.setText('Zoë');
  name.addToPage(document.getPage(0), BOX);
  const list = form.acroForm.normalizedEntries().Fields;
  // From here only the page leads to the field, by its annotation.
  list.remove(0);
  // Refers to an object that doesn't exist, so mending has to come before `getFields`.
  list.push(PDFRef.of(4711));
  mendFieldLists(document);
  expect(form.getFields().map((field) => [field.getName(), readField(field).value])).toEqual([['name', 'Zoë']]);
});

it('makes what fields show a part of their pages, once, and nothing of those that nobody sees', async () => {
  const [, hidden] = ['shown', 'hidden'].map((name) => {
    const field = document.getForm().createTextField(name);
    field.setText(name);
    field.addToPage(document.getPage(0), { ...BOX, width: 100 });
    return field.acroField.getWidgets()[0]?.dict;
  });
  // The flag 2 hides an annotation, so its text must not get onto the page.
  hidden?.set(PDFName.of('F'), document.context.obj(2));
  const drawn = PdfDocument.open(await withDrawnFields(Buffer.from(await document.save())));
  // No annotation may be left, or the text would be shown twice.
  const [letters, left] = drawn.page(0, (page) => [page.characters(), lib.FPDFPage_GetAnnotCount(page.handle)]);
  drawn.close();
  expect([letters.map(({ text }) => text).join(''), left]).toEqual(['shown', 0]);
});
