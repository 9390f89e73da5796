/*
 * Runs the settings store against real files in a temporary folder and checks what it answers from
 * memory together with what it leaves on disk. A typical test plants `settings.json` and perhaps
 * its backup, starts a store, and compares warnings, values and file contents; a second start on
 * the same folder plays the next launch of the app. Failing reads and writes are provoked by
 * folders that occupy the path of a file. The fixtures spell out schema version 12, so they have
 * to move along when the current version rises.
 */
import {
  chmodSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { describe, expect, it, vi } from 'vitest';
import { endWhileSaving } from '../../e2e/stress/settings-kill';
import { DEPLOYMENT } from '../tools/deployment';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { SETTINGS_KEYS, SettingsStore } from './index';
import { FILE_MARK, loadSettings } from './load';
import { overDefaults } from './schema';

/**
 * Without arguments it answers the folder itself, otherwise a path inside it.
 */
const at = useTempFolder();
const FILE = 'settings.json';
const BACKUP = 'settings.json.bak';

/**
 * A string goes to disk verbatim, which lets a test plant broken JSON or compare bytes; anything
 * else is serialised, and that drops keys whose value is `undefined`.
 */
const write = (name: string, content: unknown): void =>
  writeFileSync(at(name), typeof content === 'string' ? content : JSON.stringify(content));
/** Without what marks the file itself. */
const read = (name: string): Record<string, unknown> =>
  JSON.parse(readFileSync(at(name), 'utf8'), (key, value: unknown) => (key === FILE_MARK ? undefined : value));
/**
 * Answers the contents, not the names, of the damaged files that were moved away, since the number
 * in the name differs from run to run.
 */
const setAside = (): string[] =>
  readdirSync(at())
    .filter((name) => /^settings\.corrupt-\d+\.json$/.test(name))
    .map((name) => readFileSync(at(name), 'utf8'));

/**
 * Matches by prefix, so a backup, a leftover temporary file or a set-aside copy shows up too and
 * makes an exact comparison fail.
 */
const settingsFiles = (): string[] => readdirSync(at()).filter((name) => name.startsWith('settings'));

/**
 * Every call builds a new store that knows only what is on disk. Stores from earlier calls aren't
 * closed, so a test awaits their saves before it starts the next one.
 */
async function start(): Promise<SettingsStore> {
  const store = new SettingsStore(at(), new FakeKeyStore());
  await store.init();
  return store;
}

const RESTORED = "Your settings couldn't be read, so they were restored from a backup.";
const MISSING = 'Your settings file was missing, so your settings were restored from a backup.';
const RESET = "Your settings couldn't be read and there was no backup, so they were reset to the defaults.";
/**
 * The store joins its warnings with a space, hence the texts are combined the same way here.
 */
const KEPT = `${RESET} The old file was kept for support.`;
const newer = (version: number): string =>
  `settings.json was written by a newer version of this app (schema ${version}, this version supports 12); it was loaded as-is without migration.`;

/**
 * Already at the current version, so loading it runs no migration and gives no reason to write the
 * file back.
 */
const good = { schemaVersion: 12, sourceFolder: '/in' };
/**
 * Some of these fail to parse, while `null`, `[]` and `"text"` are valid JSON that isn't an object
 * of settings; both sorts must count as damaged.
 */
const DAMAGED = ['{"schemaVersion": 12, "sourceFolder": "/i', '', 'null', '[]', '"text"', '\0\0\0\0'];

describe('loading', () => {
  it('starts with the defaults and writes no settings when there is no file', async () => {
    const store = await start();
    expect(store.getAll()).toEqual(overDefaults());
    expect(store.getAll()).toMatchObject({ apiBaseUrl: DEPLOYMENT.apiBaseUrl, onboardingCompleted: false });
    expect([store.loadWarning, store.loadOutcome]).toEqual([null, { kind: 'normal' }]);
    expect(settingsFiles()).toEqual([]);
  });

  // `undefined` leaves the version out of the file, which then reads as version 1 and runs the
  // whole chain, whereas 11 runs just the last step. The unknown key `kept` has to survive each
  // step, and the backup must hold the content from before the migration.
  it.each([undefined, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11])('brings a file of version %s up to date', async (version) => {
    const old = { schemaVersion: version, sourceFolder: '/in', kept: [1] };
    write(FILE, old);
    const store = await start();
    expect([store.loadWarning, store.loadOutcome, setAside()]).toEqual([null, { kind: 'normal' }, []]);
    expect(store.getAll()).toMatchObject({ schemaVersion: 12, sourceFolder: '/in', kept: [1] });
    expect(read(FILE)).toEqual(store.getAll());
    expect(read(BACKUP)).toEqual(JSON.parse(JSON.stringify(old)));
  });

  it.each([
    [12, null],
    [99, newer(99)],
  ])('leaves a file of version %i byte for byte', async (schemaVersion, warning) => {
    // The unusual key order and the missing indentation would change if the store wrote the file,
    // so equal text proves that it didn't.
    const text = JSON.stringify({ later: { key: 1 }, schemaVersion, sourceFolder: '/in' });
    write(FILE, text);
    const store = await start();
    expect([store.get('schemaVersion'), store.get('theme'), store.loadWarning]).toEqual([
      schemaVersion,
      'system',
      warning,
    ]);
    expect(readFileSync(at(FILE), 'utf8')).toBe(text);

    // The page may not write `schemaVersion`, so the 2 is dropped and the file keeps 12 or 99. The
    // key `later`, which this version doesn't know, has to survive the save.
    await store.setAll({ schemaVersion: 2, sourceFolder: '/other' });
    expect(read(FILE)).toMatchObject({ schemaVersion, sourceFolder: '/other', later: { key: 1 } });
  });

  it.each(DAMAGED)('restores the backup in place of %j', async (text) => {
    write(FILE, text);
    write(BACKUP, good);
    const store = await start();
    expect([store.loadWarning, store.loadOutcome]).toEqual([RESTORED, { kind: 'normal' }]);
    expect(setAside()).toEqual([text]);
    expect([read(FILE)['sourceFolder'], read(BACKUP)['sourceFolder']]).toEqual(['/in', '/in']);
    // This save turns the restored file into the backup. Finding `/in` there shows that the
    // damaged text never took the backup's place.
    await store.set('sourceFolder', '/next');
    expect(read(BACKUP)['sourceFolder']).toBe('/in');
  });

  // `null` in the second column means that no file is written. The last two columns are the
  // expected warning and the contents of the files set aside: a missing file leaves nothing to set
  // aside, a damaged one does.
  it.each([
    ['missing', null, good, MISSING, []],
    ['missing, the backup old', null, { sourceFolder: '/in' }, MISSING, []],
    ['missing, the backup newer', null, { ...good, schemaVersion: 13 }, `${MISSING} ${newer(13)}`, []],
    ['damaged, the backup old', '{', { schemaVersion: 1, sourceFolder: '/in' }, RESTORED, ['{']],
  ])('restores a backup for a file that is %s', async (_, file, backup, warning, corrupt) => {
    if (file !== null) write(FILE, file);
    write(BACKUP, backup);
    const store = await start();
    expect([store.loadWarning, setAside()]).toEqual([warning, corrupt]);
    expect(read(FILE)).toEqual(store.getAll());
    // An old backup must come out migrated to 12, while one of version 13 keeps its number, so the
    // larger of the two is expected. Comparing with the store alone would also pass if both had
    // stayed at version 1.
    expect(read(FILE)).toMatchObject({
      schemaVersion: Math.max(12, store.get('schemaVersion')),
      sourceFolder: '/in',
    });
  });

  it('tells settings that may be outdated from those that were written here', async () => {
    const first = await start();
    await first.set('sourceFolder', '/in');
    const backup = readFileSync(at(FILE));
    await first.set('sourceFolder', '/other');
    expect([first.mayBeOutdated, (await start()).mayBeOutdated]).toEqual([false, false]);
    // Separates the mode change below from the last save, so that the two can't share a timestamp.
    // New permissions alone must not make the settings look restored.
    await wait(50);
    // As whoever gets them back from another user does.
    for (const path of [at(FILE), at()]) chmodSync(path, 0o700);
    expect((await start()).mayBeOutdated).toBe(false);
    // Ways in which older settings can come back. The last one writes a file that lacks the mark
    // the store puts into its own files, and gives it the oldest times.
    const restore = {
      'in its place': () => writeFileSync(at(FILE), backup),
      'as a new file': () => {
        rmSync(at(FILE));
        writeFileSync(at(FILE), backup);
      },
      'with its folder, which was set aside': () => {
        renameSync(at(), `${at()} aside`);
        renameSync(`${at()} aside`, at());
      },
      'with its old times, from an earlier version': () => {
        write(FILE, good);
        utimesSync(at(FILE), 0, 0);
      },
    };
    for (const [how, run] of Object.entries(restore)) {
      run();
      // This save gives the file a fresh mark, so the next start can learn of the restore only
      // from the flag stored with the settings. The flag has to last over restarts until
      // `endOutdated` removes it.
      await (await start()).set('theme', 'dark');
      const later = await start();
      expect(later.mayBeOutdated, how).toBe(true);
      await later.endOutdated();
      expect((await start()).mayBeOutdated, how).toBe(false);
    }
    // The earlier saves left a backup, so this start restores it, and settings from a backup count
    // as possibly outdated.
    write(FILE, 'edited, and no JSON any more');
    expect((await start()).mayBeOutdated).toBe(true);
  });

  it.each([null, '{'])('resets to the defaults when the backup is %j as well', async (backup) => {
    write(FILE, '{"half');
    if (backup) write(BACKUP, backup);
    const store = await start();
    expect([store.loadWarning, store.loadOutcome]).toEqual([KEPT, { kind: 'reset_to_defaults', quarantineOk: true }]);
    expect(setAside()).toEqual(['{"half']);
    // The defaults stay in memory: after a reset no new settings file appears until something is
    // saved.
    expect(readdirSync(at())).not.toContain(FILE);
  });

  // With no settings file there is nothing to lose, so a useless backup counts as a first start
  // and gives no warning.
  it('starts normally when only a damaged backup is there', async () => {
    write(BACKUP, '{');
    const store = await start();
    expect([store.loadWarning, store.loadOutcome]).toEqual([null, { kind: 'normal' }]);
  });

  it('keeps the good backup when the damaged file can’t be moved or replaced', async () => {
    // Fixes the number in the name of the set-aside file, so that the test can occupy that name
    // beforehand.
    const now = vi.spyOn(Date, 'now').mockReturnValue(1);
    // Folders that aren't empty block both ways out: the damaged file can't be renamed to the
    // first name, and the new content can't be written under the second.
    for (const taken of ['settings.corrupt-1.json', `${FILE}.tmp`]) mkdirSync(at(taken, 'x'), { recursive: true });
    write(FILE, '{"half');
    write(BACKUP, good);
    const store = await start();
    now.mockRestore();
    expect(store.loadWarning).toContain('could not be saved to disk on startup');
    await expect(store.set('theme', 'dark')).rejects.toThrow();
    expect(read(BACKUP)).toEqual(good);

    rmSync(at(`${FILE}.tmp`), { recursive: true });
    // The damaged text still lies in `settings.json`, so this save must replace it without copying
    // it over the good backup. `/in` comes from memory, where the restored settings have been
    // since the start.
    await store.set('theme', 'dark');
    expect(read(FILE)).toMatchObject({ sourceFolder: '/in', theme: 'dark' });
    expect(read(BACKUP)).toEqual(good);
    // The file in place is sound again after the previous save, so backups resume and this one
    // receives `dark`.
    await store.set('theme', 'light');
    expect(read(BACKUP)['theme']).toBe('dark');
  });

  it('reads again before it calls a file damaged', async () => {
    // A folder makes the first read fail. It gives way to a good file after 50 ms, so the load
    // succeeds only if it tries again later than that.
    mkdirSync(at(FILE));
    const loading = loadSettings(at(FILE));
    setTimeout(() => {
      rmSync(at(FILE), { recursive: true });
      write(FILE, good);
    }, 50);
    expect(await loading).toMatchObject({ settings: good, warnings: [], writeBack: false });
  });

  it('takes over what somebody has changed in an editor that puts a mark before the text', async () => {
    // `JSON.parse` rejects a leading byte order mark. If the loader didn't remove it, the file
    // would count as damaged and the backup would bring back `/in` instead of `/edited`.
    write(FILE, `\uFEFF${JSON.stringify({ ...good, sourceFolder: '/edited' })}`);
    write(BACKUP, good);
    const store = await start();
    expect([store.get('sourceFolder'), store.loadWarning]).toEqual(['/edited', null]);
  });

  it('loads a file as it is when a migration fails', async () => {
    write(FILE, { schemaVersion: 1, sourceFolder: '/in' });
    const broken = {
      from: 1,
      migrate: () => {
        throw new Error('oops');
      },
    };
    // The chain is passed in, so one failing step can stand in for the real ones. Nothing is
    // written back and no backup or set-aside copy appears, which leaves the file at version 1 for
    // a later start to migrate.
    const loaded = await loadSettings(at(FILE), [broken]);
    expect(loaded).toMatchObject({ settings: { schemaVersion: 1, sourceFolder: '/in' }, writeBack: false });
    expect(loaded.warnings).toEqual([
      'Settings could not be upgraded to the current schema version and were loaded as-is (oops).',
    ]);
    expect(settingsFiles()).toEqual([FILE]);
  });
});

// `get` passes the stored value through the reader of its key, so a wrong type or an unknown
// choice doesn't reach the caller. The address must not fall back to the deployment's own, as the
// access token is sent there.
it('reads what somebody wrote into the file by hand as if it were not there, but invents no address', async () => {
  write(FILE, { schemaVersion: 12, apiBaseUrl: 7, theme: 'pink', notifyOnAutomaticRuns: 'no', savedWorkflows: {} });
  const store = await start();
  const keys = ['apiBaseUrl', 'theme', 'notifyOnAutomaticRuns', 'savedWorkflows'] as const;
  expect(keys.map((key) => store.get(key))).toEqual(['', 'system', true, []]);
});

describe('saving', () => {
  it('writes every key in its order, those of other versions after them', async () => {
    write(FILE, { later: 1, theme: 'dark', schemaVersion: 12 });
    const store = await start();
    await store.set('sourceFolder', '/first');
    await store.set('sourceFolder', '/second');
    expect(Object.keys(read(FILE))).toEqual([...SETTINGS_KEYS, 'later']);
    // Pins the layout: two spaces of indentation, the version first, and no line break after the
    // closing brace.
    expect(readFileSync(at(FILE), 'utf8')).toMatch(/^\{\n {2}"schemaVersion": 12,\n[^]*\n\}$/);
    // The backup is one save behind the file, so after `/second` it holds `/first`.
    expect(read(BACKUP)['sourceFolder']).toBe('/first');
    expect((await start()).get('sourceFolder')).toBe('/second');
  });

  it('joins saves that come faster than the disk, and the last one counts', async () => {
    const store = await start();
    await Promise.all(Array.from({ length: 100 }, (_, n) => store.set('sourceFolder', `/${n}`)));
    expect(read(FILE)['sourceFolder']).toBe('/99');
    // There is no backup, so only one write has taken place.
    expect(settingsFiles()).toEqual([FILE]);
  });

  it('lets the page write its own keys alone', async () => {
    const store = await start();
    await store.set('lastAppVersion', '1.0.0');
    // Of these four keys only `theme` belongs to the page. The others are dropped silently, and
    // the save still succeeds.
    await store.setAll({ schemaVersion: 42, lastAppVersion: '9', unknown: 1, theme: 'dark' });
    expect(read(FILE)).toMatchObject({ schemaVersion: 12, lastAppVersion: '1.0.0', theme: 'dark' });
    expect(read(FILE)).not.toHaveProperty('unknown');
  });

  it('keeps the newest entries of the long lists', async () => {
    const store = await start();
    // Builds 0, 1, 2 and so on, with the newest entry first. A history of 250 is therefore cut to
    // 0 to 199, while `watchFolders` keeps its 300.
    const list = (length: number): number[] => Array.from({ length }, (_, n) => n);
    await store.setAll({ runHistory: list(250), assistantConversations: list(75), watchFolders: list(300) });
    expect(store.getAll()).toMatchObject({
      runHistory: list(200),
      assistantConversations: list(50),
      watchFolders: list(300),
    });
  });

  it.each([
    ['http://api.example.com', 'Invalid apiBaseUrl: must be an https URL'],
    ['not a url', 'Invalid apiBaseUrl: not a valid URL'],
    ['https://me:pw@api.example.com', 'Invalid apiBaseUrl: must not contain credentials'],
    [7, 'Invalid apiBaseUrl: must be a string'],
  ])('refuses the address %s and everything that came with it', async (apiBaseUrl, message) => {
    const store = await start();
    await expect(store.setAll({ theme: 'dark', apiBaseUrl })).rejects.toThrow(message);
    // The address is checked before anything is taken into memory, so `theme` from the same call
    // must not have changed either.
    expect(store.get('theme')).toBe('system');
    await store.setAll({ apiBaseUrl: 'https://api.example.com' });
    await store.setAll({ apiBaseUrl: '' });
    expect(store.get('apiBaseUrl')).toBe('');
  });

  it('refuses what could never be written, and saves everything else', async () => {
    const store = await start();
    // Built from text, because the parser copes with 5,000 levels, while the store refuses such a
    // value.
    const nested = JSON.parse(`${'['.repeat(5_000)}${']'.repeat(5_000)}`) as unknown;
    const saves = [
      store.setAll({ theme: 'dark' }),
      store.setAll({ savedWorkflows: [{ id: 'a', nested }], destFolder: '/out' }),
      store.setAll({ sourceFolder: '/in' }),
    ];
    // The calls overlap on purpose: the second is refused before it touches the held settings, so
    // the write that the other two wait for is unaffected. Its `destFolder` is lost along with the
    // nested value.
    expect((await Promise.allSettled(saves)).map(({ status }) => status)).toEqual([
      'fulfilled',
      'rejected',
      'fulfilled',
    ]);
    await store.set('backgroundMode', false);
    const saved = { theme: 'dark', sourceFolder: '/in', destFolder: '', savedWorkflows: [], backgroundMode: false };
    expect(read(FILE)).toMatchObject(saved);

    // This text has no `sourceFolder`, so the `/in` expected below can only come from the backup:
    // a file nested too deeply is treated like a damaged one.
    write(FILE, `{"schemaVersion":12,"unknown":${'['.repeat(5_000)}${']'.repeat(5_000)}}`);
    const next = await start();
    await next.set('theme', 'light');
    expect(read(FILE)).toMatchObject({ theme: 'light', sourceFolder: '/in' });
  });

  // A folder stands for what is there and can't be read: root may read every file.
  it.each([FILE, BACKUP])('takes no %s that can’t be read for a missing or damaged one', async (name) => {
    mkdirSync(at(name));
    if (name === FILE) write(BACKUP, good);
    // An error that names the path is expected even with a good backup at hand, since restoring it
    // could replace settings that are merely unreadable at the moment.
    await expect(start()).rejects.toThrow(at(name));
    const left = readdirSync(at()).filter((one) => one.startsWith('settings'));
    expect(left).toEqual(name === FILE ? [FILE, BACKUP] : [BACKUP]);
  });

  it('tells the listeners which keys a save wrote, and nothing of one that failed', async () => {
    const store = await start();
    const heard: unknown[] = [];
    // Reads the file inside the listener, which shows that the listeners are called only after the
    // save has landed.
    const stop = store.onDidChange((keys) => heard.push([keys, read(FILE)['theme']]));
    await store.set('backgroundMode', false);
    await store.setAll({ theme: 'dark', sourceFolder: '/in' });
    // Nothing in this call may be written, yet it counts as a save, so the listener hears an empty
    // list of keys.
    await store.setAll({ unknown: 1 });
    mkdirSync(at(`${FILE}.tmp`));
    await expect(store.set('theme', 'light')).rejects.toThrow();
    rmSync(at(`${FILE}.tmp`), { recursive: true });
    stop();
    await store.set('destFolder', '/out');
    expect(heard).toEqual([
      [['backgroundMode'], 'system'],
      [['theme', 'sourceFolder'], 'dark'],
      [[], 'dark'],
    ]);
    // The failed save had already put `light` into memory, so the next successful save, though
    // made for another key, writes it as well.
    expect(read(FILE)['theme']).toBe('light');
  });
});

describe('a process that ends while it saves', () => {
  it('loses nothing that was acknowledged when it is killed', async () => {
    // Only the number of saves is checked here, so a lost setting has to make `endWhileSaving`
    // itself fail. The count guards against a run that ended before anything was saved.
    expect((await endWhileSaving(8)).saves).toBeGreaterThan(0);
  });

  it('loses nothing at all when it quits', async () => {
    // Stricter than the kill above: saves that were still unfinished when the signal came must be
    // in the file too, which is the task of `flushSync`.
    expect((await endWhileSaving(8, 'SIGTERM')).saves).toBeGreaterThan(0);
  });
});
