/*
 * Bundles tryhide.ts together with the net, and passes its look the JSON list from the file named
 * as the first argument; the bundle is removed even when that throws.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundleForTest } from '../../../../scripts/bundle.mjs';
const { folder, remove } = await bundleForTest(
  ['testing/tryhide.ts', 'meaning/net.bin'].map((f) => `platform/cloud/assistant/${f}`),
);
try {
  await (
    await import(pathToFileURL(join(folder, 'tryhide.js')).href)
  ).look(JSON.parse(readFileSync(process.argv[2], 'utf8')));
} finally {
  remove();
}
