// Ends threads that unpack data without a pause, each at another moment.
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { Worker, isMainThread, parentPort, workerData } from 'node:worker_threads';
import { deflateSync, inflateSync } from 'node:zlib';
import { endThread, isEndSigns, newEndSigns, packSafely } from '../../thread-end';

const ROUNDS = 20;
/**
 * 20 rounds of 5 make 100 threads, at most 5 at a time.
 */
const THREADS = 5;

async function startAndEnd(afterMs: number): Promise<void> {
  const endSigns = newEndSigns();
  const thread = new Worker(new URL(import.meta.url), { workerData: endSigns });
  // The thread reports just before its endless loop, so the wait counts from there: 0 to 4 ms, by
  // its place in the round.
  await once(thread, 'message');
  await wait(afterMs);
  await endThread(thread, endSigns);
}

if (isMainThread) {
  for (let round = 0; round < ROUNDS; round++) {
    await Promise.all(Array.from({ length: THREADS }, (_, place) => startAndEnd(place)));
  }
} else if (isEndSigns(workerData)) {
  packSafely(workerData);
  const packed = deflateSync('some text');
  parentPort?.postMessage('ready');
  // Never returns to the event loop, so the thread can't finish by itself.
  for (;;) inflateSync(packed);
}
