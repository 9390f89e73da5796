/*
 * Checks the order of letters and words on lines made by hand, with no PDF behind them. `letters`
 * sets texts at places five points apart, `read` joins what `inReadingOrder` makes of them, and
 * the last test hands bare texts to `inRunningOrder`.
 */
import { expect, it } from 'vitest';
import type { Character } from '../../pdfium';
import { inReadingOrder, inRunningOrder } from './right-to-left';
import type { Upright } from '../upright';

const toArea: Upright['toArea'] = ([x0, y0, x1, y1]) => ({ x0, y0: -y1, x1, y1: -y0 });
const placeInLine: Upright['placeInLine'] = ({ box }) => toArea(box);
const upright: Upright = {
  width: 500,
  height: 500,
  turns: 0,
  toArea,
  turnOf: () => 0,
  placeInLine,
  toBoundingBox: () => [0, 0, 0, 0],
};

/** Letters at places from the left, each five points wide. */
const letters = (...placed: [text: string, place: number][]): Character[] =>
  placed.map(([text, place], index) => {
    const box: Character['box'] = [place * 5, 0, place * 5 + 5, 12];
    return { text, box, ink: box, size: 12, weight: 400, angle: 0, invented: text === ' ', index };
  });

/**
 * A line that was sorted by place ends in an added blank, which the trim takes off.
 */
const read = (characters: Character[]): string =>
  inReadingOrder(characters, upright)
    .map(({ text }) => text)
    .join('')
    .trim();

it('puts right what the library gives from the wrong side, in pieces or with blanks in words', () => {
  // “العربية 42 نص”, of which the first word comes last.
  const line = letters(
    ['ص', 0],
    ['ن', 1],
    ['4', 3],
    ['2', 4],
    ['ي', 7],
    [' ', 7],
    ['ة', 6],
    ['ب', 8],
    ['ر', 9],
    ['ع', 10],
  );
  // Read from the right, the figures come out as “24”, and their run is then flipped back to “42”.
  expect(read([...line, ...letters(['ا', 12], ['ل', 11])])).toBe('العربية 42 نص');
  expect(read(letters(['a', 0], ['b', 1], ['ن', 4], ['ص', 3], ['c', 6]))).toBe('ab نص c');
  // One sign stands for both letters.
  expect(read(letters(['ا', 3], ['ا', 2], ['ل', 2], ['ت', 1]))).toBe('الات');
});

it('puts letters into their words that are drawn after the line, but not on others', () => {
  expect(read(letters(['g', 0], ['i', 2], ['v', 4], ['ử', 1], ['ề', 5]))).toBe('gửi về');
  // “A” spans 2 to 7 over a sign from 0 to 5: it begins before that one's middle, 2.5, so the line
  // stays as drawn.
  expect(read(letters(['_', 0], ['_', 1], ['_', 2], ['A', 0.4], ['d', 1.4], ['a', 2.4]))).toBe('___Ada');
});

it('knows which way a line runs, however many names and numbers of others are in it', () => {
  // Latin letters outnumber Hebrew ones here, 15 to 14, so the outermost words with letters, both
  // Hebrew, must decide.
  const line = ['.', '18:00', 'בשעה', 'CleanTech', 'Israel', 'בנושא', 'אסיפה'].map((text) => ({ text }));
  expect(inRunningOrder(line).map(({ text }) => text)).toEqual([
    'אסיפה',
    'בנושא',
    'CleanTech',
    'Israel',
    'בשעה',
    '18:00',
    '.',
  ]);
});
