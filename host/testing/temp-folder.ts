import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach } from 'vitest';

/** Makes a new folder for each test and removes it afterwards; the answered function gives paths in that folder. */
export function useTempFolder(): (...names: string[]) => string {
  let folder = '';
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'orvend-test-'));
  });
  // An unfinished write may add a file meanwhile. `rm` then tries again; `rmSync` would block that write as well.
  afterEach(() => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 }));
  return (...names) => join(folder, ...names);
}
