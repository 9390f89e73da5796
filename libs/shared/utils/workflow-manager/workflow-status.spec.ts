/*
 * Checks which cause wins when several apply to one workflow. Each row lays its own fields over a
 * runnable entry and compares the label, so a running workflow without steps still has to say
 * "Running".
 */
import { describe, expect, it } from 'vitest';
import type { WorkflowStatusInput } from './workflow-status';
import { deriveWorkflowStatus, isWorkflowRunnable } from './workflow-status';

/**
 * Without a `mode`, `workflowModeOf` has to decide: `watchEnabled: true` alone must count as
 * automatic, and neither field as not automatic.
 */
const READY = { stepCount: 2, sourceFolder: '/in', destFolder: '/out' };
const WATCHING = { mode: 'auto', watchEnabled: true } as const;
const PAUSED = { mode: 'auto', watchEnabled: false } as const;
/**
 * Takes `watchEnabled: false` from `PAUSED`, without which the reason is ignored. Spreading
 * `WATCHING` over it keeps the reason but switches watching on.
 */
const STOPPED = { ...PAUSED, watchStopped: 'results-in-watched-folder' } as const;

describe('the status of a workflow', () => {
  it.each<[string, Partial<WorkflowStatusInput['entry']>, Omit<WorkflowStatusInput, 'entry'>?]>([
    ['Running', { stepCount: 0 }, { running: true, lastRunFailed: true }],
    ['Needs setup', { ...WATCHING, stepCount: 0 }],
    ['Needs setup', { ...WATCHING, destFolder: '  ' }, { lastRunFailed: true }],
    ['Needs setup', WATCHING, { sourceUnreadable: true }],
    ['Needs setup', STOPPED, { hasBlockers: true }],
    ['Stopped', STOPPED, { lastRunFailed: true }],
    ['Stopped', { mode: 'manual', watchStopped: 'watch-failed' }],
    ['Runs automatically', { ...STOPPED, ...WATCHING }],
    ['Runs automatically', { watchEnabled: true }, { lastRunFailed: true }],
    ['Waits for sign-in', WATCHING, { signedOut: true }],
    ['Paused', WATCHING, { watchPaused: true, signedOut: true }],
    ['Paused', PAUSED, { lastRunFailed: true }],
    ['Last run failed', {}, { lastRunFailed: true }],
    ['Manual', { mode: 'manual' }, { watchPaused: true, sourceUnreadable: false }],
  ])('is "%s" for %j with %j', (label, entry, facts = {}) => {
    expect(deriveWorkflowStatus({ entry: { ...READY, ...entry }, ...facts }).label).toBe(label);
  });

  // A folder of blanks counts as not chosen, just like one that is absent.
  it.each([
    [READY, true],
    [{ ...READY, stepCount: 0 }, false],
    [{ ...READY, sourceFolder: ' ' }, false],
    [{ stepCount: 1, sourceFolder: '/in' }, false],
  ])('calls %j runnable: %s', (entry, runnable) => {
    expect(isWorkflowRunnable(entry)).toBe(runnable);
  });
});
