import { chmodSync, existsSync, mkdirSync, statSync } from 'node:fs';

/**
 * Makes a folder, or takes an existing one, and closes it to other users of this computer. Answers whether it is closed:
 * some disks keep no permissions.
 */
export function closeToOthers(folder: string): boolean {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (statSync(folder).mode & 0o077) chmodSync(folder, 0o700);
  } catch {
    // Where there is no folder, writing into it fails with a clear message.
  }
  // Windows has no such permissions: folders below a person's own are theirs.
  return !process.getuid || !existsSync(folder) || (statSync(folder).mode & 0o077) === 0;
}
