import { chmod, lstat, mkdir, mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { errorCode } from './error-message';

/** Where the runs' temporary files lie, unless somebody else has taken the name. */
export const tempFolder = (): string => join(tmpdir(), 'ostrel-orvend');

/**
 * Makes a folder that only this user can enter. In a folder where others may write, another user's folder or link may
 * already have the name; then the answer is a new folder with a longer name.
 */
export async function privateFolder(path: string, user = process.getuid?.()): Promise<string> {
  await mkdir(path, { mode: 0o700 }).catch((error: unknown) => {
    if (errorCode(error) !== 'EEXIST') throw error;
  });
  // Windows has a temporary folder for each person.
  if (user === undefined) return path;
  const found = await lstat(path);
  if (!found.isDirectory() || found.uid !== user) return mkdtemp(`${path}-`);
  if (found.mode & 0o077) await chmod(path, 0o700);
  return path;
}
