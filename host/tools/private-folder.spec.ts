/*
 * Runs `privateFolder` on real folders below a temporary one and reads back their names and
 * permission bits. The first test covers a name that is free or already this user's, the second a
 * name that leads to a link or to another user's folder.
 */
import { chmodSync, mkdirSync, statSync, symlinkSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, it } from 'vitest';
import { privateFolder } from './private-folder';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
const permissions = (path: string): number => statSync(path).mode & 0o777;

it('takes a folder that is this person’s own, and closes it to others', async () => {
  expect(await privateFolder(at('new'))).toBe(at('new'));
  mkdirSync(at('open'));
  // Set separately, since the umask would take bits away from a mode given to `mkdirSync`.
  chmodSync(at('open'), 0o1777);
  expect(await privateFolder(at('open'))).toBe(at('open'));
  expect([permissions(at('new')), permissions(at('open'))]).toEqual([0o700, 0o700]);
  await expect(privateFolder(at('missing', 'new'))).rejects.toThrow('ENOENT');
});

it('makes another one where somebody else has taken the name, by a folder or a link', async () => {
  mkdirSync(at('theirs'));
  symlinkSync(at('theirs'), at('link'));
  // The user's number is shifted instead of the folder's owner. The folder made under the numbered
  // name then has the wrong owner too, so this case goes on to `mkdtemp`.
  const somebodyElse = statSync(at('theirs')).uid + 1;
  const made = await privateFolder(at('link'));
  for (const folder of [made, await privateFolder(at('theirs'), somebodyElse)]) {
    expect(dirname(folder)).toBe(at());
    expect([at('theirs'), at('link')]).not.toContain(folder);
    expect(permissions(folder)).toBe(0o700);
  }
  // The next launch has to remove what a crash has left there.
  expect(await privateFolder(at('link'))).toBe(made);
});
