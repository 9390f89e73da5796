// Ends threads that decompress data without a pause, each at a different moment. The process must survive that.
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { Worker, isMainThread, parentPort, workerData } from 'node:worker_threads';
import { deflateSync, inflateSync } from 'node:zlib';
import type { Piscina } from 'piscina';
import { isEndSigns, newEndSigns, packSafely } from '../pack-safely.js';
import type { EndSigns } from '../pack-safely.js';
import { endThread, runStoppably } from '../thread-end';

const ROUNDS = 20;
const THREADS = 5;

async function startAndEnd(afterMs: number): Promise<void> {
  const endSigns = newEndSigns();
  const thread = new Worker(new URL(import.meta.url), { workerData: endSigns });
  await once(thread, 'message');
  await wait(afterMs);
  await endThread(thread, endSigns);
}

/** Waits longer than `startAndEnd`, since a pool's threads take longer to start. */
async function runAndStop(pool: Piscina<EndSigns>, afterMs: number): Promise<void> {
  const signal = AbortSignal.timeout(100 + afterMs);
  const run = runStoppably(signal, (endSigns, stopped) => pool.run(endSigns, { signal: stopped }));
  await run.catch((error: unknown) => {
    if (!signal.aborted) throw error;
  });
}

/** The endless task of each thread. */
export default function unpackForever(endSigns: EndSigns): void {
  packSafely(endSigns);
  const packed = deflateSync('some text');
  for (;;) inflateSync(packed);
}

if (isMainThread) {
  // Imported here, since the threads load this file too and start sooner without the package.
  const piscina = await import('piscina');
  const pool = new piscina.Piscina<EndSigns>({ filename: import.meta.url, minThreads: 0, maxThreads: THREADS });
  for (let round = 0; round < ROUNDS; round++) {
    const places = Array.from({ length: THREADS }, (_, place) => place);
    await Promise.all(places.map(startAndEnd));
    await Promise.all(places.map((place) => runAndStop(pool, place)));
  }
  await pool.close();
} else if (isEndSigns(workerData)) {
  parentPort?.postMessage('ready');
  unpackForever(workerData);
}
