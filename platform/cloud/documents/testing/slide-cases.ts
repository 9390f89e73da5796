/*
 * Checks the conversion of a small handwritten PDF to slides. The judge first reads the slide's
 * XML for paragraphs, the place of the picture and the slide size; then it converts the slides
 * back to a PDF and compares the places of the words with those in the first one. The input is
 * built anew on each call, always with the same content, so the judge can read it again for
 * comparison.
 */
import assert from 'node:assert/strict';
import { strFromU8, unzipSync } from 'fflate';
import { pictures } from '../../../paxlin/fixtures/judges';
import { PdfDocument } from '../pdfium';
import type { Word } from '../reading/lines';
import { readPage } from '../reading/page-content';
import { converted } from './conversion-cases';
import type { MethodCase } from './method-cases';

const LIST = ['Dues are paid in October', 'Pilots are ordered a day before'];
const SENTENCE = [
  'The harbour was surveyed in spring, and all ships that',
  'came in since then have found more water than the',
  'charts of the last century had promised them.',
];

/** A slide in a font that is narrower than any that people have, with a band behind its title; and an upright page. */
function deck(): Buffer {
  // “80 Tz” sets the letters at 80 percent of their width. The line goes in unescaped, which lets
  // the list pass “\225”, the octal code of a bullet in WinAnsi.
  const text = (x: number, y: number, size: number, line: string): string =>
    `BT 80 Tz /F ${size} Tf ${x} ${y} Td (${line}) Tj ET`;
  // Later operators paint over earlier ones: the blue band comes first, then the white title on
  // it. The picture has two pixels, stretched to 200 by 100 points.
  const slide = [
    ...['0 0 1 rg 0 440 960 100 re f', '1 g', text(60, 475, 40, 'Harbour report'), '0 g'],
    'q 200 0 0 100 700 200 cm BI /W 2 /H 1 /CS /RGB /BPC 8 /F /AHx ID ff0000 00ff00> EI Q',
    ...SENTENCE.map((line, i) => text(60, 370 - i * 30, 24, line)),
    ...LIST.map((line, i) => `${text(60, 230 - i * 40, 24, '\\225')} ${text(85, 230 - i * 40, 24, line)}`),
  ].join('\n');
  const page = (box: string, content: number): string =>
    `<</Type/Page/Parent 2 0 R/MediaBox${box}/Contents ${content} 0 R/Resources<</Font<</F 7 0 R>>>>>>`;
  // Counting characters gives the length in bytes only because the file is written as latin1.
  const stream = (content: string): string => `<</Length ${content.length}>>stream\n${content}\nendstream`;
  // An object's number is its place in this list, counted from 1: the contents are 5 and 6, the
  // font is 7. Moving an entry breaks the references.
  const objects = [
    ...['<</Type/Catalog/Pages 2 0 R>>', '<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>'],
    ...[page('[0 0 960 540]', 5), page('[0 0 600 1080]', 6)],
    ...[stream(slide), stream(text(60, 900, 40, 'Upright'))],
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>',
  ];
  const body = objects.map((object, i) => `${i + 1} 0 obj ${object}\nendobj`).join('\n');
  return Buffer.from(`%PDF-1.4\n${body}\ntrailer<</Root 1 0 R>>`, 'latin1');
}

function wordsOn(pdf: Buffer, index: number): Word[] {
  const document = PdfDocument.open(pdf);
  try {
    return document.page(index, (page) => readPage(page).words);
  } finally {
    document.close();
  }
}

export const SLIDE_CASES: MethodCase[] = [
  {
    name: 'text of another font stands where it stood, on what was behind it',
    method: 'to-pptx',
    document: () => Promise.resolve(deck()),
    judge: async ([result]) => {
      const file = result?.bytes ?? Buffer.alloc(0);
      const [slide = '', presentation = ''] = ['slides/slide1', 'presentation'].map((name) =>
        strFromU8(unzipSync(file)[`ppt/${name}.xml`] ?? new Uint8Array()),
      );
      const paragraphs = Array.from(slide.matchAll(/<a:p>.*?<\/a:p>/g), ([xml]) => xml.replace(/<[^>]+>/g, ''));
      // The three lines of the sentence have to come back as one paragraph, and each list item as
      // its own, without the bullet as text.
      assert.deepEqual(paragraphs, ['Harbour report', SENTENCE.join(' '), ...LIST]);
      // The picture can be moved: nothing is drawn over it.
      const [, left, width] = /<p:pic>.*?<a:off x="(\d+)".*?cx="(\d+)"/.exec(slide) ?? [];
      // Slides measure in units of 12,700 to the point, so x 700 is written as 8,890,000.
      assert(Math.abs(Number(left) / 12_700 - 700) < 1 && Math.abs(Number(width) / 12_700 - 200) < 1);
      assert.match(presentation, /<p:sldSz cx="12192000" cy="6858000"\/>/);

      const shown = await converted(file, 'pptx', 'pdf');
      const after = wordsOn(shown, 0);
      for (const { text, x0, base = 0, size } of wordsOn(deck(), 0)) {
        // A word may shift by less than half its size: under 12 points at size 24.
        const place = after.find(
          (word) => word.text === text && Math.hypot(word.x0 - x0, (word.base ?? 0) - base) < size / 2,
        );
        assert(place, `“${text}” stands elsewhere`);
      }
      const [first] = pictures(shown);
      // The defaults make the check fail when there is no picture or pixel.
      const [red = 255, , blue = 0] = first?.at(900, 50) ?? [];
      assert(red < 20 && blue > 235);
      // The upright page is half as large on the slide, and in its middle.
      const [upright] = wordsOn(shown, 1);
      // The page of 600 by 1080 shrinks by half to 300 by 540 and starts at (960 - 300) / 2 = 330.
      // So x 60 lands at 330 + 30 = 360, and the baseline, 180 from the top, at 90.
      assert(upright && Math.abs(upright.x0 - 360) < 5 && Math.abs((upright.base ?? 0) - 90) < 5);
    },
  },
];
