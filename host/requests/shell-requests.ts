import { lstat } from 'node:fs/promises';
import { basename, extname, join, resolve } from 'node:path';
import type { Desktop } from '@orvend/platform-desktop';
import { isFolder } from '../folder-scan';
import { logger } from '../logger';
import { openExternalSafely } from '../open-external';
import { redactedMessage } from '../redact';
import type { RequestRegistry } from '../request-registry';
import { isFilledText, isRecord, isText } from '../shapes';

export type ShowInFolderResult = { ok: true } | { ok: false; reason: 'not-found' | 'not-allowed' };

/** Opening one of these runs it. */
const BLOCKED_OPEN_EXTENSIONS: ReadonlySet<string> = new Set(
  'exe bat cmd com msi ps1 sh command app scpt jar scr vbs vbe js jse wsf'.split(' ').map((name) => `.${name}`),
);

export function registerShellHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'openPath' | 'openAddress' | 'reveal'>,
  guard: { allows(path: unknown): boolean },
): void {
  registry.on('shell:open-file', (path) => {
    if (!isText(path) || !guard.allows(path)) return;
    const ext = openedExtension(path);
    if (BLOCKED_OPEN_EXTENSIONS.has(ext)) {
      logger.warn('Blocked executable was not opened', { ext });
      return;
    }
    desktop.openPath(resolve(path)).catch((error: unknown) => {
      logger.warn('A file could not be opened', { error: redactedMessage(error) });
    });
  });

  registry.on('shell:open-external', (address) => void openExternalSafely(desktop, address));

  registry.handle('shell:show-in-folder', async (argument): Promise<ShowInFolderResult> => {
    const { folder, fileName = '' } = isRecord(argument) ? argument : {};
    if (!isFilledText(folder) || !guard.allows(folder)) return { ok: false, reason: 'not-allowed' };
    if (!isText(fileName) || basename(fileName) !== fileName) return { ok: false, reason: 'not-allowed' };
    if (!(await isFolder(folder))) return { ok: false, reason: 'not-found' };
    const file = join(folder, fileName);
    if (!guard.allows(file)) return { ok: false, reason: 'not-allowed' };
    try {
      if (fileName && (await exists(file))) await desktop.reveal(file);
      // A folder named like an application would start it.
      else if (BLOCKED_OPEN_EXTENSIONS.has(openedExtension(folder))) await desktop.reveal(resolve(folder));
      else await desktop.openPath(resolve(folder));
      return { ok: true };
    } catch (error) {
      logger.warn('A folder could not be shown', { error: redactedMessage(error) });
      return { ok: false, reason: 'not-found' };
    }
  });
}

/** As the system sees it: it drops dots and blanks at the end of a name when it opens the file. */
const openedExtension = (path: string): string => extname(path.replace(/[\s./\\]+$/, '')).toLowerCase();

const exists = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );
