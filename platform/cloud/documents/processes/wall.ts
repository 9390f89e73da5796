import { execFile } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';

/** The application's own package. */
const LIBRARY = '@orvend/paxlin';

const readable = (place: string): string[] => ['--ro-bind-try', place, place];

/** What lies over a part of /proc, beside the two that ordinary computers have there. */
const COVERED = /^(\S+ ){4}\/proc\/(?!sys\/fs\/binfmt_misc |fs\/nfsd )/m;

/** Where something does, as in a container, the system allows no other /proc: the names of all processes stay visible. */
const processes = (): string[] =>
  COVERED.test(readFileSync('/proc/self/mountinfo', 'utf8')) ? ['--bind', '/proc', '/proc'] : ['--proc', '/proc'];

const wall = (): string[] => [
  ...['bwrap', '--unshare-all', '--die-with-parent', '--as-pid-1'],
  // Chromium can't shut itself off for root.
  ...['--unshare-user', '--uid', '1000', '--gid', '1000'],
  ...['/usr', '/opt', '/etc/alternatives', '/etc/ld.so.cache', '/etc/localtime'].flatMap(readable),
  ...['/etc/chromium', '/etc/chromium.d', '/etc/fonts', '/etc/ghostscript', '/etc/libreoffice'].flatMap(readable),
  ...['/var/cache/fontconfig', '/var/lib/ghostscript', '/var/lib/libreoffice'].flatMap(readable),
  ...['bin', 'lib', 'lib64', 'sbin'].flatMap((name) => ['--symlink', `usr/${name}`, `/${name}`]),
  // Root could change the system's settings there.
  ...['--dev', '/dev', ...processes(), '--ro-bind', '/proc/sys', '/proc/sys'],
];

/**
 * What a program of the application is started through. It finds the system and the application, both read-only, and
 * the request's folders, `temporary` as /tmp; no other file, no other process and no network, whatever it starts.
 */
export function wallFor(program: string, temporary: string, folders: readonly string[]): string[] {
  const packages = createRequire(program).resolve.paths(LIBRARY) ?? [];
  // It lies elsewhere, and only a link to it among the packages.
  const library = packages.map((folder) => join(folder, LIBRARY)).find(existsSync);
  const application = library ? [join(library, '../..'), realpathSync(library)] : [];
  return [
    // First, since the application may lie below /tmp as well.
    ...[...wall(), '--bind', temporary, '/tmp', '--chdir', '/tmp'],
    ...[process.execPath, dirname(program), ...application].flatMap(readable),
    ...folders.flatMap((folder) => ['--bind', folder, folder]),
  ];
}

/** Whether the system allows it now. */
export function wallStands(): Promise<boolean> {
  const [command = '', ...args] = wall();
  return promisify(execFile)(command, [...args, 'true']).then(
    () => true,
    () => false,
  );
}

const ROUND_MS = 10;

/** With the first process inside, the system ends all others, and only then the one that was started. */
export async function endAllIn(child: ChildProcess): Promise<void> {
  while (child.pid && child.exitCode === null && child.signalCode === null) {
    try {
      const inside = await readFile(`/proc/${child.pid}/task/${child.pid}/children`, 'utf8');
      for (const pid of inside.split(' ').filter(Boolean)) process.kill(Number(pid), 'SIGKILL');
    } catch {
      // It has just ended, or does so with this one.
      child.kill('SIGKILL');
    }
    await wait(ROUND_MS);
  }
}
