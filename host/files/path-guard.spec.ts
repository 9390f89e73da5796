/*
 * Tries the guard against a real temporary folder, where links and files are made for each case.
 * `settings` is shared state: every guard made with it reads it anew at each question, so a test
 * can change the settings under a running guard. Grants go to a file in the same folder, from
 * which a second guard starts. The cases go from plain answers by way of grants, settings and
 * links to the comparison of Windows names, and end with random paths that are really opened once
 * the guard has allowed them.
 */
import { mkdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path, { dirname, join, resolve } from 'node:path';
import fc from 'fast-check';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { looksFromHere } from '../folder-looks';
import { logger } from '../tools/logger';
import { PathGuard, isWithin } from './path-guard';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
let settings: Record<string, unknown> = {};
/**
 * A second call stands for a restart: it shares the data folder with the first guard, but none of
 * its memory.
 */
const start = (): PathGuard => new PathGuard({ get: (key) => settings[key] }, at(), looksFromHere);
const allowed = (guard: PathGuard, paths: string[]): Promise<boolean[]> =>
  Promise.all(paths.map((path) => guard.allows(path)));
const folder = (...names: string[]): string => {
  mkdirSync(at(...names), { recursive: true });
  return at(...names);
};

// Without a fresh object, folders that one test names would still be open in the next.
beforeEach(() => {
  settings = {};
});

describe('what is allowed', () => {
  it('is nothing but temporary files at first', async () => {
    const guard = start();
    const temp = join(tmpdir(), 'ostrel-orvend');
    // Neither path has to exist, since the guard judges the place and not the file.
    for (const path of [temp, join(temp, 'run-abc123', 'a.pdf')]) expect(await guard.allows(path)).toBe(true);
    for (const path of [
      '',
      undefined,
      7,
      '/',
      '/etc/passwd',
      join(homedir(), '.ssh/id_rsa'),
      at('a.pdf'),
      `${temp}-wizard`,
    ]) {
      // The empty text, `undefined` and 7 give no place to judge, and no place counts as refused.
      // The last path only begins with the same text: from the temp folder, the way to it starts
      // with `../`.
      expect(await guard.allows(path)).toBe(false);
    }
  });

  it('is what was picked, also after a restart', async () => {
    const guard = start();
    // Neither file exists, and both go into one write.
    await guard.grantFile(at('a.pdf'), at('b.pdf'));
    await guard.grantDir(folder('results'));
    for (const each of [guard, start()]) {
      expect(await allowed(each, [at('a.pdf'), at('results', 'new', 'deep', 'x.pdf')])).toEqual([true, true]);
      // A granted file opens its exact path only, so `a.pdf/x` is refused. `results-2` is a
      // neighbour of `results`, as whole names are compared.
      expect(await allowed(each, [at('c.pdf'), at('a.pdf', 'x'), at('results-2')])).toEqual([false, false, false]);
    }
    expect(readFileSync(at('path-grants.json'), 'utf8')).toBe(
      JSON.stringify({ files: [at('a.pdf'), at('b.pdf')], dirs: [at('results')] }, null, 2),
    );
  });

  it('is what the settings name, for as long as they do, also by way of a link', async () => {
    const guard = start();
    symlinkSync(folder('real'), at('link'));
    // The last two paths lead to the same file. The settings name only the link, so the guard has
    // to look up where it leads before it can allow `real/c.pdf`.
    const paths = [at('documents', 'a.pdf'), at('out', 'new', 'b.pdf'), at('real', 'c.pdf'), at('link', 'c.pdf')];
    settings['sourceFolder'] = at('documents');
    // The null entry and the number must be passed over without losing the valid folders beside
    // them.
    settings['savedWorkflows'] = [null, { sourceFolder: 7, destFolder: at('out') }, { sourceFolder: at('link') }];
    expect(await allowed(guard, paths)).toEqual([true, true, true, true]);
    settings['sourceFolder'] = '';
    settings['savedWorkflows'] = 'damaged';
    // The same guard now refuses all four, so it has stored nothing from the earlier answers.
    expect(await allowed(guard, paths)).toEqual([false, false, false, false]);
  });

  it('is no folder to which somebody else has led the name that the settings know', async () => {
    symlinkSync(folder('private'), at('shared'));
    settings['sourceFolder'] = at('shared');
    // Both rounds use the same link and differ only in who is said to have led it. In the second
    // one, both ways to the folder must stay closed: the reopening stores no grant, and the name
    // in the settings doesn't count.
    for (const isLedByOthers of [false, true]) {
      const place = async (path: string) => ({ ...(await looksFromHere.place(path)), isLedByOthers });
      const guard = new PathGuard({ get: (key) => settings[key] }, at(), { place });
      await guard.reopenDir(at('shared'));
      expect(await guard.allows(at('private', 'a.pdf'))).toBe(!isLedByOthers);
      // The first round has stored a grant for `private`, which the second guard would load and
      // allow. The second round stores none, hence `force`.
      rmSync(at('path-grants.json'), { force: true });
    }
  });

  it('starts without grants from a damaged file, and keeps new ones in memory when the disk refuses them', async () => {
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    // The text breaks off in the middle of a list, so it can't be read as JSON.
    writeFileSync(at('path-grants.json'), '{"files": [');
    expect(await start().allows(at('a.pdf'))).toBe(false);
    expect(warn).not.toHaveBeenCalled();

    const guard = new PathGuard({ get: () => undefined }, at('missing'), looksFromHere);
    // The empty path has to be dropped, since `resolve('')` would give the working folder. The
    // other one is remembered before the write is tried, so it outlasts the failure.
    await guard.grantFile('', at('a.pdf'));
    expect(await guard.allows(at('a.pdf'))).toBe(true);
    expect(warn).toHaveBeenCalledExactlyOnceWith('Failed to persist path grants', { error: expect.any(String) });
    warn.mockRestore();
  });

  it('calls only what lies beneath the temp root its own', async () => {
    const guard = start();
    const root = await guard.openTempRoot();
    expect(await guard.isTempSubdir(join(root, 'run-1'))).toBe(true);
    // Removing this link would remove a file outside the temporary folder.
    symlinkSync(join(root, 'run-1'), at('link'));
    // The first three all mean the root itself, which must not count as its own subfolder. The
    // link leads beneath the root but lies outside, and both places have to be beneath it.
    for (const path of [root, `${root}/`, `${root}/run-1/..`, `${root}-wizard`, at('link'), '', null]) {
      expect(await guard.isTempSubdir(path)).toBe(false);
    }
  });

  it('has one temp root where somebody else holds its name, whoever asks first', async () => {
    // Set before the guard is made, as the guard works out its temporary folder while it is
    // constructed.
    vi.stubEnv('TMPDIR', at());
    // A plain file under this name keeps a folder from being made there.
    writeFileSync(at('ostrel-orvend'), '');
    const guard = start();
    // The calls overlap, but the guard answers them one after another: the first finds a
    // replacement and stores it, and the others start from that one.
    const roots = await Promise.all([guard.openTempRoot(), guard.openTempRoot(), guard.openTempRoot()]);
    expect(roots).toEqual(Array(3).fill(expect.stringContaining(at('ostrel-orvend-'))));
    expect(new Set(roots).size).toBe(1);
    vi.unstubAllEnvs();
  });

  it('is nothing on a drive that does not answer, which holds up no other folder', async () => {
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    const place = (path: string) =>
      path.startsWith(at('silent')) ? Promise.reject(new Error('Silent')) : looksFromHere.place(path);
    const guard = new PathGuard({ get: (key) => settings[key] }, at(), { place });
    settings['savedWorkflows'] = [{ sourceFolder: at('silent'), destFolder: at('out') }];
    // `silent/a.pdf` is refused although the settings name its folder, because the look at the
    // path itself fails. `out/a.pdf` matches its folder by name, before any folder from the
    // settings is looked up.
    expect(await allowed(guard, [at('silent', 'a.pdf'), at('out', 'a.pdf')])).toEqual([false, true]);
    // The folder was open when the person picked it, and a silent drive doesn't change that.
    await guard.grantDir(at('silent'));
    // Answered from the stored names without a look at the disk, so the silence of the drive plays
    // no part.
    expect(guard.knows(at('silent'))).toBe(true);
    warn.mockRestore();
  });

  it('is a link’s own place as well, where the link itself is moved or removed', async () => {
    const guard = start();
    await guard.grantDir(folder('open'));
    symlinkSync(at('open', 'a.pdf'), at('link'));
    // A relative target counts from the link's own folder, so this one leads to `open/a.pdf` as
    // well.
    symlinkSync('a.pdf', at('open', 'link'));
    expect(await allowed(guard, [at('link'), at('open', 'link')])).toEqual([true, true]);
    // Both targets are open, but moving or removing changes the link itself, and the first link
    // lies outside of `open`.
    expect([await guard.allowsEntry(at('link')), await guard.allowsEntry(at('open', 'link'))]).toEqual([false, true]);
  });
});

describe('on Windows', () => {
  // The Windows rules are handed in, so these cases run on any system. `..5 Smith.pdf` is an
  // ordinary name, as only `..` alone or before a separator climbs. Between two drives there is no
  // relative way: the result is an absolute path, which is refused.
  it.each([
    ['C:\\Docs\\a.pdf', true],
    ['c:\\DOCS\\A.pdf', true],
    ['C:\\Docs\\..5 Smith.pdf', true],
    ['C:\\Docs\\..\\a.pdf', false],
    ['C:\\Docs2\\a.pdf', false],
    ['D:\\Docs\\a.pdf', false],
    ['C:\\', false],
    ['\\\\server\\Docs\\a.pdf', false],
    ['\\\\.\\C:\\Docs', false],
  ])('%s in C:\\Docs: %s', (place, expected) => expect(isWithin(place, 'C:\\Docs', path.win32)).toBe(expected));
});

describe('hostile paths', () => {
  // Link names inside `granted` with their targets, which count from that folder. `chain` takes
  // two steps to `outside/new.txt`. The system stops at the missing folder in `missing-twice`,
  // while shortening the text gives `../outside/other.txt`.
  const LINKS: Record<string, string> = {
    out: '../outside',
    'out-file': '../outside/secret.txt',
    'out-missing': '../outside/new.txt',
    'out-missing-folder': '../outside/new/deep',
    'out-by-way-of': 'out/sub/..',
    'out-by-climbing': 'sub/../../outside',
    chain: 'out-missing',
    loop: 'loop',
    up: '..',
    in: 'sub',
    'in-missing': 'sub/new.txt',
    'missing-twice': 'not-there/../../outside/other.txt',
  };
  const ODD = [
    '..',
    '.',
    '',
    '...',
    '.. ',
    '..x',
    'CON',
    'NUL.pdf',
    'x.',
    'x ',
    '\\..\\..\\outside',
    '%2e%2e',
    '．．',
    '\0',
    'ä',
    'a'.repeat(300),
  ];
  // Some file systems take names that differ in case, or by a dot or space at the end, for the
  // same one.
  const PLACES = [
    'granted',
    'Granted',
    'granted.',
    'granted ',
    'granted-2',
    'outside',
    'secret.txt',
    'sub',
    'file.pdf',
  ];

  it('never lead out of a granted folder: 10,000 of them, tried on a real disk', async () => {
    // So deep that no path below can climb out of the test's own folder, whatever the guard says.
    const home = folder(...Array.from({ length: 12 }, (_, level) => `level-${level}`));
    for (const name of ['granted/sub', 'outside/sub', 'Granted', 'granted-2', 'granted.', 'granted ']) {
      mkdirSync(join(home, name), { recursive: true });
    }
    writeFileSync(join(home, 'outside/secret.txt'), 'secret');
    writeFileSync(join(home, 'granted/file.pdf'), 'document');
    // A way back in: a path that starts in `outside` may be allowed when it ends in `granted`.
    symlinkSync('../granted', join(home, 'outside/back'));
    for (const [name, target] of Object.entries(LINKS)) symlinkSync(target, join(home, 'granted', name));
    symlinkSync(join(home, 'outside'), join(home, 'granted/out-absolute'));

    // This name is invalid as text. A guard that reads it as text would take the second link's target for missing.
    const oldName = Buffer.from('caf\xe9', 'latin1');
    symlinkSync('../outside', Buffer.concat([Buffer.from(join(home, 'granted/')), oldName]));
    symlinkSync(oldName, join(home, 'granted/out-old-name'));

    const guard = start();
    await guard.grantDir(join(home, 'granted'));
    // Found by the same function as the real paths below, so that both are spelled alike.
    const root = realpathSync.native(join(home, 'granted'));
    const tally = { allowed: 0, written: 0, refused: 0 };

    const part = fc.constantFrom(
      ...ODD,
      ...PLACES,
      ...Object.keys(LINKS),
      'out-absolute',
      'out-old-name',
      'back',
      'new',
    );
    // Three of five starts are `granted`, so that enough paths get allowed. The parts are joined
    // by hand, since `path.join` would already resolve `..` and drop empty parts.
    const hostile = fc
      .tuple(fc.constantFrom('granted', 'granted', 'granted', 'outside', '.'), fc.array(part, { maxLength: 9 }))
      .map(([first, parts]) => [home, first, ...parts].join('/'));

    const tryOut = (path: string): void => {
      // Some callers open a path as it is, others after `resolve`.
      for (const opened of [path, resolve(path)]) {
        let made: string | undefined;
        let real: string;
        try {
          // Gives the topmost folder that it had to make, or `undefined` when there was none, so
          // removing that one removes all new folders.
          made = mkdirSync(dirname(opened), { recursive: true });
          writeFileSync(opened, 'written');
        } catch {
          // The system itself refuses the path, for example a folder, a loop of links or a name that is too long.
        }
        try {
          real = realpathSync.native(opened);
        } catch {
          // Nothing exists there, so the path has led nowhere. The `finally` block still runs
          // before the next round.
          continue;
        } finally {
          // Removed at once, since tens of thousands of folders take long to make and to remove.
          if (made) rmSync(made, { recursive: true });
        }
        // Also counts a path that already existed but couldn't be written, such as a folder.
        tally.written++;
        // The added slashes let the root itself pass, but not `granted-2`, which begins with the
        // same text.
        expect(`${real}/`.startsWith(`${root}/`), `${JSON.stringify(path)} leads to ${real}`).toBe(true);
      }
    };
    // The page asks for many paths at once too.
    await fc.assert(
      fc.asyncProperty(fc.array(hostile, { minLength: 50, maxLength: 50 }), async (paths) => {
        // Each of the 200 runs asks about 50 paths and gets all answers before the first one is
        // written.
        const answers = await allowed(guard, paths);
        const open = paths.filter((_, index) => answers[index]);
        tally.refused += paths.length - open.length;
        tally.allowed += open.length;
        open.forEach(tryOut);
      }),
      { numRuns: 200 },
    );
    // A single allowed path that reached this file would have left `written` in it.
    expect(readFileSync(join(home, 'outside/secret.txt'), 'utf8')).toBe('secret');
    // Makes sure that the generated paths cover both outcomes.
    expect(Math.min(tally.allowed, tally.written, tally.refused)).toBeGreaterThan(500);
  });
});
