import { execFile, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { createConnection } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { endProcesses, processName, processesWhere } from './processes.mjs';

/** The programs that the application's desktop shell runs, with their Debian packages. */
export const runPackages = [
  { name: 'chromium', command: 'chromium' },
  { name: 'zenity', command: 'zenity' },
  { name: 'xdg-utils', command: 'xdg-open' },
  { name: 'desktop-file-utils', command: 'update-desktop-database' },
  { name: 'x11-utils', command: 'xprop' },
  { name: 'dbus', command: 'dbus-daemon' },
  { name: 'gnome-keyring', command: 'gnome-keyring-daemon' },
  { name: 'fonts-dejavu-core', file: '/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf' },
];

/** Further programs for tests: a display, a window manager, tools that act on windows, and tools that check PDFs. */
export const testPackages = [
  { name: 'xvfb', command: 'Xvfb' },
  { name: 'openbox', command: 'openbox' },
  { name: 'wmctrl', command: 'wmctrl' },
  { name: 'xdotool', command: 'xdotool' },
  { name: 'iproute2', command: 'ip' },
  { name: 'qpdf', command: 'qpdf' },
  { name: 'poppler-utils', command: 'pdftotext' },
];

/** A moment usually; a busy machine may need longer. */
const LIMIT_MS = 30_000;
const KEY_STORE = 'org.freedesktop.secrets';

/**
 * @typedef {{ env: Record<string, string>, stop: () => Promise<void> }} SessionServices
 * @typedef {{ address: string, folder: string }} OwnServices
 */

/**
 * Starts a session bus with a key store, for a machine that has none and for tests. All programs that run from this
 * folder share them, and they end with the last of these programs. The key ring stays in `home`, so that a person is
 * still signed in after a restart. Nothing of this is ever put onto a person's own bus: whatever answered there in place
 * of the desktop's services would swallow the passwords and notifications of all other programs.
 * @param {string} [home]
 * @returns {Promise<SessionServices>}
 */
export async function ensureSessionServices(home = fileURLToPath(new URL('../.local/session/', import.meta.url))) {
  const users = join(home, 'users');
  const record = join(home, 'services.json');
  mkdirSync(users, { recursive: true, mode: 0o700 });
  const user = join(users, processName(process.pid));
  writeFileSync(user, '');
  let services = readServices(record);
  // A run that was killed leaves them behind, perhaps without a key store, or for another user.
  if (!services || !(await isOwned(services.address, KEY_STORE))) {
    if (services) await end(services);
    services = await start(home);
    writeFileSync(record, JSON.stringify(services));
  }
  const { address } = services;
  return {
    env: { DBUS_SESSION_BUS_ADDRESS: address },
    stop: async () => {
      rmSync(user, { force: true });
      if (readdirSync(users).some((name) => processName(Number.parseInt(name)) === name)) return;
      const last = readServices(record);
      rmSync(record, { force: true });
      if (last) await end(last);
    },
  };
}

/**
 * Runs the action with a session bus and a key store of its own, and ends them afterwards.
 * @template Result
 * @param {(env: NodeJS.ProcessEnv) => Promise<Result> | Result} action gets the environment for its programs
 * @returns {Promise<Result>}
 */
export async function withSessionServices(action) {
  // Ctrl+C also ends the action's programs; this process then goes on, to end the services.
  const liveOn = () => {};
  process.on('SIGINT', liveOn);
  const session = await ensureSessionServices();
  try {
    return await action({ ...process.env, ...session.env });
  } finally {
    await session.stop();
    process.off('SIGINT', liveOn);
  }
}

/** Whether the person has a bus of their own; an empty address says no. */
export async function hasSessionBus() {
  const { DBUS_SESSION_BUS_ADDRESS: given, XDG_RUNTIME_DIR: runtimeFolder } = process.env;
  const address = given ?? (runtimeFolder && `unix:path=${join(runtimeFolder, 'bus')}`);
  return address ? answers(address) : false;
}

/** @param {string} address */
function answers(address) {
  const path = /^unix:path=([^,;]+)/.exec(address)?.[1];
  // Other kinds of address are only ever set by a running session.
  if (!path) return Promise.resolve(true);
  return new Promise((resolve) => {
    const socket = createConnection(path, () => resolve(true));
    socket.on('connect', () => socket.destroy());
    socket.on('error', () => resolve(false));
  });
}

/** @param {string} address @param {string} name */
function isOwned(address, name) {
  const question = ['--print-reply', '--dest=org.freedesktop.DBus', '/', 'org.freedesktop.DBus.NameHasOwner'];
  return new Promise((resolve) => {
    execFile('dbus-send', [`--bus=${address}`, ...question, `string:${name}`], (error, answer) => {
      resolve(!error && answer.includes('boolean true'));
    });
  });
}

/** @param {string} home @returns {Promise<OwnServices>} */
async function start(home) {
  // In the system's temporary folder, since the path of a socket must be short.
  const folder = mkdtempSync(join(tmpdir(), 'orvend-session-'));
  const address = `unix:path=${join(folder, 'bus')}`;
  const config = join(folder, 'bus.conf');
  writeFileSync(config, busConfig(address));
  startProcess('dbus-daemon', ['--nofork', '--nosyslog', `--config-file=${config}`], {});
  await until(() => answers(address), 'dbus-daemon');
  startKeyring(address, folder, home);
  await until(() => isOwned(address, KEY_STORE), 'gnome-keyring-daemon');
  return { address, folder };
}

/**
 * The password lies beside the key ring, readable by this person alone: there is nobody who could type one.
 * @param {string} address @param {string} folder @param {string} home
 */
function startKeyring(address, folder, home) {
  const passwordFile = join(home, 'keyring-password');
  if (!existsSync(passwordFile)) writeFileSync(passwordFile, randomBytes(24).toString('hex'), { mode: 0o600 });
  const args = ['--foreground', '--unlock', '--components=secrets', `--control-directory=${join(folder, 'keyring')}`];
  const env = { DBUS_SESSION_BUS_ADDRESS: address, XDG_DATA_HOME: join(home, 'data') };
  startProcess('gnome-keyring-daemon', args, env, readFileSync(passwordFile, 'utf8'));
}

/** @param {string} command @param {string[]} args @param {Record<string, string>} env @param {string} [input] */
function startProcess(command, args, env, input = '') {
  const child = spawn(command, args, {
    env: { ...process.env, ...env },
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  child.on('error', () => {}); // `until` reports that the service doesn't answer.
  child.stdin.on('error', () => {});
  child.stdin.end(input);
  child.unref();
}

/** @param {() => Promise<unknown>} condition @param {string} name */
async function until(condition, name) {
  const limit = Date.now() + LIMIT_MS;
  while (!(await condition())) {
    if (Date.now() > limit) throw new Error(`${name}: nothing happened within ${LIMIT_MS / 1000} seconds`);
    await delay(10);
  }
}

/** A bus that starts no services by itself, so that none outlives it. @param {string} address */
function busConfig(address) {
  return `<!DOCTYPE busconfig PUBLIC "-//freedesktop//DTD D-Bus Bus Configuration 1.0//EN"
 "http://www.freedesktop.org/standards/dbus/1.0/busconfig.dtd">
<busconfig>
  <type>session</type>
  <listen>${address}</listen>
  <auth>EXTERNAL</auth>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>
`;
}

/** @param {string} file @returns {OwnServices | null} */
function readServices(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return null; // There is none, or a full disk has cut it off.
  }
}

/** @param {OwnServices} services */
async function end({ folder }) {
  // Found by their folder, since a number from an earlier day may be another program's by now.
  const left = await endProcesses(processesWhere((parts) => parts.some((part) => part.includes(folder))));
  if (left.length > 0) throw new Error(`The session services don't end: ${left.join()}`);
  rmSync(folder, { recursive: true, force: true });
}
