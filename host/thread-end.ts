import { syncBuiltinESMExports } from 'node:module';
import { setTimeout as wait } from 'node:timers/promises';
import type { Worker } from 'node:worker_threads';
import zlib from 'node:zlib';

/** What a thread and whoever may end it tell each other. */
export type EndSigns = Int32Array<SharedArrayBuffer>;

const PACKING = 0;
const ENDING = 1;
const LOOK_AGAIN_MS = 1;

export const newEndSigns = (): EndSigns => new Int32Array(new SharedArrayBuffer(2 * Int32Array.BYTES_PER_ELEMENT));

export const isEndSigns = (value: unknown): value is EndSigns =>
  value instanceof Int32Array && value.buffer instanceof SharedArrayBuffer;

/**
 * For a thread that packs or unpacks data and may be ended at any moment: Node.js takes the whole process down when that
 * moment falls between the two halves of a zlib stream's start.
 */
export function packSafely(signs: EndSigns): void {
  const guarded =
    <Args extends unknown[], Result>(work: (...args: Args) => Result) =>
    (...args: Args): Result => {
      Atomics.store(signs, PACKING, 1);
      if (Atomics.load(signs, ENDING) === 1) {
        Atomics.store(signs, PACKING, 0);
        // The end comes while it waits here.
        Atomics.wait(signs, ENDING, 1);
      }
      try {
        return work(...args);
      } finally {
        Atomics.store(signs, PACKING, 0);
      }
    };
  Object.assign(zlib, { inflateSync: guarded(zlib.inflateSync), deflateSync: guarded(zlib.deflateSync) });
  syncBuiltinESMExports();
}

/** At once, unless the thread is packing or unpacking something right now. */
export async function endThread(thread: Worker, signs: EndSigns): Promise<void> {
  Atomics.store(signs, ENDING, 1);
  // A thread that ended by itself has no id any more, and may have left its sign standing.
  while (Atomics.load(signs, PACKING) === 1 && thread.threadId !== -1) await wait(LOOK_AGAIN_MS);
  await thread.terminate();
}
