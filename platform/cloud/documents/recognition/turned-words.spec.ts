/*
 * Draws one upright word and two turned texts, and checks that turnedWords returns just the turned
 * ones, with the quarter turns that make them readable and their places in the unturned picture.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { installedModel } from './languages';
import { flatPicture } from './picture-parts';
import { spotsIn } from './spots';
import { turnedWords } from './turned-words';

it('reads a margin that runs down the page, and a stamp that is upside down', async () => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="900" font-family="DejaVu Sans" font-size="40">
    <rect width="1200" height="900" fill="#fff"/><text x="300" y="200">Upright</text>
    <text transform="translate(100 100) rotate(90)">Margaret Ellison</text>
    <text transform="translate(1000 700) rotate(180)">Received</text></svg>`;
  const picture = await flatPicture(sharp(Buffer.from(svg)).flatten());
  // At 95 percent and with more than two letters this word counts as read, so it is wiped before
  // the picture is turned.
  const upright = { text: 'Upright', x0: 295, y0: 160, x1: 470, y1: 215, confidence: 95, line: '1' };
  const model = await installedModel('english');
  const found = await turnedWords(picture, spotsIn(picture, 170), [upright], 300, model);
  expect(found.map(({ turns, words }) => [turns, words.map(({ text }) => text).join(' ')])).toEqual([
    [3, 'Margaret Ellison'],
    [2, 'Received'],
  ]);
  // For three turns x comes from 1200 less the turned y, so the word is narrow and tall again,
  // near x = 100.
  const [margin] = found[0]?.places ?? [];
  expect(margin && margin.x0 > 80 && margin.x1 < 150 && margin.y0 > 90 && margin.y1 < 350).toBe(true);
});
