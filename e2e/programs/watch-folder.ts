// Watches the folder that the settings name until it is killed, and tells what it offers and what it has stored.
import { readFileSync, statSync, writeSync } from 'node:fs';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { openFolderHost } from './folder-host';

const [dataFolder = '', settleMs] = process.argv.slice(2);

/** Written at once: what the pipe has, a kill can't take back. */
const tell = (...lines: string[]): void => lines.forEach((line) => writeSync(1, `${line}\n`));
const take = (files: readonly string[]): void =>
  tell(...files.map((file) => `offered ${basename(file)} ${statSync(file).size}`));

const times = { settleMs: Number(settleMs), answerMs: 300 };
const { settings, settingsFile, watcher } = await openFolderHost(dataFolder, take, times);

/** From the disk: what is only in memory dies with the process. */
function baseline(): Set<string> {
  const stored = JSON.parse(readFileSync(settingsFile, 'utf8')) as { watchFolders: { seenFiles: string[] }[] };
  return new Set(stored.watchFolders[0]?.seenFiles);
}

let told = new Set<string>();
settings.onDidChange(() => {
  const now = baseline();
  tell(...[...now].filter((file) => !told.has(file)).map((file) => `stored ${basename(file)}`));
  told = now;
});
tell('started');
watcher.startAll();
// The page asks once it is there and its user is signed in.
await wait(Math.random() * 1_000);
for (const { files } of await watcher.collectMissedFiles()) take(files);
// A watch keeps no process alive.
setInterval(() => undefined, 1_000);
