import { execFile } from 'node:child_process';
import { tmpdir } from 'node:os';
import { promisify } from 'node:util';
import * as z from 'zod';
import { ProgramError, runProgram } from '../methods/programs';
import type { Program } from '../methods/programs';

const execute = promisify(execFile);

/** A root folder with the system's programs and the request's temporary folder. */
const ENCLOSE = `set -e
root="$TMPDIR/root"
mkdir -p "$root"
mount -t tmpfs none "$root"
for place in /usr /opt /bin /sbin /lib /lib32 /lib64 /dev /proc /etc/alternatives /etc/fonts /etc/ghostscript /etc/ld.so.cache /etc/libreoffice \\
  /var/lib/ghostscript /var/lib/libreoffice /var/cache/fontconfig; do
  if [ -L "$place" ]; then cp -P "$place" "$root$place"
  elif [ -d "$place" ]; then mkdir -p "$root$place"; mount --rbind "$place" "$root$place"
  elif [ -e "$place" ]; then : > "$root$place"; mount --bind "$place" "$root$place"
  fi
done
mkdir -p "$root$TMPDIR"
mount --rbind "$TMPDIR" "$root$TMPDIR"
exec chroot "$root" "$@"`;
const START = ['--user', '--map-root-user', '--mount', 'sh', '-c', ENCLOSE, 'sh'];
const NOT_FOUND = 127;
const MAX_OUTPUT = 16 * 1024 * 1024;
const OPTIONS = { maxBuffer: MAX_OUTPUT, env: { ...process.env, TMPDIR: tmpdir() } };

const FAILURE = z.object({ code: z.union([z.number(), z.string()]).nullish(), stdout: z.string(), stderr: z.string() });

let possible: Promise<boolean> | undefined;

/**
 * Runs a program that documents can tell to open files, where it finds none of this machine's. Some systems don't allow
 * that; there the program's own settings have to do.
 */
export async function runEnclosed(program: Program, args: string[]): Promise<string> {
  possible ??= execute('unshare', [...START, 'true'], OPTIONS).then(
    () => true,
    () => false,
  );
  if (!(await possible)) return runProgram(program, args);
  try {
    const { stdout, stderr } = await execute('unshare', [...START, program, ...args], OPTIONS);
    return stdout + stderr;
  } catch (error) {
    const { code, stdout, stderr } = FAILURE.parse(error);
    // The program isn't in the enclosure's folders: it is installed elsewhere, or not at all.
    if (code === NOT_FOUND) return runProgram(program, args);
    throw new ProgramError(program, code ?? 'a signal', stdout + stderr);
  }
}
