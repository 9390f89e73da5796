import { constants } from 'node:fs';
import { access, readdir } from 'node:fs/promises';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { quotedForShell } from './commands';

const { R_OK, W_OK, X_OK } = constants;

/**
 * Fails when this user may not read what the application has stored. A start would take that for damaged, and begin with
 * nothing.
 */
export async function checkRights(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(unlessDenied([]));
  for (const entry of entries) {
    const rights = entry.isDirectory() ? R_OK | W_OK | X_OK : R_OK;
    await access(join(folder, entry.name), rights).catch(unlessDenied(undefined));
  }
}

/** A missing folder, or a link that leads nowhere, is no question of rights. */
const unlessDenied =
  <Value>(otherwise: Value) =>
  (error: unknown): Value => {
    if (codeOf(error) === 'EACCES') throw error;
    return otherwise;
  };

const codeOf = (error: unknown): unknown => (error instanceof Error && 'code' in error ? error.code : undefined);

function fileIn(error: unknown, folder: string): string {
  const path = error instanceof Error && 'path' in error ? String(error.path) : folder;
  return path.startsWith(join(folder, '/')) ? ` (${path.slice(folder.length + 1)})` : '';
}

/** Why the application can't use the folder for its own data, and what somebody can do about it. */
export function folderProblem(error: unknown, folder: string): string {
  switch (codeOf(error)) {
    // Also when a single file in it does: after a start as root, or when somebody else has copied it there.
    case 'EACCES':
    case 'EPERM':
      return (
        `Its folder for settings belongs to another user, at least in part${fileIn(error, folder)}. ` +
        `To get it back, type in a terminal: ` +
        `sudo chown -R ${userInfo().uid} ${quotedForShell(folder)}`
      );
    case 'EROFS':
      return `The disk with its settings can't be written to: ${folder}`;
    case 'ENOSPC':
    case 'EDQUOT':
      return `The disk with its settings is full: ${folder}`;
    default:
      return error instanceof Error ? error.message : String(error);
  }
}
