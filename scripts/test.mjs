import { documentPackages } from '../platform/cloud/documents/packages.mjs';
import { buildAll } from './build.mjs';
import { ensurePackages, ensureSystemPackages, run, runScript, SetupError } from './setup.mjs';
import { runPackages, testPackages, withSessionServices } from './session-services.mjs';

/**
 * What `npm test` proves, in the order in which a fault is cheapest to find; `npm test -- page` picks by name.
 * @type {[string, string, string[]][]}
 */
const checks = [
  ['Code style', 'npm', ['run', '-s', 'lint']],
  ['Types', 'npm', ['run', '-s', 'typecheck']],
  ['Main process, services and rules', 'npx', ['vitest', 'run']],
  ['Page', 'npx', ['ng', 'test', '--no-progress']],
  ['Application', 'npx', ['vitest', 'run', '--config', 'e2e/vitest.config.ts']],
];

await runScript(async () => {
  const wanted = checks.filter(([title]) => title.toLowerCase().includes((process.argv[2] ?? '').toLowerCase()));
  if (wanted.length === 0) throw new SetupError(`Choose from: ${checks.map(([title]) => title).join('; ')}`);
  await ensurePackages();
  ensureSystemPackages([...runPackages, ...testPackages, ...documentPackages]);
  await buildAll('local');
  // Tests replace the desktop's panel and notifications, which already exist in the person's own session.
  process.env.DBUS_SESSION_BUS_ADDRESS = '';
  await withSessionServices((env) => {
    for (const [title, command, args] of wanted) {
      console.log(`\n── ${title}`);
      run(command, args, env);
    }
  });
});
