import { expect, it } from 'vitest';
import { datesIn } from './dates';

it.each([
  ['of the last and this century', '28.02.99 01.12.14', ['dd\\.mm\\.yy 36219', 'dd\\.mm\\.yy 41974']],
  ['whose order another one tells', '2/11/2009 21/10/2009', ['d\\/mm\\/yyyy 40119', 'dd\\/mm\\/yyyy 40107']],
  ['where nothing tells their order', '2/11/2009 3/10/2009', []],
  ['whose order only their column tells', '5-2-2002 6-25-2002', ['m\\-d\\-yyyy 37378', 'm\\-dd\\-yyyy 37432']],
  ['below a number', '701 01.12.14 02.12.14', ['dd\\.mm\\.yy 41974', 'dd\\.mm\\.yy 41975']],
  ['alone', '31/07/2026', ['dd\\/mm\\/yyyy 46234']],
  ['among other texts', '01.12.14 Tuesday 8', []],
  ['that are chapters', '1.2.10 1.2.11', []],
])('reads days %s', (_, column, shown) => {
  const cells = column.split(' ').map((text) => ({ text }));
  const dates = datesIn(cells, undefined);
  expect([...dates.values()].map(({ format, value }) => `${format ?? ''} ${value}`)).toEqual(shown);
});
