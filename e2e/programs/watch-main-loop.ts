// Loaded into the main process: notes how long the event loop was blocked and, on SIGUSR2, the memory in use.
import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { isMainThread } from 'node:worker_threads';

/** One line of that file. */
export type LoopNote = { readonly at: number; readonly pauseMs: number } | { readonly heapMegabytes: number };

const TICK_MS = 5;
const WORTH_NOTING_MS = 20;
const { MAIN_LOOP_NOTES: folder } = process.env;

if (folder && isMainThread && process.argv[1]?.endsWith('main.js')) {
  const note = (line: LoopNote): void => appendFileSync(join(folder, String(process.pid)), `${JSON.stringify(line)}\n`);
  /** The time during which this thread waited for a processor. It depends on the machine, and is subtracted. */
  const queuedMs = (): number => Number(readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')[1]) / 1e6;
  note({ at: Date.now(), pauseMs: 0 });
  let last = { at: Date.now(), queued: queuedMs() };
  setInterval(() => {
    const now = { at: Date.now(), queued: queuedMs() };
    const pauseMs = now.at - last.at - (now.queued - last.queued) - TICK_MS;
    if (pauseMs > WORTH_NOTING_MS) note({ at: now.at, pauseMs: Math.round(pauseMs) });
    last = now;
  }, TICK_MS).unref();
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  process.on('SIGUSR2', () => {
    collect();
    note({ heapMegabytes: process.memoryUsage().heapUsed / 2 ** 20 });
    last = { at: Date.now(), queued: queuedMs() };
  });
}
