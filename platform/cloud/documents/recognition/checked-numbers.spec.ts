/*
 * Runs the check of numbers with the installed English model on a small drawn page, whose words
 * are given by hand with mistakes in them, and compares the texts that come back.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { checkedNumbers } from './checked-numbers';
import { installedModel } from './languages';
import { flatPicture } from './picture-parts';

it('mends numbers that two other readings agree on or their column tells, and marks one that nobody can read', async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="600" height="500" font-family="DejaVu Sans" font-size="44">
    <rect width="600" height="500" fill="#fff"/><text x="50" y="100">59.75</text><text x="50" y="200">12.40</text>
    <text x="50" y="300">11</text>
    <rect x="50" y="370" width="130" height="30"/></svg>`;
  const picture = await flatPicture(sharp(Buffer.from(svg)).flatten());
  const words = ['59,79', '12.40', 'lI', '38.16'].map((text, index) => {
    // Each box encloses the baseline of its number: 65 to 102 for the one at 100. The fourth, 365
    // to 402, holds only the black bar, so no figures there can confirm “38.16”.
    const [y0, y1] = [65 + index * 100, 102 + index * 100];
    return { text, x0: 50, y0, x1: text === 'lI' ? 105 : 185, y1, confidence: 96, line: String(index) };
  });
  const model = await installedModel('english');
  const textsOf = async (marksDoubt: boolean): Promise<string[]> => {
    const checked = await checkedNumbers(words, { picture, dpi: 300, model, marksDoubt });
    return checked.map(({ text }) => text);
  };
  expect(await textsOf(true)).toEqual(['59.75', '12.40', '11', '38.16?']);
  // Numbers are mended all the same; just the question mark is gone.
  expect(await textsOf(false)).toEqual(['59.75', '12.40', '11', '38.16']);
});
