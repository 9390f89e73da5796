import { isPasswordName, isWatchStopReason } from '@orvend/core-utils';
import type { WatchStopReason, WorkflowDocument } from '@orvend/core-utils';

/** The mode that the person has chosen. An automatic workflow may still not be watching at the moment. */
export type WorkflowMode = 'manual' | 'auto';

/** An entry in the stored list of workflows. */
export interface SavedWorkflowEntry {
  /** Also the id of its document. */
  readonly id: string;
  /** Also the name in its document. */
  readonly name: string;
  readonly stepCount: number;
  /** ISO 8601, UTC. When the person last changed the steps or folders, not when the entry was last stored. */
  readonly lastSavedAt: string;
  /** In entries of older versions: the file that contains the steps. */
  readonly filePath?: string | null;
  readonly sourceFolder?: string;
  readonly destFolder?: string;
  /** Absent until the first save. */
  readonly document?: WorkflowDocument;
  readonly mode?: WorkflowMode;
  /** False on an automatic workflow means paused. */
  readonly watchEnabled?: boolean;
  /** Documents folders, in lower case, in which a manual run has succeeded. */
  readonly manualRunFolders?: readonly string[];
  /** Set when the application, not the person, switched watching off. */
  readonly watchStopped?: WatchStopReason;
}

/** What can be changed with `changeEntry`. Other members have methods of their own in the manager. */
export type SavedWorkflowChanges = Partial<Omit<SavedWorkflowEntry, 'id' | 'name' | 'watchStopped'>>;

/** Added to every change that counts as editing the workflow. */
export const editedNow = (): SavedWorkflowChanges => ({ lastSavedAt: new Date().toISOString() });

/** Entries of older versions have no mode: they were automatic if they were watching. */
export function workflowModeOf(entry: Pick<SavedWorkflowEntry, 'mode' | 'watchEnabled'>): WorkflowMode {
  // The file may contain any text as the mode.
  return entry.mode === 'auto' || entry.mode === 'manual'
    ? entry.mode
    : entry.watchEnabled === true
      ? 'auto'
      : 'manual';
}

/** Converts an entry of an older version. There is no other migration for the list. */
export function normalizeSavedWorkflowEntry(entry: SavedWorkflowEntry): SavedWorkflowEntry {
  const { watchStopped, ...rest } = entry;
  return {
    ...rest,
    filePath: entry.filePath ?? null,
    mode: workflowModeOf(entry),
    ...(isWatchStopReason(watchStopped) && { watchStopped }),
  };
}

/** Adds passwords that were still locked when the entry was read. If the steps have changed since, nothing is added. */
export function withLatePasswords(
  entry: SavedWorkflowEntry,
  complete: SavedWorkflowEntry | undefined,
): SavedWorkflowEntry {
  const { document } = entry;
  if (!document || !complete?.document || looksOf(document) !== looksOf(complete.document)) return entry;
  const { steps: completeSteps } = complete.document;
  const steps = document.steps.map((step, place) => {
    const own = Object.entries(step.parameterValues).filter(([name, value]) => value !== '' || !isPasswordName(name));
    return {
      ...step,
      parameterValues: { ...completeSteps[place]?.parameterValues, ...Object.fromEntries(own) },
    };
  });
  return { ...entry, document: { ...document, steps } };
}

const looksOf = ({ steps }: WorkflowDocument) =>
  JSON.stringify(steps, (name, value: unknown) => (isPasswordName(name) ? undefined : value));
