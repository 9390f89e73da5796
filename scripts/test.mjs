import { spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { createInterface } from 'node:readline';
import { stripVTControlCharacters } from 'node:util';
import { documentPackages } from '../platform/cloud/documents/packages.mjs';
import { buildAll } from './build.mjs';
import { ensurePackages, ensureSystemPackages, mayInstall, root, runScript, SetupError } from './setup.mjs';
import { runPackages, testPackages } from './session-services.mjs';

/** @typedef {{ title: string, command: string[] }} Check */

const uid = process.getuid?.() ?? 0;
const gid = process.getgid?.() ?? 0;
/** Somebody without root's rights, to whom the same files belong: no user has to be made. */
const ordinaryUser = ['unshare', '--user', '--map-user=1000', '--map-group=1000'];
/** The application and its services have fixed ports; in a network of its own, each finds them free. */
const inOwnNetwork = ['--net', 'sh', '-c', 'ip link set lo up && exec "$@"', 'sh'];
const ownNetwork =
  uid === 0
    ? ['unshare', ...inOwnNetwork]
    : ['unshare', '--user', '--map-root-user', ...inOwnNetwork, 'unshare', `--map-user=${uid}`, `--map-group=${gid}`];
const APPLICATIONS_AT_ONCE = 4;

/**
 * What `npm test` proves; `npm test -- page` picks by name. First come two rows beside each other, since most of the
 * checks in the second one use a single core.
 * @type {Check[][]}
 */
const rows = [
  [
    {
      title: 'Main process, services and rules',
      // Root may do what people may not, so faults of rights show only to somebody else.
      command: [...(uid === 0 ? ordinaryUser : []), 'npx', 'vitest', 'run'],
    },
  ],
  [
    { title: 'Types', command: ['npm', 'run', '-s', 'typecheck'] },
    { title: 'Page', command: ['npx', 'ng', 'test', '--no-progress'] },
  ],
];
/** Takes one core for minutes, which the application's tests leave to it. */
const codeStyle = [{ title: 'Code style', command: ['npm', 'run', '-s', 'lint'] }];
/** Small, but it builds a page of its own and waits for many runs. */
const LONGEST = 'e2e/app/runs.spec.ts';
const lengthOf = (/** @type {string} */ file) => (file === LONGEST ? Infinity : statSync(join(root, file)).size);
/** A list that several take from, the longest files first. */
const application = readdirSync(join(root, 'e2e/app'))
  .filter((name) => name.endsWith('.spec.ts'))
  .map((name) => `e2e/app/${name}`)
  .sort((a, b) => lengthOf(b) - lengthOf(a))
  .map((file) => ({
    title: `Application: ${file}`,
    command: [...ownNetwork, 'npx', 'vitest', 'run', '--config', 'e2e/vitest.config.ts', file],
  }));

await runScript(async () => {
  const wanted = (/** @type {Check} */ { title }) =>
    title.toLowerCase().includes((process.argv[2] ?? '').toLowerCase());
  const first = rows.map((row) => row.filter(wanted));
  const style = codeStyle.filter(wanted);
  const second = application.filter(wanted);
  const all = [...first.flat(), ...style, ...second];
  if (all.length === 0) {
    throw new SetupError(
      `Choose from: ${[...rows.flat(), ...codeStyle, ...application].map(({ title }) => title).join('; ')}`,
    );
  }
  const programs = ensureSystemPackages([...runPackages, ...testPackages, ...documentPackages]);
  if (!mayInstall()) await programs;
  await Promise.all([programs, ensurePackages().then(() => buildAll('local'))]);
  const home = leaveDesktop();
  /** @type {string[]} */
  const reasons = [];
  const oneByOne = async (/** @type {Check[]} */ row) => {
    for (let check = row.shift(); check; check = row.shift()) reasons.push(...(await reasonsAgainst(check)));
  };
  try {
    await Promise.all(first.map(oneByOne));
    const lanes = Array.from({ length: APPLICATIONS_AT_ONCE }, () => oneByOne(second));
    await Promise.all([oneByOne(style), ...lanes]);
  } finally {
    rmSync(home, { recursive: true, force: true });
  }
  if (reasons.length > 0) console.error(`\n${reasons.join('\n')}`);
  return reasons.length > 0 ? 1 : 0;
});

/**
 * Runs it, and tells meanwhile how far it is and what has failed. All that it wrote is shown only if it failed: the
 * tests' own broken documents make programs complain.
 * @param {Check} check
 * @returns {Promise<string[]>} why it failed, in a few lines
 */
async function reasonsAgainst({ title, command: [program = '', ...args] }) {
  const start = Date.now();
  const child = spawn(program, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] });
  /** @type {string[]} */
  const lines = [];
  /** @type {Set<string>} */
  const failures = new Set();
  for (const input of [child.stdout, child.stderr]) {
    createInterface({ input }).on('line', (styled) => {
      const line = stripVTControlCharacters(styled);
      lines.push(line);
      const isNew = line.startsWith('✗') && !failures.has(line);
      if (isNew) failures.add(line);
      if (isNew || line.startsWith('…')) console.log(`${line.slice(0, 2)}${title}: ${line.slice(2)}`);
    });
  }
  const code = await new Promise((resolve, reject) => child.once('error', reject).once('close', resolve));
  const text = lines.join('\n');
  const passed = /Tests\s+(\d+ passed)/.exec(text)?.[1];
  const seconds = Math.round((Date.now() - start) / 1000);
  console.log(`${code === 0 ? '✓' : '✗'} ${title}: ${passed ? `${passed}, ` : ''}${seconds} s`);
  if (code === 0) return [];
  console.error(text);
  return [`── ${title}`, ...(failures.size > 0 ? failures : lines.slice(-20))];
}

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
