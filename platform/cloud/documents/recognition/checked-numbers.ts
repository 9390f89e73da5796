import { imageOf } from '../pictures/drawing';
import type { Box, Picture } from '../pdfium';
import { touches } from '../redaction/regions';
import { flatPicture } from './page-image';
import { runTesseract, turnedBack } from './tesseract';
import type { Word } from './tesseract';

/** Tesseract's way of dividing a page that has one column. */
const ONE_COLUMN = '6';
/** In dots an inch: in another size a number is another picture, and seldom misread in the same way. */
const [SECOND_SIZE, THIRD_SIZE] = [300, 400];
/** A number with letters is a code, and “17a” would become “174”. A digit alone is read worse than in its line. */
const NUMBER = /^\P{L}*\d\P{L}*\d\P{L}*$/u;
const SIGNS = '0123456789.,:/+-%€$£()|';
/** White around a number, and what is shown of its surroundings, in dots. */
const [WHITE, MARGIN] = [20, 6];
/** Tesseract refuses pictures of more than 32,767 dots. */
const MAX_HEIGHT = 20_000;

interface Scan {
  /** With straight lines. */
  picture: Picture;
  dpi: number;
  /** Quarters, clockwise, until its lines stand upright. */
  turns: number;
  language: string;
  /** Whether a question mark follows the numbers that stay doubtful. */
  marksDoubt: boolean;
}

interface ShownWord {
  word: Word;
  text: string;
  box: Box;
}

/**
 * Reads all numbers once more, and a third time where that differs, since Tesseract is as sure of a wrong digit as of a
 * right one: two readings have to agree. Answers the words that change.
 */
export async function checkedNumbers(words: readonly ShownWord[], scan: Scan): Promise<Map<Word, string>> {
  const upright = await flatPicture(imageOf(scan.picture).rotate(scan.turns * 90));
  const shown = words.map((word) => ({ ...word, box: turnedBack(word.box, (4 - scan.turns) % 4, upright) }));
  const numbers = shown
    .filter(({ text }) => NUMBER.test(text))
    .map((number) => ({ ...number, box: withFirstDigit(number, shown) }));
  const second = await readAgain(numbers, upright, scan, SECOND_SIZE);
  const doubtful = numbers
    .map((number, index) => ({ ...number, other: second[index] ?? '' }))
    .filter(({ text, other }) => !agree(text, other));
  const third = await readAgain(doubtful, upright, scan, THIRD_SIZE);
  const changed = new Map<Word, string>();
  doubtful.forEach(({ word, text, other }, index) => {
    const last = third[index] ?? '';
    if (agree(text, last)) return;
    if (agree(other, last)) changed.set(word, other);
    else if (scan.marksDoubt) changed.set(word, `${text}?`);
  });
  return changed;
}

/** What these numbers say, each on a line of its own: scattered over a page, some would be cut or left out. */
async function readAgain(words: readonly ShownWord[], picture: Picture, scan: Scan, size: number): Promise<string[]> {
  if (words.length === 0) return [];
  const places = words.map(placeIn(picture));
  const bottoms: number[] = [];
  for (const [, top, , bottom] of places) bottoms.push((bottoms.at(-1) ?? WHITE) + bottom - top + WHITE);
  const height = bottoms.at(-1) ?? 0;
  if (height > MAX_HEIGHT && words.length > 1) {
    const half = Math.ceil(words.length / 2);
    const first = await readAgain(words.slice(0, half), picture, scan, size);
    return [...first, ...(await readAgain(words.slice(half), picture, scan, size))];
  }

  const width = Math.max(...places.map(([left, , right]) => right - left)) + 2 * WHITE;
  const data = Buffer.alloc(width * height, 255);
  places.forEach(([left, top, right, bottom], index) => {
    const end = (bottoms[index] ?? 0) - WHITE;
    for (let row = top; row < bottom; row += 1) {
      const start = row * picture.stride;
      picture.data.copy(data, (end - bottom + row) * width + WHITE, start + left, start + right);
    }
  });
  const list = imageOf({ data, width, height, stride: width, channels: 1 });
  const scale = size / scan.dpi;
  const resized = await flatPicture(list.resize({ width: Math.ceil(width * scale) }));
  const { words: found } = await runTesseract(resized, size, scan.language, ONE_COLUMN, SIGNS);
  const texts = words.map(() => '');
  for (const { text, box } of found) {
    const middle = (box[1] + box[3]) / 2 / scale;
    const index = bottoms.findIndex((bottom) => middle < bottom - WHITE / 2);
    if (index >= 0) texts[index] = `${texts[index] ?? ''}${text.replaceAll('|', '')}`;
  }
  return texts;
}

/** A number that begins with a sign may lack its first digit: it stands before it, where no other word does. */
function withFirstDigit({ text, box }: ShownWord, words: readonly ShownWord[]): Box {
  const [left, top, right, bottom] = box;
  const room: Box = [left - (bottom - top), top, left, bottom];
  const isTaken = words.some((other) => other.box !== box && touches(other.box, room));
  return /^\d/.test(text) || isTaken ? box : [room[0], top, right, bottom];
}

const placeIn =
  ({ width, height }: Picture) =>
  ({ box: [left, top, right, bottom] }: ShownWord): Box => [
    Math.max(0, left - MARGIN),
    Math.max(0, top - MARGIN),
    Math.min(width, right + MARGIN),
    Math.min(height, bottom + MARGIN),
  ];

/** The signs around a number may differ. */
const agree = (text: string, other: string): boolean => digitsOf(text) !== '' && digitsOf(text) === digitsOf(other);

const digitsOf = (text: string): string =>
  /-?\d(?:.*\d)?/.exec(text.replace(/[−–—]/g, '-').replace(/[^\d.,-]/g, ''))?.[0] ?? '';
