import { existsSync, mkdtempSync, writeFileSync } from 'node:fs';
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
