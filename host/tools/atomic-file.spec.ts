/*
 * Holds the synchronous and the asynchronous writer to the same expectations, each test in a fresh
 * folder, and looks at the folder's listing as well as the content, so that a leftover temporary
 * file fails the test. After that come the promises of the asynchronous writer alone: call order
 * per path, whole backups, going on after a failure, and giving way to a write that overtakes it.
 * The renames at the end get a scripted attempt and pause, so they need neither a locked file nor
 * real waiting.
 */
import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import { describe, expect, it } from 'vitest';
import {
  overtakeWritesSync,
  renameWithRetry,
  renameWithRetryAsync,
  writeFileAtomic,
  writeFileAtomicAsync,
} from './atomic-file';
import type { AtomicWriteOptions } from './atomic-file';
import { useTempFolder } from '../testing/temp-folder';

const at = useTempFolder();
const text = (path: string): string => readFileSync(path, 'utf8');

/**
 * The union lets both writers stand in one table; awaiting the synchronous one's `undefined` does
 * no harm.
 */
type Write = (path: string, data: string | Uint8Array, options?: AtomicWriteOptions) => Promise<void> | void;

describe.each<[string, Write]>([
  ['writeFileAtomic', writeFileAtomic],
  ['writeFileAtomicAsync', writeFileAtomicAsync],
])('%s', (_, write) => {
  it('keeps the content before the last write as the backup, and nothing else', async () => {
    const file = at('state.json');
    await write(file, 'first');
    expect(readdirSync(at())).toEqual(['state.json']);
    await write(file, 'second');
    await write(file, 'third');
    expect([text(file), text(`${file}.bak`)]).toEqual(['third', 'second']);
    expect(readdirSync(at())).toHaveLength(2);
    // A write that is cut off in between leaves the file as its own backup.
    rmSync(`${file}.bak`);
    // Both names now stand for one file. On POSIX, renaming one link onto another of the same file
    // does nothing, so `.bak.tmp` stays until the writer's `finally` removes it; the count of 2
    // below covers that.
    linkSync(file, `${file}.bak`);
    await write(file, 'fourth');
    expect([text(file), text(`${file}.bak`), readdirSync(at()).length]).toEqual(['fourth', 'third', 2]);
  });

  it('writes bytes as they are, and no backup when none is wanted', async () => {
    const file = at('secret');
    // 0xff and 0x80 are not valid UTF-8 here, so a detour through a string would change them.
    const bytes = Buffer.from([0x00, 0xff, 0x10, 0x80]);
    await write(file, 'first', { backup: false });
    await write(file, bytes, { backup: false });
    expect(readFileSync(file)).toEqual(bytes);
    expect(readdirSync(at())).toEqual(['secret']);
  });

  it('replaces the backup as well when the old content must not survive', async () => {
    const file = at('state.json');
    await write(file, 'old');
    // The second write puts 'old' into the backup too; without it there would be no old backup to
    // replace.
    await write(file, 'old');
    await write(file, 'new', { backup: 'new' });
    expect([text(file), text(`${file}.bak`)]).toEqual(['new', 'new']);
    expect(readdirSync(at())).toHaveLength(2);
  });

  it('clears away a read-only temporary file that a crash left', async () => {
    const file = at('state.json');
    writeFileSync(`${file}.tmp`, 'half');
    chmodSync(`${file}.tmp`, 0o400);
    await write(file, 'whole');
    expect(readdirSync(at())).toEqual(['state.json']);
  });

  it('fails with the system’s own error and leaves the file as it was', async () => {
    const file = at('state.json');
    await write(file, 'good');
    // A folder in the temporary file's place can't be removed without `recursive`; that failure is
    // ignored, and opening the path for writing then reports EISDIR.
    mkdirSync(`${file}.tmp`);
    // The async wrapper turns a synchronous throw into a rejection, so `rejects` fits both
    // writers.
    await expect(async () => write(file, 'bad')).rejects.toMatchObject({ code: 'EISDIR' });
    await expect(async () => write(at('missing', 'x'), 'bad')).rejects.toMatchObject({ code: 'ENOENT' });
    expect(text(file)).toBe('good');
  });
});

describe('the order of asynchronous writes', () => {
  it('is the order of the calls for one path', async () => {
    const file = at('state.json');
    // All 25 calls start before the first one settles. Number 24 lands last and keeps 23 as its
    // backup.
    await Promise.all(Array.from({ length: 25 }, (_, n) => writeFileAtomicAsync(file, String(n))));
    expect([text(file), text(`${file}.bak`)]).toEqual(['24', '23']);
    expect(existsSync(`${file}.tmp`)).toBe(false);
  });

  it('never shows half a backup, for a kill can come at any time', async () => {
    const file = at('state.json');
    const versions = [1, 2, 3, 4].map((version) => String(version).repeat(20_000_000));
    const writing = Promise.all(versions.map((data) => writeFileAtomicAsync(file, data)));
    const sizes = new Set<number>();
    // The race answers 'writing' once per turn of the event loop until all writes are done, so the
    // backup's size is sampled while they run.
    while ((await Promise.race([writing, nextTurn('writing')])) === 'writing') {
      if (existsSync(`${file}.bak`)) sizes.add(statSync(`${file}.bak`).size);
    }
    // An empty set fails too, so the backup must have been seen at least once, and only at full
    // size.
    expect([...sizes]).toEqual([20_000_000]);
  });

  it('survives a failed write', async () => {
    const file = at('state.json');
    // `JSON.parse` returns `any`, which lets a number past the type check; it then fails inside
    // the write, when the queue has already started on it.
    const failed = writeFileAtomicAsync(file, JSON.parse('7'));
    const next = writeFileAtomicAsync(file, 'next');
    await expect(failed).rejects.toMatchObject({ code: 'ERR_INVALID_ARG_TYPE' });
    await next;
    expect(text(file)).toBe('next');
  });

  it('lets no older write land after one that overtook it', async () => {
    const file = at('state.json');
    for (let round = 0; round < 40; round++) {
      const older = ['a', 'b', 'c'].map((data) => writeFileAtomicAsync(file, data));
      // Random waits let the overtaking write fall into different steps of the older ones, from
      // the first removal to the final rename.
      await wait(Math.random() * 6);
      overtakeWritesSync(file, `last ${round}`);
      // Overtaken writes resolve rather than reject; otherwise this line would throw.
      await Promise.all(older);
      expect(text(file)).toBe(`last ${round}`);
      await writeFileAtomicAsync(file, 'after');
      expect(text(file)).toBe('after');
    }
    expect(readdirSync(at())).toEqual(['state.json', 'state.json.bak']);
  });
});

describe.each([
  ['renameWithRetry', renameWithRetry],
  ['renameWithRetryAsync', renameWithRetryAsync],
])('%s', (_, renameFile) => {
  // In the first row attempts 1 and 2 fail, each followed by a wait, and attempt 3 finds no code
  // left and succeeds. In the second, attempt 3 fails as well and its error comes out without
  // another wait. ENOENT is not retried at all.
  it.each([
    [['EPERM', 'EBUSY'], 3, 2, null],
    [['EACCES', 'EACCES', 'EACCES'], 3, 2, 'EACCES'],
    [['ENOENT'], 1, 0, 'ENOENT'],
  ])('after %j: %i attempts, %i waits', async (codes, attempts, waits, outcome) => {
    const seen = { attempts: 0, waits: 0 };
    const attempt = (): void => {
      const code = codes[seen.attempts++];
      if (code) throw Object.assign(new Error(code), { code });
    };
    const pause = (): Promise<void> => {
      seen.waits++;
      return Promise.resolve();
    };
    // Calling from within `then` turns the synchronous version's throw into a rejection.
    const result = await Promise.resolve()
      .then(() => renameFile('from', 'to', attempt, pause))
      .then(
        () => null,
        (error: unknown) => (error instanceof Error ? error.message : ''),
      );
    expect([result, seen]).toEqual([outcome, { attempts, waits }]);
  });
});
