/** Points from the upper left corner of a page on which the text stands upright; y grows downwards. */
export interface Area {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

export const near = (a: number, b: number, by: number): boolean => Math.abs(a - b) <= by;

type Sides = Pick<Area, 'x0' | 'x1'> & Partial<Area>;

export const widthOf = (area: Sides): number => area.x1 - area.x0;
export const heightOf = (area: Pick<Area, 'y0' | 'y1'>): number => area.y1 - area.y0;
export const sizeOf = (area: Area): number => widthOf(area) * heightOf(area);
/** How far down its middle lies. */
export const levelOf = ({ y0, y1 }: Pick<Area, 'y0' | 'y1'>): number => (y0 + y1) / 2;

/** As in a mirror, where what is read from the right runs like all else. */
export const mirrored = <T extends Pick<Area, 'x0' | 'x1'>>(area: T): T => ({ ...area, x0: -area.x1, x1: -area.x0 });

/** The smallest area that holds all of them. */
export function around(areas: readonly Area[]): Area {
  const whole = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity };
  for (const { x0, y0, x1, y1 } of areas) {
    whole.x0 = Math.min(whole.x0, x0);
    whole.y0 = Math.min(whole.y0, y0);
    whole.x1 = Math.max(whole.x1, x1);
    whole.y1 = Math.max(whole.y1, y1);
  }
  return whole;
}

/** True when the middle of `inner` lies in `area`. */
export function holds(area: Area, inner: Area): boolean {
  const x = (inner.x0 + inner.x1) / 2;
  const y = (inner.y0 + inner.y1) / 2;
  return x > area.x0 - 1 && x < area.x1 + 1 && y > area.y0 - 1 && y < area.y1 + 1;
}

export const overlapAcross = (a: Sides, b: Sides): number => Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0);
export const overlapDown = (a: Area, b: Area): number => Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0);

/** Things that touch each other, or others that do. */
export function groupsOf<T>(things: readonly T[], touches: (a: T, b: T) => boolean): T[][] {
  let groups: T[][] = [];
  for (const thing of things) {
    const isOwn = (group: readonly T[]): boolean => group.some((other) => touches(other, thing));
    groups = [...groups.filter((group) => !isOwn(group)), [...groups.filter(isOwn).flat(), thing]];
  }
  return groups;
}

/** Things that follow each other, each as it has to. */
export function runsOf<T>(things: readonly T[], isNext: (thing: T, last: T, run: readonly T[]) => boolean): T[][] {
  const runs: T[][] = [];
  for (const thing of things) {
    const run = runs.at(-1) ?? [];
    const last = runs.at(-1)?.at(-1);
    if (last && isNext(thing, last, run)) run.push(thing);
    else runs.push([thing]);
  }
  return runs;
}
