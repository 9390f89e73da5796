/*
 * Runs the path, dialog and shell handlers against real files in a temporary folder, with a fake
 * desktop and mocked PDF readers. Registration fills a plain map, and `ask` calls a handler from
 * it with an argument and a window, much as a page's request would arrive. Before each test a new
 * guard is granted the folder `in` but not `private`, so the path a test picks decides whether
 * access is expected. The handlers capture that guard, which is why they are registered again for
 * each test and replace the former ones in the map.
 */
import {
  appendFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { basename, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import type { PageSize, PdfProblem, RequestKind } from '@orvend/bridge-contract';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { errorCode } from '../tools/error-message';
import { Drives } from '../files/drives';
import { looksFromHere } from '../folder-looks';
import { logger } from '../tools/logger';
import { PathGuard } from '../files/path-guard';
import { eventually } from '../testing/eventually';
import { FakeDesktop } from '../testing/fake-desktop';
import type { FakeWindow } from '../testing/fake-desktop';
import { useTempFolder } from '../testing/temp-folder';
import { registerDialogHandlers } from './dialog-requests';
import { registerPathHandlers } from './path-requests';
import { registerShellHandlers } from './shell-requests';

const at = useTempFolder();
type Handler = (argument: unknown, from: FakeWindow) => unknown;
const handlers = new Map<string, Handler>();
/**
 * Setting a kind again replaces its handler, so repeated registration leaves no handler of an
 * earlier test behind.
 */
const add = (kind: string, handler: Handler): void => void handlers.set(kind, handler);
/**
 * Requests and messages share one map, so `ask` can trigger both. The cast is needed because `add`
 * takes plain strings instead of the typed kinds.
 */
const registry = { handle: add, on: add } as unknown as Parameters<typeof registerPathHandlers>[0];

/**
 * An empty object is enough: the tests only pass it along and expect it in the picker calls of the
 * desktop.
 */
const window = Object.create(null) as FakeWindow;
let desktop: FakeDesktop;
let guard: PathGuard;
/**
 * Both reader mocks live as long as the module, so their queued answers and recorded calls must be
 * reset after each test.
 */
const readPageSizes = vi.fn<(file: string, as?: string) => Promise<PageSize[]>>();
const problemOfPdf = vi.fn<(file: string, password: string) => Promise<PdfProblem | null>>();
/**
 * Being async turns a handler's synchronous throw into a rejection, so tests can use `rejects` for
 * either. `shell:open-file` is named separately because it is a message and not a `RequestKind`. A
 * kind without a handler gives undefined.
 */
const ask = async (kind: RequestKind | 'shell:open-file', argument?: unknown): Promise<unknown> =>
  handlers.get(kind)?.(argument, window);

/** `in` is open to the page, `private` is not. */
const inside = (...names: string[]): string => at('in', ...names);
const outside = (...names: string[]): string => at('private', ...names);
const REFUSED = 'EACCES: Path not allowed';

/**
 * Kept apart from `beforeEach` so that a test can call it a second time on the same data folder,
 * which acts like the next launch of the program.
 */
const register = (): void => {
  const readers = { pageSizes: { read: readPageSizes }, pdfs: { problemOf: problemOfPdf } };
  registerPathHandlers(registry, guard, looksFromHere, at('data'), { mayBeOutdated: false }, readers);
};

beforeEach(async () => {
  // The log folder is made in advance because a test writes a run log straight into it.
  for (const folder of ['in', 'private', 'data/run-logs']) mkdirSync(at(folder), { recursive: true });
  writeFileSync(outside('secret.txt'), 'secret');
  // The guard has to exist before any handlers are registered, since they receive this very
  // object.
  guard = new PathGuard({ get: () => undefined }, at('data'), looksFromHere);
  await guard.grantDir(inside());
  desktop = new FakeDesktop(at('data'));
  registerDialogHandlers(registry, desktop, guard, new Drives(at('data'), looksFromHere));
  register();
  registerShellHandlers(registry, desktop, guard, looksFromHere);
});
afterEach(() => {
  // Resetting empties the module-level reader mocks, and restoring gives spied methods such as
  // `logger.warn` back their real behaviour.
  vi.resetAllMocks();
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

describe('a refused path', () => {
  // Each row holds a kind, its argument and the answer for a refused path. Reading contents,
  // writing, deleting, moving and copying fail with an error, while sizes, lists and checks give
  // the same kind of answer as for something absent.
  const given = (path: string): [RequestKind, unknown, unknown][] => [
    ['file:write-text', { filePath: path, content: 'x' }, REFUSED],
    ['file:write-bytes', { filePath: path, base64: 'eA==' }, REFUSED],
    ['file:read-text', path, REFUSED],
    ['file:read-bytes', { filePath: path }, REFUSED],
    ['file:delete', path, REFUSED],
    ['file:move', { sourcePath: path, destPath: inside('b') }, REFUSED],
    ['file:move', { sourcePath: inside('a.pdf'), destPath: path }, REFUSED],
    ['file:copy', { sourcePath: path, destPath: inside('b') }, REFUSED],
    ['file:size', path, 0],
    ['file:page-sizes', path, []],
    ['file:shown-page-sizes', path, []],
    ['file:pdf-problem', { filePath: path, password: '' }, null],
    ['folder:exists', path, false],
    ['folder:scan', path, { exists: false, supported: 0, unsupported: 0 }],
    ['folder:list-supported', path, []],
    ['folder:list-tree', path, []],
    [
      'folder:create-results',
      { parent: path, name: 'x' },
      { error: 'That folder is not one Ostrel Orvend may write to.' },
    ],
    ['shell:show-in-folder', { folder: path }, { ok: false, reason: 'not-allowed' }],
  ];

  it('is answered as each caller expects it, and nothing happens', async () => {
    // This file makes the source valid in the row that moves to the refused path, so there the
    // refusal can come only from the destination.
    writeFileSync(inside('a.pdf'), 'a');
    // The link lies in the open folder but leads to a file in `private` that doesn't exist yet. A
    // check that merely looked at the link's own place, or gave up on a missing target, would let
    // a write create that file.
    symlinkSync(outside('new.txt'), inside('dangling'));
    for (const path of [outside('secret.txt'), inside('dangling'), '']) {
      for (const [kind, argument, expected] of given(path)) {
        // Turning a rejection into its message lets one table compare thrown errors and plain
        // answers alike.
        const answer = await ask(kind, argument).catch((error: unknown) => (error as Error).message);
        expect(answer, `${kind} ${path}`).toEqual(expected);
      }
    }
    // `new.txt` is missing from the list, so nothing was written through the dangling link either.
    expect([readdirSync(outside()), readFileSync(outside('secret.txt'), 'utf8')]).toEqual([['secret.txt'], 'secret']);
    expect(existsSync(inside('a.pdf')) && !existsSync(inside('b'))).toBe(true);
  });

  it('counts as unreadable among the files of steps, like one that is gone', async () => {
    writeFileSync(inside('logo.png'), '');
    symlinkSync('loop.png', inside('loop.png'));
    // Only the first file is readable, and being empty doesn't count against it. The others are
    // missing, a link to itself, a folder and a refused file, so `slice(1)` names exactly those
    // four.
    const stepFiles = [inside('logo.png'), inside('gone.png'), inside('loop.png'), inside(), outside('secret.txt')];
    const check = await ask('folder:check-run', { sourceFolder: inside(), destFolder: '', stepFiles });
    expect(check).toMatchObject({ unreadableFiles: stepFiles.slice(1) });
  });

  it('reads as one finding in the check of both folders', async () => {
    writeFileSync(inside('a.pdf'), 'a');
    const source = { exists: true, supported: 1, unsupported: 0 };
    const check = { source, destExists: false, destReadable: true, sameFolder: false };
    expect(await ask('folder:check-run', { sourceFolder: inside(), destFolder: outside() })).toEqual(check);
    // Without a destination there is nothing to miss, so `destExists` is true. A refused
    // destination counts as one that doesn't exist.
    expect(await ask('folder:check-run', { sourceFolder: inside() })).toEqual({ ...check, destExists: true });
    // Two equal folders are still reported as the same when both are refused, though the source
    // then counts as missing.
    expect(await ask('folder:check-run', { sourceFolder: outside(), destFolder: outside() })).toEqual({
      ...check,
      sameFolder: true,
      source: { exists: false, supported: 0, unsupported: 0 },
    });
  });
});

describe('file contents', () => {
  it('are read as texts in whatever encoding an old program has written them, unless that can’t be told', async () => {
    const textOf = (content: Buffer) => {
      writeFileSync(inside('rows.csv'), content);
      return ask('file:read-text', inside('rows.csv'));
    };
    // Encoding as `latin1` turns each escape into one raw byte. A lone FC is not valid UTF-8, so
    // the reader has to fall back to an older encoding to find the "ü".
    expect(await textOf(Buffer.from('Password\nM\xfcller\n', 'latin1'))).toBe('Password\nMüller\n');
    expect(await textOf(Buffer.from('\ufeffPassword\nMüller\n', 'utf16le'))).toBe('Password\nMüller\n');
    expect(await textOf(Buffer.from('\xc8\xe2\xe0\xed\xee\xe2;\xcc\xee\xf1\xea\xe2\xe0', 'latin1'))).toBe(
      'Иванов;Москва',
    );
    // The byte F0 is a different letter in different single-byte encodings, and this short text
    // doesn't settle which one is meant. An error that tells the user what to do is better than a
    // silently wrong name.
    await expect(textOf(Buffer.from('Erdo\xf0an', 'latin1'))).rejects.toThrow('Save it as UTF-8');
  });

  it('are written with their folders and read back', async () => {
    await ask('file:write-text', { filePath: inside('new', 'a.txt'), content: 'grün' });
    expect(await ask('file:read-text', inside('new', 'a.txt'))).toBe('grün');
    // The answer is base64 of the UTF-8 bytes: "ü" takes two, so the four letters make five bytes.
    expect(await ask('file:read-bytes', { filePath: inside('new', 'a.txt') })).toBe('Z3LDvG4=');
    // The line break within the base64 text must be skipped. What remains decodes to the four
    // bytes 0, 255, 16 and 128.
    await ask('file:write-bytes', { filePath: inside('b.bin'), base64: 'AP8Q\ngA==' });
    expect([...readFileSync(inside('b.bin'))]).toEqual([0, 255, 16, 128]);
    expect(await ask('file:size', inside('b.bin'))).toBe(4);
    // A missing file and a folder both read as null with size 0. This differs from a refused path,
    // whose contents are answered with an error.
    for (const path of [inside('gone'), inside()]) {
      expect([await ask('file:read-text', path), await ask('file:read-bytes', path)]).toEqual([null, null]);
      expect(await ask('file:size', path)).toBe(0);
    }
    // `b.bin` is a file, so no folder can be made in its place. Which of the two codes appears
    // depends on the file system call that fails first.
    await expect(ask('file:write-text', { filePath: inside('b.bin', 'x'), content: '' })).rejects.toThrow(
      /^Failed to write file: E(NOTDIR|EXIST)/,
    );
  });

  it('tell their page sizes, or none when they cannot be read', async () => {
    vi.spyOn(logger, 'warn').mockReturnValue();
    writeFileSync(inside('a.pdf'), '');
    // The first call succeeds and every later one fails, so the order of the requests below
    // matters.
    readPageSizes.mockResolvedValueOnce([{ width: 612, height: 792 }]).mockRejectedValue(new Error('damaged'));
    expect(await ask('file:page-sizes', inside('a.pdf'))).toEqual([{ width: 612, height: 792 }]);
    // Only `a.pdf` gets as far as the failing reader. The missing file and the empty name, which
    // stands for the folder itself, are answered before it, which is why just two calls are
    // recorded.
    for (const name of ['a.pdf', 'gone.pdf', '']) expect(await ask('file:shown-page-sizes', inside(name))).toEqual([]);
    expect(readPageSizes.mock.calls).toEqual([
      [expect.any(String), 'defined'],
      [expect.any(String), 'shown'],
    ]);
  });

  it('tell why a PDF does not open, unless that cannot be found out', async () => {
    vi.spyOn(logger, 'warn').mockReturnValue();
    writeFileSync(inside('a.pdf'), '');
    problemOfPdf.mockResolvedValueOnce('wrong-password').mockRejectedValue(new Error('out of memory'));
    const problems = ['a.pdf', 'a.pdf', 'gone.pdf'].map((name) => ({ filePath: inside(name), password: 'x' }));
    const answers = [];
    // Asked one after another because the mock's answers are queued: the first file gets
    // `wrong-password`, the second meets the failing reader, and the missing third never reaches
    // it.
    for (const problem of problems) answers.push(await ask('file:pdf-problem', problem));
    expect(answers).toEqual(['wrong-password', null, null]);
    expect(problemOfPdf.mock.calls).toEqual([
      [expect.any(String), 'x'],
      [expect.any(String), 'x'],
    ]);
  });

  it('are no damaged PDF as long as somebody is copying them', async () => {
    problemOfPdf.mockResolvedValue('damaged-file');
    writeFileSync(inside('a.pdf'), 'its beginning');
    // The file grows every 300 ms while the reader already calls it damaged, so the handler must
    // notice the change over time before it believes the reader. Once the growth stops, the same
    // verdict is passed on.
    const copying = setInterval(() => appendFileSync(inside('a.pdf'), 'more'), 300);
    expect(await ask('file:pdf-problem', { filePath: inside('a.pdf') })).toBe('file-in-use');
    clearInterval(copying);
    expect(await ask('file:pdf-problem', { filePath: inside('a.pdf') })).toBe('damaged-file');
  });

  it('of run logs can be read as text alone', async () => {
    writeFileSync(at('data', 'run-logs', 'run-1.log'), 'hello');
    expect(await ask('file:read-text', at('data', 'run-logs', 'run-1.log'))).toBe('hello');
    await expect(ask('file:read-bytes', at('data', 'run-logs', 'run-1.log'))).rejects.toThrow(REFUSED);
    // The path starts in the log folder but leads out of it, so the exception for logs must not be
    // decided by how a path begins.
    await expect(ask('file:read-text', at('data', 'run-logs', '..', 'path-grants.json'))).rejects.toThrow(REFUSED);
  });

  it('that no text can hold are answered, not crashed on', async () => {
    const file = inside('large.txt');
    writeFileSync(file, '');
    // `truncateSync` gives the file its size without writing the content. This is one byte above
    // 512 MiB, the first size that is refused.
    truncateSync(file, 512 * 1024 * 1024 + 1);
    for (const kind of ['file:read-text', 'file:read-bytes'] as const) {
      await expect(ask(kind, file)).rejects.toThrow(/^File too large$/);
    }
    expect(await ask('file:page-sizes', file)).toEqual([]);
    expect(readPageSizes).not.toHaveBeenCalled();
    // Exactly 512 MiB passes the size check, but base64 needs four characters for three bytes,
    // about 716 million here. That is more than a string can hold in V8, and the answer is null
    // instead of a crash.
    truncateSync(file, 512 * 1024 * 1024);
    expect(await ask('file:read-bytes', file)).toBeNull();
  });
});

describe('moving and copying', () => {
  it('puts the file where nothing stood', async () => {
    writeFileSync(inside('a.pdf'), 'a');
    // The copy comes first because the move takes the source away. Neither target folder exists
    // yet, so both requests must create theirs.
    await ask('file:copy', { sourcePath: inside('a.pdf'), destPath: inside('new', 'copy.pdf') });
    await ask('file:move', { sourcePath: inside('a.pdf'), destPath: inside('newer', 'b.pdf') });
    expect(readFileSync(inside('newer', 'b.pdf'), 'utf8') + readFileSync(inside('new', 'copy.pdf'), 'utf8')).toBe('aa');
    expect(existsSync(inside('a.pdf'))).toBe(false);
  });

  it('notes what a run saves, in no other place than its own', async () => {
    const save = (runId: string, name: string): Promise<unknown> => {
      writeFileSync(inside(name), 'a');
      const result = { runId, resultsFolder: inside(), set: 0, completes: [`/in/${name}`] };
      return ask('file:move', { sourcePath: inside(name), destPath: inside(`new ${name}`), result });
    };
    await save('run-1', 'a.pdf');
    // Ids that can't belong to a run are left out of the answer and don't spoil it for the valid
    // one.
    expect(await ask('run:documents-done', ['run-1', '../x', 7])).toEqual({ 'run-1': ['/in/a.pdf'] });
    await expect(save('../run-2', 'b.pdf')).rejects.toThrow('Invalid result');
    await expect(ask('run:forget', '../path-grants.json')).rejects.toThrow('Invalid run');
    // `b.pdf` is still in its place, so a result with a bad run id is refused before the file is
    // moved, not after.
    expect([readdirSync(at('data/run-results')), existsSync(inside('b.pdf'))]).toEqual([['run-1'], true]);
  });

  // `/dev/shm` is a file system of its own in memory on Linux. Neither a rename nor a hard link
  // can cross to it, so the move has to copy the content and then remove the source.
  it.skipIf(!existsSync('/dev/shm'))('moves to another volume, where hard links end', async () => {
    const other = mkdtempSync('/dev/shm/orvend-');
    try {
      await guard.grantDir(other);
      writeFileSync(inside('a.pdf'), 'a');
      await ask('file:move', { sourcePath: inside('a.pdf'), destPath: join(other, 'a.pdf') });
      expect([existsSync(inside('a.pdf')), readFileSync(join(other, 'a.pdf'), 'utf8')]).toEqual([false, 'a']);
    } finally {
      // This folder lies outside the test's own temporary folder, so it has to be removed here,
      // also when an expectation fails.
      rmSync(other, { recursive: true });
    }
  });

  it('shows a copy under its name only when it is whole, and new content only in place of all the old', async () => {
    // 64 MiB takes long enough to write that a half-written file would show up between two looks.
    const size = 64 * 1024 * 1024;
    // Collects each distinct size the file has while the request runs, in the order first seen,
    // with undefined for no file. A partly written file would add a further size to the set.
    const sizesDuring = async (kind: RequestKind, argument: object, file: string): Promise<Set<number | undefined>> => {
      const sizes = new Set<number | undefined>();
      const state = { busy: true };
      const done = ask(kind, argument).finally(() => {
        state.busy = false;
      });
      while (state.busy) {
        sizes.add(statSync(file, { throwIfNoEntry: false })?.size);
        // Yields to the event loop after each look. Without it the loop would never end, because
        // the request could make no progress.
        await setImmediate();
      }
      // The loop also ends when the request fails, and awaiting it here brings that error to the
      // test.
      await done;
      // The request may finish between two looks, so the final size is added explicitly.
      return sizes.add(statSync(file).size);
    };
    writeFileSync(inside('a.pdf'), Buffer.alloc(size, 'a'));
    const copy = { sourcePath: inside('a.pdf'), destPath: inside('b.pdf') };
    expect([...(await sizesDuring('file:copy', copy, inside('b.pdf')))]).toEqual([undefined, size]);

    // The old content is 3 bytes long, and its narrow mode must survive the replacement. The
    // request goes through a link, which must stay a link while the file behind it is replaced.
    writeFileSync(inside('c.json'), 'old', { mode: 0o600 });
    symlinkSync('c.json', inside('link.json'));
    const written = { filePath: inside('link.json'), content: 'a'.repeat(size) };
    expect([...(await sizesDuring('file:write-text', written, inside('c.json')))]).toEqual([3, size]);
    expect(statSync(inside('c.json')).mode & 0o777).toBe(0o600);
    // No temporary file may be left beside the finished ones.
    expect(readdirSync(inside()).sort()).toEqual(['a.pdf', 'b.pdf', 'c.json', 'link.json']);
  });

  it('moves what a link leads to, not the link', async () => {
    mkdirSync(inside('store'));
    writeFileSync(inside('store', 'a.pdf'), 'a');
    symlinkSync('store/a.pdf', inside('link.pdf'));
    await ask('file:move', { sourcePath: inside('link.pdf'), destPath: inside('out', 'b.pdf') });
    // The destination is a regular file with the content and the stored original stays, so it is
    // the link that disappears from its old place.
    expect(lstatSync(inside('out', 'b.pdf')).isFile() && existsSync(inside('store', 'a.pdf'))).toBe(true);
    expect(existsSync(inside('link.pdf'))).toBe(false);
  });

  it('takes no link away that lies outside, though it leads inside', async () => {
    writeFileSync(inside('a.pdf'), 'a');
    symlinkSync(inside('a.pdf'), outside('link.pdf'));
    symlinkSync(inside('new.txt'), outside('dangling'));
    // Deleting or moving changes the folder that holds the link, and that folder is `private`.
    // Where the link leads is therefore not enough to allow it.
    await expect(ask('file:delete', outside('link.pdf'))).rejects.toThrow(REFUSED);
    for (const [sourcePath, destPath] of [
      [outside('link.pdf'), inside('b.pdf')],
      [inside('a.pdf'), outside('dangling')],
    ]) {
      await expect(ask('file:move', { sourcePath, destPath })).rejects.toThrow(REFUSED);
    }
    // The text is written to the file that the link leads to.
    await ask('file:write-text', { filePath: outside('dangling'), content: 'new' });
    expect(readFileSync(inside('new.txt'), 'utf8')).toBe('new');
    const links = [outside('link.pdf'), outside('dangling')].map((path) => lstatSync(path).isSymbolicLink());
    // The three entries are the secret and both links, still links after the write.
    expect([links, readdirSync(outside()).length]).toEqual([[true, true], 3]);
  });

  it('never replaces a file, also not one that a race put there', async () => {
    const names = Array.from({ length: 20 }, (_, index) => `${index}.pdf`);
    // Each file contains its own name, so the content of the target later tells which move has
    // won.
    for (const name of names) writeFileSync(inside(name), name);
    // All 20 moves start together. Checking for the target first and moving afterwards would let
    // several pass the check, so the claim on the name must be a single step: one succeeds and 19
    // fail.
    const results = await Promise.allSettled(
      names.map((name) => ask('file:move', { sourcePath: inside(name), destPath: inside('target.pdf') })),
    );
    const failures = results.flatMap((result) => (result.status === 'rejected' ? [errorCode(result.reason)] : []));
    expect(failures).toEqual(Array(19).fill('destination-exists'));
    const winner = readFileSync(inside('target.pdf'), 'utf8');
    // Only the winner's source may be gone; a losing move must leave its file where it was.
    expect(names.filter((name) => !existsSync(inside(name)))).toEqual([winner]);

    await expect(ask('file:move', { sourcePath: inside('gone'), destPath: inside('x') })).rejects.toThrow(
      /^ENOENT: Source file not found$/,
    );
    await expect(ask('file:copy', { sourcePath: inside('gone'), destPath: inside('x') })).rejects.toThrow(/^ENOENT/);
    // The target exists, yet the error speaks of access, so the answer doesn't reveal what lies in
    // a refused folder.
    await expect(
      ask('file:copy', { sourcePath: inside('target.pdf'), destPath: outside('secret.txt') }),
    ).rejects.toThrow(REFUSED);
  });

  it('deletes files alone', async () => {
    writeFileSync(inside('a.pdf'), 'a');
    mkdirSync(inside('folder'));
    // A folder and a missing file are passed over without an error.
    for (const name of ['a.pdf', 'folder', 'gone']) await ask('file:delete', inside(name));
    expect(readdirSync(inside())).toEqual(['folder']);
  });
});

describe('folders', () => {
  it('are listed as they are counted', async () => {
    for (const name of ['a.pdf', 'b.docx', 'c.zip', '.hidden.pdf']) writeFileSync(inside(name), 'x');
    mkdirSync(inside('d.pdf'));
    const listed = (await ask('folder:list-supported', inside())) as string[];
    expect(listed.sort()).toEqual([inside('a.pdf'), inside('b.docx')]);
    // The hidden file and the folder named like a PDF are neither listed nor counted. That leaves
    // two supported files, and the zip as the one unsupported.
    expect(await ask('folder:scan', inside())).toEqual({ exists: true, supported: listed.length, unsupported: 1 });
    // A path to a single file gives that file alone, even of a kind that a folder's list would
    // leave out.
    expect(await ask('folder:list-supported', inside('c.zip'))).toEqual([inside('c.zip')]);
    expect(await ask('folder:list-supported', inside('gone'))).toEqual([]);
  });

  it('tell the sizes of their files at once, and nothing of what lies elsewhere', async () => {
    writeFileSync(inside('a.pdf'), 'four');
    const sizes = (folder: string, ...names: string[]): Promise<unknown> => ask('folder:file-sizes', { folder, names });
    // Sizes come in the order of the names, with 0 for a missing file, so the caller can match
    // them by position.
    expect(await sizes(inside(), 'gone.pdf', 'a.pdf')).toEqual([0, 4]);
    expect(await sizes(outside(), 'secret.txt')).toEqual([0]);
    await expect(sizes(inside(), '../private/secret.txt')).rejects.toThrow('Invalid file names');
  });

  it('for results are made beside the documents, under a plain name', async () => {
    const create = (name: unknown, parent = inside()): Promise<unknown> =>
      ask('folder:create-results', { parent, name });
    const path = inside('Processed');
    // Spaces around the name are trimmed, and a folder that already exists is a success with the
    // same path.
    expect([await create(' Processed '), await create('Processed')]).toEqual([{ path }, { path }]);
    const names = ['..', '.', '../x', 'a/b', 'a\\b', '/abs', '.hidden', '', '  ', 'bad:name', 'x'.repeat(65), 7];
    for (const name of names) expect(await create(name)).toEqual({ error: 'That is not a usable folder name.' });
    expect(await create('x', inside('gone'))).toEqual({ error: 'The documents folder no longer exists.' });
    // The name itself is plain, but it is already taken by a link to `private`. Accepting it would
    // open that folder to the page, so the guard is asked afterwards as well.
    symlinkSync(outside(), inside('trap'));
    expect(await create('trap')).toHaveProperty('error');
    expect(await guard.allows(outside('secret.txt'))).toBe(false);
    vi.spyOn(logger, 'warn').mockReturnValue();
    writeFileSync(inside('taken'), '');
    expect(await create('taken')).toEqual({ error: 'The folder could not be created.' });
    expect(readdirSync(inside()).sort()).toEqual(['Processed', 'taken', 'trap']);
  });

  it('for temporary files are the only ones that are removed whole', async () => {
    const folder = String(await ask('temp:create'));
    const root = await guard.openTempRoot();
    expect([statSync(root).mode & 0o777, statSync(folder).mode & 0o777]).toEqual([0o700, 0o700]);
    expect(folder).toMatch(/ostrel-orvend.run-\w{6}$/);
    await ask('file:write-text', { filePath: join(folder, 'deep', 'a.txt'), content: 'x' });
    await ask('temp:remove', folder);
    expect(existsSync(folder)).toBe(false);
    vi.spyOn(logger, 'warn').mockReturnValue();
    // The open folder, the shared root, a path that climbs out to the root's parent and an empty
    // one are all ignored without an error, since removal deletes everything beneath.
    for (const other of [inside(), root, join(root, 'x', '..', '..'), '']) {
      await ask('temp:remove', other);
    }
    expect(existsSync(inside()) && existsSync(root)).toBe(true);
  });

  it('for temporary files that a killed launch left behind are removed by the next, and nobody else’s', async () => {
    const first = String(await ask('temp:create'));
    const second = String(await ask('temp:create'));
    await ask('file:write-text', { filePath: join(first, 'deep', 'a.txt'), content: 'x' });
    // Made without a request, this folder looks like the others by its name. Only the notes in the
    // data folder can tell that it belongs to somebody else.
    const other = mkdtempSync(join(await guard.openTempRoot(), 'run-'));
    // Registering again starts the cleanup of a next launch. It runs in the background, so the new
    // folder below may be created while it is still at work and must survive it.
    register();
    const own = String(await ask('temp:create'));
    await eventually(() => expect([first, second].filter(existsSync)).toEqual([]));
    expect([other, own].every(existsSync)).toBe(true);
    await eventually(() => expect(readdirSync(at('data', 'run-folders'))).toEqual([basename(own)]));
    for (const folder of [other, own]) await ask('temp:remove', folder);
  });
});

describe('dialogs', () => {
  it('open what was picked, and nothing when cancelled or broken', async () => {
    const pickFiles = vi.spyOn(desktop, 'pickFiles').mockResolvedValue([outside('secret.txt')]);
    expect(await ask('dialog:open-files')).toEqual([outside('secret.txt')]);
    expect(pickFiles).toHaveBeenCalledWith(window, [
      { name: 'PDF Files', extensions: ['pdf'] },
      { name: 'All Files', extensions: ['*'] },
    ]);
    // Picking a file opens that file alone, not its neighbours. Picking a folder, further below,
    // opens what lies beneath it.
    expect([await guard.allows(outside('secret.txt')), await guard.allows(outside('other'))]).toEqual([true, false]);

    const pickFolder = vi.spyOn(desktop, 'pickFolder').mockResolvedValue(null);
    // Unusable options don't fail the request: the title is trimmed and cut to 120 characters, and
    // a label that is no string is dropped.
    expect(await ask('dialog:open-folder', { title: ` ${'x'.repeat(500)}`, buttonLabel: 7 })).toBeNull();
    expect(pickFolder).toHaveBeenCalledWith(window, 'x'.repeat(120), undefined);
    pickFolder.mockResolvedValue(outside('folder'));
    expect(await ask('dialog:open-folder')).toBe(outside('folder'));
    expect(await guard.allows(outside('folder', 'x'))).toBe(true);

    const filters = [{ name: 'Text', extensions: ['txt'] }];
    const pickTarget = vi.spyOn(desktop, 'pickSaveTarget').mockResolvedValue(outside('new.json'));
    expect(await ask('dialog:save-file', { defaultPath: 'a.json', filters })).toBe(outside('new.json'));
    expect(pickTarget).toHaveBeenCalledWith(window, 'a.json', filters);
    expect(await guard.allows(outside('new.json'))).toBe(true);

    vi.spyOn(logger, 'warn').mockReturnValue();
    // A picker that fails is answered exactly like one the user cancelled.
    for (const picker of [pickFiles, pickFolder, pickTarget]) picker.mockRejectedValue(new Error('no picker'));
    expect([await ask('dialog:open-files'), await ask('dialog:open-folder'), await ask('dialog:save-file')]).toEqual([
      [],
      null,
      null,
    ]);
  });
});

describe('the shell', () => {
  it('opens documents, and no programs under any spelling', async () => {
    const openPath = vi.spyOn(desktop, 'openPath');
    vi.spyOn(logger, 'warn').mockReturnValue();
    // Upper case, a closing slash and trailing dots or spaces must not hide the ending. Windows
    // drops such dots and spaces, so `a.exe.` would still start `a.exe`.
    const windows = ['a.exe', 'a.BAT', 'a.sh', 'a.command', 'a.app', 'a.app/', 'a.ps1', 'a.js', 'a.exe.', 'a.exe. . '];
    const programs = [...windows, 'a.desktop', 'a.pdf.desktop', 'a.AppImage', 'a.run', 'a.py', 'program', 'link.pdf'];
    // Without an ending, only the file's mode and content can give the program away. The link
    // below is the reverse case, a harmless name that leads to a launcher.
    writeFileSync(inside('program'), '#!/bin/sh', { mode: 0o755 });
    symlinkSync(inside('a.desktop'), inside('link.pdf'));
    for (const name of programs) await ask('shell:open-file', `${inside()}/${name}`);
    for (const path of [outside('secret.txt'), 7, undefined]) await ask('shell:open-file', path);
    // The allowed document comes last, and the exact list of calls then shows that none of the
    // names before it was opened.
    await ask('shell:open-file', inside('a.pdf'));
    // A message has no answer, so the test has to wait for the call.
    await eventually(() => expect(openPath).toHaveBeenCalled());
    expect(openPath.mock.calls).toEqual([[inside('a.pdf')]]);
  });

  it('shows a file in its folder, or the folder when the file has gone', async () => {
    const openPath = vi.spyOn(desktop, 'openPath');
    const reveal = vi.spyOn(desktop, 'reveal');
    writeFileSync(inside('a.pdf'), '');
    symlinkSync(outside('secret.txt'), inside('link.pdf'));
    mkdirSync(inside('Tool.app'));
    const show = (folder: string, fileName?: unknown): Promise<unknown> =>
      ask('shell:show-in-folder', { folder, fileName });
    expect(await show(inside(), 'a.pdf')).toEqual({ ok: true });
    // Showing a link reveals only its entry in the open folder, so it is allowed although the
    // target is not.
    expect(await show(inside(), 'link.pdf')).toEqual({ ok: true });
    // On macOS, opening a folder with this ending would start it as a program, so it is revealed
    // in its parent instead.
    expect(await show(inside('Tool.app'))).toEqual({ ok: true });
    expect(reveal.mock.calls).toEqual([[inside('a.pdf')], [inside('link.pdf')], [inside('Tool.app')]]);
    expect(openPath).not.toHaveBeenCalled();

    expect([await show(inside(), 'gone.pdf'), await show(inside())]).toEqual([{ ok: true }, { ok: true }]);
    expect(openPath.mock.calls).toEqual([[inside()], [inside()]]);
    expect(await show(inside('gone'))).toEqual({ ok: false, reason: 'not-found' });
    for (const name of ['../x.pdf', '..', 'a/b', 7])
      expect(await show(inside(), name)).toMatchObject({ reason: 'not-allowed' });
    vi.spyOn(logger, 'warn').mockReturnValue();
    openPath.mockRejectedValue(new Error('no file manager'));
    expect(await show(inside())).toEqual({ ok: false, reason: 'not-found' });
  });
});
