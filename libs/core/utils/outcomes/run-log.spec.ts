/*
 * Pins the exact sentence that each kind of run event becomes, and the layout of the log built
 * from those sentences. The first test is a table: each row holds an event and its expected
 * sentence, and the event passes through `withTimes` before it is formatted. The second test takes
 * several events through `formatRunLog` to check which ones get a line and how a line is put
 * together. A change to any wording in the formatter has to be made in the table too.
 */
import { expect, it } from 'vitest';
import type { RunEvent } from '../models/run-event';
import { formatRunEventMessage, formatRunLog } from './run-log';
import type { NewEvent } from './testing/run-events';
import { at, declined, ended, failed, withTimes } from './testing/run-events';

/**
 * Index 1 reads as "Step 2" in the sentences, since indexes count from 0.
 */
const step = at(0, 1, 'Protect PDF');
/**
 * `more` is spread last, so a row can override `cancelled` as well as add the skipped and excluded
 * counts, which are absent by default.
 */
const runEnded = (succeededFiles: number, failedFiles: number, more: object = {}): NewEvent => ({
  type: 'runCompleted',
  succeededFiles,
  failedFiles,
  cancelled: false,
  ...more,
});

// Rows that look alike differ in an edge case: 0.125 is 12.5 percent and rounds up to 13, zero
// bytes still show a size while null shows none, and a file both skipped and excluded reads as
// skipped. The last row needs its cast because no event has that type; it reaches the default
// branch.
it.each<[NewEvent, string]>([
  [{ type: 'runStarted', fileCount: 1, stepCount: 2 }, 'Run started: 1 file(s), 2 step(s)'],
  [{ type: 'fileStarted', fileIndex: 0, fileName: 'a.pdf' }, 'Processing file: a.pdf'],
  [{ type: 'batchStepStarted', ...step, fileCount: 3 }, 'Step 2: Protect PDF (3 files)'],
  [{ type: 'stepStarted', ...step }, 'Step 2: Protect PDF'],
  [{ type: 'stepProgress', ...step, progress: 0.125 }, 'Step 2: Protect PDF — 13%'],
  [{ type: 'stepCompleted', ...step, outputBytes: 2048 }, 'Step 2: Protect PDF completed (2.0 KB)'],
  [{ type: 'stepCompleted', ...step, outputBytes: 0 }, 'Step 2: Protect PDF completed (0.0 KB)'],
  [{ type: 'stepCompleted', ...step, outputBytes: null }, 'Step 2: Protect PDF completed'],
  [failed(0), 'Step 1: OCR failed - Broke'],
  [declined(0), 'Step 1: OCR skipped - Can’t open Word files'],
  [
    { type: 'batchStepCompleted', ...step, succeededCount: 2, failedCount: 1, skippedCount: 0 },
    'Step 2: Protect PDF — 2 succeeded, 1 failed',
  ],
  [
    { type: 'batchStepCompleted', ...step, succeededCount: 0, failedCount: 0, skippedCount: 4 },
    'Step 2: Protect PDF — 0 succeeded, 0 failed, 4 skipped',
  ],
  [{ type: 'reviewPaused', ...step, outputFiles: [] }, 'Paused for review at step 2: Protect PDF'],
  [{ type: 'reviewResumed', stepIndex: 0, action: 'cancel', excludedPaths: [] }, 'Review cancelled at step 1'],
  [{ type: 'reviewResumed', stepIndex: 0, action: 'continue', excludedPaths: [] }, 'Review continued at step 1'],
  [ended(0, { fileName: 'a', skipped: true, excluded: true, skipReason: 'why' }), 'File a: skipped - why'],
  [ended(0, { fileName: 'a', skipped: true }), 'File a: skipped'],
  [ended(0, { fileName: 'a', excluded: true }), 'File a: excluded'],
  [ended(0, { fileName: 'a' }), 'File a: completed'],
  [ended(0, { fileName: 'a', success: false }), 'File a: failed'],
  [runEnded(2, 1), 'Run failed: 2 succeeded, 1 failed'],
  [
    runEnded(3, 0, { skippedFiles: 1, excludedFiles: 2 }),
    'Run finished with issues: 3 succeeded, 0 failed, 1 skipped, 2 excluded',
  ],
  [runEnded(0, 0, { skippedFiles: 4 }), 'Run failed: 0 succeeded, 0 failed, 4 skipped — no output produced'],
  [runEnded(1, 0, { skippedFiles: 0 }), 'Run completed: 1 succeeded, 0 failed'],
  [runEnded(0, 0, { cancelled: true }), 'Run cancelled: 0 succeeded, 0 failed'],
  [{ type: 'sunspots' } as unknown as NewEvent, 'Unknown event'],
])('%j reads "%s"', (event, message) => {
  expect(withTimes([event]).map(formatRunEventMessage)).toEqual([message]);
});

// The file name carries a line break, a made-up timestamp and U+2028. Each break must shrink to
// one space, so that the name can't start a line of its own.
it('has a line for each event but the progress, whatever a file is called', () => {
  const events: RunEvent[] = withTimes([
    { type: 'runLog', message: 'One' },
    { type: 'stepProgress', ...step, progress: 0.5 },
    { type: 'fileStarted', fileIndex: 0, fileName: 'a\r\n2026-11-17T10:00:00.000Z  Run\u2028b.pdf' },
  ]);
  const time = '2026-11-17T10:00:00.000Z';
  expect(formatRunLog(events)).toBe(`${time}  One\n${time}  Processing file: a ${time}  Run b.pdf\n`);
  // The slice holds only the progress event, so nothing is left to join.
  expect(formatRunLog(events.slice(1, 2))).toBe('');
});
