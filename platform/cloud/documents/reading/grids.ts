/*
 * Sorts rules into separate grids and finds the sides of each. gridsOf joins the rules that meet,
 * directly or through others, then sidesOf merges close positions into sides, once for each
 * direction. areaOf reads the outer bounds from the first and last sides, so it relies on their
 * ascending order.
 */
import type { Area } from './area';
import type { Rule } from './shapes';

/** A line between rows or columns, which may be drawn as two beside each other. */
export interface Side {
  from: number;
  to: number;
}

export interface Grid {
  across: Rule[];
  down: Rule[];
  xs: Side[];
  ys: Side[];
}

/** Lines that meet belong together. */
export function gridsOf(across: readonly Rule[], down: readonly Rule[], room: number): Grid[] {
  // Rules across come first and those down follow from across.length; each starts as its own root.
  const groups = [...across, ...down].map((_, index) => index);
  const rootOf = (index: number): number => {
    let root = index;
    while (groups[root] !== root) root = groups[root] ?? root;
    groups[index] = root;
    return root;
  };
  const touches = (rule: Rule, at: number): boolean => at >= rule.from - 3 && at <= rule.to + 3;
  across.forEach((flat, i) => {
    down.forEach((upright, j) => {
      // Both must reach the crossing, give or take 3: a rule from 50 to 200 touches 47 to 203.
      if (touches(upright, flat.at) && touches(flat, upright.at)) groups[rootOf(i)] = rootOf(across.length + j);
    });
  });
  const grids = new Map<number, Pick<Grid, 'across' | 'down'>>();
  const gridOf = (index: number): Pick<Grid, 'across' | 'down'> => {
    const grid = grids.get(rootOf(index)) ?? { across: [], down: [] };
    grids.set(rootOf(index), grid);
    return grid;
  };
  // Roots are final only once all pairs are joined.
  across.forEach((rule, index) => gridOf(index).across.push(rule));
  down.forEach((rule, index) => gridOf(across.length + index).down.push(rule));
  return [...grids.values()].map((grid) => ({
    ...grid,
    xs: sidesOf(grid.down, grid.across, room),
    ys: sidesOf(grid.across, grid.down, room),
  }));
}

/** Where the rules stand, and where those that cross them end. */
function sidesOf(rules: readonly Rule[], crossing: readonly Rule[], room: number): Side[] {
  const sides: Side[] = [];
  // The ends of crossing rules give a grid outer sides even where no rule is drawn there.
  const places = [...rules.map((rule) => rule.at), ...crossing.flatMap((rule) => [rule.from, rule.to])];
  for (const at of places.sort((a, b) => a - b)) {
    // Measured from the side's latest place: with room 5, 100, 104 and 108 become one side,
    // 100–108.
    const side = sides.at(-1);
    if (side && at - side.to < room) side.to = at;
    else sides.push({ from: at, to: at });
  }
  return sides;
}

export const areaOf = ({ xs, ys }: Pick<Grid, 'xs' | 'ys'>): Area => ({
  x0: xs[0]?.from ?? 0,
  x1: xs.at(-1)?.to ?? 0,
  y0: ys[0]?.from ?? 0,
  y1: ys.at(-1)?.to ?? 0,
});
