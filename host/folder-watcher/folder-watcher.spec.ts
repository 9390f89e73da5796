/*
 * Runs the folder watcher against real temporary folders, a real settings store and a real path
 * guard; the page is a fake window, and `watch` of `node:fs` can be made to fail. `launch` puts
 * fresh services into the shared variables `settings`, `guard` and `watcher`, so a second call in
 * a test stands for a restart with the same data folder. Files put into `in` travel through the
 * watch to `offered`, or come back from `collectMissedFiles`, and `seen` reads what was stored
 * about them. The last group sends its requests through the registered handlers instead. Since the
 * work is timed, a test polls for what must happen and waits `SOON_MS` for what must not.
 */
import type * as fs from 'node:fs';
import { appendFileSync, mkdirSync, renameSync, rmSync, rmdirSync, utimesSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { RequestKind, WatchCatchupItem, WatchTriggeredEvent } from '@orvend/bridge-contract';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Drives } from '../files/drives';
import { looksFromHere } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { PathGuard } from '../files/path-guard';
import { registerWatchHandlers } from '../requests/watch-requests';
import { SettingsStore } from '../settings-store';
import { logger } from '../tools/logger';
import { withDriveAt } from '../testing/drive';
import { FakeKeyStore } from '../testing/fake-key-store';
import { eventually } from '../testing/eventually';
import { useTempFolder } from '../testing/temp-folder';
import type { FakeWindow } from '../testing/fake-desktop';
import { FolderWatcherService, readWatch } from './index';

/**
 * Vitest moves `vi.mock` above the imports, so the flag that its factory reads has to be hoisted
 * as well; an ordinary constant would not be initialised yet.
 */
const system = vi.hoisted(() => ({ hasNotices: true }));
// Replaces the named export `watch` and passes on everything else, so files are really written,
// listed and renamed.
vi.mock('node:fs', async (load: () => Promise<typeof fs>) => {
  const real = await load();
  const watch = (...to: [string, fs.WatchOptions, () => void]): fs.FSWatcher => {
    // The flag is read at each call, not when the module loads, so a test can refuse one
    // subscription and allow the next.
    if (system.hasNotices) return real.watch(...to);
    // On Linux, Node reports this code when the system's limit of watches is used up.
    throw Object.assign(new Error('System limit for number of file watchers reached'), { code: 'ENOSPC' });
  };
  return { ...real, watch };
});

const at = useTempFolder();
const DEBOUNCE_MS = 60;
/** Longer than the quiet period, the check for growing files and the delivery take together. */
const SOON_MS = 400;
const times = { settleMs: 40, tendMs: 150, answerMs: 20 };

/** The end of a complete PDF, which is all that a watch checks. */
const WHOLE = '%%EOF';
/**
 * Writes complete files synchronously, so a thousand of them land without the watcher running in
 * between. An existing file is overwritten.
 */
const put = (...names: string[]): void => names.forEach((name) => writeFileSync(at('in', name), WHOLE));
/**
 * A watch as the settings store it. Without `seenFiles` the folder was never listed, so what lies
 * in it at the start counts as known; with `seenFiles: []` it was listed and empty, so the same
 * files count as missed. Many tests differ in this field alone.
 */
const record = (fields: object = {}): Record<string, unknown> => ({
  id: 'w1',
  watchPath: at('in'),
  workflowId: 'w1',
  workflowName: 'Invoices',
  destPath: at('out'),
  enabled: true,
  debounceMs: DEBOUNCE_MS,
  createdAt: '2026-01-01T00:00:00.000Z',
  ...fields,
});

/** Whether the page accepts new files; `offered` holds those that it has accepted. */
let pageTakes: boolean;
let offered: WatchTriggeredEvent[];
/** What the page is told of folders that vanish. */
let lost: boolean[];
/**
 * Each launch replaces these three, so helpers have to read them when they are called and must not
 * keep a copy.
 */
let settings: SettingsStore;
let guard: PathGuard;
let watcher: FolderWatcherService;
/**
 * Every watcher that a test has launched, so that the cleanup reaches the earlier ones too.
 */
const watchers: FolderWatcherService[] = [];

/**
 * Sorts by name, because the order in which files are offered is not part of what is tested.
 */
const names = (files: readonly unknown[]): string[] => files.map((file) => basename(String(file))).sort();
const offeredNames = (): string[] => names(offered.flatMap(({ files }) => files));
/**
 * Answers `['none']` when the watch is gone or has no stored list, which keeps that case apart
 * from a list that is there but empty.
 */
const seen = (id = 'w1'): string[] => {
  const stored = settings.get('watchFolders') as { id: string; seenFiles?: string[] }[];
  return names(stored.find((watch) => watch.id === id)?.seenFiles ?? ['none']);
};

const window = {
  destroyed: false,
  // The returned value is the page's answer: with false the watcher must treat the files as not
  // received. Other kinds of message are accepted without being recorded.
  push: async (kind: string, payload: WatchTriggeredEvent) => {
    // Asks the watcher instead of reading the payload, so `lost` gets one entry for each message
    // about statuses: true while at least one folder is out of reach.
    if (kind === 'watch:statuses-changed') lost.push(watcher.getStatuses().some(({ outOfReach }) => outOfReach));
    if (kind !== 'watch:triggered') return true;
    if (pageTakes) offered.push(payload);
    return pageTakes;
  },
} as unknown as FakeWindow;

/** Starts the services as a new launch of the application does. */
async function launch(answerMs = times.answerMs, looks: Looks = looksFromHere): Promise<void> {
  // Stops the previous watcher first, otherwise two would offer the same files to the same window.
  // It doesn't flush the old settings; a test that needs files just noted as seen to survive the
  // restart calls `flushSync` before.
  watchers.at(-1)?.stopAll();
  settings = new SettingsStore(at('data'), new FakeKeyStore());
  await settings.init();
  guard = new PathGuard(settings, at('data'), looks);
  const windows = { getMainWindow: () => window };
  watcher = new FolderWatcherService(settings, windows, guard, looks, { ...times, answerMs });
  watchers.push(watcher);
  watcher.startAll(settings.mayBeOutdated);
}

/**
 * Stores the watches, restarts and waits until the enabled ones run. A watch that can't become
 * active would let this time out, so tests with a silent, missing or circular folder call `launch`
 * directly.
 */
async function launchWith(...records: Record<string, unknown>[]): Promise<void> {
  await settings.set('watchFolders', records);
  await launch();
  const enabled = records.filter((watch) => watch['enabled']);
  await eventually(() => expect(enabled.every(({ id }) => watcher.isActive(String(id)))).toBe(true));
}

// The folders have to exist before the launch, and the recorded messages are emptied so that
// nothing from the test before is counted.
beforeEach(async () => {
  for (const folder of ['in', 'out', 'data']) mkdirSync(at(folder));
  pageTakes = true;
  offered = [];
  lost = [];
  await launch();
});
afterEach(async () => {
  // Pausing also stops the running watches, and `splice` empties the list for the next test.
  watchers.splice(0).forEach((each) => each.pauseAll());
  // The answer of a catch-up is stored a moment later, and writing settings makes the data folder again. Writes run in
  // call order, so after this last one nothing recreates the folder that the test removes.
  await wait(2 * times.answerMs);
  await settings.set('watchFolders', settings.get('watchFolders'));
});

describe('a watched folder', () => {
  it('reports new documents once, all of them together', async () => {
    put('old.pdf');
    await launchWith(record());
    // The record has no `seenFiles`, so the first listing takes old.pdf as known and doesn't offer
    // it.
    expect(seen()).toEqual(['old.pdf']);
    // A second start of a running watch returns the promise of the first one and opens nothing
    // new.
    expect(await watcher.start('w1')).toBe(true);
    expect([await guard.allows(at('in', 'x')), await guard.allows(at('out', 'x'))]).toEqual([true, true]);
    const many = Array.from({ length: 1000 }, (_, index) => `${index}.pdf`);
    put(...many, 'b.txt', '.hidden.pdf');
    await eventually(() => expect(offered).toHaveLength(1));
    expect(offered[0]).toMatchObject({
      configId: 'w1',
      watchPath: at('in'),
      workflowId: 'w1',
      workflowName: 'Invoices',
      destPath: at('out'),
    });
    // Both sides are sorted as text, which puts 10.pdf before 2.pdf. The text file and the hidden
    // PDF were put there too and must be absent.
    expect(offeredNames()).toEqual([...many].sort());
    await eventually(() => expect(seen()).toEqual([...many, 'old.pdf'].sort()));

    // A deleted file leaves the list of seen ones, so the same name counts as new when it returns.
    // 1.pdf is written again while still known, and the second offer holding old.pdf alone shows
    // that a known file isn't offered twice.
    rmSync(at('in', 'old.pdf'));
    put('1.pdf');
    await eventually(() => expect(seen()).not.toContain('old.pdf'));
    put('old.pdf');
    await eventually(() => expect(offered).toHaveLength(2));
    expect(offered[1]?.files).toEqual([at('in', 'old.pdf')]);
  });

  it('reports a growing file when it stands still, and does not hold up the others', async () => {
    await launchWith(record());
    put('slow.pdf', 'quick.pdf');
    // Writes so often that the watch can't take a pause for the end.
    const growing = setInterval(() => appendFileSync(at('in', 'slow.pdf'), 'x'), 10);
    // Asks for a look at once, so that the growing file is surely examined while it grows.
    watcher.rescanAll();
    await wait(SOON_MS);
    expect(offeredNames()).not.toContain('slow.pdf');
    clearInterval(growing);
    await eventually(() => expect(offeredNames()).toEqual(['quick.pdf', 'slow.pdf']));
  });

  it('reports new documents also when the system has no notices of changes left', async () => {
    // Refuses the subscription only while the watch starts. The watch must still report itself
    // active, and a.pdf is then found by the regular check, which here comes every 150 ms.
    system.hasNotices = false;
    await launchWith(record());
    system.hasNotices = true;
    expect(watcher.getStatuses()).toEqual([{ id: 'w1', active: true, outOfReach: false }]);
    put('a.pdf');
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf']));
  });

  // Five files cover the cases. Three are new and lack their proper end, so they wait. damaged.pdf
  // lacks it too but was last changed two minutes ago, so it is offered as it is. begun.html is
  // just as old but empty, and an empty file waits however old it is.
  it('waits for the rest of a scan or a copy, though not for ever', async () => {
    await launchWith(record());
    writeFileSync(at('in', 'scan.pdf'), 'page 1');
    writeFileSync(at('in', 'begun.html'), '');
    writeFileSync(at('in', 'photo.JPG'), 'its upper half');
    writeFileSync(at('in', 'letter.docx'), 'its beginning');
    const longAgo = new Date(Date.now() - 120_000);
    const damaged = at('in', 'damaged.pdf');
    writeFileSync(damaged, 'page 1');
    for (const file of [damaged, at('in', 'begun.html')]) utimesSync(file, longAgo, longAgo);
    await eventually(() => expect(offeredNames()).toEqual(['damaged.pdf']));
    // A further wait shows that the other four are really held back and were not merely slower.
    await wait(SOON_MS);
    expect(offeredNames()).toEqual(['damaged.pdf']);
    appendFileSync(at('in', 'scan.pdf'), `page 2 ${WHOLE}`);
    appendFileSync(at('in', 'begun.html'), 'text');
    // The two bytes that end a JPEG image. The line below adds the signature of the record that
    // closes a ZIP archive, which is what a .docx file is.
    appendFileSync(at('in', 'photo.JPG'), Buffer.from([0xff, 0xd9]));
    appendFileSync(at('in', 'letter.docx'), 'PK\x05\x06');
    const all = ['begun.html', 'damaged.pdf', 'letter.docx', 'photo.JPG', 'scan.pdf'];
    await eventually(() => expect(offeredNames()).toEqual(all));
    await eventually(() => expect(seen()).toEqual(all));
  });

  it('waits for the rest of a scan also on a drive whose clock is an hour behind', async () => {
    await launchWith(record());
    const scan = at('in', 'scan.pdf');
    const anHourAgo = new Date(Date.now() - 3_600_000);
    writeFileSync(scan, 'page 1');
    // File and folder get the same time, as on a drive with a slow clock. Measured by this
    // machine's clock the scan would be an hour old, well past the two minutes that let
    // damaged.pdf through above, and would be offered half written. The folder's time is set after
    // the file is created, since creating it changes that time.
    for (const path of [scan, at('in')]) utimesSync(path, anHourAgo, anHourAgo);
    await wait(SOON_MS);
    expect(offeredNames()).toEqual([]);
    appendFileSync(scan, `page 2 ${WHOLE}`);
    await eventually(() => expect(offeredNames()).toEqual(['scan.pdf']));
  });

  it('reports documents although something else in it never stands still, and whatever their names are made of', async () => {
    put('list.csv');
    await launchWith(record());
    // None of the three may delay a.pdf: one is of a kind that isn't offered, one is hidden, and
    // list.csv lay there at the start and is known already.
    const busy = setInterval(() => {
      for (const name of ['trace.log', '.hidden.pdf', 'list.csv']) appendFileSync(at('in', name), 'x');
    }, 10);
    // The name holds the single byte 0xE9, which is not valid UTF-8. The path has to be a buffer,
    // since a string would be encoded as UTF-8; when listed, the name shows the replacement
    // character instead.
    writeFileSync(Buffer.concat([Buffer.from(at('in', '/')), Buffer.from('caf\xe9.pdf', 'latin1')]), WHOLE);
    put('a.pdf');
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf', 'caf\uFFFD.pdf'])).finally(() =>
      clearInterval(busy),
    );
  });

  it('reports documents although another one is written without end, and that one when it stands still', async () => {
    put('state.xml');
    await launchWith(record());
    const busy = setInterval(() => {
      appendFileSync(at('in', 'measured.csv'), 'x');
      // Some programs replace a file instead of changing it.
      writeFileSync(at('in', 'state.tmp'), 'x');
      // state.xml was there at the start, so it stays known although each rename puts another file
      // in its place. It is missing from the final list, while measured.csv, which is new, is
      // offered once the writing ends.
      renameSync(at('in', 'state.tmp'), at('in', 'state.xml'));
    }, 10);
    put('a.pdf');
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf'])).finally(() => clearInterval(busy));
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf', 'measured.csv']));
  });

  it('knows nothing of the folder that it was before', async () => {
    mkdirSync(at('other'));
    writeFileSync(at('other', 'old.pdf'), WHOLE);
    await launchWith(record());
    await guard.grantDir(at('other'));
    put('a.pdf');
    // At this moment the old folder's documents are being checked or on their way to the page.
    await wait(DEBOUNCE_MS + times.settleMs / 2);
    expect(await watcher.save(readWatch(record({ watchPath: at('other') }))!)).toBe('started');
    writeFileSync(at('other', 'new.pdf'), WHOLE);
    // Checks only that new.pdf is among the offers, because a.pdf from the earlier folder may be
    // offered as well. The stored list below must hold nothing but files of the chosen folder.
    await eventually(() => expect(offeredNames()).toContain('new.pdf'));
    expect(offeredNames()).not.toContain('old.pdf');
    await eventually(() => expect(seen()).toEqual(['new.pdf', 'old.pdf']));
  });

  it('on a drive that does not answer holds up no other', async () => {
    const silent: Looks = {
      ...looksFromHere,
      // For paths in this folder the promise never settles, neither with a result nor with an
      // error, so code that simply awaits it would hang.
      place: (path) => (path.startsWith(at('silent')) ? new Promise(() => undefined) : looksFromHere.place(path)),
    };
    put('missed.pdf');
    const other = record({ id: 'w2', watchPath: at('silent'), destPath: '' });
    // The silent watch comes first, so handling the watches one after the other would keep w1 from
    // starting.
    await settings.set('watchFolders', [other, record({ seenFiles: [] })]);
    await launch(times.answerMs, silent);
    await eventually(() => expect(watcher.isActive('w1')).toBe(true));
    // The catch-up waits for every watch before it answers, so an answer can come only if the look
    // at the silent folder is given up.
    expect(names((await watcher.collectMissedFiles()).flatMap(({ files }) => files))).toEqual(['missed.pdf']);
    put('new.pdf');
    await eventually(() => expect(offeredNames()).toEqual(['new.pdf']));
    expect(watcher.isActive('w2')).toBe(false);

    // A picked folder can be watched as soon as the drive is back.
    void guard.grantDir(at('silent', 'picked'));
    // Neither call is awaited, as both may wait for the drive. It is enough that the third watch
    // is stored, which needs the guard to know the picked folder without asking the drive.
    void watcher.save(readWatch(record({ id: 'w3', watchPath: at('silent', 'picked') }))!);
    await eventually(() => expect(settings.get('watchFolders')).toHaveLength(3));
  });

  it('is not run when its results go there too', async () => {
    // The added `/.` names the same folder in another spelling, so comparing the two texts would
    // not reveal the circle.
    await settings.set('watchFolders', [record({ destPath: `${at('in')}/.` }), record({ id: 'off', enabled: false })]);
    await launch();
    put('a.pdf');
    expect([await watcher.start('w1'), await watcher.start('unknown')]).toEqual([false, false]);
    expect(watcher.getStatuses()).toEqual([
      { id: 'w1', active: false, outOfReach: false },
      { id: 'off', active: false, outOfReach: false },
    ]);
    expect(await watcher.collectMissedFiles()).toEqual([]);
  });

  it('loses nothing that no page took', async () => {
    await launchWith(record());
    pageTakes = false;
    put('a.pdf');
    await wait(SOON_MS);
    expect(seen()).toEqual([]);
    pageTakes = true;
    const missed = (await watcher.collectMissedFiles()).flatMap(({ files }) => files);
    // The file may come in the answer or be offered by the watch, depending on which is quicker.
    // Joining both lists shows that it comes by exactly one of these ways.
    await eventually(() => expect([...names(missed), ...offeredNames()]).toEqual(['a.pdf']));
    await eventually(() => expect(seen()).toEqual(['a.pdf']));
  });

  it('offers nothing again that a run has, though its page was lost before it could answer', async () => {
    await launchWith(record());
    // Stopping and flushing first makes both files arrive while nothing watches, so that the next
    // launch has to find them as missed.
    watcher.stopAll();
    settings.flushSync();
    put('a.pdf', 'b.pdf');
    await launch();
    expect((await watcher.collectMissedFiles(() => false)).flatMap(({ files }) => names(files))).toHaveLength(2);
    // Comes before the 20 ms are over after which the unheard answer releases its files. By then
    // a.pdf is taken, so only b.pdf is offered again.
    watcher.take('w1', [at('in', 'a.pdf')]);
    await eventually(() => expect(offeredNames()).toEqual(['b.pdf']));
    await eventually(() => expect(seen()).toEqual(['a.pdf', 'b.pdf']));
  });

  it('offers what was still being copied when somebody ran the folder by hand, and nothing else of that run', async () => {
    await launchWith(record());
    put('whole.pdf');
    writeFileSync(at('in', 'slow.pdf'), 'its upper half');
    // Both files are taken at once, before the quiet period of 60 ms ends. The check that follows
    // finds slow.pdf unfinished and gives it back, so it is offered when its end arrives, while
    // whole.pdf stays taken.
    watcher.take('w1', [at('in', 'whole.pdf'), at('in', 'slow.pdf')]);
    await wait(SOON_MS);
    expect(offeredNames()).toEqual([]);
    appendFileSync(at('in', 'slow.pdf'), WHOLE);
    await eventually(() => expect(offeredNames()).toEqual(['slow.pdf']));
  });

  it('offers after a pause what arrived meanwhile', async () => {
    await launchWith(record());
    const changed = vi.fn();
    watcher.onPauseChanged(changed);
    watcher.pauseAll();
    expect([watcher.isPaused(), watcher.isActive('w1'), await watcher.start('w1')]).toEqual([true, false, false]);
    put('a.pdf');
    await wait(SOON_MS);
    expect(offered).toEqual([]);
    watcher.resumeAll();
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf']));
    // Once for the pause and once for the resume.
    expect(changed).toHaveBeenCalledTimes(2);
  });

  it('offers what had arrived when it is switched off and on again, unless somebody has run it meanwhile', async () => {
    put('old.pdf');
    // After the removal no stored watch names these folders any more, so saving it again needs
    // this permission.
    await guard.grantDir(at());
    await launchWith(record());
    put('a.pdf', 'run.pdf');
    // Follows at once, before the quiet period ends, so neither new file has been offered. The
    // removed watch's list is remembered: saving it again offers a.pdf, but not run.pdf, which a
    // run took, nor meanwhile.pdf, which came while nothing was watching.
    await watcher.remove('w1');
    put('meanwhile.pdf');
    watcher.take('w1', [at('in', 'run.pdf')]);
    expect(await watcher.save(readWatch(record())!)).toBe('started');
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf']));
    await wait(SOON_MS);
    expect([offeredNames(), seen()]).toEqual([['a.pdf'], ['a.pdf', 'meanwhile.pdf', 'old.pdf', 'run.pdf']]);
  });

  it('offers nothing that may be results when it is switched on again after they came back to it', async () => {
    await guard.grantDir(at());
    const before = record({
      id: 'w2',
      watchPath: at('out'),
      destPath: at('in'),
      createdAt: '2025-01-01T00:00:00.000Z',
    });
    // Both watches become active although each writes into the other's folder; only a watch that
    // writes into its own folder is refused.
    await launchWith(before, record());
    put('result.pdf');
    await watcher.remove('w1');
    // The new destination breaks the circle, but result.pdf arrived while it existed and may have
    // come from w2, so it must not be offered.
    expect(await watcher.save(readWatch(record({ destPath: at('elsewhere') }))!)).toBe('started');
    await wait(SOON_MS);
    expect(offeredNames()).toEqual([]);
  });

  it('counts as seen only what lay there when it was chosen, also during a pause', async () => {
    mkdirSync(at('other'));
    put('old.pdf');
    writeFileSync(at('other', 'older.pdf'), WHOLE);
    for (const folder of ['in', 'out', 'other']) await guard.grantDir(at(folder));
    watcher.pauseAll();
    const watch = readWatch(record())!;
    expect(await watcher.save(watch)).toBe('paused');
    await eventually(() => expect(seen()).toEqual(['old.pdf']));
    expect(await watcher.save({ ...watch, watchPath: at('other') })).toBe('paused');
    await eventually(() => expect(seen()).toEqual(['older.pdf']));
    writeFileSync(at('other', 'new.pdf'), WHOLE);
    // Spans two regular checks during the pause. They must not list the folder anew, or new.pdf
    // would be noted as known and never offered.
    await wait(SOON_MS);
    watcher.resumeAll();
    await eventually(() => expect(offeredNames()).toEqual(['new.pdf']));
  });

  it('gives up what arrived before another was chosen, also during a pause and when it is still being written', async () => {
    put('old.pdf');
    mkdirSync(at('other'));
    await guard.grantDir(at('other'));
    await launchWith(record());
    watcher.pauseAll();
    put('a.pdf', 'slow.pdf');
    const growing = setInterval(() => appendFileSync(at('in', 'slow.pdf'), 'x'), 10);
    expect(await watcher.save(readWatch(record({ watchPath: at('other') }))!)).toBe('paused');
    // The files left in the earlier folder are offered by the save itself, so they come even
    // though watching is paused. slow.pdf follows when it stands still; later.pdf arrived after
    // the change and never comes.
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf']));
    put('later.pdf');
    clearInterval(growing);
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf', 'slow.pdf']));
    expect(offered[0]).toMatchObject({ workflowId: 'w1', watchPath: at('in') });
    watcher.resumeAll();
    await wait(SOON_MS);
    expect(offeredNames()).toEqual(['a.pdf', 'slow.pdf']);
  });

  it('is the same one under a new name: what arrived before it was chosen again is new', async () => {
    put('a.pdf', 'b.pdf');
    await launchWith(record());
    await eventually(() => expect(seen()).toEqual(['a.pdf', 'b.pdf']));
    renameSync(at('in'), at('renamed'));
    writeFileSync(at('renamed', 'c.pdf'), WHOLE);
    // The watch has noticed the loss but is not stopped, so it still holds the identity by which
    // the renamed folder is recognised. Taken for another folder, c.pdf would count as known and
    // not be offered.
    await eventually(() => expect(watcher.isActive('w1')).toBe(false));
    await guard.grantDir(at('renamed'));
    expect(await watcher.save(readWatch(record({ watchPath: at('renamed') }))!)).toBe('started');
    await eventually(() => expect(offeredNames()).toEqual(['c.pdf']));
  });

  it('is watched with what lay there when a drive came back during a pause', async () => {
    await launchWith(record({ watchPath: at('drive'), enabled: false }));
    watcher.pauseAll();
    // The folder doesn't exist yet, so noting its files fails at first. The regular check tries
    // again during the pause and succeeds once the rename below makes the folder appear.
    await watcher.setEnabled('w1', true);
    put('old.pdf');
    renameSync(at('in'), at('drive'));
    await eventually(() => expect(seen()).toEqual(['old.pdf']));
  });

  it('offers nothing again after its drive was missing, though the empty folder that holds the drive was there', async () => {
    let isPlugged = true;
    const plain: Looks = {
      ...withDriveAt(at('in'), () => isPlugged),
      // Without the drive the listing succeeds and is empty, as it is for an empty mount point.
      // Believing it would drop old.pdf from the known files and offer it again later.
      documents: (folder) => (isPlugged ? looksFromHere.documents(folder) : Promise.resolve([])),
    };
    put('old.pdf');
    await settings.set('watchFolders', [record()]);
    await launch(times.answerMs, new Drives(at('data'), plain).looks);
    await eventually(() => expect(seen()).toEqual(['old.pdf']));
    isPlugged = false;
    await eventually(() => expect(watcher.isActive('w1')).toBe(false));
    // A new `Drives`, as after a real restart: it shares only the data folder and the underlying
    // looks with the first one.
    await launch(times.answerMs, new Drives(at('data'), plain).looks);
    expect(await watcher.collectMissedFiles()).toEqual([]);
    await wait(SOON_MS);
    isPlugged = true;
    put('new.pdf');
    await eventually(() => expect(offeredNames()).toEqual(['new.pdf']));
  });

  it('that goes away and comes back changes nothing, and is watched again', async () => {
    put('a.pdf', 'b.pdf');
    await launchWith(record());
    renameSync(at('in'), at('unplugged'));
    await eventually(() => expect(watcher.isActive('w1')).toBe(false));
    expect(await watcher.collectMissedFiles()).toEqual([]);
    expect(seen()).toEqual(['a.pdf', 'b.pdf']);

    writeFileSync(at('unplugged', 'c.pdf'), WHOLE);
    renameSync(at('unplugged'), at('in'));
    // One message when the folder vanishes and one when it returns; the regular checks in between
    // send none, since nothing has changed.
    await eventually(() => expect([offeredNames(), lost]).toEqual([['c.pdf'], [true, false]]));

    // The new folder of this name sends no notices to the old subscription.
    rmSync(at('in'), { recursive: true });
    mkdirSync(at('in'));
    // Leaves time for at least one regular check, which must notice that the folder is another one
    // and subscribe again before d.pdf arrives.
    await wait(2 * times.tendMs);
    put('d.pdf');
    await eventually(() => expect(offeredNames()).toEqual(['c.pdf', 'd.pdf']));
  });
});

describe('the catch-up', () => {
  const catchUp = async (): Promise<string[]> =>
    names((await watcher.collectMissedFiles()).flatMap(({ files }: WatchCatchupItem) => files));

  it('alone offers what arrived while the application was closed, and offers it once', async () => {
    put('seen.pdf', 'missed.pdf');
    await launchWith(
      record({ seenFiles: [at('in', 'seen.pdf')] }),
      record({ id: 'off', enabled: false, seenFiles: [] }),
    );
    put('new.pdf');
    await eventually(() => expect(offeredNames()).toEqual(['new.pdf']));
    await wait(SOON_MS);
    expect(offeredNames()).toEqual(['new.pdf']);
    put('newer.pdf');
    // The second question finds nothing, since each file is answered once. newer.pdf was written
    // just before the first one, yet it is left to the watch, which offers it afterwards.
    expect([await catchUp(), await catchUp()]).toEqual([['missed.pdf'], []]);
    await eventually(() => expect(offeredNames()).toEqual(['new.pdf', 'newer.pdf']));
    await eventually(() => expect(seen()).toEqual(['missed.pdf', 'new.pdf', 'newer.pdf', 'seen.pdf']));
    settings.flushSync();
    await launch();
    expect(await catchUp()).toEqual([]);
  });

  it('leaves a file that is still being written to the watch', async () => {
    put('slow.pdf');
    await launchWith(record({ seenFiles: [] }));
    const growing = setInterval(() => appendFileSync(at('in', 'slow.pdf'), 'x'), 10);
    expect(await catchUp()).toEqual([]);
    clearInterval(growing);
    await eventually(() => expect(offeredNames()).toEqual(['slow.pdf']));
  });

  it('leaves to the watch what it could not look at: a folder out of reach, a watch switched off', async () => {
    put('a.pdf');
    writeFileSync(at('out', 'b.pdf'), WHOLE);
    const other = record({ id: 'w2', watchPath: at('out'), destPath: '', seenFiles: [] });
    await launchWith(record({ seenFiles: [] }), other);
    renameSync(at('in'), at('unplugged'));
    await watcher.setEnabled('w2', false);
    // Neither folder could be looked at, but the question ends the catch-up for both. From then on
    // each watch offers its missed files itself, as soon as the folder is back or the watch is on.
    expect(await catchUp()).toEqual([]);
    renameSync(at('unplugged'), at('in'));
    await watcher.setEnabled('w2', true);
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf', 'b.pdf']));
  });

  it('counts as missed what a drive shows that was asleep at the start, and nothing later', async () => {
    put('missed.pdf');
    await settings.set('watchFolders', [record({ seenFiles: [] })]);
    renameSync(at('in'), at('asleep'));
    await launch();
    expect(await catchUp()).toEqual([]);
    renameSync(at('asleep'), at('in'));
    await eventually(() => expect(offeredNames()).toEqual(['missed.pdf']));
    put('new.pdf');
    // `areMissed` marks what the folder held when it first became visible. new.pdf came later, and
    // so did the second missed.pdf, whose name was forgotten after the deletion.
    await eventually(() => expect(offered.map(({ areMissed }) => areMissed)).toEqual([true, false]));
    rmSync(at('in', 'missed.pdf'));
    await eventually(() => expect(seen()).toEqual(['new.pdf']));
    put('missed.pdf');
    await eventually(() => expect(offered.map(({ areMissed }) => areMissed)).toEqual([true, false, false]));
  });

  it('doubts what a folder shows after a restore, however many starts an empty one has its name', async () => {
    put('missed.pdf');
    writeFileSync(at('out', 'b.pdf'), WHOLE);
    const other = record({ id: 'w2', watchPath: at('out'), destPath: '', seenFiles: [] });
    await settings.set('watchFolders', [record({ seenFiles: [] }), other]);
    await settings.set('mayBeOutdated', true);
    renameSync(at('in'), at('unplugged'));
    // An empty folder takes the place of the real one, as before a drive is connected. It can be
    // listed, but that says nothing about the missed files, so the doubt about w1 has to stay.
    mkdirSync(at('in'));
    await launch();
    expect(await watcher.collectMissedFiles()).toMatchObject([{ configId: 'w2', mayHaveRun: true }]);
    await eventually(() => expect(seen('w2')).toEqual(['b.pdf']));
    put('scan.pdf');
    await eventually(() => expect(offered.splice(0)).toMatchObject([{ areMissed: false }]));
    // Empties the folder again, since `rmdirSync` below removes only an empty one.
    rmSync(at('in', 'scan.pdf'));
    await settings.endOutdated();

    writeFileSync(at('out', 'c.pdf'), WHOLE);
    await launch();
    // The doubt has ended for w2, whose folder was really seen. For w1 it outlasts this start and
    // shows when the real folder returns, then ends as well: the last launch reports new.pdf
    // without it.
    expect(await watcher.collectMissedFiles()).toMatchObject([{ configId: 'w2', mayHaveRun: false }]);
    rmdirSync(at('in'));
    renameSync(at('unplugged'), at('in'));
    await eventually(() => expect(offered).toMatchObject([{ areMissed: true, mayHaveRun: true }]));
    await eventually(() => expect(seen()).toEqual(['missed.pdf']));
    settings.flushSync();

    put('new.pdf');
    await launch();
    expect(await watcher.collectMissedFiles()).toMatchObject([{ configId: 'w1', mayHaveRun: false }]);
  });

  it('asks about known files that come back into a folder which a restore had left empty, and about no others', async () => {
    const seenFiles = [at('in', '1.pdf'), at('in', '2.pdf')];
    await settings.set('watchFolders', [record({ seenFiles })]);
    await settings.set('mayBeOutdated', true);
    await launch();
    expect(await catchUp()).toEqual([]);
    await wait(SOON_MS);
    // The empty listing must not erase the two known names. When 1.pdf returns, it is therefore
    // recognised and offered with a question, apart from scan.pdf, which is simply new.
    expect(seen()).toEqual(['1.pdf', '2.pdf']);
    put('1.pdf', 'scan.pdf');
    const asked = { areMissed: true, mayHaveRun: true };
    await eventually(() => expect(offered).toMatchObject([asked, { areMissed: false }]));
    expect(names(offered[0]?.files ?? [])).toEqual(['1.pdf']);
    rmSync(at('in', '1.pdf'));
    await eventually(() => expect(seen()).toEqual(['2.pdf', 'scan.pdf']));
    put('1.pdf');
    await eventually(() => expect(offered[2]).toMatchObject({ areMissed: false }));
  });

  it('offers again what was answered but not yet stored when the application ended', async () => {
    put('a.pdf');
    await settings.set('watchFolders', [record({ seenFiles: [] })]);
    // With a delay of a minute the answer is never confirmed during the test, as if the
    // application had ended first, so the next launch has to answer with the same file.
    await launch(60_000);
    expect(await catchUp()).toEqual(['a.pdf']);
    await launch();
    expect(await catchUp()).toEqual(['a.pdf']);
  });

  it('counts nothing as seen before the answer for every folder is there', async () => {
    put('a.pdf');
    const other = record({ id: 'w2', watchPath: at('out'), destPath: '', debounceMs: 10 * DEBOUNCE_MS, seenFiles: [] });
    writeFileSync(at('out', 'b.pdf'), WHOLE);
    await launchWith(record({ seenFiles: [] }), other);
    expect(await catchUp()).toEqual(['a.pdf', 'b.pdf']);
    // The answer is there, but the files are marked only when the timer of 20 ms runs out, for
    // both watches together.
    expect([seen('w1'), seen('w2')]).toEqual([[], []]);
    await eventually(() => expect([seen('w1'), seen('w2')]).toEqual([['a.pdf'], ['b.pdf']]));
  });

  it('offers again what was answered to a page that had crashed meanwhile', async () => {
    put('a.pdf');
    await launchWith(record({ seenFiles: [] }));
    // The page is reported gone, so the file isn't marked as seen; it is released and the watch is
    // told to look again.
    expect(await watcher.collectMissedFiles(() => false)).toHaveLength(1);
    await eventually(() => expect(offeredNames()).toEqual(['a.pdf']));
  });
});

describe('watch requests', () => {
  type Handler = (argument: unknown, from: FakeWindow) => unknown;
  const handlers = new Map<string, Handler>();
  // Keeps the handlers by kind, so registering again replaces the earlier ones. One test relies on
  // this to pass in its own counter of lost pages.
  const registry = { handle: (kind: string, handler: Handler) => handlers.set(kind, handler), on: () => undefined };
  const ask = async (kind: RequestKind, argument?: unknown): Promise<unknown> => handlers.get(kind)?.(argument, window);
  const stored = (): unknown[] => settings.get('watchFolders');

  // Repeated for each test, because the handlers hold on to the watcher that they are given and
  // every launch makes a new one.
  beforeEach(() =>
    registerWatchHandlers(registry, watcher, { pagesLost: 0 }, { endOutdated: () => Promise.resolve() }),
  );

  it('end the doubt about restored settings only once a page knows the files in question', async () => {
    const windows = { pagesLost: 0 };
    const endOutdated = vi.fn(() => Promise.resolve());
    registerWatchHandlers(registry, watcher, windows, { endOutdated });
    await ask('watch:catch-up');
    // Raised before the 20 ms after the answer are over, so the page that asked counts as lost and
    // the doubt stays. The second question loses no page and ends it.
    windows.pagesLost++;
    await wait(2 * times.answerMs);
    expect(endOutdated).not.toHaveBeenCalled();
    await ask('watch:catch-up');
    await eventually(() => expect(endOutdated).toHaveBeenCalledOnce());
  });

  it('open no folder that the person has not chosen', async () => {
    expect(await ask('watch:save', record())).toBe('failed');
    await settings.set('sourceFolder', at('in'));
    // The source folder opens `in`, but the destination is still closed. Both are needed, and a
    // refused save neither stores the watch nor opens anything.
    expect(await ask('watch:save', record())).toBe('failed');
    expect([stored(), await guard.allows(at('out'))]).toEqual([[], false]);
    await guard.grantDir(at('out'));
    expect(await ask('watch:save', record())).toBe('started');
    // The runs of the watch need its folder, even when no other setting names it.
    await settings.set('sourceFolder', '');
    expect(await guard.allows(at('in', 'a.pdf'))).toBe(true);
  });

  it('leave a watch as the last of them wants it, however long the others take', async () => {
    await guard.grantDir(at());
    const saving = ask('watch:save', record());
    // The save is still waiting for the guard when the removal overtakes it. It then finds that it
    // is no longer the latest request and must not bring the watch back.
    await ask('watch:remove', 'w1');
    expect([await saving, stored()]).toEqual(['not-requested', []]);
    // The second save replaces the first one's mark before either has finished, so only the second
    // is stored and started.
    const both = [ask('watch:save', record({ workflowName: 'Old' })), ask('watch:save', record())];
    expect([await Promise.all(both), watcher.isActive('w1')]).toEqual([['not-requested', 'started'], true]);
    expect(stored()).toMatchObject([{ workflowName: 'Invoices' }]);

    mkdirSync(at('other'));
    const moving = ask('watch:save', record({ watchPath: at('other') }));
    // Changes the save under way instead of cancelling it: the new folder is stored, but switched
    // off, and the save answers that no start was requested.
    await ask('watch:set-enabled', { id: 'w1', enabled: false });
    expect([await moving, watcher.isActive('w1')]).toEqual(['not-requested', false]);
    expect(stored()).toMatchObject([{ watchPath: at('other'), enabled: false }]);
  });

  it('save, switch and remove a watch', async () => {
    await guard.grantDir(at());
    put('a.pdf');
    expect(await ask('watch:save', record({ enabled: false }))).toBe('not-requested');
    // Seen files sent by the page are ignored; the list comes from the folder, which holds only
    // a.pdf.
    expect(await ask('watch:save', record({ seenFiles: ['made up'] }))).toBe('started');
    expect(seen()).toEqual(['a.pdf']);
    expect(await ask('watch:statuses')).toMatchObject([{ id: 'w1', active: true }]);

    // A watch saved with the same folder keeps its seen files; another folder starts without any.
    put('b.pdf');
    expect(await ask('watch:save', record({ workflowName: 'New' }))).toBe('started');
    await eventually(() => expect(offeredNames()).toEqual(['b.pdf']));
    mkdirSync(at('other'));
    writeFileSync(at('other', 'c.pdf'), WHOLE);
    expect(await ask('watch:save', record({ watchPath: at('other') }))).toBe('started');
    expect(seen()).toEqual(['c.pdf']);
    const log = vi.spyOn(logger, 'error');
    // Permission isn't the obstacle here, since the parent folder was granted. The folder doesn't
    // exist, so the watch is stored but its start fails and is logged.
    expect(await ask('watch:save', record({ watchPath: at('missing') }))).toBe('failed');
    expect(log).toHaveBeenCalledWith('Failed to start watch folder', expect.objectContaining({ configId: 'w1' }));

    await ask('watch:set-enabled', { id: 'w1', enabled: false });
    expect(await ask('watch:statuses')).toMatchObject([{ id: 'w1', active: false }]);
    watcher.pauseAll();
    expect(await ask('watch:is-paused')).toBe(true);
    expect(await ask('watch:save', record())).toBe('paused');
    await ask('watch:resume-all');
    await eventually(() => expect(watcher.isActive('w1')).toBe(true));
    await ask('watch:remove', 'w1');
    expect([stored(), watcher.isActive('w1')]).toEqual([[], false]);
  });
});
