/*
 * Checks how the identifier is minted, stored, read again and replaced, using real files in a
 * temporary folder. The logger's warnings are recorded throughout, because they tell a replaced
 * identifier from one that could not be stored. They are cleared before each test.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { useTempFolder } from '../testing/temp-folder';
import { getInstallId, installedAtFrom, uuidV7 } from './install-id';

const inFolder = useTempFolder();
/**
 * The third group starts with 4, not 7: a valid identifier, but one that holds no instant.
 */
const FORMER_ID = 'c0edabd3-6191-4506-8932-d09d3f4190e1';
const warn = vi.spyOn(logger, 'warn').mockReturnValue();
const warnings = () => warn.mock.calls.map(([message]) => message);
beforeEach(() => void warn.mockClear());

describe('the installation identifier', () => {
  it('is minted once and tells when', () => {
    const before = Date.now();
    const id = getInstallId(inFolder());
    expect(installedAtFrom(id)).toBeGreaterThanOrEqual(before);
    expect(installedAtFrom(id)).toBeLessThanOrEqual(Date.now());
    expect(readFileSync(inFolder('install-id'), 'utf8')).toBe(`${id}\n`);
    expect([getInstallId(inFolder()), warnings()]).toEqual([id, []]);
  });

  it('of an earlier build is kept as it is', () => {
    writeFileSync(inFolder('install-id'), `  ${FORMER_ID} \n`);
    expect(getInstallId(inFolder())).toBe(FORMER_ID);
    // The spaces are still there, so the file was read and not rewritten.
    expect(readFileSync(inFolder('install-id'), 'utf8')).toBe(`  ${FORMER_ID} \n`);
    expect(installedAtFrom(FORMER_ID)).toBeNull();
  });

  // Only lower-case digits in full groups pass; the last text has seven in its first group instead
  // of eight.
  it.each(['', 'not-a-uuid', FORMER_ID.toUpperCase(), FORMER_ID.slice(1)])('replaces "%s"', (text) => {
    writeFileSync(inFolder('install-id'), text);
    const id = getInstallId(inFolder());
    expect(readFileSync(inFolder('install-id'), 'utf8')).toBe(`${id}\n`);
    expect(warnings()).toEqual(['Install id file is unreadable or malformed — minting a new one']);
    expect(existsSync(inFolder('install-id.bak'))).toBe(false);
  });

  it('serves one launch when the disk refuses, and what stands there stays', () => {
    // In the first round a folder stands in the file's place, so reading fails and nothing is
    // written. In the second the file is merely missing, and it is the write that fails.
    mkdirSync(inFolder('install-id'));
    for (const folder of [inFolder(), inFolder('missing')]) {
      expect(installedAtFrom(getInstallId(folder))).not.toBeNull();
      expect(warnings()).toEqual(['Could not persist install id — analytics identity is session-only']);
      warn.mockClear();
    }
    expect([existsSync(inFolder('install-id')), existsSync(inFolder('missing'))]).toEqual([true, false]);
  });

  it('sorts by its instant and is never the same twice', () => {
    // Instant 1 is padded to twelve hex digits, 000000000001, which are split after the eighth.
    expect(uuidV7(1)).toMatch(/^00000000-0001-7[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
    const instant = Date.parse('2026-05-17T09:30:12.345Z');
    // Given out of order, so that sorting has work to do. The fixed width makes the order of the
    // text that of the instants.
    const ids = [3000, 1000, 2000].map((later) => uuidV7(instant + later));
    expect(ids.toSorted().map(installedAtFrom)).toEqual([1000, 2000, 3000].map((later) => instant + later));
    expect(new Set(Array.from({ length: 50 }, () => uuidV7(instant))).size).toBe(50);
  });
});
