/*
 * Runs the opener with its real worker, bundled once for the suite, and checks which problem comes
 * back for each mix of file and password. Each check writes its bytes over the same temporary file
 * and passes on that path, so the checks have to run one after another. All of them share one
 * opener and its single thread, which is how the last test can tell whether a hostile file spoils
 * the answers after it.
 */
import { writeFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { HOSTILE } from '../../../platform/paxlin/fixtures/hostile';
import { fixture } from '../../../platform/paxlin/fixtures/judges';
import { formWithoutPages } from '../../../platform/paxlin/fixtures/small-pdf';
import { bundleForTest } from '../../../scripts/bundle.mjs';
import { useTempFolder } from '../../testing/temp-folder';
import { PdfOpener } from './index';

const at = useTempFolder();

describe('opening a PDF', () => {
  let program: Awaited<ReturnType<typeof bundleForTest>>;
  let opener: PdfOpener;

  beforeAll(async () => {
    program = await bundleForTest(['host/pdf-looks/pdf-opening/pdf-opening.worker.ts']);
    // The address is passed in because the default one points beside the opener's own module,
    // where no bundle lies during a test.
    opener = new PdfOpener(pathToFileURL(`${program.folder}/pdf-opening.worker.js`).href);
  });
  afterAll(async () => {
    // The thread ends before the bundle that it was loaded from is removed.
    await opener.close();
    program.remove();
  });

  // Leaving out the password makes the worker load page 1, while an empty string makes it try to
  // unlock the document.
  const problemOf = (bytes: string | Uint8Array, password?: string) => {
    writeFileSync(at('a.pdf'), bytes);
    return opener.problemOf(at('a.pdf'), password);
  };

  // With an empty password the worker turns every problem but a damaged file into
  // 'password-needed': the locked file gives that answer, yet the halved one stays 'damaged-file'.
  // The form without pages fails only without a password, since unlocking loads no page.
  it.each<[string, () => string | Uint8Array, string | undefined, string | null]>([
    ['a sound one', () => fixture('form.pdf'), undefined, null],
    ['one that only its owner may change', () => fixture('enc256-ownonly.pdf'), undefined, null],
    ['a locked one', () => fixture('enc256.pdf'), undefined, 'password-protected'],
    ['a locked one to unlock, with another’s password', () => fixture('enc256.pdf'), 'guess', 'wrong-password'],
    ['… with the one that only opens it', () => fixture('enc256.pdf'), 'user', 'owner-password-needed'],
    ['… with the right one', () => fixture('enc256.pdf'), 'owner', null],
    ['… with none', () => fixture('enc256.pdf'), '', 'password-needed'],
    [
      'one that only its owner may change, to unlock with none',
      () => fixture('enc256-ownonly.pdf'),
      '',
      'password-needed',
    ],
    ['a sound one to unlock', () => fixture('form.pdf'), '', null],
    ['half of one', () => fixture('form.pdf').subarray(0, 600), '', 'damaged-file'],
    ['a form whose pages are only made when it is opened', formWithoutPages, undefined, 'form-without-pages'],
    ['… to unlock', formWithoutPages, '', null],
    ['a text with the wrong ending', () => 'Dear Ms Costa', undefined, 'damaged-file'],
    ['an empty file', () => '', undefined, 'damaged-file'],
  ])('tells of %s', async (_, bytes, password, problem) => {
    expect(await problemOf(bytes(), password)).toBe(problem);
  });

  it('survives hostile files, and still answers for the next', async () => {
    const names = ['deeply nested dictionaries', 'a giant page count', 'many packed objects that unpack to much'];
    for (const name of names) {
      const bytes = HOSTILE[name]?.();
      if (!bytes) throw new Error(`There is no file with ${name}`);
      // A hostile file may be answered or refused; it only has to come to an end, so that the next
      // one gets its turn.
      await problemOf(bytes).catch(() => undefined);
    }
    // The worker reads the file before the step that translates the library's errors, so a missing
    // file rejects instead of counting as damaged.
    await expect(opener.problemOf(at('gone.pdf'), '')).rejects.toThrow('ENOENT');
    expect(await problemOf(fixture('enc256.pdf'))).toBe('password-protected');
  });
});
