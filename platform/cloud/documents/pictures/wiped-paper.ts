import type { Area } from '../reading/area';

/** A scan whose texts stand elsewhere as well. */
export interface Paper {
  /** Where they were read. */
  texts: readonly Area[];
  /** By how much its lines go down. */
  slope: number;
}

interface Pixels {
  data: Buffer;
  info: { width: number; height: number; channels: number };
}

/** In pixels: how far letters reach out of their place. */
const REACH = 3;

/** The scan with level lines and without the texts that were read from it: lines, logos and what nobody could read stay. */
export function wipedPaper({ data, info }: Pixels, { texts, slope }: Paper, scale: number): Buffer {
  const { width, height, channels } = info;
  const level = Buffer.alloc(data.length, 0xff);
  for (let x = 0; x < width; x += 1) {
    const shift = Math.round(slope * x);
    for (let y = Math.max(0, -shift); y < Math.min(height, height - shift); y += 1) {
      const [from, to] = [((y + shift) * width + x) * channels, (y * width + x) * channels];
      for (let channel = 0; channel < channels; channel += 1) level[to + channel] = data[from + channel] ?? 0xff;
    }
  }
  for (const area of texts) {
    const [left, top] = [area.x0, area.y0].map((side) => Math.max(0, Math.floor(side * scale) - REACH)) as [
      number,
      number,
    ];
    const right = Math.min(width - 1, Math.ceil(area.x1 * scale) + REACH);
    const bottom = Math.min(height - 1, Math.ceil(area.y1 * scale) + REACH);
    const corners = [left, right].flatMap((x) => [top, bottom].map((y) => (y * width + x) * channels));
    // Others of the corners may lie on a line or on a letter.
    const paper = corners.sort((a, b) => (level[b] ?? 0) - (level[a] ?? 0))[0] ?? 0;
    const color = Buffer.from(level.subarray(paper, paper + channels));
    for (let y = top; y <= bottom; y += 1)
      level.fill(color, (y * width + left) * channels, (y * width + right + 1) * channels);
  }
  return level;
}
