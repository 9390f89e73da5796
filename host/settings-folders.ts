import { oneAfterAnother } from '@orvend/platform-tools';
import * as z from 'zod';
import type { PathGuard } from './path-guard';
import type { SettingsStore } from './settings-store';

type Fields = Readonly<Record<string, unknown>>;

/** The settings that name folders. */
export interface FolderSettings {
  get(key: 'sourceFolder' | 'destFolder' | 'savedWorkflows'): unknown;
}

const folder = z.string().catch('');
/** Empty where none is chosen. */
const runFolders = z.object({ sourceFolder: folder, destFolder: folder }).catch({ sourceFolder: '', destFolder: '' });
const workflowList = z.array(z.unknown()).catch([]);
const workflow = z.looseObject({ id: z.unknown() });

/**
 * Saves settings for the page. Folders in the settings open them to the page, so it can't bring in new ones: a folder
 * that isn't open yet gives way to the stored one, or to none. Watches have requests of their own.
 */
export function savingForPage(
  settings: FolderSettings & Pick<SettingsStore, 'setAll'>,
  guard: Pick<PathGuard, 'allows' | 'knows'>,
): (sent: Fields) => Promise<void> {
  const inTurn = oneAfterAnother();
  let waiting = 0;
  return async (changes) => {
    const sent = Object.fromEntries(Object.entries(changes).filter(([key]) => key !== 'watchFolders'));
    // The page sends whole lists with every change; what the settings or the person named before needs no look.
    const newFolders = (): Set<string> => {
      const known = new Set(foldersNamedBy(settings));
      return new Set(foldersIn(sent).filter((path) => !known.has(path) && !guard.knows(path)));
    };
    const save = (refused: ReadonlySet<string>): Promise<void> =>
      settings.setAll(refused.size === 0 ? sent : withoutFolders(sent, settings, refused));
    // At once if possible: the application may be about to quit.
    if (waiting === 0 && newFolders().size === 0) return save(new Set());

    // A later save holds newer lists, so it mustn't overtake this one.
    waiting++;
    return inTurn(async () => {
      const refused = newFolders();
      for (const path of refused) if (await guard.allows(path)) refused.delete(path);
      await save(refused);
    }).finally(() => waiting--);
  };
}

export const foldersNamedBy = (settings: FolderSettings): string[] =>
  foldersIn({
    sourceFolder: settings.get('sourceFolder'),
    destFolder: settings.get('destFolder'),
    savedWorkflows: settings.get('savedWorkflows'),
  });

const foldersIn = (record: Fields): string[] =>
  [record, ...workflowList.parse(record['savedWorkflows'])]
    .flatMap((entry) => Object.values(runFolders.parse(entry)))
    .filter((path) => path !== '');

function withoutFolders(sent: Fields, stored: FolderSettings, refused: ReadonlySet<string>): Fields {
  const top = { sourceFolder: stored.get('sourceFolder'), destFolder: stored.get('destFolder') };
  const confined = withoutOwnFolders(sent, top, refused);
  if (!Array.isArray(sent['savedWorkflows'])) return confined;
  const before = new Map(
    workflowList.parse(stored.get('savedWorkflows')).map((entry) => [workflow.safeParse(entry).data?.id, entry]),
  );
  const savedWorkflows = workflowList.parse(sent['savedWorkflows']).map((entry) => {
    const { data } = workflow.safeParse(entry);
    return data ? withoutOwnFolders(data, before.get(data.id), refused) : entry;
  });
  return { ...confined, savedWorkflows };
}

function withoutOwnFolders(sent: Fields, stored: unknown, refused: ReadonlySet<string>): Fields {
  const [folders, former] = [runFolders.parse(sent), runFolders.parse(stored)];
  return {
    ...sent,
    ...(refused.has(folders.sourceFolder) && { sourceFolder: former.sourceFolder }),
    ...(refused.has(folders.destFolder) && { destFolder: former.destFolder }),
  };
}
