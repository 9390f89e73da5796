// The examples that the net learns from are packed. `node examples.mjs > FILE.json` shows them, one a line, and
// `node examples.mjs FILE.json` puts those of a file in their place.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync, brotliDecompressSync } from 'node:zlib';

const packed = join(import.meta.dirname, 'meaning/examples.json.br');
const [, , file] = process.argv;
if (file) {
  const examples = JSON.parse(readFileSync(file, 'utf8'));
  writeFileSync(packed, brotliCompressSync(JSON.stringify(examples)));
  console.log(`${examples.length} examples are packed.`);
} else {
  const examples = JSON.parse(brotliDecompressSync(readFileSync(packed)).toString());
  process.stdout.write(`[\n${examples.map((/** @type {object} */ each) => JSON.stringify(each)).join(',\n')}\n]\n`);
}
