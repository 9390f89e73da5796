import { setImmediate as others } from 'node:timers/promises';

const SLICE = 2_000;

/** Walks a long list and lets the main process answer others in between. */
export async function* inSlices<T>(items: readonly T[], size = SLICE): AsyncGenerator<T[]> {
  for (let start = 0; start < items.length; start += size) {
    if (start > 0) await others();
    yield items.slice(start, start + size);
  }
}
