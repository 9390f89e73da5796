import { PDFDocument, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import { quarterTurn } from '../layers';
import type { Matrix } from '../layers';
import { imageOf } from '../pictures/drawing';
import type { Box, Picture } from '../pdfium';
import { around, heightOf, holds, near, overlapAcross, overlapDown, sizeOf, widthOf } from '../area';
import type { Area } from '../area';
import { median } from '../usual-values';
import { withBullets } from './bullets';
import { checkedWords, isDoubtful } from './checked-words';
import { marked, withDoubts } from './doubts';
import { cleanPicture, shadesOf } from './clean-picture';
import { withEvenLight } from './even-light';
import { looseLines } from './loose-lines';
import { withOwnLetters } from './own-letters';
import { cutOut, flatPicture, inWhole, scaled } from './picture-parts';
import { spotsIn } from './spots';
import type { Spot } from './spots';
import { useOfPage } from './readable-page';
import { isBeside, linesIn, runTesseract } from './tesseract';
import type { Word } from './tesseract';
import { textLayer } from './text-layer';
import { turnedWords } from './turned-words';
import { looksOf } from './word-looks';

/**
 * How sure Tesseract has to be of a word, in percent. Single words are often drawings, and in a line a doubtful word is
 * better than a gap.
 */
const SURE_IN_LINE = 40;
const SURE_ALONE = 60;
/** The same of the surest word in a line, of one or two signs alone, and of a short word beside others. */
const SURE_OF_LINE = 65;
const SURE_OF_SIGN = 85;
const SURE_OF_SHORT = 50;
/** How many words may be doubtful, and the share of a page's, before it is read with the list of words: that takes longer. */
const FEWEST_DOUBTFUL = 10;
const MOST_DOUBTFUL = 0.05;
/** Of 255. Paper and JPEG differ by less, and Tesseract reads hundreds of words into a page of nothing else. */
const FAINTEST = 14;
/** How far the dots of rough paper are from its shade. */
const GRAIN = 24;
/** The share of its height that two words of one row share. */
const MOST = 0.7;
/** What belongs to a letter, of 255. */
const INK = 170;
/** The share of a drawing that is dark. */
const LEAST_INK = 0.25;
/** An accent, a dot, or where a stroke is broken. */
const MOST_SPOTS = 3;
/** How high a large initial is in heights of the letters behind it, and how high these are at least beside it. */
const INITIAL = 2.2;
const LOWEST = 0.2;
/** In heights of its words, how far those of a bent row stand above or below each other, and how many tell that. */
const BENT = 0.1;
const LEAST_STEPS = 3;
/** Fewer dots are a part of the sentence. */
const LEAST_DOTS = 5;
/** By how much larger letters are made smaller, and how high they still are then, in dots. */
const LARGE = 3;
const LEAST_LARGE = 30;
const MEANINGFUL = /[\p{L}\p{N}]/u;
/** Words that are upside down are less certain, of 100. */
const SURE_OF_TURN = 70;
/** How Tesseract's documents place a word. */
const PLACED = /(\S+) (\S+) \S+ \S+ \S+ \S+ Tm/g;

export interface WordLayer {
  /** A page with nothing but invisible words, and the lines that were drawn, for those who look for tables. */
  document: PDFDocument;
  /** By how much its lines still go down. */
  slope: number;
  /** Leads from there to the picture, in points with y upwards. */
  toPicture: Matrix;
}

interface Purpose {
  dpi: number;
  model: string;
  /** Whether a question mark follows numbers that stay doubtful. */
  marksDoubt: boolean;
  isConverted: boolean;
  /** Whether the words are written anew, so that they have to be certain. */
  isAnew: boolean;
}

/** What a picture says: first what stands upright in most of it, then what doesn't; nothing if it is empty. */
export async function readWords(
  photographed: Picture,
  { dpi, model, marksDoubt, isConverted, isAnew }: Purpose,
): Promise<WordLayer[]> {
  if (isEmpty(photographed)) return [];
  const scan = withEvenLight(photographed);
  let { picture, lines } = cleanPicture(scan);
  let page = await runTesseract([picture], dpi, model, 'columns');
  let turns = await turnsOf(page.document, page.words.flat());
  let upright = scan;
  // Which way up lines stand that run down the page, Tesseract often mistakes: doubtful words are read the other way too.
  for (const other of turns === 0 ? [] : [turns, (turns + 2) % 4]) {
    if (other !== turns && certaintyOf(page.words.flat()) > SURE_OF_TURN) break;
    const turned = await flatPicture(imageOf(scan).rotate(other * 90));
    const clean = cleanPicture(turned);
    const again = await runTesseract([clean.picture], dpi, model, 'upright columns');
    if (other !== turns && certaintyOf(again.words.flat()) <= certaintyOf(page.words.flat())) break;
    [turns, upright, page, { picture, lines }] = [other, turned, again, clean];
  }
  const doubtful = page.words.flat().filter(isDoubtful).length;
  if (turns === 0 && doubtful > Math.max(FEWEST_DOUBTFUL, MOST_DOUBTFUL * page.words.flat().length))
    page = await runTesseract([picture], dpi, model, 'upright columns');
  const spots = spotsIn(picture, INK);
  const read = withOwnLetters(page.words.flat().filter(isLevel), spots);
  const found = await withLooseWords(read, spots, picture, dpi, model, marksDoubt);
  // Who searches must find all, who works with the result wants no doubtful word.
  const all = marksDoubt ? found : await withPaleWords(found, upright, dpi, model);
  const others = isConverted ? [] : await turnedWords(picture, spots, all, dpi, model);
  const own = all.filter((word) => !others.some(({ places }) => isCovered(word, places)));
  const checked = await checkedWords(withDots(own.map((word) => withSingleFigure(word, spots))), {
    picture,
    dpi,
    model,
    marksDoubt,
  });
  const words = marksDoubt
    ? withDoubts(withBullets(withLeaders(withoutDrawings(checked, spots), spots), spots), spots)
    : checked;
  const use = isAnew ? useOfPage(words, spots, lines, photographed) : 'Found';
  // Nobody sees where hidden words stand: those of a row lie at one height, however bent the paper was.
  const shown = marksDoubt ? marked(words, spots, use) : words;
  const looks = looksOf(use === 'Hidden' ? withRows(shown) : shown, picture, spots);
  const whole: Box = [0, 0, (scan.width * 72) / dpi, (scan.height * 72) / dpi];
  const drawn = isConverted && use !== 'Doubtful' ? lines : [];
  const layers = [
    {
      document: await textLayer(page.document, looks, drawn, dpi, use),
      slope: looks.slope,
      toPicture: quarterTurn(whole, turns),
    },
  ];
  for (const other of others) {
    const turned = looksOf(other.words, other.picture, spotsIn(other.picture, INK));
    layers.push({
      document: await textLayer(other.document, turned, [], dpi, use),
      slope: turned.slope,
      toPicture: quarterTurn(whole, (turns + other.turns) % 4),
    });
  }
  return layers;
}

const touches = (word: Area, other: Area): boolean => overlapAcross(word, other) > 0 && overlapDown(word, other) > 0;

/** Whether these words stand for all of another, not only for its comma. */
const isCovered = (word: Word, others: readonly Area[]): boolean =>
  others.reduce((sum, other) => sum + (touches(word, other) ? overlapAcross(word, other) : 0), 0) > widthOf(word) / 2;

function isEmpty({ data }: Picture): boolean {
  let darkest = 255;
  let lightest = 0;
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

/** Several letters are wider than high, if their line doesn't run down the page. */
const isLevel = (word: Word): boolean => word.text.length < 3 || widthOf(word) > heightOf(word);

/**
 * A word of two letters that holds dozens of spots is several lines, misread as one, or a drawing; and beside a large initial,
 * the other letters seem to be dirt.
 */
function isWhole(word: Word, spots: readonly Spot[]): boolean {
  const [first, ...others] = spots.filter((spot) => holds(word, spot)).sort((a, b) => a.x0 - b.x0);
  const highest = first ? heightOf(first) : 0;
  // Neither dots nor accents.
  const letters = others.map(heightOf).filter((height) => height > LOWEST * highest);
  const isInitial = letters.length > 1 && highest > INITIAL * median(letters);
  return !isInitial && others.length <= MOST_SPOTS * word.text.length;
}

/**
 * Tesseract leaves out or misreads what fits no column, such as the numbers of a list or small text between large rows:
 * what it isn't sure of is read line by line.
 */
async function withLooseWords(
  words: readonly Word[],
  all: readonly Spot[],
  picture: Picture,
  dpi: number,
  model: string,
  marksDoubt: boolean,
): Promise<Word[]> {
  const sure = words.filter((word) => isSure(SURE_IN_LINE)(word) && isWhole(word, all));
  const spots = all.filter((spot) => !sure.some((word) => holds(word, spot)));
  const lines = looseLines(spots);
  if (lines.length === 0) return [...words];
  const { words: found } = await runTesseract(
    lines.map((line) => cutOut(picture, line)),
    dpi,
    model,
    'line',
  );
  const loose = found.flatMap((line, index) =>
    line
      .filter((word) => isSure(SURE_ALONE)(word) || (marksDoubt && /^\d+$/.test(word.text)))
      .map((word) => ({ ...inked(inWhole(word, lines[index] ?? []), lines[index] ?? []), line: `loose ${index}` }))
      .filter((word) => isWhole(word, all)),
  );
  // Tesseract sees nothing in a single stroke, which may be the number one: it is as high as other figures.
  const height = median([...sure, ...loose].filter(({ text }) => /^\d+$/.test(text)).map(heightOf));
  lines.forEach((line, index) => {
    const area = around(line);
    const isRead = loose.some((word) => word.line === `loose ${index}`);
    if (marksDoubt && !isRead && line.length === 1 && near(heightOf(area), height, height / 8) && isStroke(area))
      loose.push({ ...area, text: 'l', confidence: SURE_IN_LINE, line: `loose ${index}` });
  });
  const isAgain = (word: Word): boolean => sure.some((other) => other.text === word.text && touches(word, other));
  const left = words.filter((word) => sure.includes(word) || !isCovered(word, loose));
  const isPiece = (word: Word): boolean => left.some((other) => !sure.includes(other) && touches(word, other));
  const lineOf = (word: Word): string => left.find((other) => isBeside(word, other))?.line ?? word.line;
  const more = loose.filter((word) => !isAgain(word) && !isPiece(word));
  return [...left, ...more.map((word) => ({ ...word, line: lineOf(word) }))];
}

const isStroke = (area: Area): boolean => widthOf(area) < heightOf(area) / 2;

/** Tesseract tells the place of a letter that stands alone only about. */
function inked(word: Word, spots: readonly Spot[]): Word {
  const own = spots.filter((spot) => overlapAcross(word, spot) > Math.min(widthOf(word), widthOf(spot)) / 2);
  return own.length > 0 ? { ...word, ...around(own) } : word;
}

/** The strokes of very large letters are taken for lines: they are read as small ones. */
async function largeWords(scan: Picture, dpi: number, model: string): Promise<Word[]> {
  const small = await scaled(scan, 1 / LARGE);
  const { words } = await runTesseract([small], Math.round(dpi / LARGE), model, 'words of a scan');
  return (words[0] ?? [])
    .filter((word) => isSure(SURE_ALONE)(word) && heightOf(word) > LEAST_LARGE && word.text.length > 2)
    .map((word) => ({
      ...word,
      ...{ x0: word.x0 * LARGE, y0: word.y0 * LARGE, x1: word.x1 * LARGE, y1: word.y1 * LARGE },
      line: `large ${word.line}`,
    }));
}

/** Clean paper has lost what is hardly darker than its ground, or lighter: the scan itself still shows it. */
async function withPaleWords(known: readonly Word[], scan: Picture, dpi: number, model: string): Promise<Word[]> {
  const words = [...known];
  const smooth = await flatPicture(imageOf(scan).median());
  const paper = median(shadesOf(smooth.data, smooth.width, smooth.height, 0.5).flat());
  // Else each grain is read as a word, which takes a minute.
  smooth.data.forEach((dot, at) => Math.abs(dot - paper) < GRAIN && (smooth.data[at] = paper));
  const isKnown = (word: Word): boolean => known.some((other) => other.text === word.text && touches(other, word));
  words.push(...(await largeWords(smooth, dpi, model)).filter((word) => !isKnown(word)));
  for (const [division, least] of [
    ['columns of a scan', SURE_IN_LINE],
    ['words of a scan', SURE_ALONE],
  ] as const) {
    const sure = words.filter(({ confidence }) => confidence >= SURE_ALONE);
    const rest = { ...smooth, data: Buffer.from(smooth.data) };
    for (const { x0, y0, x1, y1 } of sure)
      for (let y = y0; y < y1; y += 1) rest.data.fill(paper, y * rest.stride + x0, y * rest.stride + x1);
    const { words: read } = await runTesseract([rest], dpi, model, division);
    const pale = (read[0] ?? []).filter((word) => isSure(least)(word) && !isCovered(word, sure));
    words.push(...pale.map((word) => ({ ...word, line: `${division} ${word.line}` })));
  }
  return words;
}

/**
 * The few letters that are read into a drawing are doubtful, and nothing certain stands in a row with them: it stays a picture,
 * unless somebody searches it.
 */
const withoutDrawings = (words: readonly Word[], spots: readonly Spot[]): Word[] =>
  linesIn(words.filter((word) => !spots.some((spot) => isDrawing(spot, word) && holds(spot, word)))).flatMap((line) => {
    const isInRow = (word: Word, other: Word): boolean =>
      overlapDown(word, other) > MOST * Math.max(heightOf(word), heightOf(other));
    const row = words.filter((word) => line.some((own) => isInRow(own, word)));
    const letters = row.map(({ text }) => text).join('').length;
    const surest = Math.max(...row.map(({ confidence }) => confidence));
    const isText = ({ text, confidence }: Word): boolean => /.{4}|\d/.test(text) || confidence >= SURE_OF_SHORT;
    return surest < (letters < 3 ? SURE_OF_SIGN : SURE_OF_LINE) ? [] : line.filter(isText);
  });

/** A seal or a photograph in which a word seems to stand; a frame around words is mostly white. */
const isDrawing = (spot: Spot, word: Word): boolean =>
  heightOf(spot) > 2 * heightOf(word) && spot.dots > LEAST_INK * sizeOf(spot);

/** Where the paper was bent, the words of a row go up and down: they share a line, whatever stands between them. */
function withRows(words: readonly Word[]): Word[] {
  const rows = new Map<Word, Word[]>();
  const sorted = words.toSorted((a, b) => a.x0 - b.x0);
  sorted.forEach((word, index) => {
    const isInRow = (other: Word): boolean =>
      other.x1 < word.x1 && overlapDown(word, other) > MOST * Math.min(heightOf(word), heightOf(other));
    const last = sorted.slice(0, index).findLast(isInRow);
    const row = (last && rows.get(last)) ?? [];
    row.push(word);
    rows.set(word, row);
  });
  const isBent = (row: readonly Word[]): boolean => {
    const steps = row.slice(1).map((word, index) => {
      const last = row[index] ?? word;
      return Math.min(Math.abs(word.y0 - last.y0), Math.abs(word.y1 - last.y1)) / heightOf(word);
    });
    return steps.length >= LEAST_STEPS && median(steps) > BENT;
  };
  const lines = new Map([...new Set(rows.values())].filter(isBent).map((row, index) => [row, `row ${index}`]));
  return words.map((word) => ({ ...word, line: lines.get(rows.get(word) ?? []) ?? word.line }));
}

/** The dots that lead to a number are read as letters. */
function withLeaders(words: readonly Word[], spots: readonly Spot[]): Word[] {
  const height = median(words.map(heightOf));
  return words.map((word) => {
    const dots = spots.filter((spot) => holds(word, spot));
    const isLeader = dots.length >= LEAST_DOTS && dots.every((dot) => heightOf(dot) < height / 3);
    return isLeader ? { ...word, text: '.'.repeat(dots.length), confidence: 100 } : word;
  });
}

/** Around a figure that stands alone, Tesseract may see other signs in it. */
const withSingleFigure = (word: Word, spots: readonly Spot[]): Word =>
  /^\D?\d\D?$/.test(word.text) && spots.filter((spot) => holds(word, spot)).length === 1
    ? { ...word, text: word.text.replace(/\D/g, '') }
    : word;

/** An “i” whose dot is faint is a letter of Turkish, which has others of its own as well; a single raised “a” is a usual one. */
const withDots = (words: readonly Word[]): Word[] =>
  words.some(({ text, confidence }) => /[şğİ]/.test(text) && confidence > SURE_OF_SIGN)
    ? [...words]
    : words.map((word) => ({ ...word, text: word.text.replaceAll('ı', 'i').replace(/^ª$/, 'a') }));

const certaintyOf = (words: readonly Word[]): number => median(words.map(({ confidence }) => confidence));

/**
 * By how many quarters, clockwise, the picture has to be turned for most of its lines to stand upright. Tesseract takes
 * narrow columns of figures for lines that run down the page.
 */
async function turnsOf(reading: Buffer, words: readonly Word[]): Promise<number> {
  const contents = (await PDFDocument.load(reading)).getPage(0).node.Contents();
  const content = contents instanceof PDFRawStream ? decodePDFRawStream(contents).decode() : [];
  const counts = [0, 0, 0, 0];
  for (const [, cos, sin] of Buffer.from(content).toString('latin1').matchAll(PLACED)) {
    const turns = (Math.round(Math.atan2(Number(sin), Number(cos)) / (Math.PI / 2)) + 4) % 4;
    counts[turns] = (counts[turns] ?? 0) + 1;
  }
  const isAcross = words.filter(isLevel).length >= words.length / 2;
  const possible = isAcross ? [0, 2] : [1, 3];
  return possible.reduce((most, turns) => ((counts[turns] ?? 0) > (counts[most] ?? 0) ? turns : most));
}
