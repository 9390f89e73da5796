/*
 * Tests that files are read and written where the guard allowed it, even when a path changes
 * between the check and the use. Each way in or out is a named function in `roads`, and most tests
 * run over these names. `beforeEach` builds a guard whose lookup calls `trap` after it has its
 * answer, so a test can swap a file at the worst moment. The later tests cover names that aren't
 * valid text and the codes for links, missing files and lost drives.
 */
import {
  chmodSync,
  closeSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { beforeEach, describe, expect, it } from 'vitest';
import { looksFromHere } from '../folder-looks';
import { readFailure } from './file-failures';
import { withFile } from './held-files';
import { PathGuard } from './path-guard';
import { DocumentRoads, makePrivateFolder, stateOf } from '../testing/document-roads';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
let roads: DocumentRoads;
/** What a colleague does to the shared folder right after the application has looked at a path there. */
let trap: () => void = () => undefined;

beforeEach(async () => {
  for (const name of ['shared/sub', 'own', 'data']) mkdirSync(at(name), { recursive: true });
  makePrivateFolder(at('private'));
  // The real lookup comes first and the trap second, so the guard decides on an answer that is
  // already out of date.
  const place: typeof looksFromHere.place = async (path) => {
    const found = await looksFromHere.place(path);
    if (path.startsWith(at('shared/'))) trap();
    return found;
  };
  // A trap left by the test before would otherwise strike in this one.
  trap = () => undefined;
  const guard = new PathGuard({ get: () => undefined }, at('data'), { place });
  for (const name of ['shared', 'own']) await guard.grantDir(at(name));
  roads = new DocumentRoads(guard, at('own'), at('data'));
});

/**
 * `it.each` needs the names before `beforeEach` has run. Only the keys are read here, so the guard
 * may be undefined.
 */
const documents = Object.keys(new DocumentRoads(undefined as never, '', '').in);
const results = Object.keys(new DocumentRoads(undefined as never, '', '').out);

describe('a colleague who puts a link in place of what was just looked at', () => {
  it.each(documents)('gets no private file by way of %s', async (road) => {
    writeFileSync(at('shared/a.pdf'), 'document');
    // With no trap set, the road must work. Otherwise the check for "secret" below would also pass
    // for a road that reads nothing.
    expect(await roads.in[road]?.(at('shared/a.pdf')).catch(String)).toContain('document');
    // Written again because a move takes the document away.
    writeFileSync(at('shared/a.pdf'), 'document');
    trap = () => {
      rmSync(at('shared/a.pdf'), { force: true });
      symlinkSync(at('private/secret.txt'), at('shared/a.pdf'));
    };
    // `catch(String)` turns a refusal into text, so a refusal and an answer without the secret
    // both pass.
    expect(await roads.in[road]?.(at('shared/a.pdf')).catch(String)).not.toContain('secret');
    // `lstatSync` doesn't follow links: a regular file here would mean that the trap never struck.
    expect(lstatSync(at('shared/a.pdf'), { throwIfNoEntry: false })?.isFile()).not.toBe(true);
  });

  it.each(results)('leads %s into no private folder', async (road) => {
    const before = stateOf(at('private'));
    trap = () => {
      // Once the link is in place, later lookups leave it alone; the loop below puts a real folder
      // back for each name.
      if (!lstatSync(at('shared/sub')).isDirectory()) return;
      rmSync(at('shared/sub'), { recursive: true });
      symlinkSync(at('private'), at('shared/sub'));
    };
    for (const name of ['x.pdf', 'new.pdf', 'new/deep.pdf']) {
      rmSync(at('shared/sub'), { recursive: true });
      mkdirSync(at('shared/sub'));
      // A road may refuse or fail. What counts is that the private folder is unchanged afterwards.
      await roads.out[road]?.(at('shared/sub', name)).catch(() => undefined);
    }
    expect(stateOf(at('private'))).toEqual(before);
  });

  it('opens no private file to others by way of one that is being replaced', async () => {
    chmodSync(at('private/secret.txt'), 0o600);
    let swapped = 0;
    // Runs between the asynchronous steps of the write and tries to put a link in place of each
    // temporary file it finds.
    const colleague = setInterval(() => {
      for (const name of readdirSync(at('shared')).filter((one) => one.endsWith('.tmp'))) {
        try {
          rmSync(at('shared', name));
          symlinkSync(at('private/secret.txt'), at('shared', name));
          swapped++;
        } catch {
          // The file got its last name first.
        }
      }
    });
    // Whether a swap comes in time is chance, so the writes go on until ten have succeeded.
    while (swapped < 10) {
      rmSync(at('shared/a.json'), { force: true });
      writeFileSync(at('shared/a.json'), 'document');
      // The replaced file is open to everyone. If its mode were set through the link, the private
      // file would no longer have 0o600.
      chmodSync(at('shared/a.json'), 0o666);
      await roads.out['a text of the page']?.(at('shared/a.json')).catch(() => undefined);
    }
    clearInterval(colleague);
    expect(statSync(at('private/secret.txt')).mode & 0o777).toBe(0o600);
  });
});

// Nothing moves a person's documents.
const readers = documents.filter((road) => road !== 'a move');
// In Latin-1 the "ü" is the single byte 0xFC, which is invalid in UTF-8 and is read as U+FFFD. The
// road gets that text and must still find the file.
it.each(readers)('reads a document from an old archive, whose name is no valid text, by way of %s', async (road) => {
  writeFileSync(Buffer.from(at('own/M\xfcller.pdf'), 'latin1'), 'document');
  expect(await roads.in[road]?.(at('own/M\uFFFDller.pdf'))).toContain('document');
});

it('reads each of several such documents, though their names have lost all their letters', async () => {
  // Read as UTF-8, both names become six U+FFFD and ".pdf", so the text alone can't tell them
  // apart.
  const names = ['\xc8\xe2\xe0\xed\xee\xe2.pdf', '\xcf\xe5\xf2\xf0\xee\xe2.pdf'];
  for (const name of names) writeFileSync(Buffer.from(at('own', name), 'latin1'), name);
  const documents = await looksFromHere.documents(at('own'));
  const read: (string | undefined)[] = [];
  for (const document of documents) read.push(await roads.in['an upload']?.(document));
  // Each file contains its own name. Reading one file twice would give 2 and 0 instead of 1 and 1.
  expect(names.map((name) => read.filter((text) => text?.includes(name)).length)).toEqual([1, 1]);
});

it('tells a link that leads elsewhere from a file that can’t be read', async () => {
  symlinkSync(at('private/secret.txt'), at('shared/a.pdf'));
  await expect(roads.in['an upload']?.(at('shared/a.pdf'))).rejects.toMatchObject({ code: 'linked-elsewhere' });
  // The local engine reports the same code one level deeper, in its details.
  const refusal = { details: { fileError: 'linked-elsewhere' } };
  await expect(roads.in['the local engine']?.(at('shared/a.pdf'))).rejects.toMatchObject(refusal);
});

it('tells a document that has gone from one whose folder has gone, as when a drive is unplugged', async () => {
  // Neither file exists. `shared` does, so the first is just a missing file; `shared/stick`
  // doesn't, so the second counts as a missing folder.
  for (const [path, code] of [
    ['shared/a.pdf', 'ENOENT'],
    ['shared/stick/a.pdf', 'documents-folder-missing'],
  ] as const) {
    for (const road of ['an upload', 'a copy'])
      await expect(roads.in[road]?.(at(path))).rejects.toMatchObject({ code });
    const details = { fileError: code };
    await expect(roads.in['the local engine']?.(at(path))).rejects.toMatchObject({ details });
  }
});

it('takes a lost drive for no fault of the document, and keeps what was read before', async () => {
  writeFileSync(at('own/a.pdf'), 'document');
  const all = { allows: () => Promise.resolve(true), covers: () => Promise.resolve(true) };
  const read = withFile(all, at('own/a.pdf'), async ({ fd, size }) => {
    // Closing it again fails, as it does on a drive that is gone.
    closeSync(fd);
    return size;
  });
  // The 8 is the length of "document": the result outlives the failed closing.
  expect(await read).toBe(8);
  expect(readFailure(Object.assign(new Error(), { code: 'ENOTCONN' }))).toBe('documents-folder-missing');
});
