/*
 * The first test claims a scheme for real in temporary folders, opens an address with the system's
 * `xdg-open`, and reads from a file what the started program received. It needs the desktop
 * command line tools, since `claimUrlScheme` throws when one of them fails. The second test only
 * compares text that `desktopEntry` builds.
 */
import { execFile } from 'node:child_process';
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { claimUrlScheme, desktopEntry } from './url-scheme';

const root = mkdtempSync(join(tmpdir(), 'url-scheme-'));
afterEach(() => vi.unstubAllEnvs());
afterAll(() => {
  rmSync(root, { recursive: true });
});

it('makes the system start the command with the address that was opened', async () => {
  vi.stubEnv('XDG_DATA_HOME', join(root, 'data'));
  vi.stubEnv('XDG_CONFIG_HOME', join(root, 'config'));
  vi.stubEnv('XDG_CURRENT_DESKTOP', '');
  // `xdg-open` hands links to programs only when a display seems to exist; on a real one it asks the desktop instead.
  vi.stubEnv('DISPLAY', ':none');
  const program = join(root, 'a program');
  // `printf` repeats its format for each argument, so the bars show where arguments end: `a b` and
  // `c` give `a b|c|`.
  writeFileSync(program, `#!/bin/sh\nprintf '%s|' "$@" > '${root}/opened'\n`);
  chmodSync(program, 0o755);

  const claim = { id: 'orvend-test', name: 'Test', icon: '/icon.png', windowName: 'test' };
  await claimUrlScheme({ ...claim, scheme: 'orvend-test', command: [program, '/My "50%" $Übung’s/it\'s main.js'] });
  expect(readFileSync(join(root, 'data/applications/mimeinfo.cache'), 'utf8')).toContain(
    'x-scheme-handler/orvend-test=orvend-test.desktop',
  );
  // `%20` and `$(id)` must arrive unchanged, so neither decoding nor a shell's expansion on the
  // way goes unnoticed.
  const address = 'orvend-test://auth/callback?code=a%20b&state=$(id)';
  await promisify(execFile)('xdg-open', [address]);
  expect(readFileSync(join(root, 'opened'), 'utf8')).toBe(`/My "50%" $Übung’s/it's main.js|${address}|`);
});

it('quotes what a desktop entry would read in another way', () => {
  const command = ['/opt/My "50%" $App\\x', 'plain'];
  const entry = desktopEntry({ scheme: 's', command, id: 'i', name: 'n', icon: '/i', windowName: 'w' });
  // Without the escapes of this literal, `"` has become `\\"`, `%` has become `%%`, and one
  // backslash has become four.
  expect(entry).toContain('Exec="/opt/My \\\\"50%%\\\\" \\\\$App\\\\\\\\x" plain %u\n');
});
