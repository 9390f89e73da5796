import { around, heightOf, widthOf } from '../../area';
import type { Area } from '../../area';

/** White that runs down with something at both sides. It is as wide as that at least. */
export function guttersOf(things: readonly Area[], least: number): Area[] {
  const found: Area[] = [];
  const down = things.toSorted((a, b) => a.y0 - b.y0);
  const up = things.toSorted((a, b) => b.y1 - a.y1);
  const { y0, y1 } = around(things);
  // A page may have thousands of lines: only those at one height are compared.
  const tallest = Math.max(...things.map(heightOf));
  let first = 0;
  for (const thing of down) {
    while ((down[first]?.y0 ?? Infinity) < thing.y0 - tallest) first += 1;
    const beside: Area[] = [];
    for (let at = first; (down[at]?.y0 ?? Infinity) < thing.y1; at += 1) {
      const other = down[at];
      if (other && other.x0 >= thing.x1 && other.y1 > thing.y0) beside.push(other);
    }
    const white = { x0: thing.x1, x1: Math.min(...beside.map((other) => other.x0)), y0: thing.y0, y1: thing.y1 };
    const isKnown = found.some(
      (each) => each.x0 < white.x1 && each.x1 > white.x0 && each.y0 <= white.y0 && each.y1 >= white.y1,
    );
    if (beside.length === 0 || widthOf(white) < least || isKnown) continue;
    const below = down.filter((other) => other.y1 > white.y1);
    const above = up.filter((other) => other.y0 < white.y0);
    const foot = narrowed(white, below, least)?.y0 ?? y1;
    const head = narrowed(white, above, least)?.y1 ?? y0;
    found.push({ ...white, y0: head, y1: foot });
  }
  return found;
}

/** Narrows it by each thing that reaches into it, up to the one that closes it. A single one may stand out into it. */
function narrowed(white: Area, things: readonly Area[], least: number): Area | undefined {
  let last: Area | undefined;
  for (const thing of things) {
    if (thing.x1 <= white.x0 || thing.x0 >= white.x1) continue;
    const left = thing.x0 - white.x0;
    const right = white.x1 - thing.x1;
    if (Math.max(left, right) >= least) {
      Object.assign(white, left > right ? { x1: thing.x0 } : { x0: thing.x1 });
      last = undefined;
    } else if (last || (left < 0 && right < 0)) return last ?? thing;
    else last = thing;
  }
  return undefined;
}
