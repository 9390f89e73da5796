// Trains the net that reads requests, and writes `meaning/net.bin`: `node train.mjs [PROCESSES] [MINUTES]`.
// It goes on from the net that is there; without one, it begins anew, which takes longer.
// Needs Debian's python3-torch and libopenblas0-pthread. What the net has learned is kept with the sources, so that nobody
// else needs them.
import { join } from 'node:path';
import { bundleForTest } from '../../../scripts/bundle.mjs';
import { run } from '../../../scripts/setup.mjs';

const [processes = '3', minutes = '10'] = process.argv.slice(2);
const meaning = join(import.meta.dirname, 'meaning');
const { folder, remove } = await bundleForTest(['platform/cloud/assistant/meaning/lessons.ts']);
const lessons = join(folder, 'lessons.json');
// Each process computes on its own: threads within them wait for each other ten times as long as they work.
Object.assign(process.env, { OMP_NUM_THREADS: '1', OPENBLAS_NUM_THREADS: '1' });
// Memory that is given back after each step has to be cleared by the system for the next.
Object.assign(process.env, { MALLOC_MMAP_THRESHOLD_: '2000000000', MALLOC_TRIM_THRESHOLD_: '4000000000' });
try {
  await run('node', [join(folder, 'lessons.js'), join(meaning, 'examples.json.br'), lessons]);
  await run('/usr/bin/python3', [join(meaning, 'train.py'), lessons, join(meaning, 'net.bin'), processes, minutes]);
} finally {
  remove();
}
