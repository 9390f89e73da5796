import { stat } from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import { nullIfGone } from '../tools/error-message';
import { inTime } from './patience';
import { placeOf } from './place';

export interface DiskPlace {
  /** The path, links followed. */
  folder: string;
  /** Where the disk begins on which it lies, or would lie: that folder or one above it. */
  start: string;
}

/** GNOME shows all shares in the network as folders of one disk. */
const SHARES = 'gvfs';

export async function diskOf(path: string): Promise<DiskPlace> {
  const { target: folder } = await placeOf(path);
  // With a separator at the end, the system also connects drives that it leaves alone until somebody enters them.
  const numberOf = async (place: string): Promise<number | undefined> =>
    (await inTime(stat(join(place, sep))).catch(nullIfGone))?.dev;
  let start = folder;
  let disk = await numberOf(start);
  while (disk === undefined) {
    start = dirname(start);
    disk = await numberOf(start);
  }
  for (;;) {
    const above = dirname(start);
    if (above === start || basename(above) === SHARES || (await numberOf(above)) !== disk) return { folder, start };
    start = above;
  }
}
