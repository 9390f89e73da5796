/*
 * Answers the page's requests to begin a run, list its finished documents and forget it, and to
 * make and remove temporary folders. What the page sends about a run is checked against a schema
 * before it reaches the notes. Registering also starts two background tasks, which take back
 * results and clean up old folders.
 */
import type { RunResult } from '@orvend/bridge-contract';
import * as z from 'zod';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import { RunFolders } from '../runs/run-folders';
import { resultSource } from '../runs/run-results';
import type { RunResults } from '../runs/run-results';
import type { ArgumentOf, SchemaOf } from './argument';
import { read } from './argument';
import type { PagePaths } from './page-paths';
import { pathIn } from './page-paths';

/** The id of a run is also the name of a file in the data folder, so it may contain no separators. */
const runId = z.string().regex(/^[\w-]+$/);
export const runResult = z.object({
  runId,
  resultsFolder: z.string().min(1),
  set: z.number(),
  completes: z.array(resultSource).exactOptional(),
}) satisfies SchemaOf<RunResult>;
/**
 * The results folder may be empty here, whereas `runResult` demands one.
 */
const runToNote = z.object({
  runId,
  documents: z.array(z.string()),
  resultsFolder: z.string(),
}) satisfies SchemaOf<ArgumentOf<'run:begin'>>;
/**
 * Drops bad ids singly instead of refusing the whole list: `['run-1', '../x', 7]` becomes
 * `['run-1']`.
 */
const runIds = z.array(z.unknown()).transform((ids) => ids.filter((id) => runId.safeParse(id).success).map(String));

/** Requests around a run: the notes on its results, and its temporary folders. */
export function registerRunHandlers(
  registry: RequestRegistry,
  { guard, looks }: PagePaths,
  dataFolder: string,
  results: RunResults,
): void {
  registry.handle('run:begin', (argument) => {
    const { runId: id, documents, resultsFolder } = read(runToNote, argument, 'Invalid run');
    return results.begin(id, documents, resultsFolder);
  });
  registry.handle('run:documents-done', (argument) => results.documentsDone(read(runIds, argument, 'Invalid runs')));
  registry.handle('run:forget', (argument) => results.forget(read(runId, argument, 'Invalid run')));

  void results.takeBack();
  const temporary = new RunFolders(dataFolder, guard, looks);
  registry.handle('temp:create', () => temporary.create());
  registry.handle('temp:remove', (argument) => temporary.remove(pathIn(argument)));
  // Registration doesn't wait for the cleanup, so a failure is logged here; otherwise it would be
  // an unhandled rejection.
  temporary.removeLeftBehind().catch((error: unknown) => {
    logger.warn('Failed to clean up after an earlier launch', { error: redactedMessage(error) });
  });
}
