import { heightOf, overlapAcross, overlapDown, widthOf } from '../reading/area';
import type { Picture } from '../pdfium';
import { linesIn, runTesseract } from './tesseract';
import type { Word } from './tesseract';

/**
 * In percent. Of the words of which Tesseract is at least so sure, 24 of 25 are right, and of the others every third; lines
 * that hold only such words are right.
 */
export const CERTAIN = 85;
/** The share of a page's letters in such words, or in such lines: one with fewer is no print, or a hopeless one. */
const [LEAST_WORDS, LEAST_LINES] = [0.25, 0.5];
/** It misreads other words than the one for all languages, and is surer of English. */
const SECOND_MODEL = 'eng';
/** How much of two words has to be one place. */
const SAME = 0.6;

/** Specks look like points and dashes: what says nothing needn't be certain. */
const isCertain = ({ text, confidence }: Word): boolean => confidence >= CERTAIN || !/[\p{L}\p{N}]/u.test(text);

/** The surer one of two readings of each word; undefined where most lines stay uncertain, so that the page is but a picture. */
export async function surestWords(read: readonly Word[], picture: Picture, dpi: number): Promise<Word[] | undefined> {
  const letters = lettersIn(read);
  if (lettersIn(read.filter(({ confidence }) => confidence >= CERTAIN)) < LEAST_WORDS * letters) return undefined;
  const {
    words: [others = []],
  } = await runTesseract([picture], dpi, SECOND_MODEL, 'upright columns');
  const surest = read.map((word) => {
    const other = others.find((each) => isSame(word, each));
    return other && other.confidence > word.confidence ? { ...other, line: word.line } : word;
  });
  const certain = linesIn(surest).filter((line) => line.every(isCertain));
  return lettersIn(certain.flat()) < LEAST_LINES * lettersIn(surest) ? undefined : surest;
}

const lettersIn = (words: readonly Word[]): number => words.reduce((sum, { text }) => sum + text.length, 0);

const isSame = (word: Word, other: Word): boolean =>
  overlapAcross(word, other) > SAME * Math.max(widthOf(word), widthOf(other)) &&
  overlapDown(word, other) > SAME * Math.min(heightOf(word), heightOf(other));
