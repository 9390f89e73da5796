// Watches the folder in the settings until it is killed, and prints which files it reports and stores.
import { readFileSync, statSync, writeSync } from 'node:fs';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { openFolderHost } from './folder-host';

const [dataFolder = '', settleMs] = process.argv.slice(2);

/** Written synchronously, so that a kill can't lose it. */
const tell = (...lines: string[]): void => lines.forEach((line) => writeSync(1, `${line}\n`));
const take = (files: readonly string[]): void =>
  tell(...files.map((file) => `offered ${basename(file)} ${statSync(file).size}`));

const times = { settleMs: Number(settleMs), answerMs: 300 };
const { settings, settingsFile, watcher } = await openFolderHost(dataFolder, take, times);

/** The stored list of known files. It is read from the disk, since a kill loses what is only in memory. */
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
// In the application, the page asks for new files only after it has loaded and the person is signed in.
await wait(Math.random() * 1_000);
for (const { files } of await watcher.collectMissedFiles()) take(files);
// Keeps the process running, which the watcher alone doesn't.
setInterval(() => undefined, 1_000);
