import { expect, it, vi } from 'vitest';
import type { Block, Cell } from '../reading/blocks';
import type { Word } from '../reading/lines';
import { PartMaker } from './parts';

const AREA = { x0: 50, x1: 80, y0: 100, y1: 110 };
const font = { bold: false, italic: false, family: 'Arial' };

const paragraph = (text: string): Block => {
  const word: Word = { ...AREA, text, size: 10, order: 0, font };
  return { ...AREA, kind: 'paragraph', lines: [{ ...AREA, words: [word] }], align: 'left', hasBullet: false };
};

/** Boxes beside each other. */
const boxes = (...blocks: Block[]): Block => {
  const cells = blocks.map((block, column): Cell => ({
    column,
    columns: 1,
    rows: 1,
    strokes: {},
    ground: 'DDDDDD',
    blocks: [block],
  }));
  return { ...AREA, kind: 'table', columns: blocks.map((_, column) => 50 + 40 * column), rows: [{ ...AREA, cells }] };
};

it('reads boxes within each other once, however many they are', () => {
  let block = paragraph('Quay');
  for (let depth = 0; depth < 10; depth += 1) block = boxes(block, paragraph('Harbour'));
  const maker = new PartMaker({ decimalSign: '.', isAccount: false, dayOrder: undefined }, new Map());
  const of = vi.spyOn(maker, 'of');
  expect(maker.of([block]).flatMap(({ rows }) => rows.flat().map(({ text }) => text))).toEqual([
    'Quay',
    ...Array.from({ length: 10 }, () => 'Harbour'),
  ]);
  expect(of.mock.calls.length).toBeLessThan(100);
});
