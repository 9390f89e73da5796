import { around, heightOf, holds, overlapAcross, overlapDown, widthOf } from '../area';
import type { Area } from '../area';
import { median } from '../usual-values';
import { NUMBER, doubted, isDoubtful } from './checked-words';
import { looseLines } from './loose-lines';
import type { Spot } from './spots';
import type { Use } from './text-layer';
import { isBeside } from './tesseract';
import type { Word } from './tesseract';

/** In heights of a word: how high letters are; points and dust are lower, and drawings higher. */
const LOWEST = 0.5;
const HIGHEST = 2;
/** In its own height: what is left of a line is thinner than any letter. */
const THINNEST = 0.1;

/** What nobody has read. */
const unreadSpots = (words: readonly Word[], spots: readonly Spot[]): Spot[] =>
  spots.filter((spot) => !words.some((word) => holds(word, spot) && heightOf(spot) < HIGHEST * heightOf(word)));

/** A number beside which something stands that nobody could read may be a part of another one. */
export function withDoubts(words: readonly Word[], spots: readonly Spot[]): Word[] {
  const unread = unreadSpots(words, spots);
  // What goes around a number is a frame.
  const isPart = (word: Word): boolean =>
    unread.some(
      (spot) =>
        heightOf(spot) > LOWEST * heightOf(word) && isBeside(word, spot) && overlapAcross(word, spot) < widthOf(word),
    );
  return words.map((word) => (NUMBER.test(word.text) && isPart(word) ? doubted(word) : word));
}

/**
 * What wasn't read for certain gets a question mark, so that Excel takes numbers for text. Over a scan nobody sees the words but in a
 * cell: there, all that is doubtful has one, and one stands for what nobody could read, if it is level with words.
 */
export function marked(words: readonly Word[], spots: readonly Spot[], use: Use): Word[] {
  const isMarked = (word: Word): boolean => isDoubtful(word) && (use === 'Hidden' || NUMBER.test(word.text));
  const shown = words.map((word) => (isMarked(word) ? { ...word, text: `${word.text}?` } : word));
  return use === 'Hidden' ? [...shown, ...unreadWords(words, spots)] : shown;
}

function unreadWords(words: readonly Word[], spots: readonly Spot[]): Word[] {
  const height = median(words.map(heightOf));
  const isFree = (spot: Spot): boolean =>
    heightOf(spot) > LOWEST * height &&
    heightOf(spot) < HIGHEST * height &&
    widthOf(spot) > THINNEST * heightOf(spot) &&
    !words.some((word) => overlapAcross(word, spot) > 0 && overlapDown(word, spot) > 0);
  const isLevel = (word: Word, area: Area): boolean =>
    word.text.length > 2 && overlapDown(word, area) > Math.min(heightOf(word), heightOf(area)) / 2;
  return looseLines(unreadSpots(words, spots).filter(isFree))
    .map(around)
    .filter((area) => words.some((word) => isLevel(word, area)))
    .map((area, index) => ({
      ...{ ...area, x1: Math.min(area.x1, area.x0 + heightOf(area)) },
      ...{ text: '?', confidence: 0, line: `unread ${index}` },
    }));
}
