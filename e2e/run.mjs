// Runs a script of this folder, for example: node e2e/run.mjs stress/settings-kill 200
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { bundleForTest } from '../scripts/bundle.mjs';

const [name = '', ...args] = process.argv.slice(2);
const script = await bundleForTest([`e2e/${name}.ts`]);
try {
  const { main } = await import(pathToFileURL(join(script.folder, `${basename(name)}.js`)).href);
  await main(...args);
} finally {
  script.remove();
}
