/*
 * Tests the comparison of two paths and the joint check of the source and results folders, on real
 * folders in a temporary place. Failures that are hard to bring about on a disk are put in by
 * replacing a single look. The expected objects are compared whole, so a missing `isAway` counts
 * as much as a present one.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { checkRunFolders, isSameFolder } from './folder-checks';
import { looksFromHere } from '../folder-looks';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
const isSame = (one: string, other: string, platform?: NodeJS.Platform): Promise<boolean> =>
  isSameFolder(looksFromHere, one, other, platform);

describe('the two folders of a workflow', () => {
  it('are the same whatever they are called', async () => {
    mkdirSync(at('in'));
    mkdirSync(at('In'));
    symlinkSync('in', at('link'));
    // The last pair doesn't exist on the disk. Its two forms still agree, since `resolve` drops
    // the separator at the end before the lookup.
    const same: [string, string][] = [
      [at('in'), `${at('in')}/`],
      [at('in'), `${at()}/./in`],
      [at('in'), at('link')],
      [at('gone'), `${at('gone')}/`],
    ];
    for (const [one, other] of same) expect(await isSame(one, other), other).toBe(true);
    // Two empty paths are equal as text, yet no folder is chosen, so the answer is no.
    expect([await isSame('', ''), await isSame(at('in'), ''), await isSame(at('in'), at('gone'))]).toEqual([
      false,
      false,
      false,
    ]);
    // The platform only decides whether the found paths are put in lower case: with "darwin" both
    // end in "in", although this disk holds two folders.
    expect([await isSame(at('in'), at('In'), 'linux'), await isSame(at('in'), at('In'), 'darwin')]).toEqual([
      false,
      true,
    ]);
  });

  it.each([
    ['doesn’t answer', {}, { destExists: false, destReadable: true, isAway: true }],
    ['may not be looked into', { code: 'EACCES' }, { destExists: true, destReadable: false }],
  ])('aren’t missing when that of the results %s', async (_, why, expected) => {
    mkdirSync(at('in'));
    const looks = {
      ...looksFromHere,
      // Fails for the results folder alone. The source is counted by `countFiles`, so its part of
      // the answer stays whole.
      entry: (path: string) =>
        path === at('out') ? Promise.reject(Object.assign(new Error('No look'), why)) : looksFromHere.entry(path),
    };
    const source = { exists: true, supported: 0, unsupported: 0 };
    expect(await checkRunFolders(looks, at('in'), at('out'))).toEqual({ source, sameFolder: false, ...expected });
  });

  it('are checked together, and one that is not chosen reports nothing wrong', async () => {
    const check = (source: string, dest: string) => checkRunFolders(looksFromHere, source, dest);
    mkdirSync(at('in'));
    mkdirSync(at('out'));
    for (const name of ['in/a.pdf', 'in/notes.sketch', 'file']) writeFileSync(at(name), 'x');
    const fine = { destExists: true, destReadable: true, sameFolder: false };
    const source = { exists: true, supported: 1, unsupported: 1 };
    const nothing = { exists: false, supported: 0, unsupported: 0 };
    expect(await check(at('in'), at('out'))).toEqual({ ...fine, source });
    expect(await check(at('in'), at('in'))).toEqual({ ...fine, source, sameFolder: true });
    expect(await check('', '')).toEqual({ ...fine, source: nothing });
    // A file is no folder, so `canList` isn't asked and `destReadable` stays true.
    expect(await check(at('in'), at('file'))).toEqual({ ...fine, source, destExists: false });
    rmSync(at('in'), { recursive: true });
    expect(await check(at('in'), at('out'))).toEqual({ ...fine, source: nothing });
  });
});
