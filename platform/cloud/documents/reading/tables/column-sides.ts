import type { Side } from './grids';
import type { Part } from '../lines';
import { SIDES } from '../tolerances';

/** What lines say for each point across: whether a column may end there. */
export interface Votes {
  /** For white between two texts, against the texts. */
  white: Float32Array;
  /** For the places where texts begin and end. */
  ends: Float32Array;
}

export const noVotes = (width: number): Votes => ({ white: new Float32Array(width), ends: new Float32Array(width) });

/** Adds what a line says to what those above it say. */
export function withVotes(votes: Votes, texts: readonly Part[], x0: number): Votes {
  const sums = { white: votes.white.slice(), ends: votes.ends.slice() };
  const add = (kind: keyof Votes, from: number, to: number, value: number): void => {
    const own = sums[kind];
    const end = Math.min(own.length, Math.round(to - x0));
    for (let x = Math.max(0, Math.round(from - x0)); x < end; x += 1) own[x] = (own[x] ?? 0) + value;
  };
  texts.forEach((text, index) => {
    const { x0: from, x1: to } = text;
    const next = texts[index + 1];
    const size = next?.words[0]?.size ?? 1;
    add('white', from, to, -SIDES.text);
    if (next) add('white', to, next.x0, Math.min((next.x0 - to) / size - SIDES.blank, SIDES.white));
    add('ends', from - SIDES.near, from, SIDES.end);
    if (texts.length > 1) add('ends', to, to + SIDES.near, SIDES.end);
  });
  return sums;
}

/** The sides of columns that the lines between these two agree on, and how much they do. */
export function sidesBetween(above: Votes, below: Votes): { sides: Side[]; weight: number } {
  const sides: Side[] = [];
  let weight = 0;
  let low = 0;
  let peak = 0;
  let best = 0;
  let side: Side | undefined;
  // A plain loop, since tables are searched point by point for each of their lines.
  for (let x = 0; x < below.white.length; x += 1) {
    const white = (below.white[x] ?? 0) - (above.white[x] ?? 0);
    const all = white + (below.ends[x] ?? 0) - (above.ends[x] ?? 0);
    best = Math.max(best, all);
    if (!side) {
      if (white < low) [low, best] = [white, all];
      else if (white > low + SIDES.column) [peak, side] = [white, { from: x, to: x + 1 }];
    } else if (white > peak + 0.01) [peak, side] = [white, { from: x, to: x + 1 }];
    else if (white > peak - 0.01) side.to = x + 1;
    else if (white < peak - SIDES.column) {
      if (best > SIDES.least) {
        sides.push(side);
        weight += best - SIDES.least;
      }
      [low, best, side] = [white, all, undefined];
    }
  }
  return { sides, weight: sides.length > 0 ? weight + best : 0 };
}
