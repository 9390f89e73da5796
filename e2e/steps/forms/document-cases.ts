import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import sharp from 'sharp';
import { report, scannedDocument } from '../../../platform/cloud/documents/testing/samples';
import { facts, text } from '../../../platform/paxlin/fixtures/judges';
import { choose, pick, press, type } from './choices';
import type { FormCase, SavedFile } from './form-case';
import { becomePdf, likeMethod } from './form-case';

const pdfa = (title: string, conformance: string): FormCase => ({
  name: `Archive as ${title}`,
  offer: 'PDF to PDF/A',
  search: 'archiv',
  choices: [choose(title)],
  stored: { 'PDF to PDF/A': { to: 'pdfa', conformance } },
  ...likeMethod('to-pdfa', { conformance }),
});

const office = (title: string, to: 'docx' | 'xlsx' | 'pptx'): FormCase => ({
  name: `Convert to ${title}`,
  offer: 'PDF to Word, Excel or PowerPoint',
  search: 'editable',
  choices: [choose(title)],
  stored: { 'PDF to Word, Excel or PowerPoint': { to } },
  ...likeMethod(`to-${to}`),
});

const optimize = (title: string, profile: string): FormCase => ({
  name: `Optimize: ${title}`,
  offer: 'Optimize PDF',
  search: 'compress',
  choices: [choose(title)],
  stored: { 'Optimize PDF': { profile } },
  ...likeMethod('optimize', { profile }),
});

const ocr = (title: string, language: string): FormCase => ({
  name: `Read scans in ${title}`,
  offer: 'OCR',
  search: 'searchable',
  choices: [pick('Document language', title)],
  stored: { OCR: { language } },
  ...likeMethod('ocr', { language }),
});

/** A case for steps without settings. */
const becomesPdf = (offer: string, search: string, ...names: readonly string[]): FormCase => ({
  name: `${names.join(', ')} to PDF`,
  offer,
  search,
  choices: [],
  stored: { [offer]: {} },
  ...becomePdf(...names),
});

const PROPERTIES = { offer: 'Set PDF properties', search: 'title' };

function propertiesOf(file: SavedFile | undefined): string[] {
  const info = execFileSync('pdfinfo', [file?.path ?? ''], { encoding: 'utf8' });
  return ['Title', 'Author', 'Subject', 'Keywords'].map(
    (name) => new RegExp(`^${name}: +(.*)$`, 'm').exec(info)?.[1] ?? '',
  );
}

export const DOCUMENT_CASES: readonly FormCase[] = [
  pdfa('PDF/A-2b', '2b'),
  pdfa('PDF/A-1b', '1b'),
  pdfa('PDF/A-3b', '3b'),

  becomesPdf('Word, Excel or PowerPoint to PDF', 'excel', 'letter.docx', 'prices.xlsx', 'slides.pptx'),
  becomesPdf('Word, Excel or PowerPoint to PDF', 'word', 'letter.doc', 'prices.xls', 'slides.ppt'),
  becomesPdf('Word, Excel or PowerPoint to PDF', 'office', 'letter.docm', 'prices.xlsm'),
  becomesPdf('Word, Excel or PowerPoint to PDF', 'powerpoint', 'letter.dotx', 'prices.xltx'),
  becomesPdf('Word, Excel or PowerPoint to PDF', 'microsoft', 'letter.dotm', 'prices.xltm'),
  becomesPdf('Image to PDF', 'jpeg', 'photo.png', 'turned.jpeg', 'fax.tiff', 'logo.svg'),
  becomesPdf('Image to PDF', 'gif', 'photo.gif'),
  becomesPdf('Image to PDF', 'image', 'photo.jpg'),
  becomesPdf('HTML, CSV or RTF to PDF', 'csv', 'letter.rtf', 'page.html', 'list.csv', 'figure.eps'),
  becomesPdf('HTML, CSV or RTF to PDF', 'xml', 'list.xml'),

  office('Word', 'docx'),
  office('Excel', 'xlsx'),
  office('PowerPoint', 'pptx'),
  {
    name: 'Some pages to PNG pictures',
    offer: 'PDF to images',
    search: 'png',
    choices: [press('PNG'), choose('Specific pages'), type('Pages', '3, 1–2, 9')],
    stored: { 'PDF to images': { to: 'png', pageRange: '3, 1–2, 9' } },
    documents: { 'scans.pdf': () => scannedDocument([{}, { page: 1 }, {}, {}]) },
    judge: async (results) => {
      const pictures = await Promise.all(results.map(async ({ bytes }) => sharp(bytes).metadata()));
      const seen = pictures.map(({ format, width, height }) => `${format} ${width > height ? 'wide' : 'high'}`);
      assert.deepEqual(seen, ['png wide', 'png high', 'png wide']);
    },
  },
  {
    name: 'One page to a JPEG picture',
    offer: 'PDF to images',
    search: 'jpeg',
    choices: [press('JPEG'), choose('Specific pages'), type('Pages', '2')],
    stored: { 'PDF to images': { to: 'jpeg', pageRange: '2' } },
    documents: { 'report.pdf': report },
    judge: async ([file, ...others]) => {
      assert.deepEqual([file?.name, others], ['report.jpeg', []]);
      assert.equal((await sharp(file?.bytes).metadata()).format, 'jpeg');
    },
    isQuick: true,
  },
  {
    name: 'All pages to pictures',
    offer: 'PDF to images',
    search: 'image',
    choices: [choose('All pages')],
    stored: { 'PDF to images': { to: 'png' } },
    documents: { 'report.pdf': report },
    judge: (results) => assert.equal(results.length, 2),
  },

  {
    ...PROPERTIES,
    name: 'Set all properties',
    choices: [
      type('Title', 'Größe & <Übersicht>'),
      type('Author', 'Nørgaard'),
      type('Subject', 'Q3'),
      type('Keywords', 'invoice, paid'),
    ],
    stored: {
      'Set PDF properties': {
        title: 'Größe & <Übersicht>',
        author: 'Nørgaard',
        subject: 'Q3',
        keywords: 'invoice, paid',
      },
    },
    documents: { 'report.pdf': report },
    judge: ([file]) => assert.deepEqual(propertiesOf(file), ['Größe & <Übersicht>', 'Nørgaard', 'Q3', 'invoice, paid']),
  },
  {
    ...PROPERTIES,
    name: 'Set one property and keep the others',
    choices: [type('Title', '2026')],
    stored: { 'Set PDF properties': { title: '2026' } },
    documents: { 'report.pdf': report },
    judge: ([file]) => assert.deepEqual(propertiesOf(file), ['2026', 'José Ñandú', '', '']),
    isQuick: true,
  },

  {
    name: 'Flatten a form',
    offer: 'Flatten PDF',
    search: 'form fields',
    choices: [],
    stored: { 'Flatten PDF': {} },
    documents: { 'report.pdf': report },
    judge: ([file]) => {
      assert.deepEqual(file && facts(file.bytes).fields, []);
      assert.match(file ? text(file.bytes) : '', /Filled in/);
    },
  },
  optimize('For the web', 'web'),
  optimize('For printing', 'print'),
  optimize('For archiving', 'archive'),
  optimize('Smallest file size', 'minimal-file-size'),
  optimize('Scanned documents', 'mixed-raster-content'),
  ocr('English', 'english'),
  ocr('German', 'german'),
  ocr('French', 'french'),
  ocr('Spanish', 'spanish'),
  ocr('Italian', 'italian'),
  ocr('Portuguese', 'portuguese'),
  ocr('Brazilian Portuguese', 'brazilian'),
  ocr('Dutch', 'dutch'),
  ocr('Finnish', 'finnish'),
  ocr('Swedish', 'swedish'),
  ocr('Danish', 'danish'),
  ocr('Norwegian', 'norwegian'),
];
