import { expect, it } from 'vitest';
import { textsApart } from './lists';

it('keeps amounts of a line apart, also where they look like the number of a list', () => {
  const font = { bold: false, italic: false, family: 'Arial' };
  const apart = (texts: readonly string[]): string[] => {
    const tab = { at: 50, isAtRight: false, hasDots: false };
    const words = texts.map((text, order) => {
      const area = { x0: order * 50, x1: order * 50 + 20, y0: 0, y1: 10 };
      return { text, ...area, size: 10, font, ...(order > 0 && { tab }) };
    });
    return textsApart(words).map((own) => own.map(({ text }) => text).join(' '));
  };
  expect(apart(['37.5', '33.3'])).toEqual(['37.5', '33.3']);
  expect(apart(['2.1', 'Results'])).toEqual(['2.1 Results']);
});
