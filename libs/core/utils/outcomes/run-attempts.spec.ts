/*
 * Checks the rules for automatic runs that did not start: which reasons wait, which may start
 * unasked, what the person reads and when a wait ends. Waiting and starting are separate flags of
 * a reason, so they are compared across the whole id list.
 */
import { expect, it } from 'vitest';
import type { RunAttempt, RunAttemptReasonId } from './run-attempts';
import {
  ATTEMPT_MAX_WAIT_MS,
  attemptAutoStarts,
  attemptExpired,
  attemptStatusFor,
  describeRunAttemptReason,
  RUN_ATTEMPT_REASON_IDS,
} from './run-attempts';

it('lets a row wait only for what clears by itself, and starts nothing against the person’s word', () => {
  const waiting = RUN_ATTEMPT_REASON_IDS.filter((reason) => attemptStatusFor(reason) === 'waiting');
  expect(waiting).toEqual(expect.arrayContaining(['signed-out', 'offline', 'run-in-progress', 'switched-off']));
  expect(waiting).not.toContain('results-folder-missing');
  const leftToPerson = ['not-now', 'may-have-run'];
  // Both sides are filtered from the same id list, so their order agrees. A new reason that waits
  // without starting by itself has to join `leftToPerson`.
  expect(RUN_ATTEMPT_REASON_IDS.filter(attemptAutoStarts)).toEqual(
    waiting.filter((reason) => !leftToPerson.includes(reason)),
  );
});

// A count of 0 is shown as a number; only an absent count gives "The files". Absent folder names
// become "It", and an absent blocker line gives way to a general hint.
it.each<[RunAttemptReasonId, object, string]>([
  ['signed-out', { fileCount: 3 }, "3 files are waiting and will run once you're signed back in."],
  ['offline', { fileCount: 1 }, '1 file are waiting. The run starts again once Ostrel can be reached.'],
  ['offline', {}, 'The files are waiting. The run starts again once Ostrel can be reached.'],
  ['run-in-progress', { fileCount: 0 }, '0 files are waiting and run when the current run finishes.'],
  [
    'documents-folder-missing',
    { sourceFolderName: 'Incoming' },
    'Incoming may have been moved or renamed, so nothing ran.',
  ],
  ['results-folder-missing', {}, 'It may have been moved or renamed, or its drive is disconnected.'],
  ['needs-setup', { blockerLine: 'Step 2 · OCR: x' }, 'Step 2 · OCR: x'],
  ['needs-setup', {}, 'Open the workflow to see what needs setting up.'],
])('explains %s with %j', (reason, facts, explanation) => {
  expect(describeRunAttemptReason(reason, facts).explanation).toBe(explanation);
});

it('neither starts nor fails on a reason that a later version stored', () => {
  // "constructor" exists on every plain object by inheritance, so a lookup that didn't ask for own
  // keys would find it and skip the fallback entry.
  for (const reason of ['sunspots', 'constructor'] as unknown as RunAttemptReasonId[]) {
    expect([attemptAutoStarts(reason), describeRunAttemptReason(reason).title]).toEqual([
      false,
      'The run didn’t start',
    ]);
  }
});

it('ends a wait after exactly a day, and one whose start can’t be read at once', () => {
  const expired = (waitingSince: string, waited: number) =>
    attemptExpired({ waitingSince } as RunAttempt, Date.parse('2026-11-17T10:00:00Z') + waited);
  // The limit itself already counts as expired: one millisecond less still waits. An unreadable
  // start parses to NaN, whose comparisons are all false, so it needs its own check or the row
  // would never expire.
  expect([
    expired('2026-11-17T10:00:00Z', ATTEMPT_MAX_WAIT_MS - 1),
    expired('2026-11-17T10:00:00Z', ATTEMPT_MAX_WAIT_MS),
    expired('not a date', 0),
  ]).toEqual([false, true, true]);
});
