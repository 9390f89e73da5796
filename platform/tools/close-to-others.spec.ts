/*
 * Checks `closeToOthers` on real folders below a temporary one that each test gets anew.
 * `chmodSync` is wrapped in a mock that still calls the real function, so a single call can be
 * made to do nothing.
 */
import type * as Fs from 'node:fs';
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { closeToOthers } from './close-to-others';

vi.mock('node:fs', async (load) => {
  const real = await load<typeof Fs>();
  return { ...real, chmodSync: vi.fn(real.chmodSync) };
});

let root: string;
beforeEach(() => (root = mkdtempSync(join(tmpdir(), 'close-'))));
afterEach(() => rmSync(root, { recursive: true, force: true }));

it('leaves a new and an existing folder to one person', () => {
  const made = join(root, 'a', 'b');
  const open = join(root, 'open');
  mkdirSync(open);
  // `mkdirSync` leaves the mode to the process's umask, so it is set here: 0o775 & 0o077 is 0o075,
  // which makes `closeToOthers` change it.
  chmodSync(open, 0o775);
  writeFileSync(join(open, 'settings.json'), 'kept');
  for (const folder of [made, open]) {
    expect(closeToOthers(folder)).toBe(true);
    expect(statSync(folder).mode & 0o777).toBe(0o700);
  }
  expect(readFileSync(join(open, 'settings.json'), 'utf8')).toBe('kept');
  // Here the path leads through a file, so the folder can't be made.
  expect(() => closeToOthers(join(open, 'settings.json', 'in it'))).not.toThrow();
});

it('says so where a disk keeps no permissions', () => {
  const folder = join(root, 'open');
  mkdirSync(folder);
  chmodSync(folder, 0o755);
  // Must follow the call above, which would otherwise use it up. The folder then stays at 0o755.
  vi.mocked(chmodSync).mockReturnValueOnce(undefined);
  expect(closeToOthers(folder)).toBe(false);
});
