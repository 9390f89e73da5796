import { heightOf, holds, widthOf } from '../area';
import type { Area } from '../area';
import { imageOf } from '../pictures/drawing';
import type { Picture } from '../pdfium';
import { CERTAIN } from './checked-words';
import { looseLines } from './loose-lines';
import { flatPicture } from './picture-parts';
import type { Spot } from './spots';
import { isBeside, linesIn, runTesseract } from './tesseract';
import type { Word } from './tesseract';

/** How high or wide a letter is at least, in dots of 300 an inch, and how many of them make a word. */
const SMALLEST = 12;
const FEWEST = 5;
/** In percent: how sure Tesseract has to be of the surest word in a line, and of the others. */
const SURE_OF_LINE = 70;
const SURE_IN_LINE = 40;
/** In percent: of what it reads into letters that are upside down, it is seldom so sure. */
const SURE_UPRIGHT = 65;
const WORD = /[\p{L}\p{N}]{3}/u;

export interface TurnedWords {
  /** By how many quarters, clockwise, the picture has to be turned to read them. */
  turns: number;
  words: Word[];
  picture: Picture;
  /** A page of the turned picture's size. */
  document: Buffer;
  /** Where they stand in the picture as it was. */
  places: Area[];
}

/**
 * Reads what stands on its side or upside down beside the words of a clean picture, such as the margin of a fax or a stamp. That
 * takes its time, so it is done only where letters stand in a row that no word covers.
 */
export async function turnedWords(
  { data, width, height }: Picture,
  spots: readonly Spot[],
  words: readonly Word[],
  dpi: number,
  model: string,
): Promise<TurnedWords[]> {
  const rest: Picture = { data: Buffer.from(data), width, height, stride: width, channels: 1 };
  wipe(rest, uprightWords(words, CERTAIN));
  const letters = spots.filter((spot) => Math.max(heightOf(spot), widthOf(spot)) >= SMALLEST);
  let unread = lettersBeside(letters, uprightWords(words, SURE_UPRIGHT));
  const found: TurnedWords[] = [];
  for (const turns of [1, 3, 2]) {
    const rows = looseLines(turns === 2 ? unread : unread.map(onItsSide));
    if (!rows.some((row) => row.length >= FEWEST)) continue;
    const picture = await flatPicture(imageOf(rest).rotate(turns * 90));
    const { document, words: read } = await runTesseract([picture], dpi, model, 'words of a scan');
    const sure = linesIn(inRows(read[0] ?? []))
      .filter((line) => line.some(({ text, confidence }) => confidence >= SURE_OF_LINE && WORD.test(text)))
      .flatMap((line) => line.filter(({ confidence }) => confidence >= SURE_IN_LINE));
    if (sure.length === 0) continue;
    const places = sure.map((word) => turnedBack(word, turns, rest));
    wipe(rest, places);
    unread = lettersBeside(unread, places);
    found.push({ turns, words: sure, picture, document, places });
  }
  return found;
}

const lettersBeside = (letters: readonly Spot[], places: readonly Area[]): Spot[] =>
  letters.filter((letter) => !places.some((place) => holds(place, letter)));

const onItsSide = ({ x0, y0, x1, y1, dots }: Spot): Spot => ({ x0: y0, y0: x0, x1: y1, y1: x1, dots });

/** Letters of a line on its side seem to be single figures, of which none stands beside another. */
function uprightWords(words: readonly Word[], least: number): Word[] {
  const sure = words.filter(({ confidence }) => confidence >= least);
  return sure.filter((word) => word.text.length > 2 || sure.some((other) => other !== word && isBeside(word, other)));
}

/** Words that stand alone are read one by one. */
function inRows(words: readonly Word[]): Word[] {
  const rows: Word[] = [];
  for (const word of words.toSorted((a, b) => a.x0 - b.x0)) {
    const last = rows.findLast((other) => isBeside(other, word));
    rows.push(last ? { ...word, line: last.line } : word);
  }
  return rows;
}

function wipe({ data, width, height }: Picture, places: readonly Area[]): void {
  for (const { x0, y0, x1, y1 } of places)
    for (let y = Math.max(0, y0); y < Math.min(height, y1); y += 1) data.fill(255, y * width + x0, y * width + x1);
}

function turnedBack({ x0, y0, x1, y1 }: Area, turns: number, { width, height }: Picture): Area {
  if (turns === 1) return { x0: y0, y0: height - x1, x1: y1, y1: height - x0 };
  if (turns === 2) return { x0: width - x1, y0: height - y1, x1: width - x0, y1: height - y0 };
  return { x0: width - y1, y0: x0, x1: width - y0, y1: x1 };
}
