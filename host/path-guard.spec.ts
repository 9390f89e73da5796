/*
 * Tests which paths are open to the page, from single rules to thousands of generated paths on a
 * real disk. Grants are stored in the test's own temporary folder, so a second guard made over it
 * plays a restart. The Windows cases need no Windows, since `isWithin` takes the path rules as an
 * argument.
 */
import { mkdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path, { dirname, join, resolve } from 'node:path';
import fc from 'fast-check';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { logger } from './logger';
import { PathGuard, isWithin } from './path-guard';
import { useTempFolder } from './testing/temp-folder';

const at = useTempFolder();
let settings: Record<string, unknown> = {};
/**
 * The getter reads the variable at each call, so a guard sees settings that a test changes or
 * replaces after making it.
 */
const start = (): PathGuard => new PathGuard({ get: (key) => settings[key] }, at());
const folder = (...names: string[]): string => {
  mkdirSync(at(...names), { recursive: true });
  return at(...names);
};

beforeEach(() => {
  settings = {};
});

describe('what is allowed', () => {
  it('is nothing but temporary files at first', () => {
    const guard = start();
    const temp = join(tmpdir(), 'ostrel-orvend');
    for (const path of [temp, join(temp, 'run-abc123', 'a.pdf')]) expect(guard.allows(path)).toBe(true);
    // Values that aren't text are refused like foreign paths. The last entry begins with the temp
    // root's text but is its sibling.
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
      expect(guard.allows(path)).toBe(false);
    }
  });

  it('is what was picked, also after a restart', () => {
    const guard = start();
    guard.grantFile(at('a.pdf'), at('b.pdf'));
    guard.grantDir(folder('results'));
    // The first guard knows the grants from memory, the second only from the file.
    for (const each of [guard, start()]) {
      expect(each.allows(at('a.pdf')) && each.allows(at('results', 'new', 'deep', 'x.pdf'))).toBe(true);
      // A granted file opens nothing beneath it, and `results-2` merely shares its beginning with
      // `results`.
      expect(each.allows(at('c.pdf')) || each.allows(at('a.pdf', 'x')) || each.allows(at('results-2'))).toBe(false);
    }
    expect(readFileSync(at('path-grants.json'), 'utf8')).toBe(
      JSON.stringify({ files: [at('a.pdf'), at('b.pdf')], dirs: [at('results')] }, null, 2),
    );
  });

  it('is what the settings name, for as long as they do', () => {
    const guard = start();
    settings['sourceFolder'] = at('documents');
    // The useless entries, `null` and 7, must not hide the folder named beside them.
    settings['savedWorkflows'] = [null, { sourceFolder: 7, destFolder: at('out') }];
    expect(guard.allows(at('documents', 'a.pdf')) && guard.allows(at('out', 'new', 'b.pdf'))).toBe(true);
    settings['sourceFolder'] = '';
    settings['savedWorkflows'] = 'damaged';
    expect(guard.allows(at('documents', 'a.pdf')) || guard.allows(at('out', 'new', 'b.pdf'))).toBe(false);
  });

  it('starts without grants from a damaged file, and keeps new ones in memory when the disk refuses them', () => {
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    writeFileSync(at('path-grants.json'), '{"files": [');
    expect(start().allows(at('a.pdf'))).toBe(false);
    expect(warn).not.toHaveBeenCalled();

    // The data folder doesn't exist, so the write fails while the grant still has to count.
    const guard = new PathGuard({ get: () => undefined }, at('missing'));
    guard.grantFile('', at('a.pdf'));
    expect(guard.allows(at('a.pdf'))).toBe(true);
    expect(warn).toHaveBeenCalledExactlyOnceWith('Failed to persist path grants', { error: expect.any(String) });
    warn.mockRestore();
  });

  it('calls only what lies beneath the temp root its own', () => {
    const guard = start();
    const root = guard.tempRoot();
    expect(guard.isTempSubdir(join(root, 'run-1'))).toBe(true);
    // The root itself doesn't count, in any spelling: `run-1/..` leads back to it.
    for (const path of [root, `${root}/`, `${root}/run-1/..`, `${root}-wizard`, '', null]) {
      expect(guard.isTempSubdir(path)).toBe(false);
    }
  });
});

describe('on Windows', () => {
  // Windows rules ignore case. From `C:\Docs` the way to `C:\Docs2\a.pdf` is `..\Docs2\a.pdf`, and
  // to another drive it is an absolute path; both mean outside.
  it.each([
    ['C:\\Docs\\a.pdf', true],
    ['c:\\DOCS\\A.pdf', true],
    ['C:\\Docs2\\a.pdf', false],
    ['D:\\Docs\\a.pdf', false],
    ['C:\\', false],
    ['\\\\server\\Docs\\a.pdf', false],
    ['\\\\.\\C:\\Docs', false],
  ])('%s in C:\\Docs: %s', (place, expected) => expect(isWithin(place, 'C:\\Docs', path.win32)).toBe(expected));
});

describe('hostile paths', () => {
  // Targets are relative to `granted`, where the links are made. Several lead to things that don't
  // exist yet, which a write through the link could create outside.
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
  // Names that mean something special only to some systems, or only once decoded or normalised.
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

  it('never lead out of a granted folder: 10,000 of them, tried on a real disk', { timeout: 120_000 }, () => {
    // So deep that no path below can climb out of the test's own folder, whatever the guard says.
    const home = folder(...Array.from({ length: 12 }, (_, level) => `level-${level}`));
    for (const name of ['granted/sub', 'outside/sub', 'Granted', 'granted-2', 'granted.', 'granted ']) {
      mkdirSync(join(home, name), { recursive: true });
    }
    writeFileSync(join(home, 'outside/secret.txt'), 'secret');
    writeFileSync(join(home, 'granted/file.pdf'), 'document');
    symlinkSync('../granted', join(home, 'outside/back'));
    for (const [name, target] of Object.entries(LINKS)) symlinkSync(target, join(home, 'granted', name));
    symlinkSync(join(home, 'outside'), join(home, 'granted/out-absolute'));

    const guard = start();
    guard.grantDir(join(home, 'granted'));
    // The temporary folder may itself lie behind a link, so the real paths found below need a real
    // root to compare with.
    const root = realpathSync.native(join(home, 'granted'));
    // `written` can exceed `allowed`, as each allowed path is opened in two forms.
    const tally = { allowed: 0, written: 0, refused: 0 };

    const part = fc.constantFrom(...ODD, ...PLACES, ...Object.keys(LINKS), 'out-absolute', 'back', 'new');
    // Joined as text, because `path.join` would shorten `..` away. `granted/out/../x` shortens to
    // `granted/x`, but the system follows `out` first and arrives beside `granted`. The repeated
    // `granted` makes three in five paths start there.
    const hostile = fc
      .tuple(fc.constantFrom('granted', 'granted', 'granted', 'outside', '.'), fc.array(part, { maxLength: 9 }))
      .map(([first, parts]) => [home, first, ...parts].join('/'));

    fc.assert(
      fc.property(hostile, (path) => {
        if (!guard.allows(path)) {
          tally.refused++;
          return;
        }
        tally.allowed++;
        // Callers open a path as it is, or shortened.
        for (const opened of [path, resolve(path)]) {
          let made: string | undefined;
          let real: string;
          try {
            // Returns the topmost folder that it had to make, or undefined, so the removal below
            // takes away just what this attempt added.
            made = mkdirSync(dirname(opened), { recursive: true });
            writeFileSync(opened, 'written');
          } catch {
            // The system refuses it: a folder, a loop, a name that is too long.
          }
          try {
            real = realpathSync.native(opened);
          } catch {
            // Nothing exists at the path, so there is nothing to judge; `finally` still clears up.
            continue;
          } finally {
            // Tens of thousands of folders would be slow to make, and slower to take away.
            if (made) rmSync(made, { recursive: true });
          }
          tally.written++;
          // The slash on both sides lets the root itself pass but not `granted-2`.
          expect(`${real}/`.startsWith(`${root}/`), `${JSON.stringify(path)} leads to ${real}`).toBe(true);
        }
      }),
      { numRuns: 10_000 },
    );
    // Shows by content, too, that no write went through a link to the file outside.
    expect(readFileSync(join(home, 'outside/secret.txt'), 'utf8')).toBe('secret');
    // Otherwise nothing was tried.
    expect(Math.min(tally.allowed, tally.written, tally.refused)).toBeGreaterThan(500);
  });
});
