/*
 * Feeds textBegins made-up lines, 30 dots high and 50 apart, and checks which words it takes for
 * the begin of a text.
 */
import { expect, it } from 'vitest';
import { textBegins } from './text-begins';

/** Lines of words, each with the place where it begins; a letter is ten dots wide, and a blank as well. */
const linesOf = (rows: readonly (readonly (readonly [string, number])[])[]) =>
  rows.map((row, line) =>
    row.map(([text, x0]) => ({
      ...{ text, x0, x1: x0 + 10 * text.length, y0: 50 * line, y1: 50 * line + 30 },
      ...{ confidence: 95, line: String(line) },
    })),
  );

// The names stand only 10 / 30 = 0.33 heights behind their figures, so just the five rows, the
// fewest allowed, make them a column. In the last case white counts as wide above 1.8 * 0.33 =
// 0.6, and 900 follows after 30 / 30 = 1.
it.for([
  [
    'a column that stands as close as words do',
    ['Anna', 'Bo', 'Carla', 'Di', 'Eva'].map((name, at) => [[`${at + 1}`, 10] as const, [name, 30] as const]),
    ['1', 'Anna', '2', 'Bo', '3', 'Carla', '4', 'Di', '5', 'Eva'],
  ],
  [
    'no parts of numbers',
    ['234', '517', '820', '111', '909'].map((rest, at) => [[`${at + 1}`, 10] as const, [rest, 30] as const]),
    ['1', '2', '3', '4', '5'],
  ],
  [
    'what stands behind wide white',
    [
      [['Rent', 0] as const, ['for', 50] as const, ['May', 90] as const, ['900', 150] as const],
      [['To', 0] as const, ['be', 30] as const, ['paid', 60] as const, ['soon', 110] as const],
    ],
    ['Rent', '900', 'To'],
  ],
] as const)('finds where texts begin: %s', ([, rows, expected]) => {
  // The set holds the word objects themselves, so the lookup needs these same lines, not equal
  // copies.
  const lines = linesOf(rows);
  const begins = textBegins(lines);
  expect(lines.flat().flatMap((word) => (begins.has(word) ? word.text : []))).toEqual(expected);
});
