import { PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { quarterTurn } from '../layers';
import type { Matrix } from '../layers';
import { imageOf } from '../pictures/drawing';
import { touches } from '../redaction/regions';
import type { Box, Picture } from '../pdfium';
import { flatPicture } from './page-image';
import { checkedNumbers } from './checked-numbers';
import { runTesseract, turnedBack } from './tesseract';
import type { Reading, Word } from './tesseract';

/** Tesseract's ways of dividing a page: in columns, once it knows which way up it is, or in words wherever they stand. */
const [COLUMNS, SCATTERED] = ['1', '11'];
/**
 * How sure Tesseract has to be of a word, in percent. Single words are often drawings, and in a line a doubtful word is
 * better than a gap.
 */
const [SURE_IN_LINE, SURE_ALONE] = [40, 60];
/** What a letter's soft edge reaches out of its word, in dots. */
const EDGE = 4;
/** Fewer dark dots are dirt. */
const [MIN_DARK, DARK] = [150, 128];
/** Of 255. Paper and JPEG differ by less, and Tesseract reads hundreds of words into a page of nothing else. */
const FAINTEST = 14;
/** The part of a word's place that another has to fill to stand for it. */
const MOST = 0.7;
const MEANINGFUL = /[\p{L}\p{N}]/u;
/** How wide the letters of a word are drawn, and the word itself. */
const WRITTEN = /(\S+) Tz \[ <([\da-f]*)> \] TJ/gi;
const PLACED = /(\S+) (\S+) \S+ \S+ \S+ \S+ Tm/g;

export interface WordLayer {
  /** A page with nothing but invisible words. */
  document: PDFDocument;
  /** Lead from there to the picture, in points with y upwards. */
  toPicture: Matrix[];
}

/**
 * Reads a picture twice, since Tesseract misreads or leaves out what fits no column, such as an address beside a logo:
 * the second time it looks for single words where the first is sure of none.
 */
export async function readWords(
  picture: Picture,
  dpi: number,
  language: string,
  marksDoubt: boolean,
): Promise<WordLayer[]> {
  if (isEmpty(picture)) return [];
  const columns = await runTesseract(picture, dpi, language, COLUMNS);
  const turns = turnsOf(columns.content);
  const rest = withoutWords(picture, columns.words.filter(isSure(SURE_IN_LINE)));
  const upright = rest && (await flatPicture(imageOf(rest).rotate(turns * 90)));
  // Among many languages there is always one to which a drawing is a word, and digits are the same in all.
  const [oneLanguage = language] = language.split('+');
  const scattered = upright && (await runTesseract(upright, dpi, oneLanguage, SCATTERED));
  const found = (scattered?.words ?? [])
    .filter(isSure(SURE_ALONE))
    .map((word) => ({ ...word, box: turnedBack(word.box, turns, picture), written: word }));
  const doubtful = columns.words.filter((word) => !isSure(SURE_IN_LINE)(word));
  const changed = new Map<Word, string>();
  const alone = new Set(found.map(({ written }) => written));
  for (const word of doubtful) {
    const others = found.filter(({ box }) => touches(box, word.box));
    const [other, ...more] = others;
    if (!other) continue;
    const place = around(others.map(({ box }) => box));
    if (!covers(place, word.box)) continue;
    // One word for another stays in its line, where it is also found as a part of a phrase.
    const isSame = more.length === 0 && covers(word.box, place);
    changed.set(word, isSame ? other.text : '');
    if (isSame) alone.delete(other.written);
  }
  const shown = [
    ...columns.words.map((word) => ({ word, text: changed.get(word) ?? word.text, box: word.box })),
    ...found.filter(({ written }) => alone.has(written)).map((word) => ({ ...word, word: word.written })),
  ];
  const numbers = await checkedNumbers(shown, { picture, dpi, turns, language: oneLanguage, marksDoubt });
  writeWords(columns, (word) => numbers.get(word) ?? changed.get(word) ?? word.text);
  if (scattered) writeWords(scattered, (word) => numbers.get(word) ?? (alone.has(word) ? word.text : ''));
  const size: Box = [0, 0, (picture.width * 72) / dpi, (picture.height * 72) / dpi];
  return [
    { document: columns.document, toPicture: [] },
    ...(scattered && alone.size > 0 ? [{ document: scattered.document, toPicture: [quarterTurn(size, turns)] }] : []),
  ];
}

function isEmpty({ data }: Picture): boolean {
  let [darkest, lightest] = [255, 0];
  for (const value of data) {
    if (value < darkest) darkest = value;
    if (value > lightest) lightest = value;
  }
  return lightest - darkest < FAINTEST;
}

const isSure =
  (least: number) =>
  ({ text, confidence }: Word): boolean =>
    confidence >= least && MEANINGFUL.test(text);

/** Writes other words in the same places, or none; the document has them in the order of the table. */
function writeWords({ document, content, words }: Reading, textOf: (word: Word) => string): void {
  let index = 0;
  const changed = content.replace(WRITTEN, (written, stretch: string, letters: string) => {
    const word = words[index++];
    const text = word && textOf(word);
    if (text === word?.text) return written;
    if (!text) return '';
    const other = Buffer.from(`${text} `, 'utf16le').swap16().toString('hex');
    return `${(Number(stretch) * letters.length) / other.length} Tz [ <${other}> ] TJ`;
  });
  const { context } = document;
  document.getPage(0).node.set(PDFName.of('Contents'), context.register(context.flateStream(changed)));
}

const around = (boxes: readonly Box[]): Box => [
  Math.min(...boxes.map(([left]) => left)),
  Math.min(...boxes.map(([, top]) => top)),
  Math.max(...boxes.map(([, , right]) => right)),
  Math.max(...boxes.map(([, , , bottom]) => bottom)),
];

/** Whether one place holds most of another, across and down. */
const covers = (outer: Box, [left, top, right, bottom]: Box): boolean =>
  Math.min(outer[2], right) - Math.max(outer[0], left) > MOST * (right - left) &&
  Math.min(outer[3], bottom) - Math.max(outer[1], top) > MOST * (bottom - top);

/** What is left of a picture when these words are painted over, if that is more than dirt. */
function withoutWords({ data, width, height, stride }: Picture, words: readonly Word[]): Picture | undefined {
  const rest = Buffer.from(data);
  for (const { box } of words) {
    const [left, top] = [Math.max(0, box[0] - EDGE), Math.max(0, box[1] - EDGE)];
    const [right, bottom] = [Math.min(width, box[2] + EDGE), Math.min(height, box[3] + EDGE)];
    for (let row = top; row < bottom; row += 1) rest.fill(255, row * stride + left, row * stride + right);
  }
  let dark = 0;
  for (const value of rest) if (value < DARK) dark += 1;
  return dark < MIN_DARK ? undefined : { data: rest, width, height, stride, channels: 1 };
}

/** By how many quarters, clockwise, the picture has to be turned for most of its lines to stand upright. */
function turnsOf(content: string): number {
  const counts = [0, 0, 0, 0];
  for (const [, cos, sin] of content.matchAll(PLACED)) {
    const turns = (Math.round(Math.atan2(Number(sin), Number(cos)) / (Math.PI / 2)) + 4) % 4;
    counts[turns] = (counts[turns] ?? 0) + 1;
  }
  return counts.indexOf(Math.max(...counts));
}
