/*
 * Runs the moves on a real folder, but with hard links switched off, so that each result takes the
 * longer way: a copy under a hidden name, an empty file that reserves the target, then a rename.
 * The cases cover rivals for one name, a name that the disk refuses, and a copy that is swapped
 * before it gets its name.
 */
import type * as files from 'node:fs/promises';
import { mkdtemp, readFile, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { moveNew, renameWhole } from './safe-file-moves';

const refusal = (code: string): Promise<never> => Promise.reject(Object.assign(new Error(code), { code }));

// As on a USB stick or a network drive, where no file has a second name, and some names are forbidden.
vi.mock('node:fs/promises', async (load: () => Promise<typeof files>) => {
  const real = await load();
  return {
    ...real,
    // Any code but `EEXIST` makes the move fall back to copying.
    link: () => refusal('EPERM'),
    // Only the reserving of the target goes through this function. The hidden copy is written as a
    // stream, so a refused name shows up only after the copying has worked.
    writeFile: (path: string, ...rest: [string, object]) =>
      path.includes(':') ? refusal('EINVAL') : real.writeFile(path, ...rest),
  };
});

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'no-links-'));
});
afterEach(() => rm(folder, { recursive: true }));

it('gives a name to one of many results, and replaces none, on a disk without hard links', async () => {
  const sources = Array.from({ length: 20 }, (_, at) => join(folder, `${at}.tmp`));
  await Promise.all(sources.map((source) => writeFile(source, `result ${source}`)));
  const target = join(folder, 'result.pdf');
  const moves = await Promise.allSettled(sources.map((source) => renameWhole(source, target)));

  const winners = sources.filter((_, at) => moves[at]?.status === 'fulfilled');
  // Reserving with the flag `wx` fails when the name exists, so one move wins and 19 fail.
  expect(winners).toHaveLength(1);
  expect(await readFile(target, 'utf8')).toBe(`result ${winners[0] ?? ''}`);
  const losers = sources.filter((source) => source !== winners[0]);
  // The 19 losing sources and the target are all that is left: no source is lost and no hidden
  // copy remains.
  expect((await readdir(folder)).map((name) => join(folder, name)).sort()).toEqual([...losers, target].sort());
});

it('brings a result there all the same, and says when only its name is refused', async () => {
  const source = join(folder, 'source.pdf');
  await writeFile(source, 'result');
  await expect(renameWhole(source, join(folder, 'Scan 12:30.pdf'))).rejects.toMatchObject({ code: 'name-refused' });
  // Works only because the refused move has left the source in place.
  await renameWhole(source, join(folder, 'Scan.pdf'));
  expect(await readdir(folder)).toEqual(['Scan.pdf']);
});

it.each([
  ['a link', (copy: string) => symlink('/etc/hostname', copy)],
  ['another file', (copy: string) => writeFile(copy, 'not the result')],
])('counts no result whose copy a colleague swaps for %s', async (_, swap) => {
  const source = join(folder, 'source.pdf');
  await writeFile(source, 'result');
  const everything = { allows: () => Promise.resolve(true), covers: () => Promise.resolve(true) };
  // Called between the end of the copying and the naming, the moment at which a swap would go
  // unnoticed without a later check.
  const beforeNaming = async (copy: string): Promise<void> => {
    await rm(copy);
    await swap(copy);
  };
  // `within` rules out a hard link from the start, so there is a copy to swap. The link is then
  // found out by its kind, the other file by its size: 14 bytes in place of 6.
  const move = moveNew(everything, source, join(folder, 'result.pdf'), { within: folder, beforeNaming });
  await expect(move).rejects.toMatchObject({ code: 'not-written' });
  // The source is removed only after a successful move, so the result isn't lost.
  expect(await readFile(source, 'utf8')).toBe('result');
});
