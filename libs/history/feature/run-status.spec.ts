/*
 * Checks how runs read in the history: the label and tone of each outcome, whether somebody has to
 * act, and who started the run. Each table row overrides a few fields of an otherwise empty run,
 * then the same entry goes through runStatusView and needsAttention, which have to agree.
 */
import type { RunAttempt, RunHistoryEntry } from '@orvend/core-utils';
import { needsAttention, runStatusView, triggerLabel } from './run-status';
import { attemptOf, run } from './testing/runs';

/**
 * The overridden fields, then the expected label, tone and need for attention.
 */
type Row = [Partial<RunHistoryEntry>, string, string, boolean];
const counts = (filesProcessed: number, succeeded: number, failed: number, skipped = 0, excluded = 0) => ({
  filesProcessed,
  succeeded,
  failed,
  skipped,
  excluded,
});
/**
 * Documents left unfinished, by count alone; takenUp is compared with this number.
 */
const left = (count: number) => ({ unfinishedFiles: { fileNames: [], count } });
/**
 * A status that the code has no case for. Anything but "waiting" has to read as a run that didn't
 * start.
 */
const later = 'postponed' as RunAttempt['status'];

describe('a row of the history', () => {
  it.each<Row>([
    [{ filesProcessed: 2, attempt: attemptOf({ status: 'waiting' }) }, 'Waiting', 'neutral', false],
    [{ attempt: attemptOf({ status: 'didnt-run' }) }, 'Didn’t run', 'warning', true],
    [{ attempt: attemptOf({ status: later }) }, 'Didn’t run', 'warning', true],
    [counts(4, 4, 0), 'Completed', 'success', false],
    [counts(12, 7, 3, 2), '7 of 12 done', 'warning', true],
    [{ ...counts(400, 92, 0), unfinishedFiles: { fileNames: [], count: 308 } }, '92 of 400 done', 'warning', true],
    // Documents that are in a newer run need nobody here; others may still do.
    [{ ...counts(4, 3, 1), takenUp: 1, ...left(1) }, '3 of 4 done', 'warning', false],
    [{ ...counts(4, 0, 4), takenUp: 4, ...left(4) }, 'Failed', 'error', false],
    [{ ...counts(4, 0, 4), takenUp: 3, ...left(4) }, 'Failed', 'error', true],
    [{ ...counts(4, 2, 1, 1), takenUp: 1, ...left(1) }, '2 of 4 done', 'warning', true],
    // One template, filled from the rows of a data file.
    [
      { ...counts(1, 6, 0), unfinishedFiles: { fileNames: [], count: 54, dataRows: { rows: [6], file: '' } } },
      '6 of 60 done',
      'warning',
      true,
    ],
    [counts(4, 0, 4), 'Failed', 'error', true],
    [counts(3, 0, 0, 3), 'No output', 'warning', true],
    [counts(11, 8, 0, 2, 1), 'Completed with skips', 'warning', true],
    [counts(9, 8, 0, 0, 1), 'Completed with exclusions', 'warning', true],
  ])('%j reads %j', (more, label, tone, isNeeded) => {
    // Partial is expected only for an "x of y done" label that still needs somebody. "3 of 4 done"
    // with its one leftover taken up by a newer run is therefore not partial, while "2 of 4 done"
    // with a skip is.
    const entry = run('a', more);
    expect(runStatusView(entry)).toMatchObject({ label, tone, partial: isNeeded && label.endsWith('done') });
    expect(needsAttention(entry)).toBe(isNeeded);
  });

  // Only "watch" counts as automatic; an assistant's run and one without a trigger are both
  // manual.
  it('says who started it', () => {
    expect([run('a', { trigger: 'watch' }), run('a', { trigger: 'assistant' }), run('a')].map(triggerLabel)).toEqual([
      'Automatic',
      'Manual',
      'Manual',
    ]);
  });
});
