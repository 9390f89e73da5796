import { dirname, join } from 'node:path';
import type { Picture } from '../pdfium';
import { heightOf, overlapAcross, overlapDown } from '../reading/area';
import { cutOut, scaled } from './picture-parts';
import { runTesseract } from './tesseract';
import type { Word } from './tesseract';

/**
 * In dots an inch: in another size a number is another picture, and seldom misread in the same way. Neither are two models
 * often wrong alike, and that of English starts fastest.
 */
const [SECOND_SIZE, THIRD_SIZE] = [300, 400];
const SECOND_MODEL = 'eng.traineddata';
/** In percent: of the words of which Tesseract is so sure, 99 of 100 are right, and of the others every third. */
export const CERTAIN = 85;
/** A number with letters is a code, and “17a” would become “174”. */
const NUMBER = /^\P{L}*\d\P{L}*$/u;
/** An “&” is no eight. */
const SIGNS = '0123456789.,:/+-%€$£()|&';
/** In heights of a figure: how far above and below it others of its column stand. */
const COLUMN = 4;
/** What is shown of a number's surroundings, in dots. */
const EDGE = 6;

interface Scan {
  /** With straight lines. */
  picture: Picture;
  dpi: number;
  model: string;
  /** Whether a question mark follows the numbers that stay doubtful. */
  marksDoubt: boolean;
}

/**
 * Reads all numbers once more, and words of which Tesseract isn't certain; and a third time where that differs, since it is as
 * sure of a wrong digit as of a right one: two readings have to agree. Answers the words as they are to be.
 */
export async function checkedWords(read: readonly Word[], scan: Scan): Promise<Word[]> {
  const words = withFigures(read);
  const numbers = words.filter(({ text }) => NUMBER.test(text));
  // A single letter is a stroke to all readings.
  const doubtful = words.filter(
    ({ text, confidence }) => confidence < CERTAIN && !NUMBER.test(text) && text.length > 1,
  );
  // Nobody counts on a page that is doubtful all over.
  const isReadable = scan.marksDoubt && 3 * doubtful.length < words.length;
  const changed = new Map([
    ...(await readAgain(numbers, scan, SIGNS)),
    ...(isReadable ? await readAgain(doubtful, scan, '') : []),
  ]);
  return words.map((word) => {
    const text = changed.get(word);
    if (text !== undefined) return { ...word, text, confidence: Math.max(CERTAIN, word.confidence) };
    return scan.marksDoubt && numbers.includes(word)
      ? { ...word, text: `${word.text}?`, confidence: Math.min(CERTAIN - 1, word.confidence) }
      : word;
  });
}

/** What two readings of each word agree on, if they do. */
async function readAgain(words: readonly Word[], scan: Scan, signs: string): Promise<[Word, string][]> {
  const second = await textsOf(words, { ...scan, model: join(dirname(scan.model), SECOND_MODEL) }, SECOND_SIZE, signs);
  const known = words.map((word, index) => ({ word, other: second[index] ?? '' }));
  const open = known.filter(({ word, other }) => !agree(word.text, other));
  const third = await textsOf(
    open.map(({ word }) => word),
    scan,
    THIRD_SIZE,
    signs,
  );
  return known.flatMap(({ word, other }): [Word, string][] => {
    const last = third[open.findIndex((each) => each.word === word)];
    if (last === undefined || agree(word.text, last)) return [[word, word.text]];
    return agree(other, last) ? [[word, other]] : [];
  });
}

async function textsOf(
  words: readonly Word[],
  { picture, dpi, model }: Scan,
  size: number,
  signs: string,
): Promise<string[]> {
  if (words.length === 0) return [];
  const pictures: Picture[] = [];
  for (const word of words) pictures.push(await scaled(cutOut(picture, [word], EDGE), size / dpi));
  const { words: read } = await runTesseract(pictures, size, model, 'line', signs);
  return read.map((found) => found.map(({ text }) => text.replaceAll('|', '')).join(''));
}

/** In a column of figures, strokes are ones and rings are zeros. A single stroke is one before figures as well, or alone in their row. */
const withFigures = (words: readonly Word[]): Word[] =>
  words.map((word, index) => {
    if (!/^[IlłOo]+$/.test(word.text)) return word;
    const next = words[index + 1]?.line === word.line ? words[index + 1] : undefined;
    const isInRow = (other: Word): boolean =>
      /\d/.test(other.text) && overlapDown(other, word) > 0.7 * heightOf(word) && other.line !== word.line;
    const isAlone = !next && words[index - 1]?.line !== word.line && words.some(isInRow);
    const isBeside = (other: Word): boolean =>
      other !== word && overlapAcross(other, word) > 0 && -overlapDown(other, word) < COLUMN * heightOf(word);
    const column = words.filter(isBeside);
    const isInColumn = column.filter(({ text }) => NUMBER.test(text)).length > Math.max(1, column.length / 2);
    const isOne = /^[Il]$/.test(word.text) && (isAlone || /^\d{3}(?!\d)/.test(next?.text ?? ''));
    return isOne || isInColumn ? { ...word, text: word.text.replace(/[Ilł]/g, '1').replace(/[Oo]/g, '0') } : word;
  });

const agree = (text: string, other: string): boolean => valueOf(text) !== '' && valueOf(text) === valueOf(other);

/** The signs around a number may differ, and quotes are hardly larger than dust. */
const valueOf = (text: string): string =>
  (NUMBER.test(text) && /-?\d(?:.*\d)?/.exec(text.replace(/[−–—]/g, '-').replace(/[^\d.,-]/g, ''))?.[0]) ||
  text.replace(/[“”„’‘']/g, '"');
