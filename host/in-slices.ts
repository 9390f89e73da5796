import { setImmediate as nextTurn } from 'node:timers/promises';
import { oneAfterAnother } from '@orvend/platform-tools';

const SLICE = 2_000;

/** One slice for each turn of the event loop, however many lists are walked: twenty folders may answer at once. */
const inTurn = oneAfterAnother();

/** Walks a list and lets the main process answer others in between; one of a single slice needs no turn. */
export async function* inSlices<T>(items: readonly T[], size = SLICE): AsyncGenerator<T[]> {
  for (let start = 0; start < items.length; start += size) {
    if (items.length > size) await inTurn(() => nextTurn());
    yield items.slice(start, start + size);
  }
}
