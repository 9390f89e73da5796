// Ends a process that saves settings without a pause, again and again, and checks that nothing is lost: after SIGKILL
// whatever was acknowledged, after SIGTERM (an orderly quit) everything.
// node e2e/settings-kill.mjs [times] [SIGKILL | SIGTERM]
import { spawn } from 'node:child_process';
import { writeSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { deploymentDefines } from '../scripts/deployment.mjs';

const thisFile = fileURLToPath(import.meta.url);
const TEXT_KEYS = ['sourceFolder', 'destFolder', 'theme'];
/** Long enough for a kill to land in every step of a write. */
const MAX_SAVING_MS = 60;

/** Stands in for the operating system's key store, which a killed process would have to open each time. */
const cipher = {
  open: () => Promise.resolve(true),
  encrypt: (/** @type {string} */ text) => Buffer.from(text).reverse(),
  decrypt: (/** @type {Uint8Array} */ bytes) => Buffer.from(bytes).reverse().toString(),
};

/**
 * @param {number} times
 * @param {'SIGKILL' | 'SIGTERM'} signal
 * @returns {Promise<{ saves: number, restoredFromBackup: number }>} what was acknowledged, all of it found again
 */
export async function endWhileSaving(times, signal = 'SIGKILL') {
  const folder = await mkdtemp(join(tmpdir(), 'settings-kill-'));
  try {
    const bundle = join(folder, 'settings-store.mjs');
    await bundleStore(bundle);
    const total = { saves: 0, restoredFromBackup: 0 };
    for (let round = 1; round <= times; round++) {
      const acknowledged = await saveUntil(signal, bundle, folder);
      const store = await openStore(bundle, folder);
      const found = readBack(store);
      for (const [key, value] of acknowledged) {
        if (!(Number(found[key]) >= value)) {
          throw new Error(`Round ${round}: ${key} was saved as ${value} and is ${found[key]} after ${signal}`);
        }
      }
      if (store.loadWarning) total.restoredFromBackup++;
      total.saves = Math.max(...acknowledged.values());
    }
    if ((await readFile(join(folder, 'settings.json'), 'utf8')).includes('password-')) {
      throw new Error('A password stands in the file');
    }
    return total;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** @param {string} outfile */
async function bundleStore(outfile) {
  await build({
    entryPoints: [fileURLToPath(new URL('../host/settings-store/index.ts', import.meta.url))],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    define: deploymentDefines('test'),
    logLevel: 'warning',
  });
}

/**
 * @param {string} bundle
 * @param {string} folder
 */
async function openStore(bundle, folder) {
  const { SettingsStore } = await import(pathToFileURL(bundle).href);
  const store = new SettingsStore(folder, cipher);
  await store.init();
  await store.passwordsReady();
  return store;
}

/**
 * @param {any} store
 * @returns {Record<string, string>}
 */
function readBack(store) {
  const [workflow] = store.get('savedWorkflows');
  const password = workflow?.document.steps[0].parameterValues.userPassword ?? '';
  const texts = TEXT_KEYS.map((key) => [key, store.get(key)]);
  return { ...Object.fromEntries(texts), password: password.replace('password-', '') };
}

/**
 * @param {'SIGKILL' | 'SIGTERM'} signal
 * @param {string} bundle
 * @param {string} folder
 * @returns {Promise<Map<string, number>>} the last value of each key that the process called saved
 */
function saveUntil(signal, bundle, folder) {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, [thisFile, '--save', bundle, folder], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    let output = '';
    child.stdout.setEncoding('utf8');
    child.stdout.once('data', () => setTimeout(() => child.kill(signal), Math.random() * MAX_SAVING_MS));
    child.stdout.on('data', (text) => (output += text));
    child.once('error', reject);
    child.once('close', (code, endedBy) => {
      if (endedBy !== 'SIGKILL' && code !== 0)
        return reject(new Error(`The saving process ended by itself with code ${code}`));
      const lines = output.split('\n').slice(0, -1);
      resolve(new Map(lines.map((line) => line.split(' ')).map(([key, value]) => [String(key), Number(value)])));
    });
  });
}

/**
 * Several writers at once, as in the application; each value is one higher than the last that was found.
 * @param {string} bundle
 * @param {string} folder
 */
async function saveForever(bundle, folder) {
  const store = await openStore(bundle, folder);
  const start = Math.max(0, ...Object.values(readBack(store)).map((value) => Number(value) || 0));
  const runHistory = Array.from({ length: 200 }, (_, id) => ({ id, log: 'x'.repeat(1000) }));
  /** @type {(key: string, save: (value: number) => Promise<void>) => Promise<void>} */
  const repeat = async (key, save) => {
    for (let value = start + 1; ; value++) {
      await save(value);
      writeSync(1, `${key} ${value}\n`);
    }
  };
  const steps = (/** @type {number} */ value) => [
    { blockMethod: 'protect', parameterValues: { userPassword: `password-${value}` } },
  ];
  process.once('SIGTERM', () => {
    store.flushSync();
    const held = Object.entries(readBack(store)).filter(([, value]) => value !== 'system');
    writeSync(1, held.map(([key, value]) => `${key} ${value}\n`).join(''));
    process.exit(0);
  });
  await Promise.all([
    ...TEXT_KEYS.map((key) => repeat(key, (value) => store.set(key, String(value)))),
    repeat('password', (value) =>
      store.setAll({ runHistory, savedWorkflows: [{ id: 'a', document: { steps: steps(value) } }] }),
    ),
  ]);
}

if (process.argv[1] === thisFile) {
  const [first, ...rest] = process.argv.slice(2);
  if (first === '--save') await saveForever(String(rest[0]), String(rest[1]));
  const times = Number(first ?? 200);
  const signal = rest[0] === 'SIGTERM' ? 'SIGTERM' : 'SIGKILL';
  const { saves, restoredFromBackup } = await endWhileSaving(times, signal);
  console.log(
    `${signal} ${times} times within ${saves} saves of each key; nothing lost, ${restoredFromBackup} restored`,
  );
}
