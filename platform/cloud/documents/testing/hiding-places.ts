/*
 * Builds PDF documents that each keep a name, an account number or an address where a plain
 * reading of the page's text may miss or misread it. Each exported function starts from a new
 * document or from a scan, draws on its pages and returns the saved bytes. They share nothing but
 * the constants, so they can be called in whatever order. Saving comes last in each, since pdf-lib
 * writes fonts, fields and attachments out at that point. `drawnHead` is the one that writes files
 * itself, and it needs Ghostscript on the machine.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import {
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFOperator,
  PDFOperatorNames as Operators,
  StandardFonts,
  TextRenderingMode,
  degrees,
  setTextRenderingMode,
} from '@cantoo/pdf-lib';
import { scannedDocument } from './samples';

/**
 * `partedNames` splits this at its single space, so it has to stay two words; `sealedLetter`
 * spreads its 16 characters over a half circle.
 */
export const NAME = 'Margaret Ellison';
export const ACCOUNT = 'DE89 3704 0044 0532 0130 00';
export const ADDRESS = 'margaret@ellison.org';

/** A scan whose text was recognised long ago: many words are misread, and all lie beside what they stand for. */
export async function misreadScan(): Promise<Buffer> {
  const document = await PDFDocument.load(await scannedDocument([{}]));
  const [page] = document.getPages();
  const font = await document.embedFont(StandardFonts.Helvetica);
  // The mode stays in force for text that is drawn later, so it has to be set before the loop, or
  // the lines would show on top of the scan.
  page?.pushOperators(setTextRenderingMode(TextRenderingMode.Invisible));
  const lines = ['Thc tenant Margarct E11ison has paid', 'the rent for the f1at in Bristo1', `to the agent of ${NAME}`];
  // Nine rows take the three lines in turn: the name is spelled rightly in rows 2, 5 and 8, at y
  // 360, 300 and 240, and misread in rows 0, 3 and 6.
  Array.from({ length: 9 }, (_, row) =>
    page?.drawText(lines[row % lines.length] ?? '', { x: 60, y: 400 - row * 20, size: 10, font }),
  );
  return Buffer.from(await document.save());
}

/** A landscape page, made by turning a portrait one; its fields stand upright, and one is too short for its text. */
export async function turnedForm(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const font = await document.embedFont(StandardFonts.Helvetica);
  const page = document.addPage([400, 600]);
  // Turned clockwise, the page of 400 by 600 shows as 600 by 400. Its left edge is now on top, so
  // x counts downwards and y to the right.
  page.setRotation(degrees(90));
  const lines = ['Application for a permit', 'to be filled in by the applicant and by nobody else'];
  // Text turned the other way stands upright again; the second line, at x 60, shows 20 points
  // below the first.
  lines.forEach((line, row) => page.drawText(line, { x: 40 + row * 20, y: 40, size: 11, font, rotate: degrees(90) }));
  const form = document.getForm();
  // In the note 78 characters come before the name, in a field that is 180 points wide.
  const texts = { name: NAME, note: `What came before it is out of sight here: ${'and more '.repeat(4)}${NAME}` };
  const place = { width: 180, height: 18, y: 40, font, rotate: degrees(90) };
  Object.entries({ ...texts, number: '219099999' }).forEach(([key, text], row) => {
    const field = form.createTextField(key);
    // Combing divides the field into as many cells as its maximum length, so the length is set
    // first. The number has exactly nine digits; pdf-lib refuses a text that is longer than the
    // maximum.
    if (key === 'number') {
      field.setMaxLength(9);
      field.enableCombing();
    }
    field.setText(text);
    field.addToPage(page, { ...place, x: 120 + row * 40 });
  });
  document.setTitle(`Application of ${NAME}`);
  return Buffer.from(await document.save());
}

/** An invoice that says its numbers once more for programs, and links to an address. */
export async function invoiceWithData(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const page = document.addPage([400, 400]);
  [`Pay to ${ACCOUNT}`, `Questions to ${ADDRESS}`].forEach((line, row) =>
    page.drawText(line, { x: 40, y: 300 - row * 20, size: 11 }),
  );
  const { context } = document;
  // Written as a hex string, and with its @ as %40, the address can't be found here by searching
  // the file for its plain letters.
  const A = context.obj({ S: 'URI', URI: PDFHexString.fromText(`mailto:${ADDRESS.replace('@', '%40')}`) });
  page.node.addAnnot(context.register(context.obj({ Type: 'Annot', Subtype: 'Link', Rect: [300, 20, 380, 40], A })));
  // Without its spaces the account is one run of 22 characters, so it differs from the form that
  // the page shows.
  const data = `<?xml version="1.0"?><Payee><IBANID>${ACCOUNT.replaceAll(' ', '')}</IBANID></Payee>`;
  await document.attach(Buffer.from(data), 'factur-x.xml');
  // Without object streams the dictionaries, such as that of the link, stand uncompressed in the
  // file.
  return Buffer.from(await document.save({ useObjectStreams: false }));
}

/** Pages whose header stands a second time in their code, for the program that wrote it. */
export async function headersInCode(): Promise<Buffer> {
  const document = await PDFDocument.create();
  // The second page shows only “Annex”, but its code still says the name.
  for (const header of [`Files of ${NAME}`, 'Annex']) {
    const page = document.addPage([400, 400]);
    const Contents = PDFHexString.fromText(`Files of ${NAME}`);
    // The name is put in twice, directly and one level deeper, so looking only at the outer
    // `Contents` misses one.
    const list = document.context.obj({ Type: 'Pagination', Subtype: 'Header', Contents, More: { Contents } });
    // The operator takes strings as operands, so the dictionary goes in as its PDF source.
    page.pushOperators(PDFOperator.of(Operators.BeginMarkedContentSequence, ['/Artifact', list.toString()]));
    page.drawText(header, { x: 40, y: 370, size: 9 });
    // This closes the passage before the body is drawn, so that only the header belongs to it.
    page.pushOperators(PDFOperator.of(Operators.EndMarkedContent));
    page.drawText('This page says nothing else.', { x: 40, y: 300, size: 11 });
  }
  return Buffer.from(await document.save());
}

/** A letter whose head was drawn by a design program: each of its letters is a shape. */
export async function drawnHead(): Promise<Buffer> {
  const head = await PDFDocument.create();
  head.addPage([400, 60]).drawText(`Office of ${NAME}`, { x: 40, y: 20, size: 14 });
  const folder = await mkdtemp(join(tmpdir(), 'head-'));
  const source = join(folder, 'source.pdf');
  const drawn = join(folder, 'drawn.pdf');
  await writeFile(source, await head.save());
  // With `-dNoOutputFonts` the letters are written as outlines, so no text is left to extract.
  // `-o` also makes Ghostscript quit when it is done, without waiting for input.
  await promisify(execFile)('gs', ['-q', '-dNoOutputFonts', '-sDEVICE=pdfwrite', '-o', drawn, source]);
  const document = await PDFDocument.create();
  // The file has to be read before its folder is removed.
  const [shapes] = await document.embedPdf(await readFile(drawn));
  await rm(folder, { recursive: true });
  const page = document.addPage([400, 400]);
  // The strip is 60 points high, so at y 340 it ends at the page's upper edge of 400.
  if (shapes) page.drawPage(shapes, { x: 0, y: 340 });
  const lines = [
    'Thank you for your letter about the garden behind the house.',
    'We have passed it on to those who own it.',
  ];
  [...lines, ...lines].forEach((line, row) => page.drawText(line, { x: 40, y: 300 - row * 16, size: 11 }));
  return Buffer.from(await document.save());
}

/** A name that goes on behind a page's end, between foot and head, and one in a cell beside others. */
export async function partedNames(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const [first = '', last = ''] = NAME.split(' ');
  // Read row by row, the two halves of the name in the cell at x 40 have “12 May” and “paid”
  // between them. The second name begins at the foot of the first page and ends at the top of the
  // next, with the page number and the heading in between.
  const pages: [text: string, x: number, y: number][][] = [
    [
      [first, 40, 212],
      ['12 May', 130, 212],
      ['paid', 220, 212],
      [last, 40, 200],
      ['Bristol', 130, 200],
      [`and this was signed by Mrs ${first}`, 40, 30],
    ],
    [[`${last}, who lives there.`, 40, 360]],
  ];
  pages.forEach((texts, index) => {
    const page = document.addPage([400, 400]);
    page.drawText('Minutes of the meeting', { x: 40, y: 380, size: 8 });
    page.drawText(`Page ${index + 1} of 2`, { x: 40, y: 10, size: 8 });
    for (const [text, x, y] of texts) page.drawText(text, { x, y, size: 10 });
  });
  return Buffer.from(await document.save());
}

/** A letter in a printer's spot colors, as its picture is, with a name that runs around a seal and stands with its letters far apart. */
export async function sealedLetter(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const font = await document.embedFont(StandardFonts.Helvetica);
  const page = document.addPage([400, 400]);
  // The tint grows in a straight line: 0.2 of the ink gives 0.18 magenta and 0.16 yellow.
  const tint = { FunctionType: 2, Domain: [0, 1], C0: [0, 0, 0, 0], C1: [0, 0.9, 0.8, 0], N: 1 };
  const spot = ['Separation', 'House Red', 'DeviceCMYK', tint];
  // The highest index is 1, so the table has two colors of three bytes each.
  const inks = context.register(context.obj(['Indexed', 'DeviceRGB', 1, PDFHexString.of('CC2200113388')]));
  // The drawing below calls the color spaces by these two names, so they have to agree.
  page.node.normalizedEntries().Resources.set(PDFName.of('ColorSpace'), context.obj({ Spot: spot, Inks: inks }));
  const area = '/Spot cs 1 scn 40 340 320 30 re f /Spot cs 0.2 scn 40 30 320 60 re f';
  // Each of the four pixels is one byte, an index into `Inks`; the `>` ends the hex data.
  const picture = 'BI /W 2 /H 2 /BPC 8 /CS /Inks /F /AHx ID 00010100> EI';
  const drawing = `${area} q 60 0 0 60 300 180 cm ${picture} Q`;
  page.node.addContentStream(context.register(context.stream(drawing)));
  const lines = ['The notary has seen the passports of both sides,', 'and that they signed this letter before her.'];
  [...lines, ...lines].forEach((line, row) => page.drawText(line, { x: 40, y: 310 - row * 16, size: 11, font }));
  const letters = Array.from(NAME.toUpperCase());
  letters.forEach((letter, at) => {
    // The letters run clockwise from the left: the first is at 180 degrees, x 140, and turned by
    // 90; the space, at 8 of 16, is at the top, x 200 and y 200, and upright.
    const angle = Math.PI * (1 - at / NAME.length);
    const x = 200 + 60 * Math.cos(angle);
    const y = 140 + 60 * Math.sin(angle);
    page.drawText(letter, { x, y, size: 11, font, rotate: degrees((angle * 180) / Math.PI - 90) });
  });
  // Each letter is drawn by itself, 19 points after the one before, from x 44 to 329.
  letters.forEach((letter, at) => page.drawText(letter, { x: 44 + at * 19, y: 100, size: 11, font }));
  return Buffer.from(await document.save());
}
