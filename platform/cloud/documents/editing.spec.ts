import { PDFDocument } from '@cantoo/pdf-lib';
import { beforeAll, expect, it } from 'vitest';
import { formWithoutPages } from '../../paxlin/fixtures/small-pdf';
import { openForEditing, saveEdited } from './editing';
import { PdfDocument } from './pdfium';

let sound: string;
beforeAll(async () => {
  const document = await PDFDocument.create();
  document.addPage([300, 200]).drawText('First');
  document.addPage([200, 300]).drawText('Second');
  sound = Buffer.from(await document.save({ useObjectStreams: false })).toString('latin1');
});

/** What other programs open without a word. */
it.each([
  ['names no catalog', /\/Type \/Catalog/, '/Tipe /Catalog'],
  ['names no list of pages', /\/Type \/Pages/, '/Tipe /Pages'],
  ['has a page that belongs to no list', /\/Parent 1 0 R([^>]*)\/Resources/, '/Parent 2 0 R$1/Missing'],
])('opens a document that %s', async (_, right, wrong) => {
  const damaged = sound.replace(right, wrong);
  expect(damaged).not.toBe(sound);
  const document = await openForEditing(Buffer.from(damaged, 'latin1'));
  for (const page of document.getPages()) page.drawText('New');
  const source = PdfDocument.open(await saveEdited(document));
  const sizes = [0, 1].map((index) => source.page(index, ({ width, height }) => [width, height]));
  source.close();
  expect(sizes).toEqual([
    [300, 200],
    [200, 300],
  ]);
});

it.each(['/MediaBox [ 0 0 0 0 ]', '/Missing true'])('gives a page with %s the size that others show', async (box) => {
  const damaged = sound.replace(/\/MediaBox \[[^\]]*\]/, box);
  const document = await openForEditing(Buffer.from(damaged, 'latin1'));
  expect(document.getPages().map((page) => page.getSize())).toEqual([
    { width: 612, height: 792 },
    { width: 200, height: 300 },
  ]);
});

it('lists no branch without pages, which others take for a loop', async () => {
  const empty = '<</Type/Pages/Count 0/Kids[]>>';
  const damaged = sound
    .replace(/\/Kids \[([^\]]*)\]/, `/Kids [$1 90 0 R 90 0 R]`)
    .replace(/^xref/m, `90 0 obj${empty}endobj\nxref`);
  const document = await openForEditing(Buffer.from(damaged, 'latin1'));
  expect(document.catalog.Pages().Kids().size()).toBe(2);
});

it('refuses a form whose pages are only made when it is opened', async () => {
  await expect(openForEditing(formWithoutPages())).rejects.toMatchObject({ type: 'NotSupported' });
});
