/** Room between two things, in which a side of the cells that hold them has to lie. */
export interface White {
  from: number;
  to: number;
  /** Where it should be. */
  at: number;
}

/**
 * As few places as possible with one in each of these; what begins at nearly the same place shares it. The others count where
 * no place is in them yet.
 */
export function cutsIn(whites: readonly White[], ...others: readonly (readonly White[])[]): number[] {
  const shared: White[] = [];
  for (const white of whites.toSorted((a, b) => a.to - b.to)) {
    const last = shared.at(-1);
    if (last && white.from <= last.to)
      Object.assign(last, { from: Math.max(last.from, white.from), at: Math.min(last.at, white.at) });
    else shared.push({ ...white });
  }
  const cuts = shared.map(({ from, to, at }) => Math.min(to, Math.max(from, at)));
  const [next, ...rest] = others;
  if (!next) return cuts;
  const open = next.filter(({ from, to }) => !cuts.some((cut) => cut >= from && cut <= to));
  return cutsIn([...cuts.map((at) => ({ from: at, to: at, at })), ...open], ...rest);
}

/** The number of the last cut up to this place. */
export const cutAt = (cuts: readonly number[], place: number): number =>
  Math.max(
    0,
    cuts.findLastIndex((cut) => cut <= place),
  );
