/*
 * Compares and checks real folders on disk, made afresh below a temporary folder. The first test
 * is about when two paths count as one folder, the second about the combined report on source and
 * destination.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { checkRunFolders, isSameFolder } from './folder-checks';
import { useTempFolder } from './testing/temp-folder';

const at = useTempFolder();

describe('the two folders of a workflow', () => {
  it('are the same whatever they are called', () => {
    mkdirSync(at('in'));
    // Needs a disk that tells upper from lower case; on others this call fails because the folder
    // exists.
    mkdirSync(at('In'));
    symlinkSync('in', at('link'));
    // The last pair is missing on disk, so it is compared by its resolved path, which drops the
    // trailing slash.
    const same: [string, string][] = [
      [at('in'), `${at('in')}/`],
      [at('in'), `${at()}/./in`],
      [at('in'), at('link')],
      [at('gone'), `${at('gone')}/`],
    ];
    expect(same.filter(([one, other]) => !isSameFolder(one, other))).toEqual([]);
    expect([isSameFolder('', ''), isSameFolder(at('in'), ''), isSameFolder(at('in'), at('gone'))]).toEqual([
      false,
      false,
      false,
    ]);
    // Passing the platform tests both rules on one machine: the real paths differ only in case,
    // which counts on Linux alone.
    expect([isSameFolder(at('in'), at('In'), 'linux'), isSameFolder(at('in'), at('In'), 'darwin')]).toEqual([
      false,
      true,
    ]);
  });

  it('are checked together, and one that is not chosen reports nothing wrong', async () => {
    mkdirSync(at('in'));
    mkdirSync(at('out'));
    for (const name of ['in/a.pdf', 'in/notes.sketch', 'file']) writeFileSync(at(name), 'x');
    const fine = { destExists: true, destReadable: true, sameFolder: false };
    const source = { exists: true, supported: 1, unsupported: 1 };
    const nothing = { exists: false, supported: 0, unsupported: 0 };
    expect(await checkRunFolders(at('in'), at('out'))).toEqual({ ...fine, source });
    expect(await checkRunFolders(at('in'), at('in'))).toEqual({ ...fine, source, sameFolder: true });
    expect(await checkRunFolders('', '')).toEqual({ ...fine, source: nothing });
    // A plain file is no folder, so destExists is false; destReadable stays true because listing
    // isn't tried.
    expect(await checkRunFolders(at('in'), at('file'))).toEqual({ ...fine, source, destExists: false });
    rmSync(at('in'), { recursive: true });
    expect(await checkRunFolders(at('in'), at('out'))).toEqual({ ...fine, source: nothing });
  });
});
