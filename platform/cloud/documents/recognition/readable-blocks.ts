import { around, groupsOf, heightOf, overlapAcross, overlapDown } from '../reading/area';
import type { Area } from '../reading/area';
import { median } from '../usual-values';
import { CERTAIN } from './surest-words';
import { linesIn } from './tesseract';
import type { Word } from './tesseract';

/** In heights of a line: how far the next one of its block is. */
const NEXT = 2;
/** The share of a block's letters that has to be certain, and that of a page's in such blocks. */
const [LEAST, LEAST_OF_PAGE] = [0.9, 0.5];
/** In heights of the words beside it: what is higher was drawn by hand. */
const HIGHEST = 1.5;

/**
 * The paragraphs, tables and headlines that were read for certain. Others stay the picture that they were, with all that they
 * show: nobody wants scraps of both.
 */
export function readableBlocks(words: readonly Word[]): Word[] {
  // What has no certain word is a drawing or handwriting, and belongs to no text beside it.
  const lines = linesIn(words)
    .filter((line) => line.some(isCertain))
    .map(withoutMarks)
    .filter((line) => line.length > 0)
    .map((own) => ({ ...around(own), own }));
  const isNext = (line: Area, other: Area): boolean => {
    const height = Math.min(heightOf(line), heightOf(other));
    const down = overlapDown(line, other);
    // The cells of a row stand far from each other.
    return down > height / 2 || (down > -NEXT * height && overlapAcross(line, other) > 0);
  };
  const readable = groupsOf(lines, isNext).flatMap((block) => {
    const all = block.flatMap(({ own }) => own);
    return lettersIn(all.filter(isCertain)) >= LEAST * lettersIn(all) ? all : [];
  });
  // Few of them on a page are the clearer parts of its picture.
  return lettersIn(readable) >= LEAST_OF_PAGE * lettersIn(lines.flatMap(({ own }) => own)) ? readable : [];
}

/** Ticks, strokes and dirt at the ends of a line look like short words. */
function withoutMarks(line: readonly Word[]): Word[] {
  const height = median(line.map(heightOf));
  const isText = (word: Word): boolean =>
    heightOf(word) < HIGHEST * height && (isCertain(word) || /\p{L}{3}|\d.*\d/u.test(word.text));
  return line.slice(line.findIndex(isText), line.findLastIndex(isText) + 1);
}

const isCertain = ({ confidence }: Word): boolean => confidence >= CERTAIN;

const lettersIn = (words: readonly Word[]): number =>
  words.reduce((sum, { text }) => sum + text.replace(/[^\p{L}\p{N}]/gu, '').length, 0);
