/*
 * Tests `checkRights` and `folderProblem` on real files in a temporary folder, and on made-up
 * errors for full or read-only disks. In the test of rights, the error from the one is fed to the
 * other, so the message is checked together with the file that it names.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { checkRights, folderProblem } from './folder-problem';

const root = mkdtempSync(join(tmpdir(), 'folder-problem-'));
afterAll(() => rmSync(root, { recursive: true }));

const failure = (code: string): Error => Object.assign(new Error(`${code}: connect /proc/self/fd/18`), { code });

// Runs the suggested command without `sudo`, which works since the folder is already this user's.
// A wrongly quoted space, apostrophe or `$` would make `chown` miss the folder and fail.
it('names a command that gives the folder back, whatever the folder is called', () => {
  const folder = join(root, "Ann's $HOME");
  mkdirSync(folder);
  const [, command = ''] = /sudo (chown .*)$/.exec(folderProblem(failure('EACCES'), folder)) ?? [];
  execFileSync('sh', ['-c', command]);
  expect([statSync(folder).uid, command]).toEqual([process.getuid?.(), expect.stringContaining('-R')]);
});

// Root may read everything.
it.skipIf(process.getuid?.() === 0)('finds what this user may not read, and nothing else', async () => {
  const folder = join(root, 'data');
  await checkRights(folder);
  mkdirSync(join(folder, 'run-results'), { recursive: true });
  writeFileSync(join(folder, 'settings.json'), '{}', { mode: 0o400 });
  symlinkSync('nowhere', join(folder, 'link'));
  await checkRights(folder);
  // A file only has to be readable, but a directory writable and enterable too, so 0o500 is
  // refused for `run-results`.
  for (const [name, mode] of [
    ['settings.json', 0],
    ['run-results', 0o500],
  ] as const) {
    const { mode: before } = statSync(join(folder, name));
    chmodSync(join(folder, name), mode);
    const problem = await checkRights(folder).catch((error: unknown) => folderProblem(error, folder));
    expect(problem).toContain(`at least in part (${name})`);
    // Restored at once, or the next round could stumble over this entry instead of its own.
    chmodSync(join(folder, name), before);
  }
});

it.each(['EROFS', 'ENOSPC', 'EDQUOT'])('tells %s in plain words', (code) => {
  expect(folderProblem(failure(code), '/home/ann/data')).toMatch(/^The disk .*: \/home\/ann\/data$/);
});
