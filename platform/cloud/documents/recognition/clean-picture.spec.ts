/*
 * Draws marks on a white one-channel page, cleans it once, and samples single dots of the result,
 * counting values below 128 as ink.
 */
import { expect, it } from 'vitest';
import { cleanPicture } from './clean-picture';

it('keeps points and fat letters, wipes dust, and turns white letters on a bar black', () => {
  const width = 600;
  const height = 400;
  const data = Buffer.alloc(width * height, 255);
  const draw = (x: number, y: number, across: number, down: number, value: number): void => {
    for (let row = y; row < y + down; row += 1) data.fill(value, row * width + x, row * width + x + across);
  };
  for (const x of [100, 120]) draw(x, 100, 8, 24, 0);
  // Both this and the dust have 9 dots; only here do the strokes within 14 dots bring the ink to
  // 24 or more, so it stays.
  draw(112, 121, 3, 3, 0); // the point between two figures
  draw(300, 200, 3, 3, 0); // dust
  draw(50, 250, 200, 40, 60); // a bar with a letter
  draw(100, 260, 6, 20, 255);
  draw(350, 250, 100, 30, 0); // letters that touch each other
  // These gaps leave 82 of 100 dots dark in the third row, under the nine tenths a bar's edge
  // needs, so the block isn't inverted.
  for (const x of [365, 390, 415]) draw(x, 250, 6, 12, 255);
  const clean = cleanPicture({ data, width, height, stride: width, channels: 1 }).picture.data;
  const isInk = (x: number, y: number): boolean => (clean[y * width + x] ?? 0) < 128;
  expect({ point: isInk(113, 122), dust: isInk(301, 201) }).toEqual({ point: true, dust: false });
  expect({ bar: isInk(70, 270), letter: isInk(103, 270), fat: isInk(355, 265) }).toEqual({
    ...{ bar: false, letter: true, fat: true },
  });
});
