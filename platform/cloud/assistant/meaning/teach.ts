/*
 * Trains all subjects in parallel and writes them with the net into one file. The main thread
 * starts this module again as a worker for each subject; each worker posts back its part, and
 * nothing is written until all have answered.
 */
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { serialize } from 'node:v8';
import { Worker, isMainThread, parentPort, workerData } from 'node:worker_threads';
import { examplesIn } from './examples';
import type { Knowledge } from './knowledge';
import { Net, netFrom } from './net';
import { subjects, teach } from './teacher';
import type { Subject } from './teacher';

const [, , examples = '', net = '', file = ''] = process.argv;
const learned = netFrom(readFileSync(net));

if (isMainThread) {
  // At once, since somebody waits for the first start.
  const parts = subjects.map(async (subject) => {
    // The arguments are passed on without their first two entries, which the worker has of its
    // own, so the destructuring above fits both.
    const worker = new Worker(fileURLToPath(import.meta.url), { argv: process.argv.slice(2), workerData: subject });
    const [part] = (await once(worker, 'message')) as [Partial<Knowledge>];
    return part;
  });
  writeFileSync(file, serialize(Object.assign({ net: learned }, ...(await Promise.all(parts)))));
} else {
  parentPort?.postMessage(teach(workerData as Subject, examplesIn(examples), new Net(learned)));
}
