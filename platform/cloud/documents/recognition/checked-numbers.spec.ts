import sharp from 'sharp';
import { expect, it } from 'vitest';
import type { Box } from '../pdfium';
import { checkedNumbers } from './checked-numbers';
import { flatPicture } from './page-image';

it('mends a number that two other readings agree on, and marks one that nobody can read', async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400" font-family="DejaVu Sans" font-size="44">
    <rect width="600" height="400" fill="#fff"/><text x="50" y="100">59.75</text><text x="50" y="200">12.40</text>
    <rect x="50" y="270" width="130" height="30"/></svg>`;
  const picture = await flatPicture(sharp(Buffer.from(svg)).flatten());
  const words = ['59,79', '12.40', '38.16'].map((text, index) => {
    const box: Box = [50, 65 + index * 100, 185, 102 + index * 100];
    const word = { text, box, confidence: 96 };
    return { word, text, box };
  });
  const scan = { picture, dpi: 300, turns: 0, language: 'eng' };
  const textsOf = async (marksDoubt: boolean): Promise<string[]> => {
    const changed = await checkedNumbers(words, { ...scan, marksDoubt });
    return words.map(({ word }) => changed.get(word) ?? word.text);
  };
  expect(await textsOf(true)).toEqual(['59.75', '12.40', '38.16?']);
  expect(await textsOf(false)).toEqual(['59.75', '12.40', '38.16']);
});
