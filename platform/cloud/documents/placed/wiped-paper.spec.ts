import sharp from 'sharp';
import { expect, it } from 'vitest';
import { wipedPaper } from './wiped-paper';

it('leaves what is no text of a scan, on white paper, with the lines that run through texts', async () => {
  const box = (width: number, height: number, background: string) => ({
    create: { width, height, channels: 3 as const, background },
  });
  const scan = await sharp(box(400, 400, '#c8c4b8'))
    .composite([
      { input: box(60, 14, '#222'), left: 50, top: 50 }, // a text, with a letter that reaches below its place
      { input: box(4, 8, '#222'), left: 70, top: 62 },
      { input: box(200, 2, '#222'), left: 20, top: 56 }, // a line through it
      { input: box(80, 40, '#a33'), left: 200, top: 200 }, // a stamp
      { input: box(1, 1, '#222'), left: 300, top: 60 }, // dust
      { input: box(8, 400, '#555'), left: 392, top: 0 }, // the shadow at the edge
    ])
    .raw()
    .toBuffer({ resolveWithObject: true });
  const text = { x0: 50, y0: 50, x1: 110, y1: 64 };
  const rest = wipedPaper(scan, { words: [text] }, 1);
  // With the dots that touch the line.
  expect(rest?.area).toEqual({ x0: 20, y0: 55, x1: 280, y1: 240 });
  const line = Array.from({ length: 200 }, (_, x) => rest?.data[(260 + x) * 4 + 3]);
  expect(line.every((cover) => cover === 255)).toBe(true);
});
