import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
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

/** Root may do what people may not, so faults of rights show only to somebody else. */
const FOR_PEOPLE = 'Main process, services and rules';
/** Somebody without root's rights, to whom the same files belong: no user has to be made. */
const AS_ORDINARY_USER = ['--user', '--map-user=1000', '--map-group=1000'];

await runScript(async () => {
  const wanted = checks.filter(([title]) => title.toLowerCase().includes((process.argv[2] ?? '').toLowerCase()));
  if (wanted.length === 0) throw new SetupError(`Choose from: ${checks.map(([title]) => title).join('; ')}`);
  await ensurePackages();
  ensureSystemPackages([...runPackages, ...testPackages, ...documentPackages]);
  await buildAll('local');
  const home = leaveDesktop();
  try {
    for (const [title, command, args] of wanted) {
      if (process.getuid?.() === 0 && title === FOR_PEOPLE) {
        run('unshare', [...AS_ORDINARY_USER, process.execPath, fileURLToPath(import.meta.url), title]);
        continue;
      }
      console.log(`\n── ${title}`);
      await withSessionServices((env) => run(command, args, env));
    }
  } finally {
    rmSync(home, { recursive: true, force: true });
  }
});

/**
 * Tests open dialogs, replace the panel and write settings: nothing of that belongs on the desktop or into the home of
 * the person who runs them. They get an ordinary user's programs, and an empty home, which is the answer.
 */
function leaveDesktop() {
  for (const name of Object.keys(process.env)) {
    if (/^(DISPLAY|XAUTHORITY|WAYLAND_|XDG_|DBUS_|DESKTOP_|GNOME_|KDE_)/.test(name)) delete process.env[name];
  }
  const programs = (process.env.PATH ?? '').split(delimiter).filter((folder) => !folder.endsWith('/sbin'));
  process.env.PATH = programs.join(delimiter);
  return (process.env.HOME = mkdtempSync(join(tmpdir(), 'orvend-home-')));
}
