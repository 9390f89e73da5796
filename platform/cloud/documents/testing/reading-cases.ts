/*
 * Draws small PDF documents in memory and lists what the methods that read and search them, and
 * one that redacts, have to answer. A case names a method, its params and a function that makes
 * the document, then judges the answer with judgeData, the files with judge or the error with
 * refusal. Zod checks the shape of boxes and tables before their values are compared. Boxes hold
 * x, y, width and height in points from the top left of the page, and textIn lets pdftotext read
 * them back, so that a second program confirms the place. Judges that need a sample again draw it
 * anew and rely on getting the same places.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument, PDFName, PDFString, degrees } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import * as z from 'zod';
import { facts, text } from '../../../paxlin/fixtures/judges';
import { isSpelled, readSpelled, spelled } from '../redaction/spelled-words';
import { drawnDocument, grid, longTable, textRows } from './drawn-document';
import type { DrawnPage } from './drawn-document';
import type { MethodCase } from './method-cases';
import { LETTER, protectedDocument, report, scannedDocument, stampedContract } from './samples';

const boundingBox = z.tuple([z.number(), z.number(), z.number(), z.number()]);
/**
 * PIIType is optional because boxes of a text search go through the same schema as boxes of
 * personal data. Zod drops keys that aren't named here, so an answer may carry more.
 */
const BOX = z.object({ pageIndex: z.number(), boundingBox, PIIType: z.string().optional() });
type Box = z.infer<typeof BOX>;

/** What another program reads in these places of the document. */
function textIn(pdf: Buffer, boxes: readonly Box[]): string[] {
  // pdftotext reads from a path, so the document goes into a folder of its own, which keeps cases
  // that run side by side out of each other's way.
  const folder = mkdtempSync(join(tmpdir(), 'boxes-'));
  try {
    const file = join(folder, 'file.pdf');
    writeFileSync(file, pdf);
    return boxes.map(({ pageIndex, boundingBox: [x, y, width, height] }) => {
      // Boxes count pages from 0 and pdftotext counts them from 1.
      const page = String(pageIndex + 1);
      // The options take whole numbers, so the place is widened to whole points. A box from 50.6
      // with a width of 20.2 ends at 70.8; it becomes x 50 and W 22, which reaches to 72. The
      // added 1 makes up for what rounding x down takes from the right edge.
      const place = { x: Math.floor(x), y: Math.floor(y), W: Math.ceil(width) + 1, H: Math.ceil(height) + 1 };
      const options = Object.entries(place).flatMap(([name, value]) => [`-${name}`, String(value)]);
      // The same number as first and last page limits the reading to one page, and the dash sends
      // the text to the standard output. Trimming removes the line and page breaks that pdftotext
      // adds.
      return execFileSync('pdftotext', ['-f', page, '-l', page, ...options, file, '-'], { encoding: 'utf8' }).trim();
    });
  } finally {
    // Runs also when pdftotext fails or is not installed, so no folder stays behind.
    rmSync(folder, { recursive: true });
  }
}

/**
 * Sets the rotation of the pages and leaves their content alone, so the same text keeps its
 * coordinates on the unturned page.
 */
async function turned(pdf: Buffer): Promise<Buffer> {
  const document = await PDFDocument.load(pdf);
  for (const page of document.getPages()) page.setRotation(degrees(90));
  return Buffer.from(await document.save());
}

/**
 * The first line ends with “new” and the second begins with “bank”, so a phrase of both words has
 * to be found across the line break. The apostrophe in the third line is a curly one.
 */
const LINES: DrawnPage = {
  texts: [
    [50, 80, 'Please pay the amount to our new'],
    [50, 94, 'bank account, and not to the old one.'],
    [50, 108, 'It’s confidential.'],
  ],
};
/**
 * The queries differ from LINES on purpose: capitals in the first, a straight apostrophe in the
 * second. The third is not on the page, and the last is a lone accent, which must match nothing
 * rather than everything.
 */
const TERMS = { queries: [{ text: 'NEW bank' }, { text: "it's" }, { text: 'nowhere' }, { text: '´' }] };

/** Tesseract takes it for a part of the rows, and reads neither of the small lines. */
const SMALL_IN_LARGE = [
  ...[300, 390, 480, 570].map(
    (y) => `<tspan x="150" y="${y}" font-size="80">4711</tspan><tspan x="900" y="${y}" font-size="80">250.00</tspan>`,
  ),
  ...['Rosalind Whitcombe', '23 Main Street', 'Central City'].map(
    (line, index) => `<tspan x="500" y="${262 + index * 28}" font-size="26">${line}</tspan>`,
  ),
];

/**
 * The text goes into the SVG as it is, so it must not hold characters that mean something in
 * markup.
 */
const inColour = (colour: string, text: string): string => `<tspan fill="${colour}">${text}</tspan>`;

/**
 * Keeps the boxes that have a place on a page. Spelled ones give their value in words instead, and
 * cases that want those call readSpelled on the unfiltered list.
 */
const personalData = (data: Record<string, unknown>): Box[] =>
  z
    .array(BOX)
    .parse(data['PIIBoxes'])
    .filter((box) => !isSpelled(box));

/**
 * Gives one list of boxes for each query, in the order of the queries, so that cases can take them
 * apart by position. Groups must be empty, since an array of never fails to parse as soon as it
 * holds anything. Spelled boxes are left out, so a match outside the pages counts as none here.
 */
const matchesIn = (data: Record<string, unknown>): Box[][] =>
  z
    .array(z.object({ matches: z.array(z.object({ boxes: z.array(BOX), groups: z.array(z.never()) })) }))
    .parse(data['textBoxes'])
    .map(({ matches }) => matches.flatMap(({ boxes }) => boxes.filter((box) => !isSpelled(box))));

/**
 * Serves both as what is drawn and as what the tables must say, so a change here changes the two
 * together.
 */
const PRICES = [
  ['Item', 'Count', 'Price'],
  ['Chair', '4', '129.50'],
  ['Desk lamp', '10', '24.99'],
  ['Table', '1', '640.00'],
];

/** The grounds of a row's cells. */
const stripe = (y: number): [number, number, number, number][] => [
  [50, y, 250, y + 16],
  [250, y, 350, y + 16],
  [350, y, 450, y + 16],
];

/** Only every second line is drawn, one row has a text of two lines, and the last one a cell over two columns. */
const GROUPED: DrawnPage = {
  texts: [
    ...textRows([55, 255, 355], 112, PRICES.slice(0, 2)),
    ...textRows([55, 255, 355], 144, [['Desk lamp', '10', '24.99'], ['with a bulb']]),
    ...textRows([55, 255, 355], 176, [...PRICES.slice(3), ...PRICES.slice(1)]),
    [55, 240, 'Sum'],
    [355, 240, '1588.98'],
  ],
  lines: [
    ...[50, 450].map((x) => [x, 100, x, 244] as const),
    ...[350].map((x) => [x, 100, x, 244] as const),
    [250, 100, 250, 228],
    ...[100, 116, 132, 164, 228, 244].map((y) => [50, y, 450, y] as const),
  ],
};

/**
 * Short rows are filled up with empty cells to three, since the answer is compared cell by cell.
 * The row with “Branch at the harbour” becomes an empty cell, the text and another empty cell.
 */
const STATEMENT = [
  ['Date', 'Purpose', 'Amount'],
  ['01.12.14', 'Charges', '-2.50'],
  ['', 'as agreed in the contract of last year'],
  ['', 'Branch at the harbour'],
  ['', 'Reference 62841530'],
  ['02.12.14', 'Payment', '150.00'],
  ['', 'for the chairs'],
  ['', 'Balance', '147.50'],
].map((row) => [...row, '', ''].slice(0, 3));

/**
 * Leaves only the cells of each table; its page and other keys are dropped by the parsing.
 */
const rowsIn = (tables: unknown): string[][][] =>
  z
    .array(z.object({ rows: z.array(z.array(z.string())) }))
    .parse(tables)
    .map(({ rows }) => rows);

/**
 * What RECEIPT must yield as line items; 129.50 and 24.99 add up to its total of 154.49.
 */
const BOUGHT = [
  { description: 'Chair', amount: 129.5 },
  { description: 'Desk lamp', amount: 24.99 },
];
/**
 * The space before the amount becomes a jump to x 1250, which leaves a wide gap between name and
 * amount. “Desk lamp 24.99” turns into “Desk lamp”, then a tspan with 24.99; the space inside the
 * name stays because no digit follows it. “Receipt” has no digit and so gets no closing tag
 * either.
 */
const RECEIPT = ['Receipt', 'Chair 129.50', 'Desk lamp 24.99', 'Total 154.49'].map((line) =>
  line.replace(/ (?=\d)/, '<tspan x="1250">').concat(/\d/.test(line) ? '</tspan>' : ''),
);

/**
 * What one country writes on its invoice, and the answer expected for it. The amounts are a flat
 * list in a fixed order: unit price and amount of each of the three items, then subtotal, tax and
 * total, nine in all. The head has four names for the four columns, and the sums have three.
 */
interface InvoiceSample {
  labels: string[];
  head: string[];
  sums: string[];
  amounts: string[];
  found: object;
}

/**
 * Quantity times unit price gives the amount, as in 12 × 189.90 = 2278.80. Keep that so when
 * changing them, and change the written amounts of all countries too.
 */
const items = [
  { description: 'Stuhl', quantity: 12, unitPrice: 189.9, amount: 2278.8 },
  { description: 'Lampe', quantity: 6, unitPrice: 349, amount: 2094 },
  { description: 'Porto', quantity: 1, unitPrice: 75.5, amount: 75.5 },
];
/**
 * The amounts of the items add up to 4448.30; 19 % of it is 845.177, rounded to 845.18, and both
 * together make 5293.48.
 */
const sums = { subtotal: 4448.3, tax: 845.18, total: 5293.48 };
/**
 * The same for all countries, since the invoices differ in how they write the values and not in
 * the values themselves.
 */
const common = {
  invoiceNumber: 'RE-2026/17',
  invoiceDate: '2026-03-04',
  dueDate: '2026-04-03',
  ...sums,
  lineItems: items,
};

/**
 * The invoices must lead to the same numbers and dates although they write them differently.
 * 04/03/2026 on the French one and 03/04/2026 on the American one both mean 2026-03-04, because
 * the first puts the day in front and the second the month. Thousands are parted by a point, a
 * space or a comma, and the currency follows from the € or $ beside the sums.
 */
const INVOICES: Readonly<Record<string, InvoiceSample>> = {
  german: {
    labels: [
      'Müller & Söhne GmbH',
      'Rechnungsnummer: RE-2026/17',
      'Rechnungsdatum: 04.03.2026',
      'Fällig am 3. April 2026',
    ],
    head: ['Bezeichnung', 'Menge', 'Einzelpreis', 'Gesamt'],
    sums: ['Zwischensumme', 'zzgl. 19 % MwSt.', 'Gesamtbetrag'],
    amounts: ['189,90', '2.278,80', '349,00', '2.094,00', '75,50', '75,50', '4.448,30 €', '845,18 €', '5.293,48 €'],
    found: { vendor: 'Müller & Söhne GmbH', currency: 'EUR', ...common },
  },
  french: {
    labels: [
      'Atelier Lumière SARL',
      'Facture n° RE-2026/17',
      'Date de facture : 04/03/2026',
      "Date d'échéance : 03/04/2026",
    ],
    head: ['Désignation', 'Quantité', 'Prix unitaire', 'Montant'],
    sums: ['Total HT', 'TVA 19 %', 'Total TTC'],
    amounts: ['189,90', '2 278,80', '349,00', '2 094,00', '75,50', '75,50', '4 448,30 €', '845,18 €', '5 293,48 €'],
    found: { vendor: 'Atelier Lumière SARL', currency: 'EUR', ...common },
  },
  american: {
    labels: ['Cascade Data Inc.', 'Invoice # RE-2026/17', 'Date: 03/04/2026', 'Due date: April 3, 2026'],
    head: ['Item', 'Qty', 'Rate', 'Amount'],
    sums: ['Subtotal', 'Tax (19%)', 'TOTAL'],
    amounts: ['189.90', '2,278.80', '349.00', '2,094.00', '75.50', '75.50', '$4,448.30', '$845.18', '$5,293.48'],
    found: { vendor: 'Cascade Data Inc.', currency: 'USD', ...common },
  },
};

/**
 * Draws the labels at the top, 16 points apart, the items below them and the sums under the last
 * two columns. The descriptions come from the shared items, so they stay German on all the
 * invoices, and the expected answers rely on that.
 */
function invoice({ labels, head, sums: names, amounts }: InvoiceSample): Promise<Buffer> {
  // Takes two amounts for each item: the second item, index 1, gets amounts 2 and 3, its unit
  // price and its amount. The sums then start at 6.
  const rows = items.map(({ description, quantity }, index) => [
    description,
    String(quantity),
    ...amounts.slice(2 * index, 2 * index + 2),
  ]);
  return drawnDocument([
    {
      texts: [
        ...labels.map((label, line) => [50, 80 + line * 16, label] as const),
        ...textRows([50, 250, 330, 450], 240, [head, ...rows]),
        ...textRows(
          [330, 450],
          340,
          names.map((name, index) => [name, amounts[6 + index] ?? '']),
        ),
      ],
    },
  ]);
}

/**
 * Three kinds of fields on one page, each with a value. The cases expect them in this order, and
 * the one required field is the name.
 */
async function form(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const page = document.addPage([400, 400]);
  const fields = document.getForm();
  const name = fields.createTextField('person.name');
  name.setText('Zoë Müller');
  name.enableRequired();
  name.addToPage(page, { x: 20, y: 350, width: 200, height: 20 });
  const agreed = fields.createCheckBox('agreed');
  agreed.addToPage(page, { x: 20, y: 300, width: 15, height: 15 });
  // Ticked after it was placed, because pdf-lib sets the state of the widgets that the field has
  // at that moment.
  agreed.check();
  const size = fields.createDropdown('size');
  // The options come before the choice, as pdf-lib looks the chosen one up among them.
  size.setOptions(['small', 'large']);
  size.select('large');
  size.addToPage(page, { x: 20, y: 250, width: 90, height: 20 });
  return Buffer.from(await document.save());
}

/** A page with a field, whose font stands at its parent and gives the letters codes of its own. */
async function sharedFont(): Promise<Buffer> {
  const document = await PDFDocument.load(await form());
  const { context } = document;
  const { node } = document.getPage(0);
  // The list starts at code 65, the letter A, and gives ten codes the names of the letters in
  // “HelenMarsh”. Code 65 shows H, 66 shows e, and so on to 74.
  const Encoding = { Type: 'Encoding', Differences: [65, ...Array.from('HelenMarsh')] };
  const Font = { Own: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', Encoding } };
  // Pages inherit resources from their parent if they have none of their own. Hence the font is
  // set there and the page's own entry is deleted; with that entry in place the font would not be
  // found.
  node.Parent()?.set(PDFName.of('Resources'), context.obj({ Font }));
  node.delete(PDFName.of('Resources'));
  // Replaces the whole content, so the name is the only text of the page besides the fields. The
  // bytes read ABCDEFGHIJ, and a reader that ignores the font's codes finds those instead of the
  // name.
  node.set(PDFName.of('Contents'), context.register(context.stream('BT /Own 12 Tf 20 200 Td (ABCDEFGHIJ) Tj ET')));
  return Buffer.from(await document.save());
}

/** A number with one figure in each box of a field, below what it is, and a name drawn letter by letter. */
export async function boxedForm(): Promise<Buffer> {
  // The seven letters stand 14 points apart, from 52 to 136, one in each cell of a grid whose
  // lines are 14 apart too. No text of the page holds the name in one piece.
  const document = await PDFDocument.load(
    await drawnDocument([
      {
        texts: [
          [50, 80, 'Your social security number'],
          ...Array.from('SUVOROV', (letter, index): [number, number, string] => [52 + index * 14, 160, letter]),
        ],
        lines: grid([50, 64, 78, 92, 106, 120, 134, 148], 148, 1),
      },
    ]),
  );
  const number = document.getForm().createTextField('number');
  // Combing spreads the text over as many cells as the maximum length says, so the length must be
  // set first. Nine figures on 130 points give cells of about 14.4 points.
  number.setMaxLength(9);
  number.enableCombing();
  number.setText('219099999');
  // Here y counts from the bottom of the page, while the boxes that boxedNumber checks count from
  // the top.
  number.addToPage(document.getPage(0), { x: 50, y: 735, width: 130, height: 18 });
  return Buffer.from(await document.save());
}

/**
 * Accepts one box over the whole number: wider than 115 points, so not just some figures, and
 * narrower than the field with its 130. A missing box falls back to zeros and fails at the first
 * comparison.
 */
const boxedNumber = ([x, y, width, height] = [0, 0, 0, 0]): boolean =>
  x > 50 && x < 60 && y > 85 && y + height < 110 && width > 115 && width < 130;

const NUMBERS = [
  ['4711', '129', '516'],
  ['4712', '24', '240'],
  ['4713', '640', '640'],
];

/** “find «art» 5 €” and a leaf, in fonts that say by names and numbers alone what their letters are. */
async function namedLetters(): Promise<Buffer> {
  // Each font tells its letters in another way: a joined name, a name of a sign, the name of the
  // font itself, or glyph names with a number. A reader has to know these ways to get at the text.
  const document = await PDFDocument.create();
  const { context } = document;
  const { node } = document.addPage([300, 100]);
  const add = (key: string, font: Record<string, unknown>): void =>
    node.setFontDictionary(PDFName.of(key), context.register(context.obj({ Type: 'Font', ...font } as never)));
  const plain = { Subtype: 'Type1', BaseFont: 'Helvetica' };
  // Code 1 draws one glyph named f_i that stands for two letters. With “nd” after it the word is
  // “find”, though the text holds three codes.
  add('Joined', { ...plain, Encoding: { Type: 'Encoding', Differences: [1, 'f_i'] } });
  // Code 108 would be the letter l in plain text, but here it draws a leaf. The search for “l”
  // must therefore find nothing.
  add('Signs', { ...plain, BaseFont: 'Times-Roman', Encoding: { Type: 'Encoding', Differences: [108, 'leaf'] } });
  add('Euro', { ...plain, BaseFont: 'TeX-feymr10' });
  const codes = [19, 20, 97, 101, 114, 116, 233];
  // The same filled square serves for all glyphs of this font, so neither the shape nor a picture
  // of the page can tell the letters apart.
  const sign = context.register(context.stream('500 0 0 0 400 400 d1 0 0 400 400 re f'));
  add('Dots', {
    ...{ Subtype: 'Type3', FontMatrix: [0.001, 0, 0, 0.001, 0, 0], FontBBox: [0, 0, 400, 400], Resources: {} },
    ...{ FirstChar: 0, LastChar: 255, Widths: Array.from({ length: 256 }, () => 500) },
    CharProcs: Object.fromEntries(codes.map((code) => [`a${code}`, sign])),
    Encoding: { Type: 'Encoding', Differences: codes.flatMap((code) => [code, `a${code}`]) },
  });
  // The backslashes are doubled so that the PDF gets octal codes: \023 is 19 and \024 is 20, the
  // glyphs a19 and a20, which have to be read as « and ». Each Td moves on from the previous
  // start, so the pieces begin at 20, 80, 160, 176 and 236.
  const content = `BT /Joined 20 Tf 20 50 Td (\\001nd) Tj /Dots 20 Tf 60 0 Td (\\023art\\024) Tj
    /Joined 20 Tf 80 0 Td (5) Tj /Euro 20 Tf 16 0 Td (e) Tj /Signs 20 Tf 60 0 Td (l) Tj ET`;
  node.addContentStream(context.register(context.stream(content)));
  return Buffer.from(await document.save());
}

/** Texts that say what programs are to read in their place: one over two pieces, and one whose letters have no names. */
async function replacedTexts(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const { node } = document.addPage([300, 100]);
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' };
  // The names g1 to g3 say nothing about a letter, so “Dorothy” can come from the ActualText
  // alone.
  const Encoding = { Type: 'Encoding', Differences: [65, 'g1', 'g2', 'g3'] };
  node.setFontDictionary(PDFName.of('Named'), context.register(context.obj(font)));
  node.setFontDictionary(PDFName.of('Silent'), context.register(context.obj({ ...font, Encoding })));
  // The second piece begins at 20 + 100 = 120, and “Ellison” further right after “Mary”.
  const pieces = '/Named 12 Tf 20 50 Td (Signed for) Tj 100 0 Td (Mary Ellison) Tj';
  const content = `/Span <</ActualText (Agreed)>> BDC BT ${pieces} ET EMC
    /Span <</ActualText (Dorothy)>> BDC BT /Silent 12 Tf 20 20 Td (ABC) Tj ET EMC`;
  node.addContentStream(context.register(context.stream(content)));
  return Buffer.from(await document.save());
}

const narrowCells = (): Promise<Buffer> => {
  // The address goes on with “werke.example” and the number with “02”. The hyphen before the break
  // belongs to the address, and the empty cell in front shows that the line is not a new row.
  const rows = [
    ['Tenant', 'E-mail', 'Phone'],
    ['Helen Brandt', 'helen.brandt@hafen-stadt', '0761 55503'],
    ['', 'werke.example', '02'],
  ];
  // The counterpart: the address is complete, and “Harbour” and “2026” below are cells of their
  // own that must not be joined to anything.
  const others = [
    ['Notes', 'ada@hafen.example', 'Year'],
    ['None', 'Harbour', '2026'],
  ];
  // The address runs over three lines, “ines.oster”, “mann@hafen-” and “stadt.example”, and so
  // does the number beside it. The first column has whole values in each line, which must stay
  // apart.
  const narrower = [
    ['www.hafen.de', 'ines.oster', '+49 176'],
    ['info@hafen.de', 'mann@hafen-', '3345'],
    ['Harbour', 'stadt.example', '9021'],
  ];
  const columns = [50, 150, 300];
  const texts = [
    textRows(columns, 100, rows, 12),
    textRows(columns, 200, others),
    textRows(columns, 300, narrower, 12),
  ];
  return drawnDocument([{ texts: texts.flat() }]);
};

/**
 * The page says no address, and the number without its country code. Both links lie over the same
 * text, so what they point to has to come from the annotations. The subject after the question
 * mark is no part of the address.
 */
async function linkedText(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const page = document.addPage();
  page.drawText('Write to us, or call 58 555 01 47.', { x: 50, y: 700, size: 12 });
  for (const address of ['mailto:ines@hafen.example?subject=Boat', 'tel:+48585550147']) {
    const A = { S: 'URI', URI: PDFString.of(address) };
    const link = document.context.obj({ Type: 'Annot', Subtype: 'Link', Rect: [50, 690, 250, 715], A });
    page.node.addAnnot(document.context.register(link));
  }
  return Buffer.from(await document.save());
}

/** Its strokes are as long and thin as the lines of a table. */
async function largeWord(): Promise<Buffer> {
  // The word is drawn into a picture, so it can only be read from the pixels. 1800 by 300 dots
  // become 432 by 72 points, a scale of 0.24, and the letters of 260 dots come out at about 62
  // points.
  const word = '<text x="20" y="200" font-family="Liberation Serif" font-size="260" fill="#777">Abernathy</text>';
  const picture = Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="1800" height="300">${word}</svg>`);
  const document = await PDFDocument.create();
  const page = document.addPage();
  page.drawText('The names of all who came last year.', { x: 50, y: 750, size: 12 });
  // Flattening puts the word on white; without it the picture would have a transparent ground.
  const drawn = await document.embedPng(await sharp(picture).flatten({ background: '#fff' }).png().toBuffer());
  page.drawImage(drawn, { x: 50, y: 400, width: 432, height: 72 });
  return Buffer.from(await document.save());
}

export const READING_CASES: MethodCase[] = [
  {
    name: 'a drawn word is found, however large it is',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Abernathy' }] },
    document: largeWord,
    judgeData: (data) => assert.equal(matchesIn(data)[0]?.length, 1),
  },
  {
    name: 'a link tells an address and a number, however the page shows them',
    method: 'pii-bounding-boxes',
    document: linkedText,
    // Reads the unfiltered boxes, because link targets are given in words and personalData would
    // drop them. The expected number lacks the +48 of the link.
    judgeData: (data) =>
      assert.deepEqual(readSpelled(z.array(BOX).parse(data['PIIBoxes'])), ['ines@hafen.example', '585550147']),
  },
  {
    name: 'what a page shows is found where it stands, also if it stands for something else',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Ellison' }, { text: 'Dorothy' }, { text: 'Agreed' }] },
    document: replacedTexts,
    judgeData: (data) => {
      const [shown, silent, hidden] = matchesIn(data);
      // The pieces stand at 20 and 120. A start beyond 140 shows that the box lies on “Ellison”
      // itself and not on “Mary” or on the whole replaced text.
      assert((shown?.[0]?.boundingBox[0] ?? 0) > 140, JSON.stringify(shown));
      // “Dorothy” is found, as its letters have no other meaning. “Agreed” is not, because the
      // page visibly shows other words in its place.
      assert.deepEqual([silent?.length, hidden?.length], [1, 0]);
    },
  },
  {
    name: 'a word that runs aslant lies under its letters, not all that is beside it',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Margaret Ellison' }] },
    document: () => drawnDocument([{ texts: [[50, 100, 'Report']], aslant: [[150, 500, 'Margaret Ellison', 40]] }]),
    judgeData: (data) => {
      const sides = (matchesIn(data)[0] ?? []).flatMap(({ boundingBox: [, , width, height] }) => [width, height]);
      // One upright box around the slanted name would have a side longer than 60 points, so small
      // boxes along the letters are asked for. The check of the length matters, since the maximum
      // of no sides is minus infinity and would pass.
      assert(sides.length > 0 && Math.max(...sides) < 60, String(sides));
    },
  },
  {
    name: 'letters are found whose fonts only name or number them, and a sign is no letter',
    method: 'text-bounding-boxes',
    params: { queries: ['find', '«art»', '€', 'l'].map((text) => ({ text })) },
    document: namedLetters,
    judgeData: (data) =>
      assert.deepEqual(
        matchesIn(data).map((found) => found.length),
        [1, 1, 1, 0],
      ),
  },
  {
    name: 'phrases are found in any case and across lines, one box for each',
    method: 'text-bounding-boxes',
    params: TERMS,
    // The empty page in front makes a wrong page index show, as the words are on page index 1.
    document: () => drawnDocument([{ texts: [] }, LINES]),
    judgeData: async (data) => {
      // The rest collects the last two queries, which must both come back empty.
      const [phrase = [], quoted = [], ...nowhere] = matchesIn(data);
      const source = await drawnDocument([{ texts: [] }, LINES]);
      // The phrase gives two boxes, one for each line it touches. The texts read back in the
      // spelling of the page and not of the query.
      assert.deepEqual(textIn(source, [...phrase, ...quoted]), ['new', 'bank', 'It’s']);
      assert.deepEqual(nowhere, [[], []]);
    },
  },
  {
    name: 'a number plate is found whose letter O was read as a zero',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'K784OO190' }, { text: 'OO' }] },
    // The query has the letters OO where the page has two zeros. They count as alike within the
    // long plate number, but a search for “OO” alone must not hit the zeros.
    document: () => drawnDocument([{ texts: [[50, 80, 'K78400190']] }]),
    judgeData: (data) =>
      assert.deepEqual(
        matchesIn(data).map((boxes) => boxes.length),
        [1, 0],
      ),
  },
  {
    name: 'a number is found whose line ends after a hyphen',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'FAA–2020–0686' }] },
    document: () =>
      drawnDocument([{ texts: textRows([50], 60, [['Please name docket FAA-2020-'], ['0686 in your letter.']]) }]),
    // The number is split after its second hyphen, so two boxes are expected, one on each line.
    // The query writes dashes where the page has hyphens.
    judgeData: (data) => assert.equal(matchesIn(data).flat().length, 2),
  },
  {
    name: 'boxes count from the corner of the unturned page',
    method: 'text-bounding-boxes',
    params: TERMS,
    document: async () => turned(await drawnDocument([LINES])),
    judgeData: async (data) => {
      // The boxes come from the turned document but are read in the unturned one. They hit the
      // words only if the rotation was left out of their coordinates.
      assert.deepEqual(textIn(await drawnDocument([LINES]), matchesIn(data).flat()), ['new', 'bank', 'It’s']);
    },
  },
  {
    name: 'words of a scan are found',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Margaret Ellison' }] },
    document: () => scannedDocument([{}]),
    judgeData: (data) => {
      // In the picture they begin at 150 of 200 dots an inch, on the second line.
      const [x, y, width, height] = matchesIn(data)[0]?.[0]?.boundingBox ?? [0, 0, 0, 0];
      // 150 dots at 200 to the inch are 0.75 inch, or 54 points. The remaining limits allow for
      // the few points by which recognised letters vary.
      assert(
        Math.abs(x - 54) < 3 && y < 90 && y + height > 95 && width > 100 && width < 120,
        `${x} ${y} ${width} ${height}`,
      );
    },
  },
  {
    name: 'small text between the large rows of a scanned table is found',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Rosalind Whitcombe' }] },
    document: () => scannedDocument([{ lines: SMALL_IN_LARGE }]),
    judgeData: (data) => assert.equal(matchesIn(data).flat().length, 1),
  },
  {
    name: 'faint words of a scan are found, and white ones on a colour',
    method: 'text-bounding-boxes',
    params: { queries: ['Rosalind Whitcombe', '0171 5550199'].map((text) => ({ text })) },
    document: () =>
      scannedDocument([
        { lines: [inColour('#c8c8c8', 'Paid by Rosalind Whitcombe'), ...LETTER] },
        { lines: [inColour('#fff', 'Paid by Rosalind Whitcombe')], paper: '#f58220' },
        { lines: [inColour('#fff', 'Phone 0171 5550199, born 12.04.1975')], paper: '#2a7de1' },
      ]),
    // Several boxes on a page count once, so the pages are what is compared: the name on the first
    // two, the number on the third.
    judgeData: (data) =>
      assert.deepEqual(
        matchesIn(data).map((boxes) => [...new Set(boxes.map(({ pageIndex }) => pageIndex))]),
        [[0, 1], [2]],
      ),
  },
  {
    name: 'names are found in a stamp and in letters without meaning, also on a page with text',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Rosalind Whitcombe' }, { text: 'Dennis Hollister' }, { text: 'Margaret Ellison' }] },
    document: () => stampedContract('Rosalind Whitcombe', 'Signed for Dennis Hollister'),
    judgeData: (data) => {
      // The areas in which the names must lie, in the order of the queries, as x, y, width and
      // height.
      const places = [
        [310, 305, 190, 30],
        [115, 425, 110, 24],
        [50, 65, 90, 20],
      ] as const;
      matchesIn(data).forEach((boxes, index) => {
        const [x, y, width, height] = places[index] ?? [0, 0, 0, 0];
        const [left, top, across, down] = boxes[0]?.boundingBox ?? [0, 0, 0, 0];
        // The box must lie wholly inside its area, and the next line asks that it fill more than
        // 0.6 of the width. For the stamp, with an area 190 wide, that is more than 114 points.
        // Together they rule out a box that is too large as well as one around a single letter.
        const isThere = left >= x && top >= y && left + across <= x + width && top + down <= y + height;
        assert(boxes.length === 1 && isThere && across > 0.6 * width, JSON.stringify(boxes));
      });
    },
  },
  {
    name: 'a name is found that stands in the properties alone',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Jose Nandu' }, { text: 'Größe' }, { text: 'Yearly' }, { text: 'nowhere' }] },
    document: report,
    judgeData: (data) => {
      // Parsed here and not with matchesIn, since that drops the spelled boxes this case is about.
      const words = z.array(z.object({ matches: z.array(z.object({ boxes: z.array(BOX) })) })).parse(data['textBoxes']);
      assert.deepEqual(
        words.map(({ matches }) => readSpelled(matches.flatMap(({ boxes }) => boxes))),
        [['Jose Nandu'], ['Größe'], ['Yearly'], []],
      );
      // Only “Yearly” has a place on a page as well; the two others are known by their words
      // alone, and the last query is found nowhere.
      assert.deepEqual(
        matchesIn(data).map((boxes) => boxes.length),
        [0, 0, 1, 0],
      );
    },
  },
  {
    name: 'what stands beside the pages is taken out of the properties',
    method: 'redact',
    params: { redactions: [...spelled('Jose Nandu'), ...spelled('Größe')] },
    document: report,
    judge: async ([result], source) => {
      const redacted = result?.bytes ?? Buffer.alloc(0);
      const document = await PDFDocument.load(redacted);
      // A block stands for what was taken out, and the rest of the title stays as it was.
      assert.deepEqual([document.getTitle(), document.getAuthor()], ['Übersicht & <█>', '█']);
      // The redactions name words and no places, and the pages don't say these words, so their
      // text must not change.
      assert.equal(text(redacted), text(source));
    },
  },
  {
    name: 'what fields show is found as well',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'müller' }] },
    document: form,
    judgeData: async (data) => assert.deepEqual(textIn(await form(), matchesIn(data).flat()), ['Müller']),
  },
  {
    name: 'what stands beside fields is found where pages share their font',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'HelenMarsh' }] },
    document: sharedFont,
    judgeData: async (data) => assert.deepEqual(textIn(await sharedFont(), matchesIn(data).flat()), ['HelenMarsh']),
  },
  {
    name: 'what stands letter by letter in boxes is found as a word',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: '219-09-9999' }, { text: 'Suvorov' }] },
    document: boxedForm,
    judgeData: (data) => {
      const [number, name] = matchesIn(data);
      assert(number?.length === 1 && boxedNumber(number[0]?.boundingBox), JSON.stringify(number));
      // The letters start 14 points apart, so the last of the seven begins 84 points after the
      // first. A width above 85 means that the box includes it.
      assert(name?.length === 1 && (name[0]?.boundingBox[2] ?? 0) > 85, JSON.stringify(name));
    },
  },
  {
    name: 'a number in boxes is known by the words above it',
    method: 'pii-bounding-boxes',
    document: boxedForm,
    judgeData: (data) => {
      // Other finds are allowed here; one box of the right kind over the whole number is enough.
      const numbers = personalData(data);
      assert(
        numbers.some(({ PIIType, boundingBox: box }) => PIIType === 'SSN' && boxedNumber(box)),
        JSON.stringify(numbers),
      );
    },
  },
  {
    name: 'personal data lies in its boxes, of a form as of a letter',
    method: 'pii-bounding-boxes',
    params: { language: 'en' },
    document: personalLetter,
    judgeData: async (data) => {
      const boxes = personalData(data);
      const texts = textIn(await personalLetter(), boxes);
      // A box widened to whole points may take in the full stop after a value, so one at the end
      // is removed before comparing.
      const found = new Set(boxes.map(({ PIIType }, index) => `${PIIType} ${texts[index]?.replace(/\.$/, '')}`));
      // Each entry must be found, and more may be. The surname alone is asked for because the
      // letter names Marsh a second time without the first name, and the table is told apart by
      // the words in its head.
      for (const wanted of [
        'NAME Helen Marsh',
        'NAME Marsh',
        'PHONE 0117 496 0123',
        'SSN 219-09-9999',
        'BANK_ACCOUNT_NUMBER 000123456789',
        'DATE_OF_BIRTH 7 June 1948',
      ]) {
        assert(found.has(wanted), `${wanted} is missing among ${[...found].join(', ')}`);
      }
    },
  },
  {
    name: 'an address and a number are read on where a narrow cell parts them, and a name is known that an address holds',
    method: 'pii-bounding-boxes',
    document: narrowCells,
    judgeData: async (data) => {
      const boxes = personalData(data);
      const texts = textIn(await narrowCells(), boxes);
      // The text of a rest has its own box in the line where it stands, so each part of a broken
      // value is covered.
      for (const rest of ['werke.example', '02', 'ines.oster', '9021'])
        assert(texts.includes(rest), `${rest} of ${texts.join(', ')}`);
      // Ordinary cells near an address or a number must not be taken for its continuation.
      for (const other of ['Notes', 'Harbour', '2026']) assert(!texts.includes(other), other);
      const spelledOut = readSpelled(z.array(BOX).parse(data['PIIBoxes']));
      // The joined value is checked in words, where the two lines have become one address.
      // “Brandt” follows from that address.
      for (const value of ['helen.brandt@hafen-stadtwerke.example', 'Brandt', 'info@hafen.de'])
        assert(spelledOut.includes(value), value);
    },
  },
  {
    name: 'tables are read with their lines, with grounds and without both',
    method: 'tables',
    params: { pageRange: '2-4,' },
    // The same prices on four pages: plain, with lines, with neither lines nor grounds, and with
    // grounds behind the rows at 100 and 132. The range starts at page 2, so the table of the
    // first page must be missing in the answer, and its trailing comma must do no harm. The
    // sentence on the third page must not become a row.
    document: () =>
      drawnDocument([
        { texts: textRows([50, 250, 350], 100, PRICES) },
        { texts: textRows([55, 255, 355], 112, PRICES), lines: grid([50, 250, 350, 450], 100, 4) },
        { texts: [...textRows([50, 250, 350], 100, PRICES), [50, 300, 'Nothing else is a table.']] },
        { texts: textRows([55, 255, 355], 112, PRICES), grounds: [100, 132].flatMap(stripe) },
      ]),
    judgeData: ({ tables }) =>
      assert.deepEqual(
        z.array(z.object({ page: z.number(), rows: z.array(z.array(z.string())) })).parse(tables),
        [2, 3, 4].map((page) => ({ page, rows: PRICES })),
      ),
  },
  {
    name: 'rows that are drawn in groups are rows, and a sum’s name reaches over several columns',
    method: 'tables',
    document: () => drawnDocument([GROUPED]),
    // Index 2 is the first “Desk lamp” row, the one with a second line of text, which is kept with
    // a line break. The later row of the same name, index 5, stays as it is. “Sum” fills the first
    // of the two columns that its cell covers, and the second is empty.
    judgeData: ({ tables }) =>
      assert.deepEqual(rowsIn(tables), [
        [
          ...[...PRICES, ...PRICES.slice(1)].map((row, index) =>
            index === 2 ? ['Desk lamp\nwith a bulb', ...row.slice(1)] : row,
          ),
          ['Sum', '', '1588.98'],
        ],
      ]),
  },
  {
    name: 'long cells, and sums further below, keep a table together',
    method: 'tables',
    document: () =>
      drawnDocument([
        {
          texts: [
            ...textRows([50, 130, 460], 100, STATEMENT),
            [
              50,
              300,
              'Please tell us within six weeks if an entry of this statement is wrong, or we take it for right.',
            ],
          ],
        },
      ]),
    // The sentence below runs across the columns and must not be added to the table.
    judgeData: ({ tables }) => assert.deepEqual(rowsIn(tables), [STATEMENT]),
  },
  {
    name: 'pages that aren’t there are named',
    method: 'tables',
    params: { pageRange: '7-9' },
    document: longTable,
    refusal: /no page 7-9/,
  },
  ...Object.entries(INVOICES).map(([country, sample]): MethodCase => ({
    name: `the ${country} invoice says all that it says`,
    method: 'invoices',
    // The descriptions, numbers and dates of the answer are compared as a whole, so an extra key
    // fails the case too.
    document: () => invoice(sample),
    judgeData: (data) => assert.deepEqual(data, sample.found),
  })),
  {
    name: 'a receipt that lay askew on the glass keeps its amounts beside their names',
    method: 'invoices',
    document: () => scannedDocument([{ lines: RECEIPT, slant: 1.5 }]),
    // Compares the items and the total alone; what else the answer holds is left open.
    judgeData: ({ total, lineItems }) => assert.deepEqual({ total, lineItems }, { total: 154.49, lineItems: BOUGHT }),
  },
  {
    name: 'fields come with what was filled in',
    method: 'forms',
    document: form,
    judgeData: async ({ fields }) => {
      // The comparison is strict, so “required” may appear only on the field that has it, and
      // “options” only on the list.
      assert.deepEqual(fields, [
        { name: 'person.name', type: 'text', value: 'Zoë Müller', page: 1, required: true },
        { name: 'agreed', type: 'checkbox', value: true, page: 1 },
        { name: 'size', type: 'dropdown', value: 'large', options: ['small', 'large'], page: 1 },
      ]);
      // A second reader must find the same fields, counting pages from 1 as well, which shows that
      // the sample is what the case takes it for.
      assert.deepEqual(
        facts(await form()).fields.map(({ fullname, pageposfrom1 }) => [fullname, pageposfrom1]),
        [
          ['person.name', 1],
          ['agreed', 1],
          ['size', 1],
        ],
      );
    },
  },
  {
    name: 'a document without any has none',
    method: 'properties',
    document: async () => {
      // Without this pdf-lib writes entries such as its own name and the date into the properties.
      // Missing ones are expected as empty texts.
      const document = await PDFDocument.create({ updateMetadata: false });
      document.addPage();
      return Buffer.from(await document.save());
    },
    judgeData: ({ pageCount, title, author }) => {
      assert.deepEqual([pageCount, title, author], [1, '', '']);
    },
  },
  ...(['text-bounding-boxes', 'pii-bounding-boxes', 'tables', 'invoices', 'forms'] as const).map(
    (method): MethodCase => ({
      name: 'a protected document is refused with what to do',
      method,
      params: method === 'text-bounding-boxes' ? TERMS : {},
      // The refusal is the same for the five methods. The params are valid for each of them, so
      // the error can't come from a missing query.
      document: async () => protectedDocument(await report()),
      refusal: /protected with a password. Remove/,
    }),
  ),
  {
    name: 'numbers stay whole that a browser wrote figure by figure',
    method: 'tables',
    // Draws each figure as a text of its own, 5.56 points after the one before. “516” in the
    // column at 450 becomes 5 at 450, 1 at 455.56 and 6 at 461.12, and has to come back as one
    // number.
    document: () =>
      drawnDocument([
        {
          texts: textRows([50, 250, 450], 100, NUMBERS).flatMap(([x, y, number]) =>
            Array.from(number, (figure, place) => [x + place * 5.56, y, figure] as const),
          ),
        },
      ]),
    judgeData: ({ tables }) => assert.deepEqual(rowsIn(tables), [NUMBERS]),
  },
];

/**
 * A function declaration, so that the list above can name it before this line is reached; a const
 * arrow here would fail while the list is built. The table has the kinds in its head and the
 * values below, at x 55 and 255, five points inside the lines.
 */
function personalLetter(): Promise<Buffer> {
  const sides = [50, 250, 450];
  return drawnDocument([
    {
      texts: [
        [50, 80, 'Dear Sir, my mother Helen Marsh was born on 7 June 1948. You can reach her'],
        [50, 94, 'at 0117 496 0123. Please tell Marsh senior before you call.'],
        ...textRows([55, 255], 160, [
          ['Account number', 'Social security number'],
          ['000123456789', '219-09-9999'],
        ]),
      ],
      lines: grid(sides, 148, 2),
    },
  ]);
}
