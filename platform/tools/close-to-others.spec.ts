import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { closeToOthers } from './close-to-others';

let root: string;
beforeEach(() => (root = mkdtempSync(join(tmpdir(), 'close-'))));
afterEach(() => rmSync(root, { recursive: true, force: true }));

it('leaves a new and an existing folder to one person', () => {
  const [made, open] = [join(root, 'a', 'b'), join(root, 'open')];
  mkdirSync(open);
  chmodSync(open, 0o775);
  writeFileSync(join(open, 'settings.json'), 'kept');
  for (const folder of [made, open]) {
    closeToOthers(folder);
    expect(statSync(folder).mode & 0o777).toBe(0o700);
  }
  expect(readFileSync(join(open, 'settings.json'), 'utf8')).toBe('kept');
  // Here the path leads through a file, so the folder can't be made.
  expect(() => closeToOthers(join(open, 'settings.json', 'in it'))).not.toThrow();
});
