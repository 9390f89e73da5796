import { chmodSync, mkdirSync } from 'node:fs';

/** Makes a folder, or takes the one that is there, and lets nobody else on this computer in, as far as its disk can. */
export function closeToOthers(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    chmodSync(folder, 0o700);
  } catch {
    // Whoever writes there says what is wrong.
  }
}
