/*
 * Checks when dots between words are dropped, by setting the same words close together and far
 * apart.
 */
import { expect, it } from 'vitest';
import { withoutLeaders } from './leaders';

const lineOf = (texts: readonly string[], step: number) =>
  texts.map((text, order) => {
    // Words are 8 wide, so a step of 12 leaves 4 between them and one of 60 leaves 52; up to 30
    // counts as one row of dots.
    const x0 = 50 + order * step;
    const font = { bold: false, italic: false, family: 'Arial' };
    return { text, x0, x1: x0 + 8, y0: 100, y1: 110, size: 10, font };
  });

it('leaves out the dots that lead to a number, but not those in the empty cells of a table', () => {
  const textsIn = (step: number): string[] =>
    withoutLeaders(lineOf(['Pensions', '...', '...', '...', '51.00'], step)).map(({ text }) => text);
  expect(textsIn(12)).toEqual(['Pensions', '51.00']);
  expect(textsIn(60)).toEqual(['Pensions', '...', '...', '...', '51.00']);
  // To sign and to date.
  const form = ['Signed', '......', 'Chairman', 'Date', '......'];
  expect(withoutLeaders(lineOf(form, 12)).map(({ text }) => text)).toEqual(form);
});
