import { setTimeout as wait } from 'node:timers/promises';
import type { Worker } from 'node:worker_threads';
import { ENDING, PACKING, newEndSigns } from './pack-safely.js';
import type { EndSigns } from './pack-safely.js';

const LOOK_AGAIN_MS = 1;

/** Ends a thread; if it is compressing or decompressing data, as soon as that is done. */
export async function endThread(thread: Worker, signs: EndSigns): Promise<void> {
  // A thread that has ended by itself has the id -1, and may have left its sign for packing set.
  await untilEndable(signs, () => thread.threadId === -1);
  await thread.terminate();
}

/** Runs a pool's task that can be stopped: `run` passes the signs on to the thread, and the signal to the pool. */
export async function runStoppably<Result>(
  signal: AbortSignal,
  run: (signs: EndSigns, signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted();
  const signs = newEndSigns();
  const end = new AbortController();
  let isOver = false;
  const stop = (): void => void untilEndable(signs, () => isOver).then(() => end.abort(signal.reason));
  signal.addEventListener('abort', stop, { once: true });
  try {
    return await run(signs, end.signal);
  } finally {
    isOver = true;
    signal.removeEventListener('abort', stop);
  }
}

async function untilEndable(signs: EndSigns, isOver: () => boolean): Promise<void> {
  Atomics.store(signs, ENDING, 1);
  while (Atomics.load(signs, PACKING) === 1 && !isOver()) await wait(LOOK_AGAIN_MS);
}
