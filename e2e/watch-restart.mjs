// Drops files into a watched folder in bursts, some of them copied slowly, while the process that watches is killed and
// started again. Every file must be offered, complete; twice only when the kill fell between its delivery and the
// write of the baseline.
// node e2e/watch-restart.mjs [files]
import { spawn } from 'node:child_process';
import { readFileSync, statSync, writeSync } from 'node:fs';
import { appendFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { bundleHost } from './host-bundle.mjs';

const thisFile = fileURLToPath(import.meta.url);
const root = fileURLToPath(new URL('..', import.meta.url));
const FILE_SIZE = 2_000;
const SLOW_SHARE = 0.05;

/** @typedef {{ debounceMs: number, settleMs: number, copyPauseMs: number, maxLifeMs: number, burstPauseMs: number }} Pace */
/** The application's own times, and a copy that pauses for as long as the folder has to be quiet. */
const REAL_PACE = { debounceMs: 3_000, settleMs: 500, copyPauseMs: 3_000, maxLifeMs: 14_000, burstPauseMs: 1_500 };

/**
 * @param {number} count
 * @param {Pace} pace
 * @returns {Promise<{ kills: number, twice: number }>}
 */
export async function watchThroughKills(count, pace = REAL_PACE) {
  // Beside the packages, so that the bundle finds them.
  await mkdir(join(root, 'node_modules/.cache'), { recursive: true });
  const home = await mkdtemp(join(root, 'node_modules/.cache/watch-restart-'));
  const folder = join(home, 'in');
  const state = { dropping: true, kills: 0, twice: 0 };
  /** @type {Map<string, number>} */
  const offers = new Map();
  /** @type {Set<string>} */
  const stored = new Set();
  /** @type {(line: string) => void} */
  const hear = (line) => {
    const [event, name = '', size] = line.split(' ');
    if (event === 'stored') stored.add(name);
    if (event !== 'offered') return;
    if (Number(size) !== FILE_SIZE) throw new Error(`${name} was offered with ${size} of ${FILE_SIZE} bytes`);
    if (stored.has(name)) throw new Error(`${name} was offered again although it was in the baseline`);
    if (offers.has(name)) state.twice++;
    offers.set(name, (offers.get(name) ?? 0) + 1);
  };
  try {
    await mkdir(folder);
    await mkdir(join(home, 'data'));
    await bundleHost(['folder-watcher', 'settings-store', 'path-guard'], join(home, 'host.mjs'));
    const record = { id: 'w', watchPath: folder, workflowId: 'w', destPath: '', enabled: true, seenFiles: [] };
    const settings = { schemaVersion: 12, watchFolders: [{ ...record, debounceMs: pace.debounceMs }] };
    await writeFile(join(home, 'data/settings.json'), JSON.stringify(settings));

    const dropped = drop(folder, count, pace).finally(() => (state.dropping = false));
    while (state.dropping) {
      await live(home, pace, hear, Math.random() * pace.maxLifeMs);
      state.kills++;
    }
    await dropped;
    // One undisturbed life is enough, unless the machine is very busy.
    for (let lives = 0; lives < 5 && offers.size < count; lives++) {
      await live(home, pace, hear, 4 * (pace.debounceMs + pace.settleMs) + 2_000);
    }
    if (offers.size !== count) throw new Error(`${count - offers.size} of ${count} files were never offered`);
    return { kills: state.kills, twice: state.twice };
  } finally {
    await rm(home, { recursive: true, force: true });
  }
}

/**
 * @param {string} folder
 * @param {number} count
 * @param {Pace} pace
 */
async function drop(folder, count, { copyPauseMs, burstPauseMs }) {
  /** @type {Promise<void>[]} */
  const copies = [];
  for (let index = 0; index < count;) {
    const end = Math.min(count, index + 1 + Math.floor(Math.random() * count * 0.04));
    for (; index < end; index++) {
      const file = join(folder, `${index}.pdf`);
      copies.push(Math.random() < SLOW_SHARE ? copySlowly(file, copyPauseMs) : writeFile(file, 'x'.repeat(FILE_SIZE)));
    }
    await wait(Math.random() * 2 * burstPauseMs);
  }
  await Promise.all(copies);
}

/** @param {string} file @param {number} pauseMs */
async function copySlowly(file, pauseMs) {
  await writeFile(file, 'x'.repeat(FILE_SIZE / 2));
  await wait(pauseMs);
  await appendFile(file, 'x'.repeat(FILE_SIZE / 2));
}

/**
 * One life of the watching process, ended without warning.
 * @param {string} home
 * @param {Pace} pace
 * @param {(line: string) => void} hear
 * @param {number} lifeMs
 */
function live(home, pace, hear, lifeMs) {
  return new Promise((resolve, reject) => {
    const args = [thisFile, '--watch', home, JSON.stringify(pace)];
    const child = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    let output = '';
    child.stdout.setEncoding('utf8');
    child.stdout.on('data', (text) => (output += text));
    child.stdout.once('data', () => setTimeout(() => child.kill('SIGKILL'), lifeMs));
    child.once('error', reject);
    child.once('close', (code, signal) => {
      try {
        if (signal !== 'SIGKILL') throw new Error(`The watching process ended by itself with code ${code}`);
        output.split('\n').slice(0, -1).forEach(hear);
        resolve(undefined);
      } catch (error) {
        reject(error);
      }
    });
  });
}

/** @param {string} home @param {Pace} pace */
async function watch(home, { settleMs }) {
  const { FolderWatcherService, SettingsStore, PathGuard } = await import(pathToFileURL(join(home, 'host.mjs')).href);
  const nothing = () => new Uint8Array();
  const settings = new SettingsStore(join(home, 'data'), {
    open: async () => true,
    encrypt: nothing,
    decrypt: () => '',
  });
  await settings.init();
  // From the disk: what is only in memory dies with the process.
  const baseline = () =>
    new Set(JSON.parse(readFileSync(join(home, 'data/settings.json'), 'utf8')).watchFolders[0].seenFiles);
  const nameOf = (/** @type {string} */ file) => file.slice(join(home, 'in').length + 1);
  /** Written at once: what the pipe has, a kill can't take back. @param {string[]} lines */
  const tell = (lines) => lines.forEach((line) => writeSync(1, `${line}\n`));
  /** @param {string[]} files */
  const take = (files) => tell(files.map((file) => `offered ${nameOf(file)} ${statSync(file).size}`));

  let told = new Set();
  settings.onDidChange(() => {
    const now = baseline();
    tell([...now].filter((file) => !told.has(file)).map((file) => `stored ${nameOf(file)}`));
    told = now;
  });
  const page = {
    destroyed: false,
    push: async (/** @type {string} */ _, /** @type {{ files: string[] }} */ { files }) => {
      take(files);
      return true;
    },
  };
  const guard = new PathGuard(settings, join(home, 'data'));
  const times = { settleMs, tendMs: 30_000, answerMs: 300 };
  const watcher = new FolderWatcherService(settings, { getMainWindow: () => page }, guard, times);
  tell(['started']);
  watcher.startAll();
  // The page asks once it is there and its user is signed in.
  await wait(Math.random() * 1_000);
  for (const { files } of await watcher.collectMissedFiles()) take(files);
  // A watch keeps no process alive.
  setInterval(() => undefined, 1_000);
}

if (process.argv[1] === thisFile) {
  const [first, home, pace] = process.argv.slice(2);
  if (first === '--watch') await watch(String(home), JSON.parse(String(pace)));
  else {
    const count = Number(first ?? 1_000);
    const { kills, twice } = await watchThroughKills(count);
    console.log(
      `${count} files offered, complete, through ${kills} kills; ${twice} twice, none of them in the baseline`,
    );
  }
}
