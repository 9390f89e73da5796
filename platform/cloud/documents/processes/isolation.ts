import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const WITHOUT_NETWORK = ['unshare', '--user', '--map-current-user', '--net'];
/** Starts a command in a process namespace of its own, in which everything ends with the first process. */
const ALONE = [...WITHOUT_NETWORK, '--pid', '--fork', '--kill-child', '--mount-proc'];

let known: Promise<string[]> | undefined;

/**
 * What a command is started through to reach no network and no other process. Some systems allow a part of this or
 * nothing; there the programs' own settings have to keep documents from reaching out.
 */
export function isolation(): Promise<string[]> {
  known ??= works(ALONE).then(async (isPossible) => {
    if (isPossible) return ALONE;
    return (await works(WITHOUT_NETWORK)) ? WITHOUT_NETWORK : [];
  });
  return known;
}

const works = ([command = '', ...args]: string[]): Promise<boolean> =>
  promisify(execFile)(command, [...args, 'true']).then(
    () => true,
    () => false,
  );
