import { chmod, lstat, mkdir, mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { errorCode } from './error-message';

/** Where the runs' temporary files lie, unless somebody else has taken the name. */
export const tempFolder = (): string => join(tmpdir(), 'ostrel-orvend');

/**
 * Makes a folder that only this user can enter. In a folder where others may write, another user's folder or link may
 * already have the name; then the user's number follows it, so that the next launch finds what this one leaves behind.
 */
export async function privateFolder(path: string, user = process.getuid?.()): Promise<string> {
  for (const name of [path, `${path}-${user}`]) if (await isPrivate(name, user)) return name;
  return mkdtemp(`${path}-`);
}

async function isPrivate(path: string, user: number | undefined): Promise<boolean> {
  await mkdir(path, { mode: 0o700 }).catch((error: unknown) => {
    if (errorCode(error) !== 'EEXIST') throw error;
  });
  // Windows has a temporary folder for each person.
  if (user === undefined) return true;
  const found = await lstat(path);
  if (!found.isDirectory() || found.uid !== user) return false;
  if (found.mode & 0o077) await chmod(path, 0o700);
  return true;
}
