import { execFile } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { tmpdir } from 'node:os';
import { promisify } from 'node:util';
import * as z from 'zod';
import { ProgramError, missingProgram } from '../programs';
import type { Program } from '../programs';
import { works } from './isolation';
import { protectionMissing } from './protection-missing';

const execute = promisify(execFile);

/** A root folder with the system's programs and the request's temporary folder. */
const ENCLOSE = `set -e
root="$TMPDIR/root"
mkdir -p "$root"
mount -t tmpfs none "$root"
for place in /usr /opt /bin /sbin /lib /lib32 /lib64 /dev /proc /etc/alternatives /etc/fonts /etc/ghostscript /etc/ld.so.cache /etc/libreoffice /etc/localtime \\
  /var/lib/ghostscript /var/lib/libreoffice /var/cache/fontconfig; do
  if [ -L "$place" ]; then cp -P "$place" "$root$place"
  elif [ -d "$place" ]; then mkdir -p "$root$place"; mount --rbind "$place" "$root$place"
  elif [ -e "$place" ]; then : > "$root$place"; mount --bind "$place" "$root$place"
  fi
done
if [ -d /dev/shm ]; then mount -t tmpfs none "$root/dev/shm"; fi
mkdir -p "$root$TMPDIR" "$root/tmp"
mount --rbind "$TMPDIR" "$root$TMPDIR"
exec unshare --root="$root" "$@"`;
const START = ['unshare', '--user', '--map-root-user', '--mount', 'sh', '-c', ENCLOSE, 'sh'];
const NOT_FOUND = 127;
const MAX_OUTPUT = 16 * 1024 * 1024;
const OPTIONS = { maxBuffer: MAX_OUTPUT, env: { ...process.env, TMPDIR: tmpdir() } };

const FAILURE = z.object({ code: z.union([z.number(), z.string()]).nullish(), stdout: z.string(), stderr: z.string() });

/** Runs a program that documents can tell to open files, where it finds none of this machine's. */
export const runEnclosed = (program: Program, args: string[]): Promise<string> => startEnclosed(program, args).ended;

/** The same for one that is told what to do while it runs. */
export function startEnclosed(program: Program, args: string[]): { child: ChildProcess; ended: Promise<string> } {
  const [command = '', ...start] = START;
  const running = execute(command, [...start, program, ...args], OPTIONS);
  const ended = running.then(
    ({ stdout, stderr }) => stdout + stderr,
    async (error: unknown) => {
      if (!(await works(START))) throw await protectionMissing();
      const { code, stdout, stderr } = FAILURE.parse(error);
      if (code === NOT_FOUND) throw missingProgram(program);
      throw new ProgramError(program, code ?? 'a signal', stdout + stderr);
    },
  );
  return { child: running.child, ended };
}
