import { documentPackages } from '../platform/cloud/documents/packages.mjs';
import { buildAll } from './build.mjs';
import { runPackages } from './session-services.mjs';
import { ensurePackages, ensureSystemPackages, run, runScript } from './setup.mjs';

/** `npm run bench -- 10000` also runs a workflow over so many files, which takes some minutes. */
await runScript(async () => {
  await ensurePackages();
  await ensureSystemPackages([...runPackages, ...documentPackages]);
  await buildAll('local');
  await run('node', ['e2e/run.mjs', 'bench/bench']);
  await run('node', ['e2e/run.mjs', 'bench/scans']);
  await run('node', ['e2e/run.mjs', 'bench/runs', ...process.argv.slice(2)]);
});
