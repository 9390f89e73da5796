/*
 * Tests which files count as documents and what a scan says when it can't count them. The names
 * are checked alone first, then a real folder with links, hidden files and subfolders is counted,
 * listed and walked. For a failing disk, `scanFolder` gets a stub, since it needs nothing but
 * `countFiles`.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { measureLargeFolder } from '../../e2e/stress/large-folder';
import { isSupportedFileName, looksFromHere } from '../folder-looks';
import { scanFolder } from './folder-scan';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
const scan = (folder: string) => scanFolder(looksFromHere, folder);
const put = (...names: string[]): void => names.forEach((name) => writeFileSync(at(name), 'x'));

describe('documents of a folder', () => {
  it('are told by their ending', () => {
    const supported = 'a.pdf A.PDF b.docx c.xlsx d.pptx e.png f.jpeg g.html h.csv i.rtf'.split(' ');
    // A leading dot begins a hidden name, not an ending, so ".pdf" is no document; in ".pdf.bak"
    // only the last part counts.
    const others = 'a.zip b.exe c.mp4 d.txt noextension .pdf .pdf.bak a.'.split(' ');
    expect(supported.filter((name) => !isSupportedFileName(name))).toEqual([]);
    expect(others.filter(isSupportedFileName)).toEqual([]);
  });

  it('are regular files of the top level, links followed', async () => {
    put('a.pdf', 'b.DOCX', 'c.zip', '.DS_Store', '.hidden.pdf', '~$b.DOCX');
    mkdirSync(at('looks-like-a-file.pdf'));
    put('looks-like-a-file.pdf/inside.pdf');
    symlinkSync('a.pdf', at('link.pdf'));
    symlinkSync('gone.pdf', at('broken.pdf'));
    symlinkSync('looks-like-a-file.pdf', at('folder-link.pdf'));
    // As the root of each disk has one.
    mkdirSync(at('lost+found'), { mode: 0 });
    // The three are a.pdf, b.DOCX and link.pdf, the one unsupported is c.zip. Hidden files, the
    // "~$" file, folders, the link to a folder and the broken link are in neither count.
    expect(await scan(at())).toEqual({ exists: true, supported: 3, unsupported: 1 });
    expect((await looksFromHere.documents(at())).sort()).toEqual([at('a.pdf'), at('b.DOCX'), at('link.pdf')]);
    // Unlike the listing, the tree goes into subfolders and keeps hidden files, but names no
    // links. The closed folder must not make it fail.
    expect((await looksFromHere.tree(at())).sort()).toEqual(
      ['.DS_Store', '.hidden.pdf', 'a.pdf', 'b.DOCX', 'c.zip', 'looks-like-a-file.pdf/inside.pdf', '~$b.DOCX'].sort(),
    );
  });

  it('are the same for scan, listing, watch and catch-up', async () => {
    // The measurement itself fails when two counts differ.
    expect(Object.keys(await measureLargeFolder(3_000))).toContain('catch-up');
  });

  it('are none in what is no folder', async () => {
    put('a.pdf');
    const nothing = { exists: false, supported: 0, unsupported: 0 };
    // None of the three has a `hindrance`: here it is certain that there is no folder, while the
    // next test is about not knowing.
    expect([await scan(at('missing')), await scan(at('a.pdf')), await scan('')]).toEqual([nothing, nothing, nothing]);
  });

  it('are unknown in a folder that is closed, or whose drive answers late', async () => {
    for (const [code, hindrance] of [
      ['EACCES', 'closed'],
      ['EIO', 'away'],
      [undefined, 'away'],
    ]) {
      // An error whose code is undefined stands for a look that ended without word from the
      // system; it must count as "away", not as a missing folder.
      const countFiles = () => Promise.reject(Object.assign(new Error('No look'), { code }));
      expect(await scanFolder({ countFiles }, '/in')).toEqual({
        exists: false,
        supported: 0,
        unsupported: 0,
        hindrance,
      });
    }
  });
});
