import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach } from 'vitest';

/** A real folder for each test, gone afterwards; answers paths inside it. */
export function useTempFolder(): (...names: string[]) => string {
  let folder = '';
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'orvend-test-'));
  });
  // A write that is still under way may put a file back, and a busy disk takes its time.
  afterEach(() => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 }), 60_000);
  return (...names) => join(folder, ...names);
}
