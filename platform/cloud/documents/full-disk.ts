import { statfs } from 'node:fs/promises';
import { Problem } from '../http';
import { hasCode } from '../system-error';
import { refusal } from './errors';

/** With less room hardly any document gets done; a program that fails may have given back some of it. */
const LEAST_BYTES = 16 * 1024 * 1024;
/** What the service says of a failure that nothing explains. */
const UNEXPLAINED = ['DocumentFailed', 'EngineStopped'];

/** Whether the system says so, also of the room that a person is given. */
export const saysFull = (error: unknown): boolean => hasCode(error, 'ENOSPC') || hasCode(error, 'EDQUOT');

/**
 * The reason of a failure, which is a full disk where that is likelier than a damaged document: programs fail on it in
 * many ways, and hardly one says why. Has to be asked before anything in the folders is removed.
 */
export async function reasonOf(error: unknown, ...folders: readonly string[]): Promise<unknown> {
  if (error instanceof Problem && !UNEXPLAINED.includes(error.body.type)) return error;
  const disks = await Promise.all(folders.map((folder) => statfs(folder).catch(() => undefined)));
  const isFull = saysFull(error) || disks.some((disk) => disk && disk.bavail * disk.bsize < LEAST_BYTES);
  return isFull ? refusal(507, 'DiskFull', 'No room left', 'The disk that the service works on is full.') : error;
}
