/*
 * Exercises the spool on real files in a temporary folder: appending, rewriting, repairing a torn
 * line and falling back to memory. A second spool on the same path plays the next launch, since it
 * shares nothing with the first but the file.
 */
import { existsSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { useTempFolder } from '../testing/temp-folder';
import { EventSpool } from './event-spool';
import { serialiseRecord } from './spool-records';
import { record } from './testing/records';

const inFolder = useTempFolder();
const spoolAt = (...path: string[]) => new EventSpool(inFolder(...path));
/**
 * Undefined here means that the spool could not be read; an empty spool gives an empty list.
 */
const idsIn = (spool: EventSpool) => spool.readAll()?.map(({ event }) => event.eventId);

describe('the spool', () => {
  beforeEach(() => void vi.restoreAllMocks());

  it('keeps what was appended for the next launch, and leaves nothing behind once empty', () => {
    const spool = spoolAt('spool');
    spool.append([]);
    expect([idsIn(spool), readdirSync(inFolder())]).toEqual([[], []]);
    spool.append([record('a'), record('b')]);
    spool.append([record('c')]);
    expect(idsIn(spoolAt('spool'))).toEqual(['a', 'b', 'c']);
    expect(spool.replaceAll([record('b')])).toBe(true);
    spool.append([record('d')]);
    expect(idsIn(spool)).toEqual(['b', 'd']);
    expect(readdirSync(inFolder())).toEqual(['spool']);
    // The second call finds no file to remove and still counts as done.
    expect([spool.replaceAll([]), spool.replaceAll([])]).toEqual([true, true]);
    expect(readdirSync(inFolder())).toEqual([]);
  });

  it('loses nothing but the half line of a process that was killed while it wrote', () => {
    // The torn line lacks its line break, so the first append has to begin with one. The second
    // append must not, or an empty line would appear.
    writeFileSync(inFolder('spool'), serialiseRecord(record('a')) + serialiseRecord(record('torn')).slice(0, 70));
    const spool = spoolAt('spool');
    spool.append([record('b')]);
    spool.append([record('c')]);
    expect(idsIn(spool)).toEqual(['a', 'b', 'c']);
    expect(readFileSync(inFolder('spool'), 'utf8')).not.toContain('\n\n');
  });

  it('tells "unreadable" from "empty"', () => {
    // A folder in the file's place fails both the read and the removal, with an error other than
    // "missing".
    mkdirSync(inFolder('spool'));
    expect(spoolAt('spool').readAll()).toBeNull();
    expect(spoolAt('spool').replaceAll([])).toBe(false);
    expect(existsSync(inFolder('spool'))).toBe(true);
  });

  it('goes on in memory when the disk refuses', () => {
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    const spool = spoolAt('missing', 'spool');
    spool.append([record('a')]);
    // From here on the disk would accept a write. The spool stays in memory all the same, so that
    // its records aren't split between two places.
    mkdirSync(inFolder('missing'));
    spool.append([record('b')]);
    expect([spool.inMemoryOnly, idsIn(spool)]).toEqual([true, ['a', 'b']]);
    // A rewrite stays in memory as well, which the empty folder shows.
    spool.replaceAll([record('b')]);
    expect([idsIn(spool), readdirSync(inFolder('missing'))]).toEqual([['b'], []]);
    expect(warn).toHaveBeenCalledExactlyOnceWith(
      'Analytics spool is not writable; queueing in memory for this session only',
      { error: expect.stringContaining('ENOENT') },
    );
  });
});
