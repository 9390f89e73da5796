import { oneAfterAnother } from '@orvend/platform-tools';
import * as z from 'zod';
import type { SettingsStore } from '../settings-store';

type Fields = Readonly<Record<string, unknown>>;

/** The settings that name folders. */
export interface FolderSettings {
  get(key: 'sourceFolder' | 'destFolder' | 'savedWorkflows'): unknown;
}

const folder = z.string().catch('');
/** Folders are empty where none is chosen. */
const runFolders = z.object({ sourceFolder: folder, destFolder: folder }).catch({ sourceFolder: '', destFolder: '' });
const workflowList = z.array(z.unknown()).catch([]);
const workflow = z.looseObject({ id: z.unknown() });

/**
 * Saves settings for the page. Folders named in the settings are open to the page, so the page must not add new ones
 * itself: a folder that isn't open yet is replaced by the stored one, or by none. Watches are saved by other requests.
 */
export function savingForPage(
  settings: FolderSettings & Pick<SettingsStore, 'setAll'>,
  guard: { allows(path: string): Promise<boolean>; knows(path: string): boolean },
): (sent: Fields) => Promise<void> {
  const inTurn = oneAfterAnother();
  let waiting = 0;
  return async (changes) => {
    const sent = Object.fromEntries(Object.entries(changes).filter(([key]) => key !== 'watchFolders'));
    // The page sends whole lists with every change, so folders that are known already aren't checked again.
    const newFolders = (): Set<string> => {
      const known = new Set(foldersNamedBy(settings));
      return new Set(foldersIn(sent).filter((path) => !known.has(path) && !guard.knows(path)));
    };
    const save = (refused: ReadonlySet<string>): Promise<void> =>
      settings.setAll(refused.size === 0 ? sent : withoutFolders(sent, storedIn(settings), refused));
    // Saves at once when there is nothing to check, since the application may be about to quit.
    if (waiting === 0 && newFolders().size === 0) return save(new Set());

    // Saves wait for each other, since a later one contains newer lists and must be written last.
    waiting++;
    return inTurn(async () => {
      const refused = newFolders();
      for (const path of refused) if (await guard.allows(path)) refused.delete(path);
      await save(refused);
    }).finally(() => waiting--);
  };
}

const storedIn = (settings: FolderSettings): Fields => ({
  sourceFolder: settings.get('sourceFolder'),
  destFolder: settings.get('destFolder'),
  savedWorkflows: settings.get('savedWorkflows'),
});

export const foldersNamedBy = (settings: FolderSettings): string[] => foldersIn(storedIn(settings));

const foldersIn = (record: Fields): string[] =>
  [record, ...workflowList.parse(record['savedWorkflows'])]
    .flatMap((entry) => Object.values(runFolders.parse(entry)))
    .filter((path) => path !== '');

function withoutFolders(sent: Fields, stored: Fields, refused: ReadonlySet<string>): Fields {
  const confined = withoutOwnFolders(sent, stored, refused);
  if (!Array.isArray(sent['savedWorkflows'])) return confined;
  const before = new Map(
    workflowList.parse(stored['savedWorkflows']).map((entry) => [workflow.safeParse(entry).data?.id, entry]),
  );
  const savedWorkflows = workflowList.parse(sent['savedWorkflows']).map((entry) => {
    const { data } = workflow.safeParse(entry);
    return data ? withoutOwnFolders(data, before.get(data.id), refused) : entry;
  });
  return { ...confined, savedWorkflows };
}

function withoutOwnFolders(sent: Fields, stored: unknown, refused: ReadonlySet<string>): Fields {
  const folders = runFolders.parse(sent);
  const former = runFolders.parse(stored);
  return {
    ...sent,
    ...(refused.has(folders.sourceFolder) && { sourceFolder: former.sourceFolder }),
    ...(refused.has(folders.destFolder) && { destFolder: former.destFolder }),
  };
}
