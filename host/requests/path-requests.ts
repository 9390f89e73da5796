/*
 * Connects the handlers for documents, files, folders and runs to one registry, all with the same
 * `PagePaths`, so that one guard decides about paths for the whole group.
 */
import type { Looks } from '../folder-looks';
import type { PathGuard } from '../files/path-guard';
import type { RequestRegistry } from './request-registry';
import { RunResults } from '../runs/run-results';
import { registerDocumentHandlers } from './document-requests';
import type { DocumentReaders } from './document-requests';
import { registerFileHandlers } from './file-requests';
import { registerFolderHandlers } from './folder-requests';
import { PagePaths } from './page-paths';
import { registerRunHandlers } from './run-requests';

/** All requests for files and folders. */
export function registerPathHandlers(
  registry: RequestRegistry,
  guard: PathGuard,
  looks: Looks,
  dataFolder: string,
  settings: { readonly mayBeOutdated: boolean },
  readers?: DocumentReaders,
): void {
  const paths = new PagePaths(guard, looks);
  // The file and run handlers must share this instance: moving a file notes what a run has saved,
  // and the run requests read and forget those notes.
  const results = new RunResults(dataFolder, guard, looks, settings);
  registerDocumentHandlers(registry, paths, dataFolder, readers);
  registerFileHandlers(registry, paths, results);
  registerFolderHandlers(registry, paths);
  registerRunHandlers(registry, paths, dataFolder, results);
}
