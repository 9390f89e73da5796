import { basename, extname, join, resolve } from 'node:path';
import type { ShowInFolderResult } from '@orvend/bridge-contract';
import type { Desktop } from '@orvend/platform-desktop';
import * as z from 'zod';
import type { Looks } from '../folder-looks';
import { isFolder } from '../files/folder-scan';
import { SUPPORTED_EXTENSIONS } from '../folder-looks';
import { logger } from '../tools/logger';
import { openExternalSafely } from '../window/open-external';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { ArgumentOf, SchemaOf } from './argument';

/**
 * Files that a person opens from the application: documents and what steps make of them. Opening anything else could
 * run it, as each system has endings of its own for programs, and also looks into files without an ending.
 */
const OPENED_EXTENSIONS: ReadonlySet<string> = new Set([...SUPPORTED_EXTENSIONS, '.json', '.txt', '.log']);
/** Opening a folder with one of these endings could start it as a program. */
const BLOCKED_OPEN_EXTENSIONS: ReadonlySet<string> = new Set(
  'exe bat cmd com msi ps1 sh command app scpt jar scr vbs vbe js jse wsf'.split(' ').map((name) => `.${name}`),
);

const place = z.object({
  folder: z.string(),
  fileName: z.string().default(''),
}) satisfies SchemaOf<ArgumentOf<'shell:show-in-folder'>>;

export function registerShellHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'openPath' | 'openAddress' | 'reveal'>,
  guard: { allows(path: unknown): Promise<boolean> },
  looks: Looks,
): void {
  const openFile = async (path: string): Promise<void> => {
    if (!(await guard.allows(path))) return;
    // A link opens what it leads to, whatever it is called itself.
    const { target } = await looks.place(resolve(path));
    const isBlocked = (await isFolder(looks, path))
      ? (ext: string) => BLOCKED_OPEN_EXTENSIONS.has(ext)
      : (ext: string) => !OPENED_EXTENSIONS.has(ext);
    const ext = [path, target].map(openedExtension).find(isBlocked);
    if (ext === undefined) await desktop.openPath(resolve(path));
    else logger.warn('Blocked executable was not opened', { ext });
  };
  registry.on('shell:open-file', (path) => {
    if (typeof path !== 'string') return;
    openFile(path).catch((error: unknown) => {
      logger.warn('A file could not be opened', { error: redactedMessage(error) });
    });
  });

  registry.on('shell:open-external', (address) => void openExternalSafely(desktop, address));

  registry.handle('shell:show-in-folder', async (argument): Promise<ShowInFolderResult> => {
    const { folder = '', fileName = '' } = place.safeParse(argument).data ?? {};
    const isName = basename(fileName) === fileName && fileName !== '..';
    if (!(await guard.allows(folder)) || !isName) return { ok: false, reason: 'not-allowed' };
    const file = join(folder, fileName);
    try {
      if (!(await isFolder(looks, folder))) return { ok: false, reason: 'not-found' };
      // Only its name is shown, so it may be a link that leads anywhere.
      if (fileName && (await looks.entry(file))) await desktop.reveal(file);
      // A folder named like an application is only shown, since opening it would start it as a program.
      else if (BLOCKED_OPEN_EXTENSIONS.has(openedExtension(folder))) await desktop.reveal(resolve(folder));
      else await desktop.openPath(resolve(folder));
      return { ok: true };
    } catch (error) {
      logger.warn('A folder could not be shown', { error: redactedMessage(error) });
      return { ok: false, reason: 'not-found' };
    }
  });
}

/** The extension that counts when the system opens a file: it ignores dots and blanks at the end of the name. */
const openedExtension = (path: string): string => extname(path.replace(/[\s./\\]+$/, '')).toLowerCase();
