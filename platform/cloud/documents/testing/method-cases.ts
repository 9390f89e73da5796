/*
 * Defines what a case is and lists the cases for reading, shrinking, redacting, archiving and
 * picturing documents. A case makes its source when `document` is called, names the method and its
 * parameters, and judges the outcome by files, by data or by the error. The judges in the upper
 * half look at a PDF in three ways: the words extracted from it, the brightness of its drawn pages
 * and its unpacked content. Drawn pages are kept in `drawn`, so that comparing page after page
 * doesn't draw the same file again.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { PDFDocument } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { faults, pictures, text, unpacked } from '../../../paxlin/fixtures/judges';
import type { Picture } from '../../../paxlin/fixtures/judges';
import type { MethodName } from '../methods/registry';
import {
  bomb,
  changedDocument,
  closeLines,
  emptyScan,
  layeredScan,
  maskedScan,
  picturedDocument,
  protectedDocument,
  report,
  scannedDocument,
  LETTER,
} from './samples';
import { SECRET, SECRET_BOXES, SECRET_LINE, patternDocument, secretDocument } from './secret-document';

export interface ResultFile {
  name: string;
  bytes: Buffer;
}

/** One real document in and a real result out, judged by programs that had no part in making it. */
export interface MethodCase {
  name: string;
  method: MethodName;
  params?: object;
  /**
   * A function, so that listing the cases makes no document yet.
   */
  document: () => Promise<Buffer>;
  /** Of the document; a PDF when left out. */
  fileName?: string;
  /** Raises what is wrong with the result. */
  judge?: (result: ResultFile[], source: Buffer) => unknown;
  /**
   * For methods that answer with data instead of files, such as `text-bounding-boxes`.
   */
  judgeData?: (data: Record<string, unknown>) => unknown;
  /** What the error says, for a document that has to fail. */
  refusal?: RegExp;
}

/**
 * More than one file is as wrong as none, so this also checks the count for the judges that use
 * it.
 */
const only = (result: ResultFile[]): Buffer => {
  assert.equal(result.length, 1);
  return result[0]?.bytes ?? Buffer.alloc(0);
};

/**
 * Words are runs of letters of whatever script and digits, in lower case; punctuation separates
 * them, and a text without words gives an empty list.
 */
const words = (content: string): string[] => content.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];

/** How many of these words a page's text holds, from 0 to 1. */
function shareOf(lines: string[], content: string): number {
  // Order and number don't matter in the found text, but each repeated wanted word counts: of “a b
  // b c”, a page with “a b” holds 3 of 4, or 0.75. The lines need at least one word, or the
  // division gives no number.
  const found = new Set(words(content));
  const wanted = words(lines.join(' '));
  return wanted.filter((word) => found.has(word)).length / wanted.length;
}

/** Left, top, right and bottom of a word, in points. */
function placeOf(word: string, pdf: Buffer, page: number): number[] {
  // The two dashes stand for standard input and output, so no file has to be written; `-f` and
  // `-l` limit the search to one page.
  const args = ['-bbox', '-f', String(page), '-l', String(page), '-', '-'];
  const found = execFileSync('pdftotext', args, { input: pdf, encoding: 'utf8' });
  // The word has to be given as pdftotext cuts it, with the punctuation attached to it. The first
  // match counts; without one the list is empty.
  const [line = ''] = found.split('\n').filter((entry) => entry.includes(`>${word}<`));
  return [...line.matchAll(/"([\d.]+)"/g)].map((match) => Number(match[1]));
}

/**
 * The key is the buffer object itself, not its content. Judges pass the same object on from check
 * to check, and the pictures can be freed along with it.
 */
const drawn = new WeakMap<Buffer, Picture[]>();

function pagesOf(pdf: Buffer): Picture[] {
  const pages = drawn.get(pdf) ?? pictures(pdf);
  drawn.set(pdf, pages);
  return pages;
}

/** The largest difference of any place of 12 by 12 points, from 0 to 255; boxes are x, y, width, height. */
function difference(a: Buffer, b: Buffer, boxes: (readonly number[])[] = [], page = 0): number {
  const [before, after] = [a, b].map((pdf) => pagesOf(pdf)[page]);
  assert(before && after);
  // Pages of different sizes can't be compared place by place, and a changed size is a failure in
  // itself.
  assert.deepEqual([after.width, after.height], [before.width, before.height]);
  const SIDE = 12;
  let largest = 0;
  // Only whole squares are compared: of a page 595 points wide, 49 squares cover 588, and the rest
  // is left out.
  for (let y = 0; y + SIDE <= before.height; y += SIDE) {
    for (let x = 0; x + SIDE <= before.width; x += SIDE) {
      // A square is left out as soon as it touches a box widened by one point on each side. The
      // box 20, 51, 68, 15 takes out the squares from x 12 to 96 and from y 48 to 72.
      const isHidden = boxes.some(
        ([left = 0, top = 0, width = 0, height = 0]) =>
          x + SIDE > left - 1 && x < left + width + 1 && y + SIDE > top - 1 && y < top + height + 1,
      );
      if (isHidden) continue;
      // Taking the mean of 144 places lets fine changes at the edges of letters pass: a single
      // place that turns from white to black moves it by less than 2.
      const brightness = ({ at }: typeof before): number => {
        let sum = 0;
        for (let dy = 0; dy < SIDE; dy += 1) for (let dx = 0; dx < SIDE; dx += 1) sum += at(x + dx, y + dy)[1];
        return sum / SIDE ** 2;
      };
      largest = Math.max(largest, Math.abs(brightness(before) - brightness(after)));
    }
  }
  return largest;
}

/**
 * The limit itself is still allowed, so 0 asks for equal means in every square compared. Pages are
 * counted from 0 here and from 1 in the message.
 */
function assertLike(source: Buffer, pdf: Buffer, limit: number, boxes: (readonly number[])[] = [], page = 0): void {
  const seen = difference(source, pdf, boxes, page);
  assert(seen <= limit, `page ${page + 1} looks different: ${seen}`);
}

function assertSound(pdf: Buffer): void {
  assert.equal(faults(pdf), '');
}

/**
 * Takes the number of pages and returns the judge. The text is split at form feeds, one page to
 * each piece, and each page has to hold more than 90 % of the letter's words. The limit of 0 makes
 * sure that the added text doesn't show.
 */
const isReadable = (pages: number) => (result: ResultFile[], source: Buffer) => {
  const pdf = only(result);
  assertSound(pdf);
  const found = text(pdf).split('\f');
  for (let page = 0; page < pages; page += 1) {
    const share = shareOf(LETTER, found[page] ?? '');
    assert(share > 0.9, `page ${page + 1}: only ${Math.round(share * 100)} % of the words were read`);
    assertLike(source, pdf, 0, [], page);
  }
};

/**
 * `share` is the part of the source's size that the result must stay below, and `change` the
 * largest difference in brightness: 0.5 and 30 ask for less than half the size.
 */
const isSmaller = (share: number, change: number) => (result: ResultFile[], source: Buffer) => {
  const pdf = only(result);
  assertSound(pdf);
  assert(pdf.length < source.length * share, `${source.length} bytes only became ${pdf.length}`);
  for (let page = 0; page < pagesOf(source).length; page += 1) assertLike(source, pdf, change, [], page);
};

const isArchived = (conformance: string) => (result: ResultFile[], source: Buffer) => {
  const pdf = only(result);
  assertSound(pdf);
  const content = unpacked(pdf);
  // Taking the string apart gives its characters: “1b” becomes part 1 and level B.
  const [part = '', level = ''] = conformance.toUpperCase();
  // The unpacked content is searched as one character per byte, so the title with its umlauts is
  // turned from UTF-8 bytes into the same form first.
  for (const mark of [
    `<pdfaid:part>${part}</pdfaid:part>`,
    `<pdfaid:conformance>${level}</pdfaid:conformance>`,
    '/GTS_PDFA1',
    '/FontFile',
    Buffer.from('<rdf:li xml:lang="x-default">Übersicht &amp; &lt;Größe&gt;</rdf:li>').toString('latin1'),
    '(https://example.com/)',
  ]) {
    assert(content.includes(mark), `${mark} is missing`);
  }
  assert.equal(content.match(/\/Subtype \/Link/g)?.length, 2);
  // The form has to be gone as a form, while the next check still wants its filled-in text on the
  // page.
  assert.doesNotMatch(content, /\/JavaScript|\/AcroForm/);
  assert.match(text(pdf), /Yearly report[^]*Filled in[^]*Second page/);
  assertLike(source, pdf, 40);
};

/** Letters of the secret in every form in which a file may keep them. */
const traces = [SECRET, Buffer.from(SECRET).toString('hex'), Buffer.from(SECRET, 'utf16le').swap16().toString('hex')];

/**
 * The lines are full of letters with marks, which a reader set to the wrong language easily loses.
 * More than 0.8 of the words have to be right: of the eight German ones, one may fail.
 */
const languages: [language: string, line: string][] = [
  ['german', 'Die Größe der Übergabe wird später schriftlich bestätigt'],
  ['french', 'Le reçu du garçon a été envoyé à la société générale'],
  ['spanish', 'El señor Muñoz recibió mañana la información del año'],
  ['italian', 'La società è già stata informata della qualità'],
  ['portuguese', 'A direção não recebeu informações sobre o coração'],
  ['brazilian', 'A direção não recebeu informações sobre o coração'],
  ['dutch', 'De rekening werd vorige week door het kantoor betaald'],
  ['finnish', 'Työntekijä lähetti pöytäkirjan hyvissä ajoin'],
  ['swedish', 'Företaget får ett öppet möte på måndag'],
  ['danish', 'Røde æbler på gården bliver solgt på lørdag'],
  ['norwegian', 'Selskapet sender en ny faktura på lørdag'],
];

/**
 * Each entry has exactly one of `judge`, `judgeData` and `refusal`. Entries that differ only in a
 * value are spread in from a `map`.
 */
export const METHOD_CASES: MethodCase[] = [
  {
    name: 'scans become readable, however they lie',
    method: 'ocr',
    params: { language: 'english', quality: 'high' },
    document: () => scannedDocument([{ slant: 2 }, { sheet: 1, page: 3 }, { sheet: 2 }]),
    judge: (result, source) => {
      // This also makes sure that there is just one sound file before a word is looked up in it.
      isReadable(3)(result, source);
      // Where the picture shows it: on the second page as it is turned.
      const [left = 0, top = 0, right = 0, bottom = 0] = placeOf('October.', only(result), 2);
      // The upper left corner may be off by less than 4 points and the lower right one by less
      // than 8. A word that wasn't found has 0 on all sides and fails here.
      assert(
        Math.hypot(left - 354, top - 61) < 4 && Math.hypot(right - 408, bottom - 73) < 8,
        `${left} ${top} ${right}`,
      );
    },
  },
  ...[layeredScan, maskedScan].map((document): MethodCase => ({
    name: `letters that are a mask are read as sharply as others: ${document.name}`,
    method: 'ocr',
    document,
    judge: isReadable(1),
  })),
  {
    name: 'what a stamp says can be found',
    method: 'ocr',
    params: { language: 'english' },
    document: () => scannedDocument([{ stamp: 'RECEIVED 19 AUG 2026' }]),
    judge: (result) => assert.match(text(only(result)), /RECEIVED\s+19\s+AUG\s+2026/),
  },
  ...languages.map(([language, line]): MethodCase => ({
    name: `text in ${language} is read`,
    method: 'ocr',
    params: { language },
    document: () => scannedDocument([{ lines: [line] }]),
    judge: (result) => assert(shareOf([line], text(only(result))) > 0.8, text(only(result))),
  })),
  {
    name: 'no words are read into the noise of an empty page',
    method: 'ocr',
    params: { language: 'english' },
    document: emptyScan,
    // Spaces and page breaks don't count as words; the message is cut to 200 characters.
    judge: (result) => assert(text(only(result)).trim() === '', text(only(result)).slice(0, 200)),
  },
  {
    name: 'pages with text stay as they are',
    method: 'ocr',
    params: { language: 'english' },
    document: report,
    // The result has to be the same byte for byte, so even saving the file anew would fail.
    judge: (result, source) => assert(only(result).equals(source)),
  },
  {
    name: 'an unknown language is named with the known ones',
    method: 'ocr',
    params: { language: 'klingon' },
    document: () => scannedDocument([{}]),
    refusal: /“klingon”.*english, german/,
  },
  {
    name: 'a name is found in scans, however they lie',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'Margaret Ellison' }] },
    document: () => scannedDocument([{}, { sheet: 1 }, { sheet: 2 }, { page: 2 }]),
    judgeData: ({ textBoxes }) => {
      // One box for each page, in page order. On the second page the text runs upright, so 110 by
      // 16 becomes 16 by 110.
      const expected = [
        [54, 85, 110, 16],
        [321, 55, 16, 110],
        [432, 322, 110, 16],
        [54, 85, 110, 16],
      ];
      // Empty boxes and those with a minus sign aren't matched, so they would show up as a wrong
      // count.
      const found = JSON.stringify(textBoxes).match(/(?<="boundingBox":)\[[^\]-]+\]/g) ?? [];
      const boxes = found.map((box) => JSON.parse(box) as number[]);
      // The place in the list is taken as the page, so a second box on one page shifts those after
      // it.
      const isNear = boxes.every((box, page) =>
        // Releases of Tesseract place letters a little differently.
        box.every((side, at) => Math.abs(side - (expected[page]?.[at] ?? 0)) < 7),
      );
      // The count is needed too, since `every` is true for an empty list.
      assert(boxes.length === expected.length && isNear, found.join(' '));
    },
  },
  ...(
    [
      ['web', 0.5, 30],
      ['print', 0.95, 20],
      ['archive', 0.99, 0],
      ['minimal-file-size', 0.2, 45],
      ['mixed-raster-content', 0.4, 45],
    ] as const
  ).map(([profile, share, change]): MethodCase => ({
    name: `“${profile}” makes a file smaller that looks the same`,
    method: 'optimize',
    params: { profile },
    document: picturedDocument,
    judge: isSmaller(share, change),
  })),
  {
    name: 'a file that can’t be packed any better still shows its first page sooner in a browser',
    method: 'optimize',
    document: async () => {
      const document = await PDFDocument.create();
      document.addPage();
      // Random bytes can't be compressed, so the size leaves nothing to gain.
      await document.attach(randomBytes(400_000), 'values.bin');
      return Buffer.from(await document.save());
    },
    // This mark belongs to the first object of a file arranged for the web, so it has to stand
    // near the start.
    judge: (result) => assert.match(only(result).toString('latin1', 0, 200), /\/Linearized/),
  },
  {
    name: 'a secret is gone from everywhere, and nothing else',
    method: 'redact',
    params: { redactions: SECRET_BOXES },
    document: secretDocument,
    judge: (result, source) => {
      const pdf = only(result);
      assertSound(pdf);
      // The secret stays where the second page shows it.
      const [first = '', second = ''] = text(pdf).split('\f');
      // Even the first three letters may not stay, in case only part of the secret was removed.
      assert.doesNotMatch(first, /SEC/);
      assert.match(first, /Left[^]*other value/);
      assert.match(second, new RegExp(`Left ${SECRET} right[^]*Stamp ${SECRET} end`));
      // The traces are compared in lower case, as hex digits may be written either way.
      const shown = unpacked(pdf)
        .split('\n')
        .filter((line) => traces.some((trace) => line.toLowerCase().includes(trace.toLowerCase())));
      // These two lines match the two places where the second page still shows the secret; a third
      // would be a copy left somewhere else.
      assert.equal(shown.length, 2, shown.join('\n'));
      assert(!unpacked(pdf).includes(SECRET_LINE));
      assert.doesNotMatch(unpacked(pdf), /invoice\.xml/);
      // The answer to a removed comment goes with it; each program draws the ends of a marked passage in its own way.
      const others = [
        [295, 175, 30, 30],
        [30, 120, 20, 25],
        [190, 120, 20, 25],
      ];
      assertLike(source, pdf, 30, [...SECRET_BOXES.map(({ boundingBox }) => boundingBox), ...others]);
      // The second page has no redaction, so its limit is much lower than that of the first.
      assertLike(source, pdf, 5, [[15, 325, 160, 30]], 1);
    },
  },
  {
    name: 'a pattern keeps no secret beneath the black',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [100, 180, 100, 30] }] },
    document: patternDocument,
    judge: (result, source) => {
      // The secret has to be found in the source in this way first, or not finding it in the
      // result would prove nothing.
      assert(unpacked(source).includes(SECRET));
      assert(!unpacked(only(result)).includes(SECRET));
    },
  },
  {
    name: 'a box takes nothing of the line above, nor of what lies behind',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [20, 51, 68, 15] }] },
    document: () => closeLines('Paying a gypsy', 'Mary Ellison lives here'),
    judge: (result, source) => {
      assert.match(text(only(result)), /Paying a gypsy\s+lives here/);
      // Outside the box, only the slightest change is allowed, so a line above that lost its lower
      // edges would be noticed.
      assertLike(source, only(result), 5, [[20, 51, 68, 15]]);
    },
  },
  {
    name: 'an older version of the file is gone as well',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [52, 35, 100, 20] }] },
    document: () => changedDocument('Price OLDPRICE', 'Price NEWPRICE'),
    judge: (result) => {
      // Neither price may be left in the unpacked file, whichever version it came from.
      assert.doesNotMatch(unpacked(only(result)), /(OLD|NEW)PRICE/);
      assert.match(text(only(result)), /Price/);
    },
  },
  {
    name: 'the title of a scan keeps no name that was hidden in its picture',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [54, 85, 110, 16] }] },
    document: async () => {
      const document = await PDFDocument.load(await scannedDocument([{}]));
      document.setTitle('Letter to Margaret Ellison');
      return Buffer.from(await document.save());
    },
    // The redaction gives only a place in the picture, no words, and yet the name in the title has
    // to become a single block.
    judge: async (result) => assert.equal((await PDFDocument.load(only(result))).getTitle(), 'Letter to █'),
  },
  {
    name: 'a page that isn’t there is named',
    method: 'redact',
    params: { redactions: [{ pageIndex: 4, boundingBox: [0, 0, 9, 9] }] },
    document: report,
    refusal: /no page 5/,
  },
  ...['1b', '2b', '3b'].map((conformance): MethodCase => ({
    name: `PDF/A-${conformance} keeps text, links and properties`,
    method: 'to-pdfa',
    params: { conformance },
    document: report,
    judge: isArchived(conformance),
  })),
  {
    name: 'pages become pictures in page order',
    method: 'to-png',
    params: { pageRange: '3, 1–2, 9' },
    // The range is out of order, uses a long dash and names a page 9 that doesn't exist. Expected
    // are pages 1 to 3, with neither page 4 nor an error.
    document: () => scannedDocument([{}, { page: 1 }, {}, {}]),
    judge: async (result) => {
      assert.deepEqual(
        result.map(({ name }) => name),
        ['document_page1.png', 'document_page2.png', 'document_page3.png'],
      );
      // The second page is the only upright one, so its size shows that each name belongs to the
      // right picture.
      const sizes = await Promise.all(result.map(async ({ bytes }) => sharp(bytes).metadata()));
      assert.deepEqual(
        sizes.map(({ format, width, height }) => `${format} ${width}x${height}`),
        ['png 1241x877', 'png 877x1241', 'png 1241x877'],
      );
    },
  },
  {
    name: 'a single page is one picture, with what its fields show',
    method: 'to-jpeg',
    params: { pageRange: 1 },
    document: secretDocument,
    judge: async (result, source) => {
      assert.equal(result[0]?.name, 'document_page1.jpeg');
      // Scaled to 400 by 400, the picture can be asked with the same coordinates as the drawn
      // source.
      const { data, info } = await sharp(only(result))
        .resize(400, 400)
        .greyscale()
        .raw()
        .toBuffer({ resolveWithObject: true });
      // The raw data lies row by row with `channels` values for each pixel; a place outside it
      // counts as white.
      const dark = (x: number, y: number) => (data[(y * info.width + x) * info.channels] ?? 255) < 128;
      const [page] = pictures(source);
      // Row 340 is searched from x 252 to 331. One dark place is enough, but the source has to
      // have one as well, or the check would say nothing about the field.
      const field = Array.from({ length: 80 }, (_, x) => x + 252);
      assert(page && field.some((x) => dark(x, 340)) && field.some((x) => page.at(x, 340)[0] < 128));
    },
  },
  ...(['ocr', 'optimize', 'redact', 'to-pdfa', 'to-png'] as const).map((method): MethodCase => ({
    name: 'a protected document is refused with what to do',
    method,
    params: method === 'redact' ? { redactions: SECRET_BOXES } : {},
    // The report itself is taken by other cases without a password, so the refusal here comes from
    // the protection.
    document: async () => protectedDocument(await report()),
    refusal: /protected with a password. Remove/,
  })),
  ...(['ocr', 'optimize', 'redact', 'to-pdfa', 'to-png'] as const).map((method): MethodCase => ({
    name: 'a document without an end ends in time',
    method,
    params: method === 'redact' ? { redactions: SECRET_BOXES } : {},
    document: bomb,
    refusal: /took longer|broke off|damaged|too large/,
  })),
];
