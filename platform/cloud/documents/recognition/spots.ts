import type { Area } from '../area';
import type { Picture } from '../pdfium';

/** Dark dots that touch each other: a letter, a part of one, or something drawn. In dots of the picture. */
export interface Spot extends Area {
  dots: number;
}

interface Run {
  from: number;
  to: number;
  spot: number;
}

/** All that is darker than this, from the top. */
export function spotsIn({ data, width, height, stride }: Picture, limit: number): Spot[] {
  const spots: Spot[] = [];
  /** The spot that each one has become a part of, or itself. */
  const whole: number[] = [];
  const wholeOf = (spot: number): number => {
    let at = spot;
    while (whole[at] !== at) at = whole[at] = whole[whole[at] ?? at] ?? at;
    return at;
  };
  let above: Run[] = [];
  for (let y = 0; y < height; y += 1) {
    const row: Run[] = [];
    let first = 0;
    for (let x = 0; x < width; x += 1) {
      if ((data[y * stride + x] ?? 255) >= limit) continue;
      const from = x;
      while (x < width && (data[y * stride + x] ?? 255) < limit) x += 1;
      const spot = spots.length;
      whole.push(spot);
      spots.push({ x0: from, y0: y, x1: x, y1: y + 1, dots: x - from });
      while ((above[first]?.to ?? width) < from) first += 1;
      for (let at = first; (above[at]?.from ?? Infinity) <= x; at += 1)
        join(wholeOf(above[at]?.spot ?? 0), wholeOf(spot));
      row.push({ from, to: x, spot });
    }
    above = row;
  }
  return spots.filter((_, spot) => whole[spot] === spot);

  function join(one: number, other: number): void {
    const a = spots[one];
    const b = spots[other];
    if (!a || !b || a === b) return;
    whole[other] = one;
    a.x0 = Math.min(a.x0, b.x0);
    a.y0 = Math.min(a.y0, b.y0);
    a.x1 = Math.max(a.x1, b.x1);
    a.y1 = Math.max(a.y1, b.y1);
    a.dots += b.dots;
  }
}
