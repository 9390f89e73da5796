import { dirname, join, sep } from 'node:path';
import { statsOf } from './listing';
import { placeOf } from './place';

export interface DiskPlace {
  /** The folder, links followed. */
  folder: string;
  /** Where its disk begins: that folder or one above it. */
  start: string;
}

export async function diskOf(path: string): Promise<DiskPlace> {
  const { target: folder } = await placeOf(path);
  // With a separator at the end, the system also connects drives that it leaves alone until somebody enters them.
  const numberOf = async (place: string): Promise<number | undefined> => (await statsOf(join(place, sep)))?.dev;
  const disk = await numberOf(folder);
  if (disk === undefined) throw new Error('There is no such folder');
  let start = folder;
  while (dirname(start) !== start && (await numberOf(dirname(start))) === disk) start = dirname(start);
  return { folder, start };
}
