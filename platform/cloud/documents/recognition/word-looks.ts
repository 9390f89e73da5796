import type { Picture } from '../pdfium';
import { heightOf, holds } from '../area';
import { median } from '../usual-values';
import type { Spot } from './spots';
import { linesIn } from './tesseract';
import { textBegins } from './text-begins';
import type { Word } from './tesseract';

/** How a word is drawn, in dots. */
interface Look {
  word: Word;
  /** Where its letters stand, at its left side. */
  foot: number;
  size: number;
  isBold: boolean;
  /** How wide a blank there is behind it; 0 where its text ends. */
  blank: number;
}

export interface Looks {
  words: Look[];
  /** By how much their lines go down. */
  slope: number;
}

/** Letters that reach below their line, and those that are as high as capitals. */
const HANGING = /[gjpqyçşţų,;()[\]{}|Q„$]/;
const HIGH = /[\p{Lu}\p{N}bdfhijklt()[\]{}|/ßäöüéèłńóś]/u;
/** In heights of a capital: how far they reach, and how high the others are. */
const DEPTH = 0.28;
const LOW = 0.72;
/** The size of a font, in heights of its capitals. */
const SIZE = 1.35;
/** How dark the middle of a stroke is, of 255, and what belongs to it. */
const STROKE = 155;
const EDGE = 235;
/**
 * In strokes of the page's usual letters: what is bold, and how far above or below that one word counts. To begin or end a
 * bold text takes that much of all letters together: single short words seem to be anything.
 */
const BOLD = 1.3;
const MOST_TELLING = 0.5;
const CHANGE = 1;
/** In letters: shorter words don't tell the usual stroke. */
const TELLING = 3;
/** In sizes of a font: the sides of words are known only about, and might leave no blank between them. */
const NARROWEST = 0.2;
/** By how much the lines of a straightened picture may still lean, and how far apart two words tell it, of its width. */
const MOST_SLOPE = 0.01;
const FAR = 0.25;

/** How these words of a clean picture look: all of a line have one size and stand on it. */
export function looksOf(words: readonly Word[], picture: Picture, spots: readonly Spot[]): Looks {
  const feet = words.map((word) => {
    const own = spots.filter((spot) => holds(word, spot) && heightOf(spot) > heightOf(word) / 3);
    // Most letters end where they stand.
    const foot = median(
      own.map(({ y1 }) => y1),
      word.y1,
    );
    return { word, foot };
  });
  const slope = slopeOf(feet, FAR * picture.width);
  const lines = linesIn(words).map((own) => {
    const line = feet.filter(({ word }) => own.includes(word)).sort((a, b) => a.word.x0 - b.word.x0);
    const size = SIZE * median(line.map(({ word }) => capitalOf(word)));
    const height = median(line.map(({ word, foot }) => foot - slope * word.x0));
    return line.map(({ word }) => ({
      ...{ word, size, foot: height + slope * word.x0 },
      stroke: strokeOf(word, picture) / size,
    }));
  });
  const usual = median(
    lines.flatMap((line) => line.flatMap(({ word, stroke }) => (word.text.length < TELLING ? [] : stroke))),
  );
  const begins = textBegins(lines.map((line) => line.map(({ word }) => word)));
  const looks = lines.flatMap((line) => {
    const gains = line.map(
      ({ word, stroke }) =>
        word.text.length * Math.max(-MOST_TELLING, Math.min(MOST_TELLING, stroke / (usual || 1) - BOLD)),
    );
    const bold = boldWords(gains);
    return line.map((look, index) => {
      const next = line[index + 1]?.word;
      const blank = next && !begins.has(next) ? Math.max(NARROWEST * look.size, next.x0 - look.word.x1) : 0;
      return { ...look, blank, isBold: bold[index] === true };
    });
  });
  return { words: looks, slope };
}

/** Which words of a line are bold, so that it changes as seldom as its strokes allow. */
function boldWords(gains: readonly number[]): boolean[] {
  let plain = { gain: 0, words: [] as boolean[] };
  let bold = { gain: -CHANGE, words: [] as boolean[] };
  for (const gain of gains) {
    const fromPlain = plain.gain - CHANGE > bold.gain ? { ...plain, gain: plain.gain - CHANGE } : bold;
    const fromBold = bold.gain - CHANGE > plain.gain ? { ...bold, gain: bold.gain - CHANGE } : plain;
    bold = { gain: fromPlain.gain + gain, words: [...fromPlain.words, true] };
    plain = { gain: fromBold.gain, words: [...fromBold.words, false] };
  }
  return bold.gain > plain.gain ? bold.words : plain.words;
}

/** How high a capital is beside this word. */
const capitalOf = (word: Word): number =>
  heightOf(word) / ((HIGH.test(word.text) ? 1 : LOW) + (HANGING.test(word.text) ? DEPTH : 0));

function slopeOf(feet: readonly { word: Word; foot: number }[], far: number): number {
  const slopes: number[] = [];
  for (const { word, foot } of feet) {
    for (const other of feet) {
      const way = other.word.x0 - word.x0;
      const slope = (other.foot - foot) / way;
      if (way > far && Math.abs(slope) < MOST_SLOPE && Math.abs(other.foot - foot) < heightOf(word) / 3)
        slopes.push(slope);
    }
  }
  return median(slopes);
}

/** How thick the strokes of a word are: soft edges count for as much as they are dark. */
function strokeOf({ x0, y0, x1, y1 }: Word, { data, stride }: Picture): number {
  const strokes: number[] = [];
  for (let y = y0; y < y1; y += 1) {
    let ink = 0;
    let darkest = 0;
    for (let x = x0; x <= x1; x += 1) {
      const value = x < x1 ? (data[y * stride + x] ?? 255) : 255;
      if (value < EDGE) [ink, darkest] = [ink + 255 - value, Math.max(darkest, 255 - value)];
      else {
        if (darkest > 255 - STROKE) strokes.push(ink / 255);
        [ink, darkest] = [0, 0];
      }
    }
  }
  // The long ones run along a stroke; of a picture in black and white, only many together tell a half.
  const usual = median(strokes);
  const own = strokes.filter((stroke) => stroke < 2 * usual);
  return own.reduce((sum, stroke) => sum + stroke, 0) / Math.max(1, own.length);
}
