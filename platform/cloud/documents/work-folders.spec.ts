import { existsSync, mkdirSync, mkdtempSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Visit } from '../http';
import { WorkFolders } from './work-folders';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }));
afterEach(() => void vi.useRealTimers());

it('keeps results for half an hour, but not what was fetched: a large folder would fill the disk', async () => {
  const folders = new WorkFolders(mkdtempSync(join(tmpdir(), 'work-folders-')), 'https://services.test/files');
  const folder = await folders.create();
  const files = ['fetched.pdf', 'left.pdf'].map((name) => ({ name, path: join(folder, name) }));
  for (const { path } of files) writeFileSync(path, '%PDF');
  const [fetched = ''] = folders.publish(folder, files);
  const response = Object.assign(new PassThrough(), { writeHead: () => undefined }).resume();
  await folders.download({ response, url: new URL(fetched) } as unknown as Visit);
  const left = () => files.map(({ path }) => existsSync(path));
  expect(left()).toEqual([true, true]);
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(left()).toEqual([false, true]));
  vi.advanceTimersByTime(30 * 60_000);
  await vi.waitFor(() => expect(existsSync(folder)).toBe(false));
  await folders.close();
});

it('forgets what was read in scans after half an hour', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const folders = new WorkFolders(mkdtempSync(join(tmpdir(), 'work-folders-')), 'https://services.test/files');
  await folders.create();
  mkdirSync(folders.readings);
  const [old, fresh] = ['old', 'fresh'].map((name) => join(folders.readings, name)) as [string, string];
  for (const path of [old, fresh]) writeFileSync(path, 'Margaret Ellison');
  const anHourAgo = Date.now() / 1000 - 3600;
  utimesSync(old, anHourAgo, anHourAgo);
  vi.advanceTimersByTime(30 * 60_000);
  await vi.waitFor(() => expect(existsSync(old)).toBe(false));
  expect(existsSync(fresh)).toBe(true);
  await folders.close();
  expect(existsSync(fresh)).toBe(false);
});

it('removes what a crash has left of documents', async () => {
  const root = mkdtempSync(join(tmpdir(), 'work-folders-'));
  const crashed = await new WorkFolders(root, 'https://services.test/files').create();
  writeFileSync(join(crashed, 'page.png'), 'Margaret Ellison');
  const next = new WorkFolders(root, 'https://services.test/files');
  await next.create();
  expect(existsSync(crashed)).toBe(false);
  await next.close();
});
