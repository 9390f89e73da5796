import type { FoldersOfWatch, WatchFolderConfig } from '@orvend/bridge-contract';
import { realFolder } from '../files/folder-checks';
import type { Looks } from '../folder-looks';

/**
 * The names of the workflows that bring a workflow's results back to the folder that they come from, or null when they
 * don't come back; none when they never leave it. Only watches count that were saved before: of workflows that feed each
 * other, all but the last one go on.
 */
export async function wayBack(
  { id, watchPath, destPath }: FoldersOfWatch,
  watches: readonly WatchFolderConfig[],
  looks: Looks,
): Promise<string[] | null> {
  const own = watches.find((watch) => watch.id === id && watch.watchPath === watchPath && watch.destPath === destPath);
  const isBefore = (other: WatchFolderConfig): boolean =>
    !own?.enabled ||
    other.createdAt < own.createdAt ||
    (other.createdAt === own.createdAt && watches.indexOf(other) < watches.indexOf(own));
  const others = watches.filter((other) => other.enabled && other.id !== id && isBefore(other));
  const placeOf = (folder: string): Promise<string> => realFolder(looks, folder);
  const [start, end, ...ways] = await Promise.all([
    placeOf(destPath),
    placeOf(watchPath),
    ...others.map(async (other) => ({
      name: other.workflowName,
      from: await placeOf(other.watchPath),
      to: other.destPath && (await placeOf(other.destPath)),
    })),
  ]);

  if (start === end) return [];
  const ahead = [{ folder: start, names: [] as string[] }];
  const reached = new Set([start]);
  for (const { folder, names } of ahead) {
    for (const { name, from, to } of ways) {
      if (from !== folder || reached.has(to)) continue;
      if (to === end) return [...names, name];
      reached.add(to);
      ahead.push({ folder: to, names: [...names, name] });
    }
  }
  return null;
}
