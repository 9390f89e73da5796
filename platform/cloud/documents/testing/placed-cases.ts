/*
 * Defines cases that convert drawn or scanned documents to PowerPoint or Word and judge where
 * text, pictures and columns end up. Each case makes its own source, and its judge either unpacks
 * the XML of the result or turns the result into a PDF and reads the words back. Places are
 * compared with a tolerance, because the way back goes through the layout of another program. The
 * helpers before the list draw the sources, with pagesOf writing raw PDF, and take the results
 * apart.
 */
import assert from 'node:assert/strict';
import { strFromU8, unzipSync } from 'fflate';
import sharp from 'sharp';
import { pictures } from '../../../paxlin/fixtures/judges';
import { PdfDocument } from '../pdfium';
import { newWidth } from '../reading/letters/letter-widths';
import type { Word } from '../reading/lines';
import { readPage } from '../reading/pages/page-content';
import { converted } from './conversion-cases';
import { drawnDocument, grid, textRows } from './drawn-document';
import type { MethodCase } from './method-cases';
import { misreadScan } from './hiding-places';
import { scannedDocument } from './samples';

const ROWS = [
  ['Who', 'Dues'],
  ['Pilot', '129.50'],
  ['Tug', '240.00'],
];
const LIST = ['Dues are paid in October', 'Pilots are ordered a day before'];
/** The heads of columns, further apart than words and closer than a tab. */
const HEADS: [x: number, y: number, text: string, size: number][] = [
  [50, 100, 'Day', 10],
  [82, 100, 'Arrival', 10],
  [130, 100, 'Berth', 10],
  [170, 100, 'Departure', 10],
  [230, 100, 'Remarks', 10],
];
/**
 * Drawn as three lines, but expected back as one paragraph joined with blanks.
 */
const SENTENCE = [
  'The harbour was surveyed in spring, and all ships that',
  'came in since then have found more water than the',
  'charts of the last century had promised them.',
];

/** A slide in a font that is narrower than any that people have, with a band behind its title; and an upright page. */
function deck(): Buffer {
  // “80 Tz” squeezes the letters to 80 percent of their width. The line lands in a PDF string,
  // where a backslash starts an escape: the octal 225 below draws a bullet.
  const text = (x: number, y: number, size: number, line: string): string =>
    `BT 80 Tz /F ${size} Tf ${x} ${y} Td (${line}) Tj ET`;
  // The order is that of painting: first the blue band, then the white title on it, then black
  // again for the rest. The inline picture has two pixels, red beside green, stretched to 200 by
  // 100 with its corner at 700, 200.
  const slide = [
    ...['0 0 1 rg 0 440 960 100 re f', '1 g', text(60, 475, 40, 'Harbour report'), '0 g'],
    'q 200 0 0 100 700 200 cm BI /W 2 /H 1 /CS /RGB /BPC 8 /F /AHx ID ff0000 00ff00> EI Q',
    ...SENTENCE.map((line, i) => text(60, 370 - i * 30, 24, line)),
    ...LIST.map((line, i) => `${text(60, 230 - i * 40, 24, '\\225')} ${text(85, 230 - i * 40, 24, line)}`),
  ].join('\n');
  return pagesOf(['[0 0 960 540]', slide], ['[0 0 600 1080]', text(60, 900, 40, 'Upright')]);
}

/** Pages with their sides and what is drawn on them. */
function pagesOf(...pages: (readonly [box: string, content: string])[]): Buffer {
  // Objects 1 to 3 are the catalog, the page list and the font; each page then takes two numbers,
  // itself and its content. Two pages are thus 4 and 6, with their contents in 5 and 7.
  const kids = pages.map((_, i) => `${4 + 2 * i} 0 R`).join(' ');
  // The place in this list gives an object its number, so one inserted before the pages would
  // shift all the references to them.
  const objects = [
    `<</Type/Catalog/Pages 2 0 R>>`,
    `<</Type/Pages/Count ${pages.length}/Kids[${kids}]>>`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>',
    ...pages.flatMap(([box, content], i) => [
      `<</Type/Page/Parent 2 0 R/MediaBox${box}/Contents ${5 + 2 * i} 0 R/Resources<</Font<</F 3 0 R>>>>>>`,
      `<</Length ${content.length}>>stream\n${content}\nendstream`,
    ]),
  ];
  const body = objects.map((object, i) => `${i + 1} 0 obj ${object}\nendobj`).join('\n');
  // There is no cross-reference table, so a reader has to find the objects by scanning. Latin-1
  // writes one byte for each sign, which keeps the stated stream lengths right.
  return Buffer.from(`%PDF-1.4\n${body}\ntrailer<</Root 1 0 R>>`, 'latin1');
}

function wordsOn(pdf: Buffer, index: number): Word[] {
  const document = PdfDocument.open(pdf);
  try {
    return document.page(index, (page) => readPage(page).words);
  } finally {
    // Closes the document after a failed reading too. Opening stands outside the try, as a failure
    // there leaves nothing to close.
    document.close();
  }
}

/** Each word stands where it stood, as far as another program shows it. */
function standsAsBefore(shown: Buffer, source: Buffer): void {
  const after = wordsOn(shown, 0);
  // Only the first pages are compared, and only from the source to the result: words that the
  // result shows in addition are not noticed.
  for (const { text, x0, base = 0, size } of wordsOn(source, 0)) {
    // The tolerance grows with the letters: a word of size 24 may be off by less than 12.
    const place = after.find(
      (word) => word.text === text && Math.hypot(word.x0 - x0, (word.base ?? 0) - base) < size / 2,
    );
    assert(place, `“${text}” stands elsewhere`);
  }
}

/** So does each word of the deck, and the title on what was behind it. */
function looksAsBefore(shown: Buffer): void {
  standsAsBefore(shown, deck());
  const [first] = pictures(shown);
  // The defaults are colours that fail the check below, so a missing picture or pixel does not
  // pass for the blue band.
  const [red = 255, , blue = 0] = first?.at(900, 50) ?? [];
  assert(red < 20 && blue > 235);
}

/** Lines of two columns, as wide as each other. */
const HOLDINGS = [
  'Harbour and Coast Trading',
  'Mill AG',
  'Upper Valley Steel AG',
  'Oak AG',
  'United Brick Works',
  'Tide AG',
  'Northern Paper and Pulp',
  'Elm AG',
];
/**
 * Only the last line of each text ends with a full stop, and justified relies on that to tell
 * which line need not fill its column.
 */
const COLUMNS = [
  [
    'All ships that came in',
    'during spring were',
    'surveyed by the old',
    'harbour master, who',
    'found that most of',
    'their owners had not',
    'paid what was due for',
    'the year before.',
  ],
  [
    'Nobody knew which of',
    'the quays had been',
    'built first, until a',
    'letter was found that',
    'named the year, and',
    'the name of the man',
    'who had drawn it for',
    'the town.',
  ],
] as const;

/** The words of a line, which fill their column, but for the last one. */
function justified(x: number, y: number, line: string): (readonly [number, number, string])[] {
  const words = line.split(' ');
  const widths = words.map(
    (word) => newWidth({ text: word, size: 10, font: { family: 'Arial', bold: false, italic: false } } as Word) ?? 0,
  );
  const sum = widths.reduce((all, width) => all + width, 0);
  // Stretches a line to 120: four words that measure 90 together get blanks of (120 - 90) / 3 =
  // 10. A line without a full stop therefore needs at least two words. The last line keeps an
  // ordinary blank.
  const blank = line.endsWith('.') ? 2.8 : (120 - sum) / (words.length - 1);
  // A word starts after the widths of all words before it, with one blank for each of them.
  return words.map((word, at) => [x + widths.slice(0, at).reduce((all, width) => all + width + blank, 0), y, word]);
}

/**
 * A part that the file lacks reads as empty text. The file itself must be a zip: the empty buffer
 * that stands in for a missing result makes unzipSync throw.
 */
const partOf = (file: Buffer, name: string): string => strFromU8(unzipSync(file)[name] ?? new Uint8Array());

/**
 * The pattern needs its g flag, or matchAll throws. Tags vanish without leaving a blank, and
 * matches without any text are dropped.
 */
const textsIn = (xml: string, paragraph: RegExp): string[] =>
  Array.from(xml.matchAll(paragraph), ([own]) => own.replace(/<[^>]+>/g, '')).filter(Boolean);

const GERMAN = [
  'Sehr geehrte Frau Müller,',
  'Über die neue Brücke am Hafen freuen sich alle.',
  'Wir möchten Sie für den Abend einladen.',
  'Mit freundlichen Grüßen',
];

/**
 * A judge gets the converted files and then the source, and rejects a result by throwing.
 */
export const PLACED_CASES: MethodCase[] = [
  {
    name: 'text of another font stands where it stood, on what was behind it',
    method: 'to-pptx',
    document: () => Promise.resolve(deck()),
    judge: async ([result]) => {
      const file = result?.bytes ?? Buffer.alloc(0);
      const [slide, presentation] = ['slides/slide1', 'presentation'].map((name) => partOf(file, `ppt/${name}.xml`));
      // The bullets are drawn as text of their own in the source, yet they must not be part of the
      // texts here.
      assert.deepEqual(textsIn(slide ?? '', /<a:p>.*?<\/a:p>/g), ['Harbour report', SENTENCE.join(' '), ...LIST]);
      // The picture can be moved: nothing is drawn over it.
      const [, left, width] = /<p:pic>.*?<a:off x="(\d+)".*?cx="(\d+)"/.exec(slide ?? '') ?? [];
      // A point has 12,700 of the file's units, so the picture's left edge of 8,890,000 is 700.
      // Without a match both numbers are NaN, which fails the comparison.
      assert(Math.abs(Number(left) / 12_700 - 700) < 1 && Math.abs(Number(width) / 12_700 - 200) < 1);
      // The slide keeps the size of the first page: 960 and 540 times 12,700.
      assert.match(presentation ?? '', /<p:sldSz cx="12192000" cy="6858000"\/>/);

      const shown = await converted(file, 'pptx', 'pdf');
      looksAsBefore(shown);
      // The upright page is half as large on the slide, and in its middle.
      const [upright] = wordsOn(shown, 1);
      // The page is 1080 high and the slide 540, so it shrinks to half, 300 wide, and starts at
      // (960 - 300) / 2 = 330. The word at 60 moves to 330 + 30 = 360, and its base, 180 below the
      // top, to 90.
      assert(upright && Math.abs(upright.x0 - 360) < 5 && Math.abs((upright.base ?? 0) - 90) < 5);
    },
  },
  {
    name: 'the pieces of a foot line stay apart',
    method: 'to-pptx',
    document: () => {
      const first = ['Harbour office', 'Draft', 'Page 1'];
      const second = ['Edition 4', 'June'];
      return drawnDocument([
        { texts: [...textRows([50, 260, 500], 790, [first]), ...textRows([80, 500], 802, [second])] },
      ]);
    },
    // Pieces joined with single blanks would fail here, as “June” would move from 500 towards
    // “Edition 4” at 80.
    judge: async ([result], source) =>
      standsAsBefore(await converted(result?.bytes ?? Buffer.alloc(0), 'pptx', 'pdf'), source),
  },
  {
    name: 'a designed page looks as it did, and its text can be changed in the order of reading',
    method: 'to-docx',
    document: () => Promise.resolve(deck()),
    judge: async ([result]) => {
      const file = result?.bytes ?? Buffer.alloc(0);
      // A paragraph can hold text boxes with paragraphs of their own. The lookahead lets a match
      // start only at an innermost one, so no text is taken twice.
      const paragraphs = textsIn(partOf(file, 'word/document.xml'), /<w:p>(?:(?!<w:p>).)*?<\/w:p>/g);
      assert.deepEqual(paragraphs, ['Harbour report', SENTENCE.join(' '), ...LIST, 'Upright']);
      looksAsBefore(await converted(file, 'docx', 'pdf'));
    },
  },
  {
    name: 'the letters of a scan become text, and its picture shows them no more',
    method: 'to-docx',
    document: () => scannedDocument([{ slant: 1 }]),
    judge: ([result]) => {
      const file = result?.bytes ?? Buffer.alloc(0);
      assert.match(partOf(file, 'word/document.xml'), /Margaret Ellison paid invoice/);
      assert.deepEqual(
        Object.keys(unzipSync(file)).filter((name) => name.startsWith('word/media/')),
        [],
      );
    },
  },
  {
    name: 'a scan that shows more than text stays the picture that it was, and its words can be found',
    method: 'to-docx',
    document: () => scannedDocument([{ field: '#9cf' }]),
    judge: async ([result]) => {
      const file = result?.bytes ?? Buffer.alloc(0);
      const body = partOf(file, 'word/document.xml');
      assert.match(body, /Margaret Ellison paid invoice/);
      // Both splits give one more than the number of hits, so equal lengths mean as many
      // transparency marks as texts. The bracket in the pattern keeps out longer tags such as that
      // of a table.
      assert.equal(body.split('<w14:alpha ').length, body.split(/<w:t[ >]/).length);
      // flatMap spreads arrays but not typed arrays, so the bytes of a picture stay together.
      const [picture] = Object.entries(unzipSync(file)).flatMap(([name, data]) =>
        name.includes('/media/') ? data : [],
      );
      const { width, height } = await sharp(picture).metadata();
      assert.deepEqual([width, height], [1654, 1169]);
    },
  },
  {
    name: 'the text of a searchable scan is what it shows, not what another program misread',
    method: 'to-docx',
    document: misreadScan,
    judge: ([result]) => {
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml').replace(/<[^>]+>/g, '');
      assert.match(body, /Margaret Ellison paid invoice/);
      // The match above proves that there is text at all; an empty body would pass this check
      // alone.
      assert.doesNotMatch(body, /Margarct/);
    },
  },
  {
    name: 'a German scan keeps its accents',
    method: 'to-docx',
    document: () => scannedDocument([{ lines: GERMAN }]),
    judge: ([result]) => {
      // Tags become blanks here, so a word matches only if it stands whole within one run.
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml').replace(/<[^>]+>/g, ' ');
      for (const word of ['Über', 'Brücke', 'für', 'Müller', 'möchten']) assert.match(body, new RegExp(word));
    },
  },
  {
    name: 'an address keeps its hyphen over the end of a line, and only marks beside a word are raised',
    method: 'to-docx',
    // Two lines end with a hyphen: the one in the address must stay, while “regis-” and “tered”
    // become one word. Both “2” and “0.7 l” are smaller and a little higher than “Anchor wine”,
    // but only the “2” stands close to it.
    document: () =>
      drawnDocument([
        {
          grounds: [[0, 0, 595, 60]],
          texts: [
            [50, 112, 'All dues are due in spring, as one can read at www.harbour-'],
            [50, 124, 'office.example, where all the ships that came in are regis-'],
            [50, 136, 'tered, with their masters.'],
            [50, 200, 'Anchor wine', 12],
            [117, 196, '2', 7],
            [136, 198, '0.7 l', 8],
          ],
        },
      ]),
    judge: ([result]) => {
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml');
      assert.match(body.replace(/<[^>]+>/g, ''), /www\.harbour-office\.example, .* registered,/);
      // The lookahead keeps the match within one run, so a plain run is not taken for the sake of
      // a raised one after it.
      const raised = textsIn(body, /<w:r>(?:(?!<\/w:r>).)*superscript.*?<\/w:r>/g).map((text) => text.trim());
      assert.deepEqual(raised, ['2']);
    },
  },
  {
    name: 'each column of a newsletter is a text of its own, however narrow the white between them and wide its blanks',
    method: 'to-docx',
    // The first column ends at 170 and the second starts at 180, which leaves 10 between them.
    // Within “surveyed by the old” the stretched blanks come to about 14 in Arial, so the width of
    // the white alone does not tell the columns apart.
    document: () =>
      drawnDocument([
        {
          texts: [
            [50, 60, 'News of the harbour', 20],
            ...COLUMNS.flatMap((lines, column) =>
              lines.flatMap((line, row) => justified(50 + column * 130, 100 + row * 12, line)),
            ),
          ],
        },
      ]),
    judge: ([result]) => {
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml');
      assert.deepEqual(textsIn(body, /<w:p>(?:(?!<w:p>).)*?<\/w:p>/g), [
        'News of the harbour',
        ...COLUMNS.map((lines) => lines.join(' ')),
      ]);
    },
  },
  {
    name: 'the texts of a column and their headings are one, so that what is added moves all that follows',
    method: 'to-docx',
    document: () =>
      drawnDocument([
        {
          texts: [50, 300].flatMap((x, column) =>
            COLUMNS.flatMap((lines, part): (readonly [number, number, string, number?])[] => {
              // The second heading stands at 80 + 140 = 220 in the left column and at 80 + 133 =
              // 213 in the right one, so the columns do not line up as rows.
              const y = 80 + part * (140 - column * 7);
              return [
                [x, y, `Part ${part + 1} of ${x}`, 14],
                ...lines.flatMap((line, row) => justified(x, y + 20 + row * 12, line)),
              ];
            }),
          ),
        },
      ]),
    judge: ([result]) => {
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml');
      const said = COLUMNS.map((lines) => lines.join(' '));
      // Exactly two containers are expected, text boxes or table cells, each with both headings
      // and both texts. A box for every part would give four.
      assert.deepEqual(
        textsIn(body, /<w:(txbxContent|tc)>.*?<\/w:\1>/g),
        [50, 300].map((x) => said.map((text, part) => `Part ${part + 1} of ${x}${text}`).join('')),
      );
    },
  },
  {
    name: 'names of any length and the codes beside them stay two columns',
    method: 'to-docx',
    document: () =>
      drawnDocument([
        {
          texts: HOLDINGS.flatMap((name, row): [number, number, string, number][] => [
            [50, 60 + row * 14, name, 10],
            [180, 60 + row * 14, `QZ00062020${10 + row}`, 10],
          ]),
        },
      ]),
    judge: ([result]) => {
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml');
      const texts = textsIn(body, /<w:p>(?:(?!<w:p>).)*?<\/w:p>/g);
      // A paragraph with a name before a code means that a row was read as one line, such as “Mill
      // AG” with QZ0006202011.
      assert.deepEqual(
        texts.filter((text) => /[a-z].*QZ/.test(text)),
        [],
      );
    },
  },
  {
    name: 'wide white within a line stays as wide, and its words are no wider than they were',
    method: 'to-docx',
    // The same heads stand on a plain page and on one with a ground, and both must keep their
    // places.
    document: () => drawnDocument([{ texts: HEADS }, { grounds: [[0, 0, 595, 60]], texts: HEADS }]),
    judge: async ([result]) => {
      const shown = await converted(result?.bytes ?? Buffer.alloc(0), 'docx', 'pdf');
      for (const page of [0, 1]) {
        const words = wordsOn(shown, page);
        // A word that is not found counts as 0, which is too far from even the first head at 50.
        const places = HEADS.map(([, , text]) => Math.round(words.find((word) => word.text === text)?.x0 ?? 0));
        assert(
          HEADS.every(([x], index) => Math.abs((places[index] ?? 0) - x) < 3),
          `page ${page + 1}: ${places.join()}`,
        );
      }
    },
  },
  {
    name: 'letters are those that people see, where a text was typed small and set in capitals',
    method: 'to-docx',
    document: () => {
      const letters = ['G', 'A', 'T', 'E'].map((letter) => {
        // For G this gives <47> <0067>: the code draws a capital, while the file says that it
        // means a small g.
        const [drawn, typed] = [letter, letter.toLowerCase()].map((sign) => sign.charCodeAt(0).toString(16));
        return `<${drawn}> <00${typed}>`;
      });
      // The 4 is the number of pairs and has to change with the letters above.
      const codes = `begincmap 1 begincodespacerange <00> <ff> endcodespacerange 4 beginbfchar ${letters.join(' ')} endbfchar endcmap`;
      const text = 'BT /F 20 Tf 60 700 Td (GATE OF LOCKS) Tj 0 -40 Td (The late gate) Tj ET';
      const pdf = pagesOf(['[0 0 595 842]', text]).toString('latin1');
      // A single page uses the objects 1 to 5, so 9 is free for the map.
      const told = pdf.replace('/WinAnsiEncoding', '/WinAnsiEncoding/ToUnicode 9 0 R');
      const stream = `9 0 obj <</Length ${codes.length}>>stream\n${codes}\nendstream\nendobj\ntrailer`;
      // The new object goes in front of the trailer, whose keyword it ends with because the
      // replacement swallows the old one.
      return Promise.resolve(Buffer.from(told.replace('trailer', stream), 'latin1'));
    },
    judge: ([result]) => {
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml');
      const text = body.replace(/<[^>]+>/g, '');
      assert.match(text, /GATE OF LOCKS.*The late gate/);
      // The capitals must be letters of the text itself, not small letters that a format shows as
      // capitals.
      assert.doesNotMatch(body, /smallCaps/);
    },
  },
  {
    name: 'a word that something cuts off stays whole, and those behind the cut or beside the page are left out',
    method: 'to-docx',
    document: () => {
      const line = 'BT /F 12 Tf 60 700 Td (Harbour 1250,75 tons of coal) Tj ET';
      // So flat that it draws nothing, like the letters that a text recognition hides.
      const beside = 'BT /F 12 Tf 1 0 0 0.001 900 700 Tm (Elsewhere) Tj ET';
      // The cut runs from 50 to 130 and ends within the number, which in Helvetica reaches to
      // about 150; “tons” starts behind it. Q lifts the cut again, so “Elsewhere” is left out for
      // its place at 900, beside a page 595 wide.
      return Promise.resolve(pagesOf(['[0 0 595 842]', `q 50 690 80 30 re W n ${line} Q ${beside}`]));
    },
    judge: ([result]) => {
      const body = partOf(result?.bytes ?? Buffer.alloc(0), 'word/document.xml').replace(/<[^>]+>/g, '');
      assert.match(body, /Harbour 1250,75(?! tons)/);
      assert.doesNotMatch(body, /Elsewhere/);
    },
  },
  {
    name: 'a table on a designed page stays one, and its lines are drawn once',
    method: 'to-docx',
    document: () =>
      drawnDocument([
        {
          grounds: [[0, 0, 595, 60]],
          texts: [[50, 40, 'Harbour report', 20], ...textRows([55, 255], 112, ROWS)],
          lines: grid([50, 250, 400], 100, ROWS.length),
        },
      ]),
    judge: async ([result]) => {
      const file = result?.bytes ?? Buffer.alloc(0);
      // The lookaheads keep the match within one text box and one table, so the table with “Pilot”
      // must lie inside the box.
      assert.match(
        partOf(file, 'word/document.xml'),
        /<wps:txbx>(?:(?!<\/wps:txbx>).)*<w:tbl>(?:(?!<\/w:tbl>).)*Pilot/,
      );
      const [name = ''] = Object.keys(unzipSync(file)).filter((part) => part.startsWith('word/media/'));
      const ground = sharp(unzipSync(file)[name]).greyscale();
      const { height, width } = await ground.metadata();
      // Below the band nothing is left of the lines.
      const rest = { left: 0, top: Math.round(height / 10), width, height: Math.round(height / 2) };
      // The cut goes through a buffer first, because sharp takes its statistics from the input and
      // not from pending steps. A lowest value of 255 means that every pixel in it is white.
      assert.equal((await sharp(await ground.extract(rest).toBuffer()).stats()).channels[0]?.min, 255);
    },
  },
];
