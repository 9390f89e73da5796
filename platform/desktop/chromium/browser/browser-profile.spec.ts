/*
 * Runs prepareProfile on real folders and checks the files it leaves behind. Every test has a
 * fresh temporary folder, and the profile is its subfolder browser, which is missing until a test
 * or prepareProfile makes it. The helpers work in Default beneath it, where preferences and
 * databases lie. Two of the tests prepare the same profile twice, since a second preparation must
 * leave a quiet profile alone.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { prepareProfile } from './browser-profile';

let folder: string;
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'profile-'))));
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const inProfile = (name: string) => join(folder, 'browser', 'Default', name);
const read = (name: string) => readFileSync(inProfile(name), 'utf8');
const write = (name: string, text: string) => {
  // Tests may write before prepareProfile has made the folder.
  mkdirSync(join(folder, 'browser', 'Default'), { recursive: true });
  writeFileSync(inProfile(name), text);
};

// The first text is whole, so its other members must survive. The second breaks off within a
// value, reads as no members and is replaced.
it.each([
  ['that kept passwords', '{"credentials_enable_service":true,"autofill":{"orphan":1},"session":{"a":[1]}}'],
  ['that is damaged', '{"credentials_enable_service":fal'],
])('makes a profile quiet %s, and removes what it kept, once', async (_, preferences) => {
  write('Preferences', preferences);
  // Cookies hold no typed input, so they must outlast the three databases.
  for (const name of ['Login Data', 'Login Data-journal', 'Web Data', 'Cookies']) write(name, 'kept');
  await prepareProfile(join(folder, 'browser'));
  expect(
    ['Login Data', 'Login Data-journal', 'Web Data', 'Cookies'].map((name) => existsSync(inProfile(name))),
  ).toEqual([false, false, false, true]);
  const quiet = JSON.parse(read('Preferences')) as object;
  expect(quiet).toMatchObject({ credentials_enable_service: false, autofill: { profile_enabled: false } });
  if (preferences.endsWith('}')) expect(quiet).toMatchObject({ autofill: { orphan: 1 }, session: { a: [1] } });

  // The preferences are quiet by now, so the second call returns before it removes databases.
  write('Login Data', 'the empty one of a quiet profile');
  await prepareProfile(join(folder, 'browser'));
  expect(read('Login Data')).toContain('quiet');
});

it('leaves the browser no folder for what stands in text fields', async () => {
  // A folder stands where the empty file belongs, so it has to be removed with its content first.
  mkdirSync(inProfile('Sessions'), { recursive: true });
  write('Sessions/Apps_1', 'half a letter');
  await prepareProfile(join(folder, 'browser'));
  await prepareProfile(join(folder, 'browser'));
  expect([read('Sessions'), read('Sessions_Encrypted')]).toEqual(['', '']);
});

it('makes a new profile for one person alone', async () => {
  await prepareProfile(join(folder, 'browser'));
  // The mask drops the bits for the file type and leaves the permissions.
  expect(statSync(join(folder, 'browser')).mode & 0o777).toBe(0o700);
  expect(read('Preferences')).toContain('"credentials_enable_service":false');
});
