import { around, heightOf, holds, widthOf } from '../area';
import type { Area } from '../area';
import type { Paper } from '../reading/texts/blocks';
import { spotsIn } from '../recognition/spots';
import { median } from '../usual-values';

interface Pixels {
  data: Buffer;
  info: { width: number; height: number; channels: 1 | 2 | 3 | 4 };
}

const WHITE = 0xff;
/** What a pixel shows: something drawn, or paper where a text was read. */
const INK = 0;
const TEXT = 1;
/** The paper is measured in squares of so many pixels; where it seems much darker than elsewhere, there is a picture. */
const SQUARE = 64;
const PICTURE = 0.75;
/** The share of ink in a square of a drawing. */
const DRAWN = 0.08;
/** What is as light as that share of its paper is paper. */
const LIGHT = 0.86;
/** In points: how far below a word its line may lie. */
const UNDERLINE = 4;
/** In points: how far letters reach out of their place, how long and how thick their rests are, and the size of dust. */
const REACH = 1;
const LONGEST = 10;
const THICKEST = 3;
const DUST = 4.5;
/** In heights and widths of its word, how large a letter is. */
const LARGEST = 1.5;
/** Shadows along the edge of a scan are narrower than this share of their length, also where it lay askew. */
const SHADOW = 0.05;

/** What is left of a scan, and where it lies in it; elsewhere it is transparent. */
interface Rest extends Pixels {
  area: Area;
}

/**
 * The scan without its paper and the texts that were read from it: drawn lines, logos, stamps and what nobody could read
 * stay, if there is any.
 */
export function wipedPaper(pixels: Pixels, { words }: Paper, scale: number): Rest | undefined {
  const { width, height, channels } = pixels.info;
  const level = onWhite(pixels);
  const pixel = (at: number, limit: number): number => Math.min(limit, Math.max(0, Math.round(at * scale)));
  const placeOf = ({ x0, y0, x1, y1 }: Area): Area => ({
    ...{ x0: pixel(x0 - REACH, width), x1: pixel(x1 + REACH, width) },
    ...{ y0: pixel(y0 - REACH, height), y1: pixel(y1 + REACH, height) },
  });
  const ink = Buffer.alloc(width * height, WHITE);
  for (let at = 0; at < level.length; at += 1)
    if (at % channels < 3 && (level[at] ?? WHITE) < WHITE) ink[Math.floor(at / channels)] = INK;
  const image = { data: ink, width, height, stride: width, channels: 1 } as const;
  const spots = spotsIn(image, INK + 1);
  for (const word of words) {
    const read = placeOf(word);
    // Commas and tails reach out of the place that is known; what is larger was drawn, such as a line that touches it.
    const isLetter = (spot: Area): boolean =>
      heightOf(spot) < LARGEST * heightOf(read) && widthOf(spot) < LARGEST * widthOf(read);
    const letters = spots.filter((spot) => holds(read, spot) && isLetter(spot));
    const place = around([read, ...letters, ...(word.line ? [placeOf({ ...word, y1: word.y1 + UNDERLINE })] : [])]);
    const isLine = word.line ? () => false : linesThrough(ink, width, place);
    for (let y = place.y0; y < place.y1; y += 1)
      for (let x = place.x0; x < place.x1; x += 1) if (!isLine(x, y)) ink[y * width + x] = TEXT;
  }
  // Many small strokes together are a drawing, no dust.
  const across = Math.ceil(width / SQUARE);
  const squareOf = (at: number): number => Math.floor(at / width / SQUARE) * across + Math.floor((at % width) / SQUARE);
  const dots = new Uint32Array(across * Math.ceil(height / SQUARE));
  ink.forEach((kind, at) => {
    if (kind === INK) dots[squareOf(at)] = (dots[squareOf(at)] ?? 0) + 1;
  });
  const kept = spotsIn(image, INK + 1).filter((spot) => {
    const rows = Array.from({ length: heightOf(spot) + 2 }, (_, row) => Math.max(0, spot.y0 + row - 1) * width);
    const touchesText = rows.some((row) =>
      ink.subarray(row + Math.max(0, spot.x0 - 1), row + spot.x1 + 1).includes(TEXT),
    );
    const touchesEdge = spot.x0 === 0 || spot.y0 === 0 || spot.x1 === width || spot.y1 === height;
    const [short, long] = [widthOf(spot), heightOf(spot)].sort((a, b) => a - b) as [number, number];
    const isShadow = touchesEdge && short < long * SHADOW;
    const isDrawn = (dots[squareOf(spot.y0 * width + spot.x0)] ?? 0) > DRAWN * SQUARE ** 2;
    const isLarge = touchesText
      ? long >= LONGEST * scale || short >= THICKEST * scale
      : long >= DUST * scale || isDrawn;
    if (!isShadow && isLarge) return true;
    for (const row of rows.slice(1, -1)) ink.fill(WHITE, row + spot.x0, row + spot.x1);
    return false;
  });
  if (kept.length === 0) return undefined;
  const { x0, y0, x1, y1 } = around(kept);
  const area = { x0, y0, x1, y1 };
  const info = { width: x1 - x0, height: y1 - y0, channels: 4 } as const;
  const data = Buffer.alloc(info.width * info.height * info.channels);
  for (let y = y0; y < y1; y += 1)
    for (let x = x0; x < x1; x += 1) {
      const at = y * width + x;
      if (ink[at] !== INK) continue;
      const colors = [0, 1, 2].map((channel) => level[at * channels + Math.min(channel, channels - 1)] ?? WHITE);
      data.set([...colors, WHITE], ((y - y0) * info.width + x - x0) * info.channels);
    }
  return { data, info, area };
}

/** The picture as if its paper were white, however the light fell on it. */
export function onWhite({ data, info: { width, height, channels } }: Pixels): Buffer {
  const across = Math.ceil(width / SQUARE);
  const down = Math.ceil(height / SQUARE);
  const papers = Array.from({ length: Math.min(3, channels) }, (_, channel) => {
    const squares = Array.from({ length: across * down }, (_, square) => {
      const left = (square % across) * SQUARE;
      const top = Math.floor(square / across) * SQUARE;
      const values: number[] = [];
      for (let y = top; y < Math.min(height, top + SQUARE); y += 4)
        for (let x = left; x < Math.min(width, left + SQUARE); x += 4)
          values.push(data[(y * width + x) * channels + channel] ?? WHITE);
      return values.sort((a, b) => a - b);
    });
    const lightOf = (values: readonly number[]): number => values[Math.floor(values.length * 0.7)] ?? WHITE;
    const usual = median(squares.map(lightOf));
    return squares.map((values) => {
      // Pure white beside a gray paper was added when that was laid straight.
      const light = lightOf(usual < WHITE ? values.filter((value) => value < WHITE) : values);
      return (light < usual * PICTURE ? usual : light) * LIGHT;
    });
  });
  const result = Buffer.from(data);
  for (let y = 0; y < height; y += 1) {
    const row = Math.floor(y / SQUARE) * across;
    for (let x = 0; x < width; x += 1) {
      const at = (y * width + x) * channels;
      const square = row + Math.floor(x / SQUARE);
      for (let channel = 0; channel < papers.length; channel += 1)
        result[at + channel] = Math.min(WHITE, ((data[at + channel] ?? 0) * WHITE) / (papers[channel]?.[square] ?? 1));
    }
  }
  return result;
}

/** Tells the dots of lines that run through a place from one side to the other: letters leave white at its edge. */
function linesThrough(ink: Buffer, width: number, { x0, y0, x1, y1 }: Area): (x: number, y: number) => boolean {
  const numbers = (from: number, to: number): number[] => Array.from({ length: to - from }, (_, at) => from + at);
  const columns = numbers(x0, x1);
  const rows = numbers(y0, y1);
  const isInk = (x: number, y: number): boolean => ink[y * width + x] === INK;
  const across = new Set(rows.filter((y) => columns.every((x) => isInk(x, y) || isInk(x, y - 1) || isInk(x, y + 1))));
  const down = new Set(columns.filter((x) => rows.every((y) => isInk(x, y) || isInk(x - 1, y) || isInk(x + 1, y))));
  return (x, y) => across.has(y) || down.has(x);
}
