import { heightOf, overlapDown } from '../area';
import { nearestAbove } from '../reading/search/page-text';
import type { TextLine } from '../reading/search/page-text';

/** In letters: no phrase goes on longer before or behind the place where two texts meet. */
const LONGEST = 100;

/**
 * The lines of a page in every order in which a text may go on in them: down each column, from a line to those below and
 * beside it, so from a large initial to its word, and as they follow each other in the page's text.
 */
export function linesInTurn<T extends TextLine>(lines: readonly T[]): T[][] {
  const above = new Map(lines.map((line) => [line, nearestAbove(line, lines, 1)]));
  const below = new Map<T, T>();
  for (const [line, last] of above) if (last && !below.has(last)) below.set(last, line);
  const isHead = (line: T): boolean => below.get(above.get(line) ?? line) !== line;
  const meeting = lines.flatMap((line, at) => {
    const others = [above.get(line), lines[at - 1], ...lines.filter((other) => isBeside(other, line))];
    return [...new Set(others)].flatMap((last) =>
      last && below.get(last) !== line ? [[...follow(last, above).reverse(), ...follow(line, below)]] : [],
    );
  });
  return [...lines.filter(isHead).map((line) => follow(line, below, Infinity)), ...meeting];
}

const isBeside = (last: TextLine, line: TextLine): boolean =>
  last !== line && Math.abs(line.x0 - last.x1) < heightOf(last) / 2 && overlapDown(last, line) > heightOf(line) / 3;

function follow<T extends TextLine>(line: T, steps: ReadonlyMap<T, T | undefined>, longest = LONGEST): T[] {
  const lines: T[] = [];
  let length = 0;
  for (let next: T | undefined = line; next && length < longest; next = steps.get(next)) {
    lines.push(next);
    length += next.text.length;
  }
  return lines;
}
