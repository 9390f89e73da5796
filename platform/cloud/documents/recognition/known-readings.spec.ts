import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Picture } from '../pdfium';
import { READINGS, readOnce } from './known-readings';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'readings-'));
  // readOnce looks this variable up at each call, so a test can change it midway; without it
  // nothing would be kept.
  vi.stubEnv(READINGS, folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const picture = (...data: number[]): Picture => ({
  ...{ data: Buffer.from(data), width: data.length, height: 1, stride: data.length, channels: 1 },
});
const word = { x0: 1, y0: 2, x1: 30, y1: 12, text: 'Müller', confidence: 91.5, line: '1 1 1' };
/**
 * The bytes 0 and 255 would not all survive as plain text, so equality also proves the way through
 * base64.
 */
const reading = { words: [[word]], document: Buffer.from([37, 80, 0, 255]) };

it('reads a picture once, but anew in another way and wherever a pixel differs', async () => {
  const read = vi.fn(() => Promise.resolve(reading));
  expect(await readOnce([picture(1, 2)], ['columns'], read)).toEqual(reading);
  expect(await readOnce([picture(1, 2)], ['columns'], read)).toEqual(reading);
  expect(read).toHaveBeenCalledTimes(1);
  // Other requests see the same folder.
  for (const name of readdirSync(folder)) expect(readFileSync(join(folder, name), 'utf8')).not.toContain('Müller');
  await readOnce([picture(1, 2)], ['line'], read);
  await readOnce([picture(1, 3)], ['columns'], read);
  expect(read).toHaveBeenCalledTimes(3);
});

it('reads again what was kept in part only, and where nothing can be kept', async () => {
  const read = vi.fn(() => Promise.resolve(reading));
  await readOnce([picture(1)], [], read);
  // Whatever fails in opening a kept reading leads to a new one, which then replaces the broken
  // file.
  for (const name of readdirSync(folder)) writeFileSync(join(folder, name), '{"words":[[');
  expect(await readOnce([picture(1)], [], read)).toEqual(reading);
  // A folder beneath a file can't be made, so keeping fails, and the reading must be returned all
  // the same.
  vi.stubEnv(READINGS, join(folder, readdirSync(folder)[0]!, 'none'));
  expect(await readOnce([picture(1)], [], read)).toEqual(reading);
  expect(read).toHaveBeenCalledTimes(3);
});

it('leaves no part of what it could not keep: on a full disk the results need that room', async () => {
  const read = vi.fn(() => Promise.resolve(reading));
  await readOnce([picture(1)], [], read);
  const names = readdirSync(folder);
  for (const path of names.map((name) => join(folder, name))) {
    rmSync(path);
    // With a directory in its place, the kept file can be neither read nor renamed to; the
    // unfinished one, already written beside it, has to be removed again.
    mkdirSync(path);
  }
  expect(await readOnce([picture(1)], [], read)).toEqual(reading);
  expect(readdirSync(folder)).toEqual(names);
});
