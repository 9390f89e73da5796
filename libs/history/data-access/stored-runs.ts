import type { RunAttempt, RunFileResult, RunHistoryEntry, RunStepResult } from '@orvend/core-utils';
import { readDataRows, readStoredRecord, readUnfinishedFiles } from '@orvend/core-utils';
import * as z from 'zod';
import { isFileResult } from './stored-file-result';

/** A later version may have stored a value that this one doesn't know; whoever reads it has words for that. */
const oneOf = <Value extends string>() => z.custom<Value>((value) => typeof value === 'string');
const text = z.string().catch('');
const number = z.number().catch(0);

/** A member with a reader of its own, which answers nothing when it can't make anything of it. */
const readBy = <Value>(read: (stored: unknown) => Value | null | undefined) =>
  z
    .unknown()
    .transform((stored, { addIssue }): Value => {
      const value = read(stored);
      if (!value) addIssue('unreadable');
      return value ?? z.NEVER;
    })
    .exactOptional();

const attempt = z.looseObject({
  status: oneOf<RunAttempt['status']>(),
  reason: oneOf<RunAttempt['reason']>(),
  // A damaged entry must not cost the other files.
  waitingFiles: z
    .unknown()
    .optional()
    .transform((files) => (Array.isArray(files) ? files.filter((file: unknown) => typeof file === 'string') : [])),
  waitingCount: number,
  dataRows: readBy(readDataRows),
  waitingSince: text,
  sourceFolder: text,
  destFolder: text,
  configId: z.string().exactOptional(),
  blockerLine: z.string().exactOptional(),
  crashes: z.number().exactOptional(),
  endedByQuit: z.boolean().exactOptional(),
  isStopped: z.boolean().exactOptional(),
} satisfies Record<keyof RunAttempt, z.ZodType>);

const stepResult = z.looseObject({
  stepIndex: z.number(),
  stepName: z.string(),
  succeeded: z.number(),
  failed: z.number(),
  skipped: z.number(),
} satisfies Record<keyof RunStepResult, z.ZodType>);

const run = z.looseObject({
  id: z.string(),
  workflowId: z.string().exactOptional(),
  workflowName: text,
  startedAt: text,
  completedAt: text,
  durationMs: number,
  sourceFolder: text,
  destFolder: text,
  filesProcessed: number,
  succeeded: number,
  failed: number,
  skipped: z.number().exactOptional(),
  excluded: z.number().exactOptional(),
  unchanged: z.number().exactOptional(),
  creditsEstimate: number,
  logPath: text,
  trigger: oneOf<NonNullable<RunHistoryEntry['trigger']>>().exactOptional(),
  executionMode: oneOf<NonNullable<RunHistoryEntry['executionMode']>>().exactOptional(),
  localSteps: z.number().exactOptional(),
  // Checked by hand: there are so many of these that a schema would hold up the page.
  fileResults: z
    .custom<readonly RunFileResult[]>((value) => Array.isArray(value) && value.every(isFileResult))
    .exactOptional(),
  fileResultsOmitted: z.number().exactOptional(),
  stepResults: z.array(stepResult).exactOptional(),
  mergedToSingleFile: z.boolean().exactOptional(),
  outputPaths: z.array(z.string()).exactOptional(),
  outputCount: z.number().exactOptional(),
  missingWords: z.array(z.looseObject({ fileName: z.string(), words: z.array(z.string()) })).exactOptional(),
  unfinishedFiles: readBy(readUnfinishedFiles),
  bannerClosed: z.boolean().exactOptional(),
  takenUp: z.number().exactOptional(),
  attempt: readBy((stored) => readStoredRecord(attempt, stored)),
} satisfies Record<keyof RunHistoryEntry, z.ZodType>);

/** The runs as they were stored. What can't be read of one counts as not recorded; only what has no id is no run. */
export function readStoredRuns(stored: unknown): RunHistoryEntry[] {
  return Array.isArray(stored) ? stored.flatMap((value) => readStoredRecord(run, value) ?? []) : [];
}
