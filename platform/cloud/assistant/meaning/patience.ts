import { setImmediate as others } from 'node:timers/promises';

/** In milliseconds. */
const TURN = 20;

/** Works through a long list, while the other services of this process have their turn in between. */
export async function mapPatiently<T, R>(items: readonly T[], work: (item: T, index: number) => R): Promise<R[]> {
  const results: R[] = [];
  let began = performance.now();
  for (const item of items) {
    results.push(work(item, results.length));
    if (performance.now() - began < TURN) continue;
    await others();
    began = performance.now();
  }
  return results;
}
