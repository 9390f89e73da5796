/*
 * Tries the setup checks on version strings, on real folders without write permission, and with a
 * shell script in place of `apt-get`. User ids are mocked where ownership or root's rights decide.
 */
import { chmodSync, existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { afterEach, expect, it, vi } from 'vitest';
import { useTempFolder } from '../host/testing/temp-folder';
import { ensureSystemPackages, needNode, needOwnFolders } from './setup.mjs';

const at = useTempFolder();
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

it('refuses versions of Node.js on which the page can not be built', () => {
  const versions = ['18.20.8', '20.18.3', '20.19.0', '21.7.3', '22.11.0', '22.12.0', '23.0.0', '24.1.0'];
  const isRefused = (version: string) => {
    try {
      needNode(version);
      return false;
    } catch {
      return true;
    }
  };
  // 21.7.3 is refused though it is above 20.19: minor versions count only within 20 and 22, and
  // other lines pass from 23 on.
  expect(versions.filter(isRefused)).toEqual(['18.20.8', '20.18.3', '21.7.3', '22.11.0']);
});

it('says how to take back a folder that belongs to root since a start with its rights', () => {
  mkdirSync(at('node_modules'));
  // Some disks have a folder of the system's own.
  mkdirSync(at('lost+found'), { mode: 0o555 });
  needOwnFolders(at());
  mkdirSync(at('dist'), { mode: 0o555 });
  // Holds only without root's rights, as root may write despite mode 555. The folder's owner is
  // the current user, which leads to the advice to take it back.
  expect(() => needOwnFolders(at())).toThrow(`You may not write into ${at('dist')}`);
  // A colleague's isn't to be taken.
  vi.spyOn(process, 'getuid').mockReturnValue(statSync(at('dist')).uid + 1);
  expect(() => needOwnFolders(at())).toThrow(`${at('dist')} belongs to somebody else`);
});

it('installs what is missing although some other package source of the machine is broken', async () => {
  vi.spyOn(process, 'getuid').mockReturnValue(0);
  vi.spyOn(console, 'log').mockReturnValue();
  // "update" ends with 100, which must not stop the "install" after it; that one creates the file
  // by which `zenity` is then found.
  const aptGet = `#!/bin/sh\n[ "$1" = install ] || exit 100\necho "$*" > ${at('zenity')}\n`;
  writeFileSync(at('apt-get'), aptGet);
  chmodSync(at('apt-get'), 0o755);
  vi.stubEnv('PATH', at());
  await ensureSystemPackages([{ name: 'zenity', command: 'zenity' }]);
  expect(existsSync(at('zenity'))).toBe(true);
});
