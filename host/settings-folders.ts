import { keepBaseline } from './folder-watcher';
import { isFilledText, isRecord, isText } from './shapes';

type Fields = Readonly<Record<string, unknown>>;
interface Guard {
  allows(path: unknown): boolean;
}

const RUN_FOLDERS = ['sourceFolder', 'destFolder'];
const WATCH_FOLDERS = ['watchPath', 'destPath'];

/**
 * Folders in the settings open them to the page, so a save by the page can't bring in new ones: a folder that isn't
 * allowed yet gives way to the stored one, or to none. Everything else is saved as it came.
 */
export function confineSettingsFolders(
  partial: Fields,
  stored: { get(key: 'sourceFolder' | 'destFolder' | 'savedWorkflows' | 'watchFolders'): unknown },
  guard: Guard,
): Record<string, unknown> {
  const top = { sourceFolder: stored.get('sourceFolder'), destFolder: stored.get('destFolder') };
  const confined: Record<string, unknown> = { ...confine(partial, top, RUN_FOLDERS, guard) };
  if (Array.isArray(partial['savedWorkflows'])) {
    const known = entriesById(stored.get('savedWorkflows'));
    confined['savedWorkflows'] = partial['savedWorkflows'].map((entry: unknown) =>
      isRecord(entry) ? confine(entry, known.get(entry['id']) ?? {}, RUN_FOLDERS, guard) : entry,
    );
  }
  if (Array.isArray(partial['watchFolders'])) {
    const known = entriesById(stored.get('watchFolders'));
    confined['watchFolders'] = partial['watchFolders'].map((entry: unknown) => {
      if (!isRecord(entry)) return entry;
      const before = known.get(entry['id']) ?? {};
      return keepBaseline(confine(entry, before, WATCH_FOLDERS, guard), before);
    });
  }
  return confined;
}

function confine(entry: Fields, stored: Fields, names: readonly string[], guard: Guard): Fields {
  // A stored folder is not asked about again: the page sends whole lists with every change of one entry.
  const refused = names.filter(
    (name) => isFilledText(entry[name]) && entry[name] !== stored[name] && !guard.allows(entry[name]),
  );
  if (refused.length === 0) return entry;
  return { ...entry, ...Object.fromEntries(refused.map((name) => [name, isText(stored[name]) ? stored[name] : ''])) };
}

const entriesById = (list: unknown): Map<unknown, Fields> =>
  new Map((Array.isArray(list) ? list : []).filter(isRecord).map((entry) => [entry['id'], entry]));
