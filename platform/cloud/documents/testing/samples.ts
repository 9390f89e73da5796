/*
 * Builds sample PDFs in memory and returns them as buffers: scans, a contract, forms, reports and
 * files that are hard to process. Scans begin as SVG text, which sharp turns into a blurred JPEG
 * and pdf-lib places on a page; some builders load such a scan again to rework its pictures or add
 * pages. Where a sample needs something special, PDF objects and operators are written by hand.
 * Encrypted and rewritten files come from the qpdf command, which must be installed.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFString,
  StandardFonts,
  cmyk,
  concatTransformationMatrix,
  degrees,
  drawObject,
  popGraphicsState,
  pushGraphicsState,
  rgb,
} from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { filePictures, packLossless, readPixels } from '../pictures/file-pictures';
import { replaceByLayers } from '../pictures/scan-layers';

export const LETTER = [
  'The survey of harbour dues was finished in October.',
  'Margaret Ellison paid invoice number 4711 after two reminders.',
  'Please send all questions to the office in Rotterdam, where',
  'Mister Janssen keeps the original papers of both parties.',
  'Nothing in this letter may be read as a promise of services.',
];

const WIDTH = 1654;
const HEIGHT = 1169;
/**
 * Points for a pixel at 200 pixels to the inch: 1654 × 0.36 is about 595 and 1169 × 0.36 about
 * 421, an A5 sheet lying on its side.
 */
const POINTS = 72 / 200;

interface Scan {
  lines?: string[];
  /** By which it lies askew. */
  slant?: number;
  /** Quarter turns of the sheet on the glass, and of the page that shows it. */
  sheet?: number;
  page?: number;
  paper?: string;
  /** What somebody has stamped below them by hand. */
  stamp?: string;
  /** The colour of a field below them. */
  field?: string;
}

/** Pages that are nothing but pictures of paper. */
export async function scannedDocument(scans: Scan[]): Promise<Buffer> {
  const document = await PDFDocument.create();
  // Takes page out of the scan because it only sets the rotation entry of the PDF page, while the
  // other fields change the pixels. Both turn clockwise, so sheet 1 with page 3 adds up to a full
  // turn and the text is shown upright.
  for (const { page: turns = 0, ...scan } of scans) {
    const picture = await document.embedJpg(await photographed(scan));
    // Measured on the finished picture, since an odd quarter turn swaps its sides and a slant
    // enlarges the canvas.
    const width = picture.width * POINTS;
    const height = picture.height * POINTS;
    const page = document.addPage([width, height]);
    page.drawImage(picture, { x: 0, y: 0, width, height });
    page.setRotation(degrees(turns * 90));
  }
  return Buffer.from(await document.save());
}

/** A scan whose letters are the mask of a coarse picture, as many scanners and “Optimize” pack them. */
export async function layeredScan(): Promise<Buffer> {
  // The empty entry takes all defaults: LETTER, straight, on white paper.
  const document = await PDFDocument.load(await scannedDocument([{}]));
  for (const picture of filePictures(document)) {
    const pixels = readPixels(picture);
    if (pixels) await replaceByLayers(document, picture, pixels.image);
  }
  return Buffer.from(await document.save());
}

/** A scan that is nothing but the mask of a single black dot. */
export async function maskedScan(): Promise<Buffer> {
  const document = await PDFDocument.load(await scannedDocument([{}]));
  const { context } = document;
  for (const picture of filePictures(document)) {
    // A soft mask paints where its values are high, so the gray picture is negated: black letters
    // near 0 become nearly 255 and opaque, white paper becomes nearly 0 and transparent.
    const ink = readPixels(picture)?.image.toColourspace('b-w').negate();
    if (!ink) continue;
    const image = { Type: 'XObject', Subtype: 'Image', ColorSpace: 'DeviceGray', BitsPerComponent: 8 };
    const size = { Width: picture.width, Height: picture.height };
    const SMask = context.register(context.flateStream(await ink.raw().toBuffer(), { ...image, ...size }));
    // Reusing the old reference keeps the page's drawing command valid. The colour is a single
    // black pixel stretched over the whole area; the letters come from the mask alone, which keeps
    // the full size.
    context.assign(picture.ref, context.flateStream(Buffer.of(0), { ...image, Width: 1, Height: 1, SMask }));
  }
  return Buffer.from(await document.save());
}

/** The back of a sheet that was scanned on both sides: white, but for noise that nobody sees. */
export async function emptyScan(): Promise<Buffer> {
  // Two deviations below the mean is still 250, so the grain stays close to white but is not
  // uniform.
  const noise = { type: 'gaussian', mean: 254, sigma: 2 } as const;
  const create = { width: WIDTH, height: HEIGHT, channels: 3, background: '#fff', noise } as const;
  const document = await PDFDocument.create();
  const picture = await document.embedJpg(await sharp({ create }).greyscale().jpeg({ quality: 75 }).toBuffer());
  document.addPage([842, 595]).drawImage(picture, { x: 0, y: 0, width: 842, height: 595 });
  return Buffer.from(await document.save());
}

async function photographed({
  lines = LETTER,
  slant = 0,
  sheet = 0,
  paper = '#fff',
  stamp = '',
  field = 'none',
}: Scan): Promise<Buffer> {
  // Baselines start at 200 and lie 70 pixels apart, so the fifth line is at 480 and a ninth, at
  // 760, would run into the field below. The text goes into the SVG as it is and must not contain
  // & or <.
  const text = lines.map((line, index) => `<text x="150" y="${200 + index * 70}">${line}</text>`).join('');
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}" font-family="DejaVu Sans" font-size="38">
    <rect width="100%" height="100%" fill="${paper}"/>${text}
    <rect x="150" y="700" width="1000" height="300" fill="${field}"/>
    <text x="700" y="800" transform="rotate(-5 700 800)" fill="#448">${stamp}</text></svg>`;
  // Finishing the turn in its own buffer makes blur work on the turned picture, whatever order
  // sharp keeps within one pipeline. PNG loses nothing on the way, and the background fills the
  // corners that a slant opens.
  const flat = await sharp(Buffer.from(svg))
    .rotate(slant + sheet * 90, { background: paper })
    .png()
    .toBuffer();
  return sharp(flat).flatten({ background: paper }).blur(0.7).jpeg({ quality: 85 }).toBuffer();
}

/** Running text with a signature stamp, which is a picture, and a line whose font gives its letters only numbers. */
export async function stampedContract(name: string, unreadable: string): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const page = document.addPage([595, 842]);
  LETTER.forEach((line, index) => page.drawText(line, { x: 50, y: 780 - index * 16, size: 11 }));
  const stamp = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="120" font-family="DejaVu Serif" font-size="48">
    <rect x="4" y="4" width="592" height="112" fill="#fff" stroke="#238" stroke-width="5"/>
    <text x="300" y="75" text-anchor="middle" fill="#238">${name}</text></svg>`;
  const picture = await document.embedPng(await sharp(Buffer.from(stamp)).png().toBuffer());
  // Covers x 300 to 500 and y 500 to 540, in the 5:1 shape of the SVG. The text that follows
  // starts at 330, 514 and so lies on top of the picture.
  page.drawImage(picture, { x: 300, y: 500, width: 200, height: 40 });
  // Stamps are put where there is space, and often where there is none.
  page.drawText('of both parties', { x: 330, y: 514, size: 9 });
  // Maps both ranges to the same control characters: A (41) and a (61) each become U+0002. The
  // page still shows Helvetica letters, but whoever extracts the text gets no readable ones. Codes
  // below 40, such as digits and spaces, have no entry.
  const meanings = `/CIDInit /ProcSet findresource begin begincmap 1 begincodespacerange <00> <FF> endcodespacerange
    2 beginbfrange <40> <5F> <0001> <60> <7F> <0001> endbfrange endcmap end`;
  const ToUnicode = context.register(context.stream(meanings));
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding', ToUnicode };
  page.node.setFontDictionary(PDFName.of('Private'), context.register(context.obj(font)));
  // The font name must match the key set above. The text stands in a PDF literal string without
  // escaping, so it must not hold backslashes or unpaired parentheses.
  const line = context.stream(`BT /Private 14 Tf 50 400 Td (${unreadable}) Tj ET`);
  page.node.addContentStream(context.register(line));
  return Buffer.from(await document.save());
}

/** Boxes, a little higher than wide, and circles before their texts; the first of each is ticked. */
export async function tickedForm(texts: readonly string[], choices: readonly string[]): Promise<Buffer> {
  const document = await PDFDocument.create();
  const page = document.addPage([400, 400]);
  texts.forEach((text, index) => {
    page.drawText(text, { x: 50, y: 350 - index * 30, size: 12 });
    // Each box needs a name of its own, because pdf-lib refuses a second field with the same one.
    // Rows are 30 points apart: a seventh text is at 170, while an eighth, at 140, would run into
    // the choices.
    const field = document.getForm().createCheckBox(`box${index}`);
    field.addToPage(page, { x: 30, y: 347 - index * 30, width: 12, height: 14 });
    if (index === 0) field.check();
  });
  // One group holds all the circles, so choosing one releases the others. The text is also the
  // name of the option.
  const choice = document.getForm().createRadioGroup('choice');
  choices.forEach((text, index) => {
    page.drawText(text, { x: 50, y: 150 - index * 30, size: 12 });
    choice.addOptionToPage(text, page, { x: 30, y: 148 - index * 30, width: 12, height: 12 });
    // Works only after addOptionToPage, since select accepts none but existing options.
    if (index === 0) choice.select(text);
  });
  return Buffer.from(await document.save());
}

/** A photograph, a diagram on two pages, the same in gray and as PNG files keep it, and a scan on yellow paper. */
export async function picturedDocument(): Promise<Buffer> {
  const noise = { type: 'gaussian', mean: 128, sigma: 90 } as const;
  // Enlarging this small noise eighteen times with a cubic kernel gives soft patches of colour
  // that pass into each other, as in a photograph, instead of hard single pixels.
  const grain = await sharp({ create: { width: 100, height: 130, channels: 3, noise, background: '#fff' } })
    .png()
    .toBuffer();
  const photo = await sharp(grain).resize(1800, 2340, { kernel: 'cubic' }).jpeg({ quality: 92 }).toBuffer();
  const diagram = await sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="800"><rect width="1200" height="800" fill="#eef"/>
      <rect x="100" y="300" width="150" height="400" fill="#c00"/><rect x="400" y="100" width="150" height="600" fill="#06c"/></svg>`),
  )
    .png({ compressionLevel: 1 })
    .toBuffer();
  // The scan comes first in the file, then the photograph, two pages with the diagram and one page
  // with both hand-made copies.
  const document = await PDFDocument.load(await scannedDocument([{ paper: '#fff3c8' }]));
  const shown = await document.embedJpg(photo);
  // Keeps the 1.3 ratio of the photograph; 1800 pixels over 495 points are about 262 to the inch.
  document.addPage([595, 842]).drawImage(shown, { x: 50, y: 100, width: 495, height: 644 });
  for (let count = 0; count < 2; count += 1) {
    // Embedded anew in each round, so the file holds the same picture twice and not one that both
    // pages share.
    const image = await document.embedPng(diagram);
    document.addPage([595, 842]).drawImage(image, { x: 50, y: 400, width: 300, height: 200 });
  }
  const { context } = document;
  const page = document.addPage([595, 842]);
  const gray = sharp(diagram).toColourspace('b-w');
  const foretold = await packLossless(sharp(diagram).removeAlpha());
  const size = { Type: 'XObject', Subtype: 'Image', Width: 1200, Height: 800, BitsPerComponent: 8 };
  // The raw gray bytes still need packing, hence flateStream. The data from packLossless is packed
  // already and goes in unchanged, with the entries that tell a reader how to unpack it. Alpha was
  // removed before, to leave the three channels of DeviceRGB.
  const others = [
    context.flateStream(await gray.raw().toBuffer(), { ...size, ColorSpace: 'DeviceGray' }),
    context.stream(foretold.data, { ...size, ...foretold.entries, ColorSpace: 'DeviceRGB' }),
  ];
  others.forEach((other, index) => {
    const drawn = page.node.newXObject('Other', context.register(other));
    // PDF draws an image into a unit square, so the matrix gives it its size, 300 by 200, and its
    // place, at y 400 and then 100. Saving and restoring the state keeps the first matrix from
    // scaling the second image too.
    const place = concatTransformationMatrix(300, 0, 0, 200, 50, 400 - index * 300);
    page.pushOperators(pushGraphicsState(), place, drawObject(drawn), popGraphicsState());
  });
  return Buffer.from(await document.save());
}

/** What reports are made of, and archive files have trouble with. */
export async function report(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const font = await document.embedFont(StandardFonts.Helvetica);
  const [first, second] = [document.addPage([595, 842]), document.addPage([595, 842])] as const;
  first.drawText('Yearly report', { x: 50, y: 780, size: 18, font });
  // Overlaps the next rectangle from 150 to 250 across and 600 to 650 up, so a transparent CMYK
  // colour and a transparent RGB colour blend there.
  first.drawRectangle({ x: 50, y: 600, width: 200, height: 100, color: cmyk(0.8, 0.1, 0, 0), opacity: 0.5 });
  first.drawRectangle({ x: 150, y: 550, width: 200, height: 100, color: rgb(1, 0, 0), opacity: 0.5 });
  second.drawText('Second page', { x: 50, y: 700, size: 14, font });
  const field = document.getForm().createTextField('name');
  field.setText('Filled in');
  field.addToPage(first, { x: 50, y: 200, width: 200, height: 20 });

  const link = { Type: 'Annot', Subtype: 'Link', Rect: [50, 770, 300, 800], Border: [0, 0, 0] };
  const address = { S: 'URI', URI: PDFString.of('https://example.com/') };
  // Two kinds of link: this one leads out through a URI action, the next one jumps back to the
  // first page.
  first.node.addAnnot(context.register(context.obj({ ...link, A: address })));
  second.node.addAnnot(context.register(context.obj({ ...link, Dest: [first.ref, 'Fit'] })));
  // Both references are reserved first because the objects point at each other: the item names
  // root as its parent, and root names the item as its first and last.
  const item = context.nextRef();
  const root = context.nextRef();
  const Title = PDFHexString.fromText('Größe');
  context.assign(item, context.obj({ Title, Parent: root, Dest: [second.ref, 'Fit'] }));
  context.assign(root, context.obj({ Type: 'Outlines', First: item, Last: item, Count: 1 }));
  document.catalog.set(PDFName.of('Outlines'), root);
  // Holds letters beyond ASCII and characters that XML has to escape, which matters when the title
  // is copied into XML metadata.
  document.setTitle('Übersicht & <Größe>');
  document.setAuthor('José Ñandú');
  return Buffer.from(await document.save());
}

/** Two close lines on a colored ground. */
export async function closeLines(upper: string, lower: string): Promise<Buffer> {
  const document = await PDFDocument.create();
  const font = await document.embedFont(StandardFonts.Helvetica);
  const page = document.addPage([400, 200]);
  // Drawn first to lie beneath the text. It spans y 130 to 170 and so both baselines, which are 13
  // points apart at size 12, with hardly any space between the letters.
  page.drawRectangle({ x: 10, y: 130, width: 300, height: 40, color: rgb(0.8, 0.9, 1) });
  page.drawText(upper, { x: 20, y: 150, size: 12, font });
  page.drawText(lower, { x: 20, y: 137, size: 12, font });
  return Buffer.from(await document.save());
}

/** A document of this text whose first version said something else. */
export async function changedDocument(before: string, after: string): Promise<Buffer> {
  const document = await PDFDocument.create();
  const page = document.addPage([400, 400]);
  page.drawText(before, { x: 20, y: 350, size: 12, font: await document.embedFont(StandardFonts.Helvetica) });
  // Without object streams the objects, the table and the trailer stay in plain text, where the
  // patterns below can find them.
  const first = Buffer.from(await document.save({ useObjectStreams: false }));
  // In latin1 one byte is one character, so binary streams do no harm to the search.
  const text = first.toString('latin1');
  // Gives the first group of the first match. A pattern that matches nothing yields an empty
  // string and no error, so a change in how pdf-lib writes files would show only in the finished
  // PDF.
  const value = (pattern: RegExp): string => pattern.exec(text)?.[1] ?? '';
  // Must use the font key that the page already has, because the update replaces only the content
  // stream and not the resources.
  const content = `BT /${value(/\/(Helvetica-\d+)/)} 12 Tf 20 350 Td (${after}) Tj ET`;
  const number = value(/\/Contents (?:\[ )?(\d+) 0 R/);
  // Carries the number of the old content stream. Readers take the newest object of a number, so
  // the page shows the new text while the old stays in the earlier bytes. Length and offsets count
  // characters, so the new text has to be ASCII.
  const object = `${number} 0 obj\n<< /Length ${content.length} >>\nstream\n${content}\nendstream\nendobj\n`;
  // The new object begins right where the first version ends, so its offset is that length in ten
  // digits: 1234 becomes 0000001234. The space before the line break belongs to the fixed 20 bytes
  // of an entry.
  const table = `xref\n${number} 1\n${String(first.length).padStart(10, '0')} 00000 n \n`;
  // Prev leads to the first table, where readers find all unchanged objects. Size stays the same
  // because no new number is added.
  const trailer = `trailer\n<< /Size ${value(/\/Size (\d+)/)} /Root ${value(/\/Root (\d+ 0 R)/)} /Prev ${value(/startxref\s+(\d+)/)} >>\n`;
  const end = `startxref\n${first.length + object.length}\n%%EOF\n`;
  return Buffer.concat([first, Buffer.from(object + table + trailer + end)]);
}

/**
 * The order is set by qpdf: user password, owner password, key length. The closing dashes end the
 * encryption options, so the file names that follow are not taken for more of them.
 */
export const protectedDocument = (pdf: Buffer, userPassword = 'geheim'): Buffer =>
  rewritten(pdf, '--encrypt', userPassword, 'owner', '256', '--');

/** The same document as qpdf writes it with these options. */
export function rewritten(pdf: Buffer, ...options: string[]): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'rewrite-'));
  try {
    const input = join(folder, 'in.pdf');
    const output = join(folder, 'out.pdf');
    writeFileSync(input, pdf);
    // Throws if qpdf ends with any code but zero, which includes its code for mere warnings. The
    // folder is removed in that case too.
    execFileSync('qpdf', [...options, input, output]);
    return readFileSync(output);
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** Some kilobytes that unfold into endless work: a page of many gigabytes, which also draws itself. */
export async function bomb(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const page = document.addPage([400, 400]);
  // Reserved before the form exists, so that its own resources can name it.
  const form = context.nextRef();
  const entries = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 400, 400], Resources: { XObject: { F: form } } };
  // Each drawing of the form asks for two more, so the work doubles with every level: 30 levels
  // deep it is about a billion drawings for a reader that sets no limit.
  context.assign(form, context.stream('/F Do /F Do', entries));
  page.node.set(PDFName.of('Resources'), context.obj({ XObject: { F: form } }));
  // 32 MiB of one repeated command, which deflate shrinks to some tens of kilobytes.
  const blanks = context.register(context.flateStream(Buffer.alloc(2 ** 25, '/F Do '), {}));
  // Names the same stored stream 2000 times, so the file hardly grows while the page's content
  // unfolds to about 62 GiB.
  page.node.set(PDFName.of('Contents'), context.obj(Array(2000).fill(blanks)));
  return Buffer.from(await document.save());
}
