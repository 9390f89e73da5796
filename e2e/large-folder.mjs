// Scans, lists and watches a folder with very many files and checks that the counts agree, while the process keeps
// answering others. Prints how long the longest wait was.
// node e2e/large-folder.mjs [files]
import { spawn } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { bundleHost } from './host-bundle.mjs';

const thisFile = fileURLToPath(import.meta.url);
const root = fileURLToPath(new URL('..', import.meta.url));
const MODULES = ['folder-watcher', 'settings-store', 'path-guard', 'folder-scan', 'requests/file-requests'];

/**
 * @param {number} count
 * @returns {Promise<Record<string, number>>} the longest wait of other requests during each step, in milliseconds
 */
export async function measureLargeFolder(count) {
  await mkdir(join(root, 'node_modules/.cache'), { recursive: true });
  const home = await mkdtemp(join(root, 'node_modules/.cache/large-folder-'));
  const folder = join(home, 'in');
  try {
    await mkdir(folder);
    const names = Array.from({ length: count }, (_, index) => `document ${index}.${index % 5 === 0 ? 'txt' : 'pdf'}`);
    for (let start = 0; start < count; start += 500) {
      await Promise.all(names.slice(start, start + 500).map((name) => writeFile(join(folder, name), name)));
    }
    const expected = names.filter((name) => name.endsWith('.pdf')).length;

    await bundleHost(MODULES, join(home, 'host.mjs'));
    const host = await import(pathToFileURL(join(home, 'host.mjs')).href);
    const nothing = () => new Uint8Array();
    const settings = new host.SettingsStore(home, { open: async () => true, encrypt: nothing, decrypt: () => '' });
    await settings.init();
    const guard = new host.PathGuard(settings, home);
    guard.grantDir(folder);
    /** @type {Map<string, (argument: unknown) => Promise<any>>} */
    const requests = new Map();
    host.registerFileHandlers({ handle: requests.set.bind(requests) }, guard, home, {});
    const ask = (/** @type {string} */ kind) => requests.get(kind)?.(folder);

    /** @type {string[][]} */
    const triggers = [];
    const push = async (/** @type {string} */ _, /** @type {{ files: string[] }} */ { files }) =>
      triggers.push(files) > 0;
    const page = { destroyed: false, push };
    const times = { settleMs: 500, tendMs: 30_000, answerMs: 100 };
    const watcher = new host.FolderWatcherService(settings, { getMainWindow: () => page }, guard, times);
    const watch = { id: 'w', watchPath: folder, workflowId: 'w', destPath: '', enabled: true, debounceMs: 500 };
    await settings.set('watchFolders', [watch]);
    const baseline = () => settings.get('watchFolders')[0].seenFiles;

    /** @type {Record<string, number>} */
    const waits = {};
    /** @param {string} step @param {() => Promise<number>} count @param {number} wanted */
    const measure = async (step, count, wanted) => {
      const stop = watchEventLoop();
      const found = await count();
      waits[step] = await stop();
      if (found !== wanted) throw new Error(`${step}: ${found} documents instead of ${wanted}`);
    };
    await measure('scan', async () => (await ask('folder:scan')).supported, expected);
    await measure('list', async () => (await ask('folder:list-supported')).length, expected);
    await measure('tree', async () => (await ask('folder:list-tree')).length, count);
    await measure('first watch', async () => ((await watcher.start('w')) ? baseline().length : 0), expected);
    await measure(
      'new files',
      async () => {
        // By another process, as it happens: their making is not what is measured.
        spawn('sh', ['-c', 'for i in $(seq 1000); do echo x > "new $i.pdf"; done'], { cwd: folder });
        while (triggers.flat().length < 1_000) await wait(50);
        return triggers.flat().length;
      },
      1_000,
    );
    watcher.stop('w');
    await settings.set('watchFolders', [{ ...watch, seenFiles: [] }]);
    await measure(
      'catch-up',
      async () => {
        const [item] = await watcher.collectMissedFiles();
        while (baseline().length === 0) await wait(50);
        return item.files.length;
      },
      expected + 1_000,
    );
    return waits;
  } finally {
    await rm(home, { recursive: true, force: true });
  }
}

/** Stands in for the other requests: each turn of the event loop is one that would have been answered. */
function watchEventLoop() {
  let longest = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 1);
  return async () => {
    await wait(100);
    clearInterval(timer);
    return Math.round(longest);
  };
}

if (process.argv[1] === thisFile) {
  const count = Number(process.argv[2] ?? 50_000);
  console.log(`${count} files; others waited at most, in ms:`, await measureLargeFolder(count));
}
