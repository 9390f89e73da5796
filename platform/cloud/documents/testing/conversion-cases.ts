/*
 * Tries out conversions to PDF and from PDF to Word, Excel and PowerPoint. Tables list file names
 * with a way to make each document and with what it must show or why it is refused, and
 * CONVERSION_CASES turns every entry into a case. Documents are made when a case asks for them, by
 * code or by LibreOffice through converted, which also plays the other program that has to read
 * the results. Office files are judged by the XML that partsOf and sheetsIn take out of them, PDF
 * files by their text, their raw content and their drawn pages.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import sharp from 'sharp';
import { pictures, text, unpacked } from '../../../paxlin/fixtures/judges';
import { newProfile } from '../conversion/office';
import { PROSE, drawnDocument, grid, longTable, textRows } from './drawn-document';
import { HOSTILE, SECRET, Trap } from './hostile-files';
import type { MethodCase, ResultFile } from './method-cases';
import { checkHeads, paragraph, sheetFile, wordFile } from './office-files';
import { protectedDocument, report, stampedContract, tickedForm } from './samples';

/**
 * A method that returns no file, or more than one, fails here before anything is read from it.
 */
const only = (result: ResultFile[]): Buffer => {
  assert.equal(result.length, 1);
  return result[0]?.bytes ?? Buffer.alloc(0);
};

/** Another program's work: Word, Excel and PowerPoint files of every age from the two that are written here. */
export async function converted(file: Buffer, from: string, to: string): Promise<Buffer> {
  // LibreOffice lets only one running program use a profile, so each call has a folder and a
  // profile of its own. Calls at the same time would otherwise get in each other's way.
  const folder = mkdtempSync(join(tmpdir(), 'office-'));
  try {
    writeFileSync(join(folder, `source.${from}`), file);
    const profile = await newProfile(join(folder, 'profile'));
    // Without this filter LibreOffice opens a PDF as a drawing, which it can't save as slides.
    const options = from === 'pdf' ? ['--infilter=impress_pdf_import'] : [];
    // The target may name a filter after its ending: “txt:Text (encoded):UTF8” leads to a file
    // that ends in “txt”.
    const [type = ''] = to.split(':');
    execFileSync(
      'soffice',
      [profile, '--headless', ...options, '--convert-to', to, '--outdir', folder, join(folder, `source.${from}`)],
      { stdio: 'ignore' },
    );
    // LibreOffice may end without an error although it wrote nothing; then this line throws. The
    // bytes are in memory before the folder is removed.
    return readFileSync(join(folder, `source.${type}`));
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** LibreOffice numbers the letters of a font as they come: the last one as others do the “G”, which is missing. */
const COUNTED = 'hijklmnopqrstuvwxyzabcdefABCDEFHIJKLMNOPQRSTUVWXYZ0123456789äöüßÄÖÜéè€g';

const letter = (type?: string): Buffer =>
  wordFile(['Dear Sir or Madam', 'Grüße aus Köln'].map((line) => paragraph(`<w:t>${line}</w:t>`)).join(''), [], type);
const prices = (type?: string): Buffer =>
  sheetFile(
    [
      ['Chair', 129.5],
      ['Twice', '=B1*2'],
    ],
    type,
  );
const TWO_LINES = /Dear Sir or Madam\s+Grüße aus Köln/;
/**
 * 259 is the result of the formula =B1*2. The dots stand for any sign, so a decimal comma fits as
 * well.
 */
const SUM = /Chair\s+129.5\s+Twice\s+259/;

const MACROS = 'ms-word.document.macroEnabled';
const TEMPLATES = 'openxmlformats-officedocument';

/** More columns than fit on a page, and a date that its column is too narrow for. */
const wideTable = (): Buffer => {
  // The numbers run from 100 to 129. The second row begins with a date, so it is one cell longer,
  // and its 129 stands a column further right than “No. 129”.
  const numbers = Array.from({ length: 30 }, (_, index) => index + 100);
  return sheetFile([numbers.map((number) => `No. ${number}`), [new Date('2024-05-17'), ...numbers]], undefined, [2]);
};

/** Nobody may change its cells without the password. */
function lockedTable(): Buffer {
  const parts = unzipSync(wideTable());
  const name = 'xl/worksheets/sheet1.xml';
  const sheet = strFromU8(parts[name] ?? new Uint8Array());
  // “$&” puts back what was found, so the lock follows right after the data, where the schema
  // wants it.
  const locked = sheet.replace('</sheetData>', '$&<sheetProtection password="83AF" sheet="1"/>');
  return Buffer.from(zipSync({ ...parts, [name]: strToU8(locked) }));
}

/**
 * The file holds both prices, the deleted 900 and the inserted 950. The text that is shown must
 * have the new one alone.
 */
const changedLetter = (): Buffer =>
  wordFile(
    paragraph('<w:t>The price is</w:t>').replace(
      '</w:p>',
      '<w:del w:id="1" w:author="A"><w:r><w:delText> 900</w:delText></w:r></w:del><w:ins w:id="2" w:author="A"><w:r><w:t xml:space="preserve"> 950</w:t></w:r></w:ins></w:p>',
    ),
  );

/** A part of a text that Word finds out by itself, with what it said last. */
const field = (kind: string, said: string): string =>
  paragraph(
    `<w:fldChar w:fldCharType="begin"/><w:instrText>${kind}</w:instrText><w:fldChar w:fldCharType="separate"/><w:t>${said}</w:t><w:fldChar w:fldCharType="end"/>`,
  );
const MATHS = 'http://schemas.openxmlformats.org/officeDocument/2006/math';
/**
 * The formula stands in Word's markup for mathematics, outside the usual runs of text, so a
 * program that reads only those runs would drop it.
 */
const formula = `<w:p><m:oMath xmlns:m="${MATHS}"><m:r><m:t>a=7</m:t></m:r></m:oMath></w:p>`;

/** What the person sees in the document, by the name of the file. */
const DOCUMENTS: Readonly<Record<string, [document: () => Buffer | Promise<Buffer>, shown: RegExp]>> = {
  'letter.docx': [letter, TWO_LINES],
  'letter.docm': [() => letter(MACROS), TWO_LINES],
  'letter.dotx': [() => letter(`${TEMPLATES}.wordprocessingml.template`), TWO_LINES],
  'letter.dotm': [() => letter('ms-word.template.macroEnabledTemplate'), TWO_LINES],
  'letter.doc': [() => converted(letter(), 'docx', 'doc'), TWO_LINES],
  'letter.rtf': [() => Buffer.from(`{\\rtf1\\ansi Dear Sir or Madam\\par Gr\\'fc\\'dfe aus K\\'f6ln}`), TWO_LINES],
  'prices.xlsx': [prices, SUM],
  'prices.xlsm': [() => prices('ms-excel.sheet.macroEnabled'), SUM],
  'prices.xltx': [() => prices(`${TEMPLATES}.spreadsheetml.template`), SUM],
  'prices.xltm': [() => prices('ms-excel.template.macroEnabled'), SUM],
  'prices.xls': [() => converted(prices(), 'xlsx', 'xls'), SUM],
  'wide.xlsx': [wideTable, /^(?=[^\f]*\d\W17\W\d)[^\f]*No. 129[^\f]*\s129\s[^\f]*\f$/],
  'locked.xlsx': [lockedTable, /^[^\f]*No. 129[^\f]*\f$/],
  'sentence.xlsx': [() => sheetFile([[`${'A long sentence '.repeat(9)}ends here`]]), /^[^\f]*ends here\s*\f$/],
  'stray-cell.xlsx': [
    () =>
      sheetFile([['First'], ...Array.from({ length: 5000 }, () => []), [...Array<string>(16_383).fill(''), 'Last']]),
    /First[^]*Last/,
  ],
  'found-out.docx': [
    () => wordFile([field('FILENAME', 'old.docx'), field('IF 1 = 1 "Yes" "No"', 'Yes'), formula].join('')),
    /^found-out\.docx\s+Yes\s+a=7/,
  ],
  // The day after has the format of the day.
  'days.xlsx': [() => sheetFile([[new Date('2024-05-17')], ['=A1+1']], undefined, [2]), /\b17\b[^]*\b18\b/],
  'changed.docx': [changedLetter, /^The price is 950\s*$/],
  'export.xls': [() => Buffer.from('<meta charset=utf-8><table><tr><td>Chair<td>129,50</table>'), /Chair\s+129,50/],
  'report.xls': [
    () =>
      Buffer.from(
        '<Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:s="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet s:Name="A"><Table><Row><Cell><Data s:Type="String">Chair</Data></Cell></Row></Table></Worksheet></Workbook>',
      ),
    /^\W*A?\s*Chair/,
  ],
  'slides.pptx': [async () => converted(await report(), 'pdf', 'pptx'), /Yearly report[^]*Second page/],
  'slides.ppt': [
    async () => converted(await converted(await report(), 'pdf', 'pptx'), 'pptx', 'ppt'),
    /Yearly report[^]*Second page/,
  ],
  'page.html': [() => Buffer.from('<meta charset=iso-8859-1><h1>Grüße</h1>', 'latin1'), /Grüße/],
  'list.xml': [
    () => Buffer.from('<list><item a="1>0">One</item><b><c>Two</c></b></list>'),
    /<list>\s+<item a="1>0">One<\/item>\s+<b>\s+<c>Two/,
  ],
  'list.csv': [() => Buffer.from('Name;Amount\n"Müller; Sons";12,50\n'), /Name\s+Amount\s+Müller; Sons\s+12,50/],
  // Cyrillic letters as Excel writes them.
  'old.csv': [
    () =>
      Buffer.from('\xc8\xec\xff;\xc3\xee\xf0\xee\xe4\n\xc8\xe2\xe0\xed\xee\xe2;\xcc\xee\xf1\xea\xe2\xe0\n', 'latin1'),
    /Имя\s+Город\s+Иванов\s+Москва/,
  ],
  'amounts.csv': [
    () => Buffer.from('Chair;129,50;24,60\nSofa;800,00;152,00'),
    /Chair\s+129,50\s+24,60\s+Sofa\s+800,00/,
  ],
  'mail.html': [
    () =>
      Buffer.from(
        '<meta charset=iso-2022-jp><table width=1600><td>\x1b$BEDCf\x1b(B<td align=right>The end</table>',
        'latin1',
      ),
    /田中\s+The end/,
  ],
  'web-application.html': [
    () =>
      Buffer.from(
        `<meta http-equiv="refresh" content="0"><body style="height:100vh;overflow:hidden"><div style="position:fixed">Menu</div><div style="height:100%;overflow:auto">${'<p>Line'.repeat(99)}<p>End<img src="logo.png" alt="Logo">`,
      ),
    /^Menu(?:(?!Menu)[^])*End\s*Logo/,
  ],
  'long.csv': [() => Buffer.from(`Day;Number\n${'2024-05-17;0012\n'.repeat(36_000)}Last`), /Last\s*$/],
  'note.txt': [() => Buffer.from('One\n  <b>two</b>'), /One\n\s+<b>two<\/b>/],
  'figure.eps': [
    () =>
      Buffer.from(
        '%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 200 100\n/Helvetica findfont 20 scalefont setfont 20 40 moveto (Figure) show showpage',
      ),
    /Figure/,
  ],
  'logo.svg': [() => Buffer.from('<svg viewBox="0 0 200 100"><text x="9" y="50">Logo</text></svg>'), /Logo/],
};

/** Left half red, right half blue. */
const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#c00' } }).composite([
    { input: { create: { width: width / 2, height, channels: 3, background: '#00c' } }, gravity: 'east' },
  ]);

/**
 * Makes a judge for pages that all have one size and show the same picture. It looks a tenth of
 * the way in from the corners, away from the edges and from the middle, where the colors meet and
 * may blur.
 */
const isPicture =
  (count: number, width: number, height: number, isTurned = false) =>
  (result: ResultFile[]): void => {
    const pages = pictures(only(result));
    assert.deepEqual(
      pages.map((page) => [page.width, page.height]),
      Array.from({ length: count }, () => [width, height]),
    );
    for (const page of pages) {
      const [red] = page.at(width * 0.1, height * 0.1);
      // A quarter turn clockwise brings the right half of the picture to the bottom, so blue is
      // then looked for at the lower left.
      const [, , blue] = isTurned ? page.at(width * 0.1, height * 0.9) : page.at(width * 0.9, height * 0.1);
      assert(red > 150 && blue > 150, `the colors are ${red}, ${blue}`);
    }
  };

async function threePages(): Promise<Buffer> {
  // The raw description below promises three channels, so a fourth for transparency has to go.
  const tall = await sharp(await picture(200, 300).png().toBuffer())
    .removeAlpha()
    .raw()
    .toBuffer();
  // The rows of three pictures simply follow each other; pageHeight then cuts the 900 rows into
  // pages of 300.
  const pages = Buffer.concat([tall, tall, tall]);
  return sharp(pages, { raw: { width: 200, height: 900, channels: 3, pageHeight: 300 } })
    .tiff({ compression: 'lzw' })
    .toBuffer();
}

/**
 * Sizes are in points. 400 × 200 dots at 96 to an inch make 300 × 150. The coarse fax has 200 dots
 * to an inch across and 100 down, so both sides measure 2 inches, which is 144. The camera's
 * picture is brought to the long side of an A4 page, 842, and half of that in height.
 */
const PICTURES: Readonly<Record<string, [document: () => Promise<Buffer>, judge: NonNullable<MethodCase['judge']>]>> = {
  'photo.png': [() => picture(400, 200).png().toBuffer(), isPicture(1, 300, 150)],
  'photo.gif': [() => picture(400, 200).gif().toBuffer(), isPicture(1, 300, 150)],
  'photo.jpg': [() => picture(400, 200).jpeg().toBuffer(), isPicture(1, 300, 150)],
  'turned.jpeg': [
    () => picture(400, 200).jpeg().withMetadata({ orientation: 6 }).toBuffer(),
    isPicture(1, 150, 300, true),
  ],
  'fax.tiff': [threePages, isPicture(3, 150, 225)],
  'coarse-fax.tiff': [
    // Half as many lines as dots in each of them.
    () =>
      picture(400, 200)
        .tiff({ xres: 200 / 25.4, yres: 100 / 25.4 })
        .toBuffer(),
    isPicture(1, 144, 144),
  ],
  'camera.jpg': [
    // Cameras name a resolution that means nothing.
    () =>
      picture(3000, 1500)
        .withMetadata({ density: 300 })
        .withExifMerge({ IFD2: { ExposureTime: '1/60' } })
        .jpeg()
        .toBuffer(),
    isPicture(1, 842, 421),
  ],
};

/** The beginning of a large PNG file. */
const hugePicture = async (): Promise<Buffer> => {
  const small = await picture(8, 8).png().toBuffer();
  // In a PNG file the width stands at byte 16 and the height at byte 20, four bytes each. Only
  // these numbers grow, not the data, so the size has to be judged from the head of the file.
  small.writeUInt32BE(60_000, 16);
  small.writeUInt32BE(60_000, 20);
  return small;
};

/** A megabyte that unpacks to more than a thousand. */
function packedTight(): Buffer {
  // 2 ** 24 bytes are 16 MB, and 70 parts of that size are the 1120 MB that the refusal names. All
  // entries share this one array, so the case itself needs little memory, and zeros pack to almost
  // nothing.
  const blank = new Uint8Array(2 ** 24);
  const pictures = Array.from({ length: 70 }, (_, index) => [`xl/media/${index}.bmp`, blank] as const);
  return Buffer.from(zipSync({ ...unzipSync(prices()), ...Object.fromEntries(pictures) }, { level: 1 }));
}

/** It holds one word; its password is “harbour”. */
const SECRET_SHEET = new URL('./secret.xlsx', import.meta.url);

/**
 * Each refusal has to say what is wrong in words that the person can act on. In other.docx,
 * “word/” and “text/” are equally long, so the places noted in the zip file still hold: it
 * unpacks, but has no Word document where one belongs. Reading and writing it as latin1 leaves all
 * other bytes as they are.
 */
const REFUSED: readonly [name: string, document: () => Buffer | Promise<Buffer>, refusal: RegExp][] = [
  ['letter.docx', () => Buffer.from('This is only text.'), /“letter.docx” is damaged, or not of the kind/],
  [
    'other.docx',
    () => Buffer.from(letter().toString('latin1').replaceAll('word/', 'text/'), 'latin1'),
    /is no Word, Excel/,
  ],
  ['secret.xlsx', () => readFileSync(SECRET_SHEET), /“secret.xlsx” is protected with a password. Save it without one/],
  ['cut-off.jpg', async () => (await picture(800, 800).jpeg().toBuffer()).subarray(0, -500), /picture is damaged/],
  [
    'archive.doc',
    () => Buffer.from('MIME-Version: 1.0\nContent-Type: multipart/related; boundary=b\n\n--b\n\n<p>Minutes\n--b--'),
    /“archive.doc” is a web archive. Open it in Word/,
  ],
  // “Erdoğan” in Turkish letters, “Erdoðan” in those of the West.
  [
    'names.csv',
    () => Buffer.from('Name;City\nErdo\xf0an;Ankara\n', 'latin1'),
    /can't be told which letters “names.csv” holds.*Save it as UTF-8/,
  ],
  ['bomb.xlsx', packedTight, /unpacks to 1120 MB, which is too large/],
  ['bomb.png', hugePicture, /too large: 60000 × 60000 pixels/],
];

/**
 * Gives the parts of an office file by their paths. Because checkHeads runs first, every judge
 * that reads parts or sheets goes through it as well. Pictures are turned into text like the rest,
 * so for them only the names are of use.
 */
function partsOf(office: Buffer): Record<string, string> {
  checkHeads(office);
  return Object.fromEntries(Object.entries(unzipSync(office)).map(([name, bytes]) => [name, strFromU8(bytes)]));
}

/** What stands in the cells of a workbook, by sheet and row. */
function sheetsIn(office: Buffer): (string | number)[][][] {
  const parts = partsOf(office);
  const textOf = (xml: string): string => xml.replace(/<[^>]*>/g, '').replaceAll('&amp;', '&');
  // Excel keeps texts that cells share in a list of their own. A cell of the kind “s” holds only
  // an index into it, counted from 0.
  const texts = (parts['xl/sharedStrings.xml']?.match(/<si>.*?<\/si>/gs) ?? []).map(textOf);
  const sheets = Object.keys(parts).filter((name) => /^xl\/worksheets\/sheet\d+\.xml$/.test(name));
  return sheets.sort().map((name) =>
    (parts[name]?.match(/<row .*?<\/row>/gs) ?? [])
      .map((row) =>
        Array.from(row.matchAll(/<c ([^>]*)><(?:v|is)>(.*?)<\/(?:v|is)>/g), ([, kind = '', value = '']) => {
          // A text may stand in the cell itself or in the shared list; whatever has neither kind
          // is taken as a number. That lets the judges tell the number 4 from the text “4”. Cells
          // without a value don't match at all and empty rows are dropped, so only what is written
          // gets compared.
          if (kind.includes('t="inlineStr"')) return textOf(value);
          return kind.includes('t="s"') ? (texts[Number(value)] ?? '') : Number(value);
        }),
      )
      .filter(({ length }) => length > 0),
  );
}

/** Both pages have the same letterhead, and the sum stands below the drawn table. */
function twoPageInvoice(): Promise<Buffer> {
  const head = [50, 60, 'Marsh & Sons, Harbour Street 4'] as const;
  const items = [
    ['Chair', '4', '129.50'],
    ['Desk lamp', '10', '24.99'],
  ];
  // The middle title of the table runs upwards in a tall head whose sides are single lines, so it
  // has to be joined with the titles beside it. The total stands outside the drawn lines, and the
  // second page has nothing but the letterhead and one row.
  return drawnDocument([
    {
      texts: [
        head,
        ...textRows([50, 150], 120, [
          ['Reference', '004711'],
          ['Phone', '0117 496 0123'],
          ['Date', '12.03.2026'],
        ]),
        ...textRows([55, 255, 305], 292, [['Item', '', 'Price'], ...items]),
        ...textRows([55, 305], 340, [['Total', '154.49']]),
        [50, 400, 'All prices are without the tax that the country of our customer asks for.'],
      ],
      turned: [[268, 292, 'Weight in kg']],
      lines: [
        [50, 220, 400, 220],
        ...grid([50, 250, 280, 400], 296, 2),
        ...[50, 250, 280, 400].map((x) => [x, 220, x, 296] as const),
      ],
    },
    { texts: [head, ...textRows([50, 150], 120, [['Paid by', 'Helen Marsh']])] },
  ]);
}

/** As a browser prints it: the line through the text is a filled rectangle. */
async function struckText(): Promise<Buffer> {
  const document = await PDFDocument.load(await drawnDocument([{ texts: [[50, 100, 'Town Hall, Half-day']] }]));
  // pdf-lib counts y from the foot of the page, whereas the places given to drawnDocument count
  // from its top.
  document.getPage(0).drawRectangle({ x: 50, y: 745, width: 90, height: 0.8 });
  return Buffer.from(await document.save());
}

/** As TeX writes it with a font of dots: letters have numbers alone, “fi” and a dash those of signs that nobody types. */
async function numberedText(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  // The judge expects “confirmed 18–20 May”: 1c stands where “fi” belongs and 15 where the dash
  // does.
  const words = ['con\x1crmed', '18\x1520', 'May'].map((word) => Buffer.from(word, 'latin1'));
  // Every code once and in ascending order; both the drawings and the encoding are made from this
  // list.
  const codes = [...new Set(Buffer.concat(words))].toSorted((a, b) => a - b);
  // Place and size of the rectangle drawn for a code: a flat one for the dash, a tall one for
  // “fi”, and the same for all others. The signs are called a21 or a28 after their numbers and
  // there is no table of meanings, so a name tells nothing about a letter.
  const boxes: Readonly<Record<number, string>> = { 0x15: '0 23 45 2', 0x1c: '1 0 47 64' };
  const drawing = (code: number) => {
    const [x = 0, y = 0, width = 0, height = 0] = (boxes[code] ?? '3 0 39 41').split(' ').map(Number);
    // Each sign moves on by 45, as Widths says too. The operator d1 takes two corners of the box,
    // re a corner with width and height, hence the sums.
    return context.stream(`45 0 ${x} ${y} ${x + width} ${y + height} d1 ${x} ${y} ${width} ${height} re f`);
  };
  const font = {
    ...{
      Type: 'Font',
      Subtype: 'Type3',
      Name: 'F',
      FontMatrix: [0.011, 0, 0, 0.011, 0, 0],
      FontBBox: [0, -20, 90, 70],
    },
    CharProcs: Object.fromEntries(codes.map((code) => [`a${code}`, context.register(drawing(code))])),
    Encoding: { Type: 'Encoding', Differences: codes.flatMap((code) => [code, `a${code}`]) },
    ...{ FirstChar: 0, LastChar: 127, Widths: Array<number>(128).fill(45) },
  };
  const { node } = document.addPage([595, 842]);
  node.setFontDictionary(PDFName.of('F'), context.register(context.obj(font)));
  // No blank is written. The -300 between the words moves the next one 300 thousandths of the size
  // to the right, 3.6 points at size 12, and the gap has to be read as a blank.
  const text = words.map((word) => `<${word.toString('hex')}>`).join('-300');
  node.addContentStream(context.register(context.stream(`BT /F 12 Tf 50 700 Td [${text}] TJ ET`)));
  return Buffer.from(await document.save());
}

export const CONVERSION_CASES: MethodCase[] = [
  ...Object.entries(DOCUMENTS).map(([fileName, [document, shown]]): MethodCase => ({
    name: `${fileName} shows what it says`,
    method: 'to-pdf',
    fileName,
    // The wrapper makes a promise of documents that are built at once, and puts off the slow work
    // of LibreOffice until the case runs.
    document: async () => document(),
    judge: (result) => {
      // The result is named after the source up to its first dot, with the new ending.
      assert.equal(result[0]?.name, `${fileName.split('.')[0] ?? ''}.pdf`);
      // The text has a form feed at the end of each page. Patterns such as that of wide.xlsx allow
      // one alone, at the very end, and so demand that everything fits on a single page.
      assert.match(text(only(result)), shown);
    },
  })),
  {
    name: 'Japanese letters are all of one font',
    method: 'to-pdf',
    fileName: 'places.csv',
    document: () => Promise.resolve(Buffer.from('氏名,住所\n髙橋 ゆかり,千代田区丸の内\n')),
    // “髙” is a rarer form of a common sign, which a font may lack. A Korean font in the list would
    // show that single signs were taken from elsewhere.
    judge: (result) =>
      assert.doesNotMatch(execFileSync('pdffonts', ['-'], { input: only(result) }).toString(), /Nanum/),
  },
  {
    name: 'a phone and a tick in a letter are drawn, not left out as coloured signs are',
    method: 'to-pdf',
    fileName: 'signs.docx',
    document: () => Promise.resolve(wordFile(paragraph('<w:t>☎ 4711 ✔</w:t>'))),
    judge: (result) => {
      assert.match(text(only(result)), /☎ 4711 ✔/);
      // A font of coloured pictures would have its name in the file if one of the two signs had
      // been taken from it.
      assert.doesNotMatch(unpacked(only(result)), /ColorEmoji/);
    },
  },
  ...Object.entries(PICTURES).map(([fileName, [document, judge]]): MethodCase => ({
    name: `${fileName} lies on pages of its size`,
    method: 'to-pdf',
    fileName,
    document,
    judge,
  })),
  ...Object.entries(HOSTILE).map(([fileName, document]): MethodCase => {
    // Each file has a trap of its own, so a visit can be laid to the case that caused it. It is
    // opened only when the document is made, since the document needs what open returns.
    const trap = new Trap();
    return {
      name: `${fileName} reads no other file and calls nobody`,
      method: 'to-pdf',
      fileName,
      document: async () => document(await trap.open()),
      judge: (result) => {
        // The trap is closed before the checks, since one that fails would otherwise leave it
        // open.
        const visits = trap.close();
        const pdf = only(result);
        assert.match(text(pdf), /Visible/);
        assert(!text(pdf).includes(SECRET));
        // A picture that was loaded would be 90 wide; the sign for a missing one is smaller.
        assert.doesNotMatch(unpacked(pdf), /\/Width 90\b/);
        assert.equal(visits, 0);
      },
    };
  }),
  ...REFUSED.map(([fileName, document, refusal]): MethodCase => ({
    name: `${fileName} is refused with the reason`,
    method: 'to-pdf',
    fileName,
    document: async () => document(),
    refusal,
  })),
  {
    name: 'text flows, and a table over three pages is one',
    method: 'to-docx',
    document: longTable,
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      assert.equal(body.match(/<w:tbl>/g)?.length, 1);
      // 90 branches and one head. A head that the document repeats on each page must not come
      // again within the table.
      assert.equal(body.match(/<w:tr>/g)?.length, 91);
      // Four lines on the page, one paragraph in Word.
      assert.match(body, /<w:p>(?:(?!<\/w:p>).)*finished in October(?:(?!<\/w:p>).)*finished in October/);
      assert.match(body, /Heading1/);
    },
  },
  {
    name: 'another program reads the document from end to end',
    method: 'to-docx',
    document: longTable,
    judge: async (result) => {
      const seen = (await converted(only(result), 'docx', 'txt:Text (encoded):UTF8')).toString();
      // The pattern follows the document from its heading over the first and the last branch to
      // the closing sentence, so a part that is lost or out of order makes it fail.
      assert.match(seen, /Yearly report[^]*No\.[^]*Branch 1\b[^]*90,190.50[^]*ends the report/);
      assert.match(text(await converted(only(result), 'docx', 'pdf')), /Page 1 of \d/);
    },
  },
  {
    name: 'a table over three pages is one sheet, whose numbers are numbers',
    method: 'to-xlsx',
    document: longTable,
    judge: (result) => {
      const { 'xl/workbook.xml': book = '', 'xl/worksheets/sheet1.xml': sheet = '' } = partsOf(only(result));
      assert.match(book, /name="Pages 1-3"/);
      // Number, revenue and change of 90 branches.
      const values = sheetsIn(only(result)).flat(2);
      assert.equal(values.filter((value) => typeof value === 'number').length, 270);
      // Cells hold the bare value: what reads “90,190.50” in the text is 90190.5 here.
      assert.match(sheet, /<v>90190.5<\/v>[^]*<v>0.905<\/v>/);
    },
  },
  {
    name: 'another program adds up the sheet’s cells',
    method: 'to-xlsx',
    document: longTable,
    judge: async (result) => {
      const rows = (await converted(only(result), 'xlsx', 'csv'))
        .toString()
        .split('\n')
        .map((row) => row.split(','));
      // Only rows whose first cell has exactly four digits are added up, which leaves out heads
      // and other text. They run from 1001 to 1090, so the sum is 90 × 1000 and 1 + 2 + … + 90 =
      // 4095.
      const sum = rows.reduce((all, row) => all + (/^\d{4}$/.test(row[0] ?? '') ? Number(row[0]) : 0), 0);
      assert.equal(sum, 90 * 1000 + 4095);
    },
  },
  {
    name: 'pages become slides with their text in place',
    method: 'to-pptx',
    document: longTable,
    judge: async (result) => {
      const parts = partsOf(only(result));
      assert.equal(Object.keys(parts).filter((name) => /^ppt\/slides\/slide\d+\.xml$/.test(name)).length, 3);
      assert.match(parts['ppt/slides/slide1.xml'] ?? '', /Yearly report/);
      const shown = text(await converted(only(result), 'pptx', 'pdf'));
      assert.match(shown, /Yearly report[^]*Branch 1\b[^]*Page 1 of 3[^]*ends the report/);
    },
  },
  {
    name: 'each word of an invoice stands on the sheet of its page, and only amounts are numbers',
    method: 'to-xlsx',
    document: twoPageInvoice,
    judge: (result) => {
      const [first, second, ...others] = sheetsIn(only(result));
      // Reference, phone and date consist of digits too, but have to stay text: as a number,
      // “004711” would lose its zeros. Weights and prices come without quotes, as real numbers.
      assert.deepEqual(first, [
        ['Marsh & Sons, Harbour Street 4'],
        ['Reference', '004711'],
        ['Phone', '0117 496 0123'],
        ['Date', '12.03.2026'],
        ['Item', 'Weight in kg', 'Price'],
        ['Chair', 4, 129.5],
        ['Desk lamp', 10, 24.99],
        ['Total', 154.49],
        ['All prices are without the tax that the country of our customer asks for.'],
      ]);
      // A single row isn't enough for columns here, so its two words share one cell with two
      // blanks between them. The empty list at the end rules out a third sheet.
      assert.deepEqual([second, others], [[['Marsh & Sons, Harbour Street 4'], ['Paid by  Helen Marsh']], []]);
    },
  },
  ...(
    [
      ['a text that is struck through', struckText, 'Town Hall, Half-day'],
      ['letters that a font only numbers', numberedText, 'confirmed 18–20 May'],
      [
        'a small letter at the number of its capital',
        () => converted(wordFile(paragraph(`<w:t>${COUNTED}</w:t>`)), 'docx', 'pdf'),
        COUNTED,
      ],
    ] as const
  ).map(([what, document, shown]): MethodCase => ({
    name: `no sheet loses ${what}`,
    method: 'to-xlsx',
    document,
    // One sheet with one row and one cell: the text must neither be lost nor fall apart into
    // several cells.
    judge: (result) => assert.deepEqual(sheetsIn(only(result)), [[[shown]]]),
  })),
  {
    name: 'what stands apart between a few drawn lines has cells of its own',
    method: 'to-xlsx',
    document: () =>
      drawnDocument([
        {
          texts: [
            ...textRows([55, 110, 300, 350, 415], 112, [
              ['AZ-15', 'White tile, 15 x 15 cm', '42', '18.75', '787.50'],
              ['AZ-90', 'Glue', '14', '11.20', '156.80'],
            ]),
            ...textRows([300, 350], 148, [
              ['Tax', '198.30'],
              ['Sum', '1142.60'],
              ['Paid', '100.00'],
            ]),
          ],
          lines: [...grid([50, 410, 480], 100, 2), ...grid([50, 410, 480], 132, 1, 60)],
        },
      ]),
    judge: (result) => {
      // The last three rows have two cells each, because sheetsIn leaves out the empty ones before
      // them. What matters is that name and amount are apart and the amounts are numbers.
      assert.deepEqual(sheetsIn(only(result)), [
        [
          ['AZ-15', 'White tile, 15 x 15 cm', 42, 18.75, 787.5],
          ['AZ-90', 'Glue', 14, 11.2, 156.8],
          ['Tax', 198.3],
          ['Sum', 1142.6],
          ['Paid', 100],
        ],
      ]);
    },
  },
  {
    name: 'the mark of a note is no digit of the amount before it',
    method: 'to-xlsx',
    document: () =>
      drawnDocument([
        {
          texts: [
            ...textRows([50, 200, 300], 100, [
              ['Item', 'Weight', 'Price'],
              ['Chair', '4', '500'],
              ['Desk lamp', '10', '250'],
              ['Sofa', '90', '800'],
            ]),
            [317, 112, '1', 6],
          ],
        },
      ]),
    judge: (result) => {
      const [rows = []] = sheetsIn(only(result));
      // The small 1 has to come back as a raised one, which makes the cell a text. Read as a digit
      // it would turn the price into 5001. The other prices remain numbers.
      assert.deepEqual(rows.slice(1), [
        ['Chair', 4, '500¹'],
        ['Desk lamp', 10, 250],
        ['Sofa', 90, 800],
      ]);
    },
  },
  ...(['to-docx', 'to-xlsx', 'to-pptx'] as const).map((method): MethodCase => ({
    name: 'a protected document is refused with what to do',
    method,
    document: async () => protectedDocument(await report()),
    refusal: /protected with a password. Remove/,
  })),
  ...(['to-docx', 'to-xlsx', 'to-pptx'] as const).map((method): MethodCase => ({
    name: 'title and author stay those of the document',
    method,
    document: report,
    judge: (result) => {
      const { 'docProps/core.xml': properties = '' } = partsOf(only(result));
      assert.match(properties, /<dc:title>Übersicht &amp; &lt;Größe&gt;<[^]*<dc:creator>José Ñandú</);
    },
  })),
  {
    name: 'a sentence goes on over the end of a line and of a page',
    method: 'to-docx',
    document: survey,
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      // Cuts the document at the ends of its paragraphs and drops all tags, so a sentence is found
      // only if it lies within one paragraph.
      const paragraphs = body.split('</w:p>').map((each) => each.replace(/<[^>]+>/g, ''));
      // The first is divided by a hyphen at the end of a line, the second by the end of the page.
      // The mark for the hyphen is a tag and vanishes with the others, which leaves “harbour”
      // whole.
      for (const sentence of [/the harbour master/, /first page ends on the next/]) {
        assert(
          paragraphs.some((each) => sentence.test(each)),
          `${sentence} is torn`,
        );
      }
      // The printed hyphen has to become one that Word shows only where a line ends, as the word
      // may now stand in the middle of one.
      assert.match(body, /har<\/w:t><w:softHyphen\/>/);
    },
  },
  {
    name: 'text below a head with a line flows, and a note on its ground with it',
    method: 'to-docx',
    document: () =>
      drawnDocument(
        [1, 2].map((page) => ({
          texts: [
            [260, 50, 'Rules of the harbour'],
            ...textRows([60], 100, Array<string[]>(4).fill([`${PROSE} ${page}`])),
            ...textRows([70], 220, [['Note: the quay is closed in winter,'], ['from November to March.']]),
            ...textRows([60], 280, Array<string[]>(4).fill([`${PROSE} ${page}`])),
          ],
          lines: [[60, 56, 540, 56]],
          grounds: [[60, 205, 540, 245]],
        })),
      ),
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      // A text box keeps its place on the page and doesn't move with the text around it, so none
      // may be left.
      assert.doesNotMatch(body, /<wps:txbx>/);
      // One shaded cell for the note of each page. The pattern can't run past the end of a cell,
      // so color and text must belong to the same one.
      assert.equal(body.match(/<w:tc>(?:(?!<\/w:tc>).)*w:fill="cccccc"(?:(?!<\/w:tc>).)*Note: /g)?.length, 2);
    },
  },
  {
    name: 'marked words stay marked in Word, and each line to write on stays',
    method: 'to-docx',
    document: () =>
      drawnDocument([
        {
          texts: [[80, 100, 'Please sign below']],
          grounds: [[79, 89, 162, 103]],
          lines: [150, 180, 210].map((y) => [80, y, 400, y] as const),
        },
      ]),
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      // The shade belongs to the properties of the run, so it lies behind the words and not across
      // the whole paragraph.
      assert.match(body, /<w:shd [^>]*w:fill="cccccc"[^>]*\/><\/w:rPr><w:t [^>]*>Please sign below/);
      // Without a line between them, neighbours with the same border have only one.
      assert.equal(body.match(/<w:between w:val="single"/g)?.length, 3);
    },
  },
  {
    name: 'a letter flows although marks to fold it at stand beside it, and text keeps its height in tall cells',
    method: 'to-docx',
    // The line from 10 to 16 is the mark to fold at, far to the left of the text, which begins at
    // 80.
    document: () =>
      drawnDocument([
        {
          texts: [
            [80, 100, 'Dear Helen Marsh,'],
            ...textRows([85, 285], 250, [['Berth by the old quay', '']]),
            ...textRows([85, 285], 274, [['with water and power', '129.50']]),
          ],
          lines: [[10, 298, 16, 298], ...grid([80, 280, 400], 232, 1, 60)],
        },
      ]),
    judge: (result) => {
      const parts = partsOf(only(result));
      const body = parts['word/document.xml'] ?? '';
      // The amount has to stand inside the table, so the cells weren't taken for loose text
      // between lines.
      assert.match(body, /<w:tbl>(?:(?!<\/w:tbl>).)*129\.50/);
      assert.doesNotMatch(body, /<wps:txbx>|<w:vAlign w:val="bottom"/);
      // The marks are drawn with the head of the page.
      assert(Object.entries(parts).some(([name, part]) => /header\d+\.xml$/.test(name) && part.includes('<pic:pic')));
    },
  },
  {
    name: 'letters that only their own font can write are drawn',
    method: 'to-docx',
    document: () => stampedContract('Helen Marsh', 'Harbour Office'),
    judge: (result) => {
      const parts = partsOf(only(result));
      // These codes have no agreed meaning: what they look like depends on the font, so in Word
      // they would show as boxes or as other signs.
      assert.doesNotMatch(parts['word/document.xml'] ?? '', /[\uE000-\uF8FF]/);
      // They lie on the page's ground, as the stamp does.
      assert(Object.keys(parts).some((name) => name.startsWith('word/media/')));
    },
  },
  {
    name: 'what is ticked or chosen in a form stays so',
    method: 'to-docx',
    document: () => tickedForm(['By letter', 'By phone'], ['Rent', 'Buy']),
    judge: (result) => {
      const body = partsOf(only(result))['word/document.xml'] ?? '';
      // The first entry of each pair is ticked or chosen and the second is not, so the pattern
      // fails if a state is lost or if both are shown alike.
      assert.match(body.replace(/<[^>]+>/g, ''), /☒ *By letter.*☐ *By phone.*◉ *Rent.*◯ *Buy/);
    },
  },
  {
    name: 'what runs up along the edge of a page still does, and is read aloud',
    method: 'to-docx',
    document: () =>
      drawnDocument([
        { texts: [[80, 80, 'Power of attorney for Helen Marsh']], turned: [[20, 600, 'Form 17, Harbour Office']] },
      ]),
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      // Screen readers speak this description, which makes the turned words available even though
      // they are part of a drawing.
      assert.match(body, /<wp:docPr [^>]*descr="Form 17, Harbour Office"/);
    },
  },
  {
    name: 'a page keeps its words, although all of them run aslant',
    method: 'to-docx',
    document: () => drawnDocument([{ texts: [], aslant: [[150, 500, 'Only a draft', 40]] }]),
    judge: (result) => assert.match(partsOf(only(result))['word/document.xml'] ?? '', /Only a draft/),
  },
  {
    name: 'a logo stays beside its heading, although a line runs along its foot',
    method: 'to-docx',
    document: () =>
      drawnDocument([
        {
          logos: [[50, 60, 110, 85]],
          texts: [[130, 78, 'All that one needs to know of the harbour', 16]],
          lines: [[50, 84.5, 545, 84.5]],
        },
      ]),
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      // The picture has to come before the heading in the body itself. Drawn with the line into
      // the ground of the page, it would not be found here.
      assert.match(body, /<pic:pic.*All that one needs to know of the harbour/);
    },
  },
  {
    name: 'a form keeps its boxes to tick and its lines to write on',
    method: 'to-docx',
    document: () => {
      const rows = [100, 120, 140, 180];
      // Each box is a grid of a single cell, 9 by 9, which begins 8 above the line of its text.
      // The larger step from 140 to 180 leaves space for the line to write on at 160.
      const boxes = rows.flatMap((y) => grid([50, 59], y - 8, 1, 9));
      return drawnDocument([
        {
          texts: rows.map((y, index) => [64, y, `May sell the part ${index + 1}`]),
          lines: [...boxes, [50, 160, 500, 160]],
        },
      ]);
    },
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      const paragraphs = body.split('</w:p>').map((each) => each.replace(/<[^>]+>/g, ''));
      // The four drawn squares have to turn into signs at the beginning of their lines, not into
      // tables.
      assert.equal(paragraphs.filter((each) => /^☐ *May sell/.test(each)).length, 4);
      // The line to write on becomes the lower border of a paragraph, and it has to stay between
      // the third and the fourth entry.
      assert.match(body, /part 3.*<w:pBdr>(?:(?!<\/w:pBdr>).)*<w:bottom w:val="single".*part 4/);
    },
  },
  {
    name: 'each word of a letter and of a table of contents stands once, in its place',
    method: 'to-docx',
    document: () =>
      drawnDocument([
        {
          texts: [
            [50, 80, 'Helen Marsh'],
            [470, 80, '7 June 2026'],
            [50, 94, '12 Harbour Road'],
            [50, 108, 'Bristol'],
            [50, 160, 'Contents'],
            [50, 180, `Introduction ${'. '.repeat(60)}`],
            [515, 180, '1'],
            [50, 194, `Prices ${'. '.repeat(64)}`],
            [515, 194, '17'],
          ],
        },
      ]),
    judge: (result) => {
      const { 'word/document.xml': body = '' } = partsOf(only(result));
      // Tabs are made visible before the other tags go, so that each line shows where its columns
      // part.
      const lines = body.split('</w:p>').map((each) => each.replace(/<w:tab\/>/g, '|').replace(/<[^>]+>/g, ''));
      // Whole lines are compared, so a word that came twice or in another place would show. The
      // printed dots must be gone from the text.
      assert.deepEqual(lines.filter(Boolean), [
        'Helen Marsh|7 June 2026',
        '12 Harbour Road',
        'Bristol',
        'Contents',
        'Introduction|1',
        'Prices|17',
      ]);
      // Word draws the dots itself up to the tab stop, and they fit again when the text before
      // them changes.
      assert.match(body, /w:leader="dot"/);
    },
  },
];

/** Two full pages. */
function survey(): Promise<Buffer> {
  // All lines are about equally long, so none of them looks like the end of a paragraph by its
  // length.
  const filling = Array.from(
    { length: 48 },
    () =>
      'that is due for this year was paid in time by the owners of all large ships which lie in the harbour, and so all',
  );
  const first =
    'In spring, the survey of the quay, which had been put off twice because of the weather, was led by the har-';
  // Goes on with the word that the first line breaks off at its hyphen.
  const second =
    'bour master. In the same year, the large crane went to the other side of the old quay, where it stood, and all';
  // Ends without a full stop in the middle of a sentence, which the first line of the next page
  // carries on.
  const last =
    'that is due for the next year will be paid then as well. The long sentence with which the first page ends on';
  const next =
    'the next one is as long as the others, and it says that the owners of the ships in the harbour know it, and all';
  const page = (lines: readonly string[]) => ({
    texts: textRows(
      [50],
      110,
      lines.map((line) => [line]),
      12,
    ),
  });
  // The first page has 2 + 48 + 1 = 51 lines. At 12 points each, from 110 on, the last one stands
  // at 110 + 50 × 12 = 710, near the foot of the page.
  return drawnDocument([page([first, second, ...filling, last]), page([next, ...filling])]);
}
