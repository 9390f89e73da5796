import { CURRENT_SCHEMA_VERSION, readStoredRecord } from '@orvend/core-utils';
import type { PersistedStep, WatchStopReason, WorkflowDocument } from '@orvend/core-utils';
import * as z from 'zod';
import { normalizeSavedWorkflowEntry } from './saved-workflow';
import type { SavedWorkflowEntry, WorkflowMode } from './saved-workflow';

const text = z.string().catch('');
const optionalText = z.string().exactOptional();
const optionalFlag = z.boolean().exactOptional();

const values = z
  .record(z.string(), z.unknown())
  .catch({})
  .transform((stored) =>
    Object.fromEntries(
      Object.entries(stored).flatMap(([name, value]) =>
        ['string', 'number', 'boolean'].includes(typeof value) ? [[name, String(value)]] : [],
      ),
    ),
  );

const step = z.looseObject({
  blockMethod: text,
  blockName: text,
  parameterValues: values,
  pauseForReview: optionalFlag,
  reviewMergeOrder: optionalFlag,
} satisfies Record<keyof PersistedStep, z.ZodType>);

/** A fast check for valid steps. Running the schema on thousands of steps would block the page. */
function isWhole(stored: unknown): stored is PersistedStep {
  if (typeof stored !== 'object' || stored === null) return false;
  const { blockMethod, blockName, parameterValues, pauseForReview, reviewMergeOrder } = stored as Partial<
    Record<keyof PersistedStep, unknown>
  >;
  return (
    typeof blockMethod === 'string' &&
    typeof blockName === 'string' &&
    typeof parameterValues === 'object' &&
    parameterValues !== null &&
    !Array.isArray(parameterValues) &&
    Object.values(parameterValues).every((value) => typeof value === 'string') &&
    ['undefined', 'boolean'].includes(typeof pauseForReview) &&
    ['undefined', 'boolean'].includes(typeof reviewMergeOrder)
  );
}

/** Takes the place of a damaged step, so that the workflow can't run without it and do something else than intended. */
const UNREADABLE_STEP: PersistedStep = { blockMethod: '', blockName: '', parameterValues: {} };

const document = z.looseObject({
  id: text,
  name: text,
  description: text,
  category: optionalText,
  steps: z
    .array(z.unknown())
    .catch([])
    .transform((steps) =>
      steps.map((stored) => (isWhole(stored) ? stored : (readStoredRecord(step, stored) ?? UNREADABLE_STEP))),
    ),
  namingTemplate: optionalText,
  schemaVersion: z.number().catch(CURRENT_SCHEMA_VERSION),
  createdAt: text,
  updatedAt: text,
} satisfies Record<keyof WorkflowDocument, z.ZodType>);

/** Accepts any text, since a later version may have stored a value that is unknown here. */
const oneOf = <Value extends string>() => z.custom<Value>((value) => typeof value === 'string').exactOptional();

const entry = z.looseObject({
  id: z.string().min(1),
  name: z.string().min(1),
  stepCount: z.number().catch(0),
  lastSavedAt: text,
  filePath: z.string().nullable().exactOptional(),
  sourceFolder: optionalText,
  destFolder: optionalText,
  document: z
    .unknown()
    .transform((stored, { addIssue }): WorkflowDocument => {
      const read = readStoredRecord(document, stored);
      if (!read) addIssue('unreadable');
      return read ?? z.NEVER;
    })
    .exactOptional(),
  mode: oneOf<WorkflowMode>(),
  watchEnabled: optionalFlag,
  manualRunFolders: z.array(z.string()).exactOptional(),
  watchStopped: oneOf<WatchStopReason>(),
  watchStopClosed: optionalFlag,
} satisfies Record<keyof SavedWorkflowEntry, z.ZodType>);

/** Reads the stored list, newest first. Entries without an id or a name are left out; other damage is repaired. */
export function readSavedWorkflows(stored: readonly unknown[]): SavedWorkflowEntry[] {
  const ids = new Set<string>();
  /** Somebody may have copied an entry by hand. With one id, a change of either would overwrite the other. */
  const ownId = (id: string): string => {
    if (ids.has(id)) return ownId(`${id}-copy`);
    ids.add(id);
    return id;
  };
  return stored
    .flatMap((value) => readStoredRecord(entry, value) ?? [])
    .map((read) => ({ ...read, id: ownId(read.id) }))
    .map(({ document: own, ...rest }) =>
      normalizeSavedWorkflowEntry(own ? { ...rest, document: { ...own, id: rest.id, name: rest.name } } : rest),
    )
    .sort((a, b) => compareText(b.lastSavedAt, a.lastSavedAt));
}

const compareText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);
