import { basename, join } from 'node:path';
import { inTime } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { PATIENCE_MS } from './missed-files';
import type { SeenFiles } from './seen-files';

/**
 * What was seen in a watched folder, by its paths in `folder`, if that is the same folder under another name. It has to
 * hold all of it, since the system gives the identity of a deleted folder to another one. Otherwise null.
 */
export async function seenUnderNewName(
  identity: string | null,
  seen: SeenFiles | undefined,
  folder: string,
  looks: Looks,
): Promise<string[] | null> {
  const baseline = [...(seen?.baseline ?? [])];
  if (identity === null || baseline.length === 0) return null;
  try {
    const found = await inTime(looks.entry(folder), PATIENCE_MS);
    if (found?.identity !== identity) return null;
    const files = new Set(await inTime(looks.documents(folder), PATIENCE_MS));
    const moved = baseline.map((file) => join(folder, basename(file)));
    return moved.every((file) => files.has(file)) ? moved : null;
  } catch {
    return null;
  }
}
