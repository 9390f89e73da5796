/** Half of the values are smaller, half are larger; `otherwise` counts where there are none. */
export const median = (values: readonly number[], otherwise = 0): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? otherwise;

/** What was counted most often; of several, the first. */
export const mostFrequent = <T>(counts: ReadonlyMap<T, number>): T | undefined =>
  [...counts].sort((a, b) => b[1] - a[1])[0]?.[0];

export const sum = (values: readonly number[]): number => values.reduce((all, each) => all + each, 0);
