import type { Desktop, FileFilter } from '@orvend/platform-desktop';
import { logger } from '../logger';
import { redactedMessage } from '../redact';
import type { RequestRegistry } from '../request-registry';
import { hasFields, isListOf, isRecord, isText } from '../shapes';

/** The longest title or button label that a dialog takes from the page. */
const MAX_DIALOG_TEXT = 120;

const PDF_FILES: FileFilter[] = [
  { name: 'PDF Files', extensions: ['pdf'] },
  { name: 'All Files', extensions: ['*'] },
];
const JSON_FILES: FileFilter[] = [
  { name: 'JSON Files', extensions: ['json'] },
  { name: 'All Files', extensions: ['*'] },
];

/** What the person picks in a dialog is open to the page from then on. */
export function registerDialogHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'pickFiles' | 'pickFolder' | 'pickSaveTarget'>,
  guard: { grantFile(...paths: string[]): void; grantDir(path: string): void },
): void {
  registry.handle('dialog:open-files', async (argument, window) => {
    const filters = filtersOf(argument) ?? PDF_FILES;
    const picked = await orNothing(desktop.pickFiles(window, filters), []);
    guard.grantFile(...picked);
    return picked;
  });

  registry.handle('dialog:open-folder', async (argument, window) => {
    const { title, buttonLabel } = isRecord(argument) ? argument : {};
    const folder = await orNothing(desktop.pickFolder(window, dialogText(title), dialogText(buttonLabel)), null);
    if (folder) guard.grantDir(folder);
    return folder;
  });

  registry.handle('dialog:save-file', async (argument, window) => {
    const { defaultPath } = isRecord(argument) ? argument : {};
    const startAt = isText(defaultPath) ? defaultPath : '';
    const target = await orNothing(desktop.pickSaveTarget(window, startAt, filtersOf(argument) ?? JSON_FILES), null);
    if (target) guard.grantFile(target);
    return target || null;
  });
}

/** A dialog that failed counts as cancelled. */
const orNothing = <T>(picked: Promise<T>, nothing: T): Promise<T> =>
  picked.catch((error: unknown) => {
    logger.warn('File dialog failed', { error: redactedMessage(error) });
    return nothing;
  });

const dialogText = (value: unknown): string | undefined =>
  isText(value) ? value.trim().slice(0, MAX_DIALOG_TEXT) || undefined : undefined;

function filtersOf(argument: unknown): FileFilter[] | null {
  const filters = isRecord(argument) ? argument['filters'] : null;
  return isListOf(isFileFilter)(filters) ? filters : null;
}

const isFileFilter = (value: unknown): value is FileFilter =>
  isRecord(value) && hasFields(value, { name: isText, extensions: isListOf(isText) });
