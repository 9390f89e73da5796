// Does everything that the main process does with a folder, and measures how long other requests would have to wait.
import { spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { registerPathHandlers } from '../../host/requests/path-requests';
import { openFolderHost } from './folder-host';

const [dataFolder = '', folder = '', count, documentCount] = process.argv.slice(2);
/**
 * `all` is the expected length of the tree, `documents` that of the supported files alone.
 */
const all = Number(count);
const documents = Number(documentCount);

const triggered: string[] = [];
const take = (files: readonly string[]) => triggered.push(...files);
const times = { settleMs: 500, answerMs: 100 };
const { settings, looks, guard, watcher } = await openFolderHost(dataFolder, take, times);
await guard.grantDir(folder);

/**
 * Collects the handlers by name, so that `ask` can call them directly with the folder, without a
 * page or a real sender.
 */
const requests = new Map<string, (argument: unknown, from: never) => unknown>();
const registry = { handle: requests.set.bind(requests), on: () => undefined };
registerPathHandlers(registry, guard, looks, dataFolder, settings);
const ask = async (kind: string) => requests.get(kind)?.(folder, undefined as never);
const lengthOf = (list: unknown): number => (list as unknown[]).length;

const watch = { id: 'w', watchPath: folder, workflowId: 'w', destPath: '', enabled: true, debounceMs: 500 };
await settings.set('watchFolders', [watch]);
/**
 * Reads the settings anew at each call, since the list appears there only after the watcher has
 * stored it.
 */
const baseline = (): string[] => (settings.get('watchFolders') as { seenFiles?: string[] }[])[0]?.seenFiles ?? [];

const waits: Record<string, number> = {};
/**
 * Starts the clock before the step and stops it after. A wrong count throws, so no waits are sent
 * for a step that skipped part of its work.
 */
async function measure(step: string, wanted: number, use: () => Promise<number>): Promise<void> {
  const longestWait = watchEventLoop();
  const found = await use();
  waits[step] = await longestWait();
  if (found !== wanted) throw new Error(`${step}: ${found} documents instead of ${wanted}`);
}

await measure('scan', documents, async () => ((await ask('folder:scan')) as { supported: number }).supported);
await measure('list', documents, async () => lengthOf(await ask('folder:list-supported')));
await measure('tree', all, async () => lengthOf(await ask('folder:list-tree')));
await measure('first watch', documents, async () => ((await watcher.start('w')) ? baseline().length : 0));
await measure('new files', 1_000, async () => {
  // Another process creates the files, since that must not be measured.
  spawn('sh', ['-c', 'for i in $(seq 1000); do echo %%EOF > "new $i.pdf"; done'], { cwd: folder });
  // Files offered twice by the time the loop ends push the number above 1,000 and fail the step.
  while (triggered.length < 1_000) await wait(50);
  return triggered.length;
});
await watcher.remove('w');
// Stores the watch again with no known files, so that the next start has to find everything anew,
// including the 1,000 files just created.
await settings.set('watchFolders', [{ ...watch, seenFiles: [] }]);
watcher.startAll();
await measure('catch-up', documents + 1_000, async () => {
  const [item] = await watcher.collectMissedFiles();
  // Waits until the known files are stored again, so that this work is measured too.
  while (baseline().length === 0) await wait(50);
  return item?.files.length ?? 0;
});
// Exits only after the message is sent.
process.send?.(waits, () => process.exit(0));

/** Measures the longest pause of the event loop, during which no other request would be answered. */
function watchEventLoop(): () => Promise<number> {
  let longest = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    // A tick is due every millisecond, so a late one shows a blocked loop: ticks at 100 and 140 ms
    // give 40.
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 1);
  return async () => {
    // Lets an overdue tick run first; otherwise a pause at the very end of a step would be missed.
    await wait(100);
    clearInterval(timer);
    return Math.round(longest);
  };
}
