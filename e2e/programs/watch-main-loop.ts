// Loaded into a main process: notes in a file of its own how long others had to wait, and on SIGUSR2 what it holds.
import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { isMainThread } from 'node:worker_threads';

/** One line of the file. */
export type LoopNote = { readonly at: number; readonly pauseMs: number } | { readonly heapMegabytes: number };

const TICK_MS = 5;
const WORTH_NOTING_MS = 20;
const { MAIN_LOOP_NOTES: folder } = process.env;

if (folder && isMainThread && process.argv[1]?.endsWith('main.js')) {
  const note = (line: LoopNote): void => appendFileSync(join(folder, String(process.pid)), `${JSON.stringify(line)}\n`);
  /** How long this thread was ready but had no processor, which says nothing about the application. */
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
