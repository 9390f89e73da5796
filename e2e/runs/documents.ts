import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { drawnDocument } from '../../platform/cloud/documents/testing/drawn-document';
import { paragraph, wordFile } from '../../platform/cloud/documents/testing/office-files';
import { protectedDocument } from '../../platform/cloud/documents/testing/samples';

export type Kind = 'sound' | 'protected' | 'damaged' | 'other';

/** The kind of each file in a folder, by name. */
export type Documents = ReadonlyMap<string, Kind>;

/** File names that could cause trouble in templates, paths or shells. */
const AWKWARD = [
  '{{title}}',
  'a.pdf',
  '100% #1 & more',
  'Größe 東京 🙂',
  ' leading \'n" quotes',
  'semi;colon',
  'x'.repeat(240),
];
const SOUND = 42;
const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII=',
  'base64',
);

export const titleOf = (name: string): string => `Letter ${Buffer.from(name).toString('hex').slice(0, 40)}`;

/** A PDF of two pages; the first contains a title made from the file's name. */
export const letter = (name: string): Promise<Buffer> =>
  drawnDocument([{ texts: [[50, 80, titleOf(name)]] }, { texts: [[50, 80, 'The second page']] }]);

/** A PDF with many pages, which takes a while to process. */
export const manyPages = (count: number): Promise<Buffer> =>
  drawnDocument(Array.from({ length: count }, (_, page) => ({ texts: [[50, 80, `Page ${page}`]] })));

/** Fills a folder with 60 PDFs, documents of other types and files that aren't documents. */
export async function writeMixedFolder(folder: string): Promise<Documents> {
  const kinds = new Map<string, Kind>();
  const write = (name: string, kind: Kind, content: Buffer | string) => {
    writeFileSync(join(folder, name), content);
    kinds.set(name, kind);
  };
  mkdirSync(join(folder, 'A folder.pdf'), { recursive: true });
  for (let index = 0; index < SOUND; index++) {
    const name = `${AWKWARD[index] ?? `Letter ${index}`}.${index % 5 === 4 ? 'PDF' : 'pdf'}`;
    write(name, 'sound', await letter(name));
  }
  const pdf = await letter('another');
  for (let index = 0; index < 6; index++) write(`Protected ${index}.pdf`, 'protected', protectedDocument(pdf));
  const damages: Record<string, Buffer | string> = {
    'Cut off': pdf.subarray(0, 120),
    'Only a head': '%PDF-1.7\n',
    'Only an end': pdf.subarray(-200),
    Overwritten: Buffer.concat([pdf.subarray(0, 15), Buffer.alloc(pdf.length - 15)]),
    'Empty 1': '',
    'Empty 2': '',
    'Empty 3': '',
    'A text': 'Dear Sir or Madam',
    'A web page': '<!doctype html><title>404</title>',
    'A picture': PNG,
    'A Word file': wordFile(paragraph('<w:t>Hello</w:t>')),
    Blanks: ' '.repeat(5000),
  };
  for (const [name, content] of Object.entries(damages)) write(`${name}.pdf`, 'damaged', content);

  write('Word.docx', 'other', wordFile(paragraph('<w:t>Hello</w:t>')));
  write('A PDF in truth.docx', 'other', pdf);
  write('Picture.png', 'other', PNG);
  write('Table.csv', 'other', 'a,b\n1,2\n');
  for (const name of ['Archive.zip', 'no extension', '.hidden.pdf', 'Thumbs.db'])
    writeFileSync(join(folder, name), pdf);
  return kinds;
}
