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
/** It starts much faster than the model for all languages, is surer of English, and misreads other words. */
export const QUICK_MODEL = 'eng';
/** The share of a page's words that have accents, unless it is English; dirt looks like one now and then. */
const LEAST_ACCENTED = 0.03;
/** How much of two words has to be one place. */
const SAME = 0.6;

/** Specks look like points and dashes: what says nothing needn't be certain. */
const isCertain = ({ text, confidence }: Word): boolean => confidence >= CERTAIN || !/[\p{L}\p{N}]/u.test(text);

/** The surer one of two readings of each word; undefined where most lines stay uncertain, so that the page is but a picture. */
export async function surestWords(
  read: readonly Word[],
  picture: Picture,
  dpi: number,
  model: string,
): Promise<Word[] | undefined> {
  const letters = lettersIn(read);
  if (lettersIn(read.filter(({ confidence }) => confidence >= CERTAIN)) < LEAST_WORDS * letters) return undefined;
  const {
    words: [others = []],
  } = await runTesseract([picture], dpi, model, 'upright columns');
  // English has no accents: in other languages its model is sure of words without theirs.
  const accented = others.filter(({ text, confidence }) => confidence >= CERTAIN && plain(text) !== text);
  const hasAccents = accented.length > LEAST_ACCENTED * others.length;
  const surest = read.map((word) => {
    const other = others.find((each) => isSame(word, each));
    if (!other) return word;
    const confidence = Math.max(word.confidence, other.confidence);
    const isOther = other.confidence > word.confidence || (hasAccents && plain(other.text) === plain(word.text));
    return isOther ? { ...other, confidence, line: word.line } : word;
  });
  const certain = linesIn(surest).filter((line) => line.every(isCertain));
  return lettersIn(certain.flat()) < LEAST_LINES * lettersIn(surest) ? undefined : surest;
}

const plain = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '');

const lettersIn = (words: readonly Word[]): number => words.reduce((sum, { text }) => sum + text.length, 0);

const isSame = (word: Word, other: Word): boolean =>
  overlapAcross(word, other) > SAME * Math.max(widthOf(word), widthOf(other)) &&
  overlapDown(word, other) > SAME * Math.min(heightOf(word), heightOf(other));
