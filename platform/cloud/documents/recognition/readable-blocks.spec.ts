/*
 * Lays short texts out as words on a grid, passes them through readableBlocks and compares the
 * words that are left, joined by blanks. Marks in the texts make a word doubtful or tall.
 */
import { expect, it } from 'vitest';
import { readableBlocks } from './readable-blocks';
import type { Word } from './tesseract';

/** “~” stands before what is doubtful, and “^” before what is twice as high. */
const wordsOf = (lines: readonly string[]): Word[] =>
  lines.flatMap((line, row) =>
    line.split(' ').map((word, at) => ({
      text: word.replace(/^[~^]+/, ''),
      ...{ x0: at * 200, x1: at * 200 + 150, y0: row * 50 - (word.includes('^') ? 30 : 0), y1: row * 50 + 30 },
      ...{ confidence: word.startsWith('~') ? 60 : 95, line: String(row) },
    })),
  );
/**
 * The doubtful word has 7 of the 90 letters, so 83 are certain: about 0.92, just above the 0.9
 * that a block needs.
 */
const text = [
  'The survey of harbour dues was',
  'finished in ~Octoher by both parties',
  'who keep the original papers in Rotterdam',
];

it.for([
  [
    'a text is written with its few doubtful words',
    text,
    'The survey of harbour dues was finished in Octoher by both parties who keep the original papers in Rotterdam',
  ],
  ['a table stays a picture whose figures are doubtful', ['Alabama 319 ~361 ~375', 'Florida ~515 425 404'], ''],
  [
    'a tick behind a line is no word',
    [...text, 'Backup System ^4'],
    'The survey of harbour dues was finished in Octoher by both parties who keep the original papers in Rotterdam Backup System',
  ],
  ['a clear word or two of a picture are no text', ['Hide ~Inpu ~Jos ~puts ~Desi', '', '', '', '', 'Mode'], ''],
] as const)('%s', ([, lines, expected]) => {
  // An empty line still gives one word without text. It is dropped here, but its row counts, which
  // keeps “Mode” far below the first line.
  const words = wordsOf(lines).filter((word) => word.text);
  expect(
    readableBlocks(words)
      .map((word) => word.text)
      .join(' '),
  ).toBe(expected);
});
