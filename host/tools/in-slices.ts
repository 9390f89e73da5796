import { setImmediate as nextTurn } from 'node:timers/promises';
import { oneAfterAnother } from '@orvend/platform-tools';

const SLICE = 2_000;

/** Shared by all lists, so that each turn of the event loop handles only one slice even when many lists are walked. */
const inTurn = oneAfterAnother();

/** Walks a long list in slices and lets the process do other work in between; a short list needs no pause. */
export async function* inSlices<T>(items: readonly T[], size = SLICE): AsyncGenerator<T[]> {
  for (let start = 0; start < items.length; start += size) {
    if (items.length > size) await inTurn(() => nextTurn());
    yield items.slice(start, start + size);
  }
}
