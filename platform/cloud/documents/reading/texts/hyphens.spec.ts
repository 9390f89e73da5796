/*
 * Checks which hyphens at the ends of lines stay when a text is joined. `paper` sets the lines as
 * words on one page, lets `withOwnHyphens` mark them and joins the result.
 */
import { expect, it } from 'vitest';
import { joinWords } from '../lines';
import type { Word } from '../lines';
import { withOwnHyphens } from './hyphens';
import { runningText } from './paragraphs';

const font = { bold: false, italic: false, family: 'Arial' };

/** Lines that all end at one side, as those of a paper that parts words, unless they end anywhere. */
const paper = (lines: readonly string[], endsAnywhere = false): string => {
  const words = lines.map((line, row) =>
    line.split(' ').map((text, index, all): Word => {
      // The last word ends at 500, those before it 60 further left each. If lines end anywhere,
      // each one stops 7 before the one above: 500, 493, 486.
      const x1 = 500 - 60 * (all.length - 1 - index) - (endsAnywhere ? 7 * row : 0);
      return { text, x0: x1 - 50, x1, y0: 20 * row, y1: 20 * row + 10, size: 10, font };
    }),
  );
  const [page] = withOwnHyphens([{ words: words.flat() }]);
  // Takes the marked words off the page line by line, which works only while their order and
  // number stay the same.
  return joinWords(runningText(words.map((own) => ({ words: page?.words.splice(0, own.length) ?? [] }))));
};

it.each([
  [['from Baden-', 'Württemberg'], 'from Baden-Württemberg'],
  [['die Film-', 'und die Wasch-', 'oder Trockengeräte'], 'die Film- und die Wasch- oder Trockengeräte'],
  [['the har-', 'bour'], 'the harbour'],
  [['the twenty-', 'four of all', 'twenty-four'], 'the twenty-four of all twenty-four'],
  [['state of the art: a state-', 'of-the-art quay'], 'state of the art: a state-of-the-art quay'],
  // Only the first was added to its word.
  [['the har‐', 'bour is a long-', 'term task'], 'the harbour is a long-term task'],
])('reads the lines %j as one text', (lines, text) => {
  expect(paper(lines)).toBe(text);
});

// Four lines end before a small letter, at four places, and one of them with a hyphen: 1 is less
// than 0.3 of 4, so hyphens are kept.
it('keeps all hyphens of a paper that parts no words, whose lines end anywhere', () => {
  expect(paper(['a long-', 'term task', 'of all', 'that were', 'paid'], true)).toBe(
    'a long-term task of all that were paid',
  );
});
