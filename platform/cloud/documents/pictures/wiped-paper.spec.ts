import sharp from 'sharp';
import { expect, it } from 'vitest';
import { wipedPaper } from './wiped-paper';

it('leaves only what is no text of a scan, on white paper', async () => {
  const box = (width: number, height: number, background: string) => ({
    create: { width, height, channels: 3 as const, background },
  });
  const scan = await sharp(box(400, 400, '#c8c4b8'))
    .composite([
      { input: box(60, 14, '#222'), left: 50, top: 50 }, // a text, with a letter that reaches below its place
      { input: box(4, 8, '#222'), left: 70, top: 62 },
      { input: box(80, 40, '#a33'), left: 200, top: 200 }, // a stamp
      { input: box(1, 1, '#222'), left: 300, top: 60 }, // dust
      { input: box(8, 400, '#555'), left: 392, top: 0 }, // the shadow at the edge
    ])
    .raw()
    .toBuffer({ resolveWithObject: true });
  const text = { x0: 50, y0: 50, x1: 110, y1: 64 };
  const data = wipedPaper(scan, { texts: [text], slope: 0 }, 1);
  const { info } = await sharp(data, { raw: scan.info }).trim().toBuffer({ resolveWithObject: true });
  expect([info.width, info.height, -(info.trimOffsetLeft ?? 0), -(info.trimOffsetTop ?? 0)]).toEqual([
    80, 40, 200, 200,
  ]);
});
