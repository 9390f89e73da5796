import { chmodSync, mkdirSync } from 'node:fs';

/** Makes a folder, or takes an existing one, and closes it to other users of this computer if the disk allows that. */
export function closeToOthers(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    chmodSync(folder, 0o700);
  } catch {
    // Ignored, since writing into the folder then fails with a clear message.
  }
}
