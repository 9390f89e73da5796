/*
 * Writes account lists in the format of /etc/passwd to a temporary folder and checks for which
 * user privateDrawing returns its variable.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { privateDrawing } from './private-drawing';

/**
 * None of these counts as another person: 0 and 33 lie below 1000, and 1003 has nologin as its
 * shell.
 */
const SERVICES = 'root:x:0:0::/root:/bin/bash\nweb:x:33:33::/var/www:/bin/sh\nbuild:x:1003:1003::/:/usr/sbin/nologin\n';
const ANNA = 'anna:x:1000:1000:Anna:/home/anna:/bin/bash\n';
const BERT = 'bert:x:1001:1001::/home/bert:/bin/zsh\n';

// The number 70001 is in no list, so its owner isn't taken to be alone.
it.each([
  ['is alone', SERVICES + ANNA, 1000, false],
  ['shares the computer', SERVICES + ANNA + BERT, 1000, true],
  ['has an account of the company', SERVICES, 70_001, true],
  ['is root', SERVICES + ANNA, 0, false],
])('draws a window out of others’ sight, at its price: who %s', async (_, accounts, own, isPrivate) => {
  const folder = mkdtempSync(join(tmpdir(), 'accounts-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'passwd'), accounts);
  expect(await privateDrawing(own, join(folder, 'passwd'))).toEqual(isPrivate ? { QT_X11_NO_MITSHM: '1' } : {});
});
