import { testPackages } from './session-services.mjs';
import { ensurePackages, ensureSystemPackages, run, runScript } from './setup.mjs';

await runScript(() => {
  ensurePackages();
  ensureSystemPackages(testPackages.filter(({ name }) => name === 'qpdf'));
  run('node', ['platform/paxlin/build.mjs']);
  run('node', ['e2e/run.mjs', 'bench/bench']);
});
