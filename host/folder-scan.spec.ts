/*
 * Checks which files of a folder count as documents and how two folders are compared before a run.
 * Everything happens on real files: `put` writes one-letter files below a temporary folder, and
 * the tests add folders and links before they ask. The first group goes from names alone to
 * listings and counts, the second from comparing two paths to the joint report on source and
 * destination.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { measureLargeFolder } from '../e2e/large-folder.mjs';
import { checkRunFolders, isSameFolder } from './folder-checks';
import { SUPPORTED_EXTENSIONS, isSupportedFileName, listDocuments, listTree, scanFolder } from './folder-scan';
import { useTempFolder } from './testing/temp-folder';

/**
 * Must lead to an empty folder for each test: several make "in", and `mkdirSync` throws when it is
 * already there.
 */
const at = useTempFolder();
const put = (...names: string[]): void => names.forEach((name) => writeFileSync(at(name), 'x'));

describe('documents of a folder', () => {
  it('are told by their ending', () => {
    const supported = 'a.pdf A.PDF b.docx c.xlsx d.pptx e.png f.jpeg g.html h.csv i.rtf'.split(' ');
    // `extname` gives "" for ".pdf", ".bak" for ".pdf.bak" and "." for "a.", so none of these is
    // in the set.
    const others = 'a.zip b.exe c.mp4 d.txt noextension .pdf .pdf.bak a.'.split(' ');
    expect(supported.filter((name) => !isSupportedFileName(name))).toEqual([]);
    expect(others.filter(isSupportedFileName)).toEqual([]);
    expect(SUPPORTED_EXTENSIONS.size).toBe(28);
  });

  it('are regular files of the top level, links followed', async () => {
    put('a.pdf', 'b.DOCX', 'c.zip', '.DS_Store', '.hidden.pdf');
    mkdirSync(at('looks-like-a-file.pdf'));
    put('looks-like-a-file.pdf/inside.pdf');
    symlinkSync('a.pdf', at('link.pdf'));
    symlinkSync('gone.pdf', at('broken.pdf'));
    symlinkSync('looks-like-a-file.pdf', at('folder-link.pdf'));
    // The three are a.pdf, b.DOCX and link.pdf, the one other is c.zip. Hidden names, folders, the
    // broken link and the link to a folder enter neither count.
    expect(await scanFolder(at())).toEqual({ exists: true, supported: 3, unsupported: 1 });
    const { supported } = await listDocuments(at());
    expect([...supported].sort()).toEqual([at('a.pdf'), at('b.DOCX'), at('link.pdf')]);
    // The tree differs from the listing on purpose: it goes into folders and keeps hidden files,
    // but leaves out every link.
    expect((await listTree(at())).sort()).toEqual(
      ['.DS_Store', '.hidden.pdf', 'a.pdf', 'b.DOCX', 'c.zip', 'looks-like-a-file.pdf/inside.pdf'].sort(),
    );
  });

  it('are the same for scan, listing, watch and catch-up', async () => {
    // It fails by itself when two counts differ.
    expect(Object.keys(await measureLargeFolder(3_000))).toContain('catch-up');
  });

  it('are none in what is no folder', async () => {
    put('a.pdf');
    const nothing = { exists: false, supported: 0, unsupported: 0 };
    expect([await scanFolder(at('missing')), await scanFolder(at('a.pdf')), await scanFolder('')]).toEqual([
      nothing,
      nothing,
      nothing,
    ]);
  });
});

describe('the two folders of a workflow', () => {
  it('are the same whatever they are called', () => {
    mkdirSync(at('in'));
    // Needs a disk that tells upper from lower case; on others this throws, as "in" is there
    // already.
    mkdirSync(at('In'));
    symlinkSync('in', at('link'));
    const same: [string, string][] = [
      [at('in'), `${at('in')}/`],
      [at('in'), `${at()}/./in`],
      [at('in'), at('link')],
      [at('gone'), `${at('gone')}/`],
    ];
    expect(same.filter(([one, other]) => !isSameFolder(one, other))).toEqual([]);
    // Two paths that are both empty are not the same folder, since nothing is chosen.
    expect([isSameFolder('', ''), isSameFolder(at('in'), ''), isSameFolder(at('in'), at('gone'))]).toEqual([
      false,
      false,
      false,
    ]);
    // The platform decides here, not the disk: the same two paths are one folder for "darwin"
    // only.
    expect([isSameFolder(at('in'), at('In'), 'linux'), isSameFolder(at('in'), at('In'), 'darwin')]).toEqual([
      false,
      true,
    ]);
  });

  it('are checked together, and one that is not chosen reports nothing wrong', async () => {
    mkdirSync(at('in'));
    mkdirSync(at('out'));
    put('in/a.pdf', 'in/notes.sketch', 'file');
    const fine = { destExists: true, destReadable: true, sameFolder: false };
    const source = { exists: true, supported: 1, unsupported: 1 };
    const nothing = { exists: false, supported: 0, unsupported: 0 };
    expect(await checkRunFolders(at('in'), at('out'))).toEqual({ ...fine, source });
    expect(await checkRunFolders(at('in'), at('in'))).toEqual({ ...fine, source, sameFolder: true });
    expect(await checkRunFolders('', '')).toEqual({ ...fine, source: nothing });
    // A regular file as destination only clears `destExists`; `destReadable` stays true.
    expect(await checkRunFolders(at('in'), at('file'))).toEqual({ ...fine, source, destExists: false });
    // Comes last, since the checks above need the source.
    rmSync(at('in'), { recursive: true });
    expect(await checkRunFolders(at('in'), at('out'))).toEqual({ ...fine, source: nothing });
  });
});
