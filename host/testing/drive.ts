import { looksFromHere } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { isWithin } from '../files/path-guard';

/** Looks at this disk as if a drive began at a folder; without the drive, another folder has that name. */
export const withDriveAt = (start: string, isThere: () => boolean): Looks => ({
  ...looksFromHere,
  entry: async (path) => {
    const found = await looksFromHere.entry(path);
    return found && { ...found, identity: `${found.identity} ${isThere() && isWithin(path, start)}` };
  },
  disk: (folder) => Promise.resolve({ folder, start: isThere() && isWithin(folder, start) ? start : '/' }),
});
