/*
 * Provides a list of workflows, their latest runs and their watched folders, as the settings file
 * would hold them. A workflow's name is also its id, and runs and watches refer to it by that
 * text, so a name changed in one list has to change in the others. `workflow` falls back to a
 * single 'merge-pdfs' step if it is given none.
 */
import type { PersistedStep } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const ago = (time: number) => new Date(Date.now() - time).toISOString();

/**
 * Takes method and name from the block list, so a stored step can't disagree with it.
 */
export const step = (blockId: string, parameterValues: Record<string, string> = {}): PersistedStep => {
  const block = getBlockById(blockId);
  // An unknown id stops the module from loading, instead of leaving a step without a method in a
  // picture.
  if (!block) throw new Error(`There is no step "${blockId}".`);
  return { blockMethod: block.method, blockName: block.name, parameterValues };
};

/** An entry in the list of workflows. It can run, unless `more` says otherwise. */
export const workflow = (name: string, more: object = {}, ...steps: readonly PersistedStep[]) => ({
  id: name,
  name,
  stepCount: 1,
  lastSavedAt: ago(40 * DAY),
  sourceFolder: '/home/karin/Documents/In',
  destFolder: '/home/karin/Documents/Out',
  mode: 'manual',
  document: { id: name, name, steps: steps.length > 0 ? steps : [step('merge-pdfs')] },
  ...more,
});
/**
 * The id is that of the workflow, so this list can hold only one run for each. The runs for the
 * history have their age in the id.
 */
const run = (workflowId: string, time: number, failed = 0) => ({
  id: workflowId,
  workflowId,
  workflowName: workflowId,
  startedAt: ago(time),
  failed,
});

/**
 * `WATCHES` picks the workflows by `watchEnabled`: the three that spread this get a watched
 * folder, while those with the value false get none.
 */
const watching = { mode: 'auto', watchEnabled: true };
const LONG_NAME = 'Contracts for Brandt & Söhne, signed and countersigned';

/** One workflow for each status that a row can show. */
export const STORED_WORKFLOWS = {
  savedWorkflows: [
    workflow('Incoming invoices', watching),
    workflow('Scans from reception', watching),
    workflow(LONG_NAME),
    workflow('Personnel files', { mode: 'auto', watchEnabled: false, watchStopped: 'folder-missing' }),
    workflow('Untitled workflow', { stepCount: 0, lastSavedAt: ago(DAY) }),
    workflow('Delivery notes'),
    workflow('Счета поставщиков'),
    workflow('Tenders, redacted', {}, step('redact-pdf')),
    workflow('Archive invoices', { mode: 'auto', watchEnabled: false }),
    workflow('Share safely', watching, step('ocr-pdf')),
    workflow('Price lists with watermark'),
  ],
  runHistory: [
    run('Incoming invoices', 0),
    run('Scans from reception', 10 * MINUTE),
    run(LONG_NAME, 30 * MINUTE),
    run('Personnel files', 50 * MINUTE),
    run('Delivery notes', DAY, 2),
    run('Счета поставщиков', 2 * DAY),
    run('Tenders, redacted', 4 * DAY),
    run('Archive invoices', 12 * DAY),
    run('Share safely', 35 * DAY),
    run('Price lists with watermark', 400 * DAY),
  ],
};

/** The watched folders of these workflows. */
export const WATCHES = STORED_WORKFLOWS.savedWorkflows
  .filter((entry) => 'watchEnabled' in entry && entry.watchEnabled)
  .map(({ id, sourceFolder, destFolder }) => ({
    id,
    workflowId: id,
    workflowName: id,
    watchPath: sourceFolder,
    destPath: destFolder,
    enabled: true,
    debounceMs: 3000,
    createdAt: ago(DAY),
  }));
