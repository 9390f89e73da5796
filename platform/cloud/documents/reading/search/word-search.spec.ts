/*
 * Runs searchFor over a table of a word, a text and the pieces that must be found in it, in their
 * order.
 */
import { describe, expect, it } from 'vitest';
import { searchFor } from './word-search';

describe('a search for words', () => {
  // Five figures are too few to match within a longer number: “45000” allows a sign after its
  // thousands, but 145.000 and 45.0001 are no hits.
  it.each([
    ['Ellison,', 'Letter to ELLISON', ['ELLISON']],
    ['O’Neill', "O'Neill's house", ["O'Neill"]],
    ['Müller', 'Frau Mu\u0308ller, Muller', ['Mu\u0308ller', 'Muller']],
    ['Γιώργος', 'ΓΙΩΡΓΟΣ', ['ΓΙΩΡΓΟΣ']],
    ['Griffith', 'Gri\uFB03th, Griff\u00ADith, Grif-\nfith', ['Gri\uFB03th', 'Griff\u00ADith', 'Grif-\nfith']],
    ['Mary Ellison', 'Mary\u00A0Ellison, Mary Smith, Ellison', ['Mary\u00A0Ellison']],
    ['Mary Ellison', 'Mary¹² Ellison, Mary [3] Ellison, Mary 2024 Ellison', ['Mary¹² Ellison', 'Mary [3] Ellison']],
    ['Lee', 'Lee, sleeping leeward', ['Lee']],
    ['an', 'An answer can span', ['An']],
    ['田中', '契約 田中様', ['田中']],
    ['12', 'Page 12 of 2012', ['12']],
    ['4711', 'INV4711, 14711', ['4711']],
    ['284.77', '284,77 and 284.77, 1284,77, 28477', ['284,77', '284.77']],
    ['45000', '45.000 of 45 000, 145.000, 45.0001', ['45.000', '45 000']],
    ['DE89370400440532013000', 'IBAN DE89 3704 0044 0532 0130 00.', ['DE89 3704 0044 0532 0130 00']],
    ['219-09-9999', '219099999', ['219099999']],
    ['K784OO190', 'K78400190', ['K78400190']],
    ['C++', 'C, C++ and C#', ['C++']],
    ['\u0301', 'nothing', []],
  ])('finds “%s” in “%s”', (word, text, found) => {
    // Cutting the hits from the text as given shows that places lead back from its folded form,
    // past ligatures and soft hyphens.
    expect(searchFor(['something else', word])(text).map(({ from, to }) => text.slice(from, to))).toEqual(found);
  });
});
