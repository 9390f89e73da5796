/*
 * Opens the desktop's file, folder and save dialogs for the page and answers with what was picked.
 * The page's argument only shapes the dialog, so invalid fields fall back to defaults instead of
 * failing the request. A picked path is granted before it is answered.
 */
import type { FileDialogFilter } from '@orvend/bridge-contract';
import type { Desktop, FileFilter } from '@orvend/platform-desktop';
import * as z from 'zod';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { ArgumentOf, SchemaOf } from './argument';
import { readFields } from './argument';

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

/**
 * A value that is no text becomes empty, and a long one is cut, not refused. Trimming comes first,
 * so spaces at the start don't use up the limit.
 */
const dialogText = z
  .string()
  .catch('')
  .transform((text) => text.trim().slice(0, MAX_DIALOG_TEXT));

const filter = z.object({ name: z.string(), extensions: z.array(z.string()) }) satisfies SchemaOf<FileDialogFilter>;
/**
 * One malformed filter makes the whole list fall back, not just that entry. An empty list is valid
 * and stays empty.
 */
const filtersOr = (fallback: FileFilter[]) => z.array(filter).catch(fallback);

/**
 * Every field here and in the two schemas below needs a fallback, because readFields parses an
 * empty object when the argument is unusable.
 */
const filesDialog = z.object({
  filters: filtersOr(PDF_FILES),
}) satisfies SchemaOf<ArgumentOf<'dialog:open-files'>>;
const folderDialog = z.object({
  title: dialogText,
  buttonLabel: dialogText,
}) satisfies SchemaOf<ArgumentOf<'dialog:open-folder'>>;
const saveDialog = z.object({
  defaultPath: z.string().catch(''),
  filters: filtersOr(JSON_FILES),
}) satisfies SchemaOf<ArgumentOf<'dialog:save-file'>>;

/** Files and folders that the person picks in a dialog are open to the page from then on. */
export function registerDialogHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'pickFiles' | 'pickFolder' | 'pickSaveTarget'>,
  guard: { grantFile(...paths: string[]): Promise<void>; grantDir(path: string): Promise<void> },
  drives: { accept(folder: string): Promise<void> },
): void {
  registry.handle('dialog:open-files', async (argument, window) => {
    const { filters } = readFields(filesDialog, argument);
    const picked = await orNothing(desktop.pickFiles(window, filters), []);
    // Awaited so that the page can use the paths as soon as it has the answer.
    await guard.grantFile(...picked);
    return picked;
  });

  registry.handle('dialog:open-folder', async (argument, window) => {
    const { title, buttonLabel } = readFields(folderDialog, argument);
    // An empty text is passed as undefined, as if the page had given none.
    const folder = await orNothing(desktop.pickFolder(window, title || undefined, buttonLabel || undefined), null);
    // When either step fails, the request fails, although a folder was picked.
    if (folder) await Promise.all([guard.grantDir(folder), drives.accept(folder)]);
    return folder;
  });

  registry.handle('dialog:save-file', async (argument, window) => {
    const { defaultPath, filters } = readFields(saveDialog, argument);
    const target = await orNothing(desktop.pickSaveTarget(window, defaultPath, filters), null);
    if (target) await guard.grantFile(target);
    // An empty path also becomes null, so the page has one sign for no choice.
    return target || null;
  });
}

/** A dialog that failed counts as cancelled. */
const orNothing = <T>(picked: Promise<T>, nothing: T): Promise<T> =>
  picked.catch((error: unknown) => {
    logger.warn('File dialog failed', { error: redactedMessage(error) });
    return nothing;
  });
