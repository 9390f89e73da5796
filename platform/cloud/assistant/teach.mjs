// Learns from `meaning/examples.json`, and writes what the assistant then knows beside it, with the net of `train.mjs`.
import { join } from 'node:path';
import { bundleForTest } from '../../../scripts/bundle.mjs';
import { run } from '../../../scripts/setup.mjs';

const { folder, remove } = await bundleForTest(['platform/cloud/assistant/meaning/teach.ts']);
try {
  await run('node', [
    join(folder, 'teach.js'),
    ...['examples.json', 'net.bin', 'learned.bin'].map((file) => join(import.meta.dirname, 'meaning', file)),
  ]);
} finally {
  remove();
}
