import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * Starts a command without network and the shared memory of other programs, in a process namespace of its own, in which
 * everything ends with the first process. Whoever starts it is an ordinary user inside, since Chromium can't shut
 * itself off for root.
 */
const ALONE = [
  ...['unshare', '--user', '--map-user=1000', '--map-group=1000', '--net', '--ipc'],
  ...['--pid', '--fork', '--kill-child'],
];
/** Hides the names of all other processes too. A container doesn't allow that. */
const UNSEEING = [...ALONE, '--mount-proc'];

let known: string[] | undefined;

/** What a command is started through to reach no network and no other process; undefined if the system forbids it. */
export async function isolation(): Promise<string[] | undefined> {
  if (!known && (await works(UNSEEING))) known = UNSEEING;
  if (!known && (await works(ALONE))) known = ALONE;
  return known;
}

export const works = ([command = '', ...args]: string[]): Promise<boolean> =>
  promisify(execFile)(command, [...args, 'true']).then(
    () => true,
    () => false,
  );
