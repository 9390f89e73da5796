import { dirname, join } from 'node:path';
import type { Picture } from '../pdfium';
import { heightOf, overlapAcross, overlapDown } from '../area';
import { foldText } from '../folded-text';
import { cutOut, scaled } from './picture-parts';
import { runTesseract } from './tesseract';
import type { Word } from './tesseract';

const ENGLISH = 'eng.traineddata';
/**
 * Each further reading of a word, with its size in dots an inch: in another one it is another picture. A model often repeats its
 * own mistakes, and two seldom make the same; that of English starts fastest.
 */
const READINGS = [
  { model: ENGLISH, size: 300 },
  { size: 400 },
  { model: ENGLISH, size: 400 },
  { model: ENGLISH, size: 230 },
];
/**
 * In percent: how sure both models have to be of what they agree on. Handwriting is read alike as well, but with less certainty. A
 * word is seldom taken for another one, a number often.
 */
const SURE_OF_NUMBER = 75;
const SURE_OF_WORD = 50;
/** In percent: of the words of which Tesseract is so sure, 99 of 100 are right, and of the others every third. */
export const CERTAIN = 85;
/** A number with letters is a code, and “17a” would become “174”. */
export const NUMBER = /^\P{L}*\d\P{L}*$/u;
/** An “&” is no eight. */
const SIGNS = "0123456789.,':/+-%€$£()|&°";
/** In heights of a figure: how far above and below it others of its column stand. */
const COLUMN = 4;
/** What is shown of a number's surroundings, in dots. */
const EDGE = 6;

interface Scan {
  /** With straight lines. */
  picture: Picture;
  dpi: number;
  model: string;
  /** Whether people work with the result, and doubtful words are read again as well. */
  marksDoubt: boolean;
}

/**
 * Reads all numbers once more, and words of which Tesseract isn't certain, since it is as sure of a wrong digit as of a right one:
 * what two models agree on is certain, and no other number.
 */
export async function checkedWords(read: readonly Word[], scan: Scan): Promise<Word[]> {
  const words = withFigures(read);
  const numbers = words.filter(({ text }) => NUMBER.test(text));
  const doubtful = words.filter((word) => isDoubtful(word) && !NUMBER.test(word.text));
  // Nobody counts on a page that is doubtful all over.
  const isReadable = scan.marksDoubt && 3 * doubtful.length < words.length;
  const agreed = new Map([
    ...(await readAgain(numbers, scan, SURE_OF_NUMBER, SIGNS)),
    ...(isReadable ? await readAgain(doubtful, scan, SURE_OF_WORD) : []),
  ]);
  return words.map((word) => {
    const { text, certainty } = agreed.get(word) ?? { text: word.text, certainty: 0 };
    if (certainty >= (numbers.includes(word) ? SURE_OF_NUMBER : SURE_OF_WORD))
      return { ...word, text, confidence: Math.max(CERTAIN, word.confidence) };
    return numbers.includes(word) ? doubted({ ...word, text }) : word;
  });
}

/** Whether a word wasn't read for certain; signs between words tell nothing. */
export const isDoubtful = ({ text, confidence }: Word): boolean => confidence < CERTAIN && /[\p{L}\p{N}]/u.test(text);

export const doubted = (word: Word): Word => ({ ...word, confidence: Math.min(CERTAIN - 1, word.confidence) });

interface Reading {
  text: string;
  certainty: number;
}

/** What two models agree on, and how certain the less certain one is of it. */
async function readAgain(words: readonly Word[], scan: Scan, least: number, signs = ''): Promise<Map<Word, Reading>> {
  const readings = words.map((word) => ({ word, own: [readingOf([word])], other: [] as Reading[] }));
  const agreed = new Map<Word, Reading>();
  for (const { model, size } of READINGS) {
    const open = readings.filter(({ word }) => (agreed.get(word)?.certainty ?? 0) < least);
    const path = model ? join(dirname(scan.model), model) : scan.model;
    const found = await readingsOf(open.map(({ word }) => word), { ...scan, model: path }, size, signs); // prettier-ignore
    open.forEach(({ word, own, other }, index) => {
      (model ? other : own).push(...found.slice(index, index + 1));
      for (const one of own)
        for (const { text, certainty } of other) {
          const both = Math.min(one.certainty, certainty);
          if (agree(one.text, text) && both >= (agreed.get(word)?.certainty ?? 0))
            agreed.set(word, { text: one.text, certainty: both });
        }
    });
  }
  return agreed;
}

async function readingsOf(
  words: readonly Word[],
  { picture, dpi, model }: Scan,
  size: number,
  signs: string,
): Promise<Reading[]> {
  if (words.length === 0) return [];
  const pictures: Picture[] = [];
  for (const word of words) pictures.push(await scaled(cutOut(picture, [word], EDGE), size / dpi));
  const { words: read } = await runTesseract(pictures, size, model, 'line', signs);
  return read.map(readingOf);
}

const readingOf = (words: readonly Word[]): Reading => ({
  text: words.map(({ text }) => text.replaceAll('|', '')).join(''),
  certainty: Math.min(...words.map(({ confidence }) => confidence)),
});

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

/** English has no accents, and quotes are hardly larger than dust; but a sign behind a number may be what is left of a digit. */
const agree = (text: string, other: string): boolean => plain(text) !== '' && plain(text) === plain(other);

const plain = (text: string): string => foldText(text.replace(/[−–—]/g, '-').replace(/[“”„’‘'"]/g, ''));
