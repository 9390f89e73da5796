import { expect, it } from 'vitest';
import { notationOf } from './numbers';
import { sheetOf } from './sheet';

it('writes no more into a cell or a row than Excel takes', () => {
  const words = 'word '.repeat(15_000).trim();
  const cells = ['1', words, '_x0041_'].map((text) => ({ text, kind: 'body' as const }));
  const rows = sheetOf([cells], notationOf([]), 11).data;
  const texts = rows.map((row) => row.map((cell) => String(cell?.value ?? '')));
  expect(texts.map(([, text]) => text).join(' ')).toBe(words);
  expect(Math.max(...texts.flat().map(({ length }) => length))).toBeLessThan(32_768);
  expect(texts.map(([first]) => first)).toEqual(['1', ...texts.slice(1).map(() => '')]);
  expect(texts[0]?.[2]).toBe('_x005F_x0041_');
  expect(Math.max(...rows.flat().map((cell) => cell?.height ?? 0))).toBeLessThan(410);
});
