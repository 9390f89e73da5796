/*
 * Checks how the state of a run changes with its events, by folding short event lists through
 * `reduceRunEvent` and comparing what comes out: step cards, file states, progress, review and
 * summary. A fold begins at a fresh run of two steps and three files, or at a state that is passed
 * in, so a test can go on from an earlier result. The shared events all speak of file 0 in step 0
 * unless a spread overrides that. The last test is about the paged list alone.
 */
import type { RunEvent } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { PagedList } from './paged-list';
import { reduceRunEvent } from './reduce-run-event';
import type { RunnerState } from './runner-state';
import { INITIAL_RUN_STATE, shareDone, startedRunState } from './runner-state';

/**
 * The conditional type distributes over the union, so `Omit` works on one event type at a time.
 * Applied to the whole union, it would keep just the keys that all events share, and fields such
 * as `outputBytes` would be lost.
 */
type Untimed<Event> = Event extends RunEvent ? Omit<Event, 'timestampUtc'> : never;

/**
 * Two steps give each card test a second card that has to stay idle. `T0` differs from the `T1`
 * that later events carry, so a summary shows which of them set its time.
 */
const RUNNING = startedRunState({
  stepCount: 2,
  fileCount: 3,
  firstStepName: 'OCR',
  outputFolder: '/out',
  sourceFolder: '/in',
  startedAt: 'T0',
});

const after = (events: Untimed<RunEvent>[], start: RunnerState = RUNNING): RunnerState =>
  events.reduce((state, event) => reduceRunEvent(state, { ...event, timestampUtc: 'T1' }), start);

const at = { fileIndex: 0, stepIndex: 0, stepName: 'OCR', blockId: 'ocr-pdf' };
const file = (fileIndex: number): Untimed<RunEvent> => ({
  type: 'fileStarted',
  fileIndex,
  fileName: `${fileIndex}.pdf`,
});
const started: Untimed<RunEvent> = { type: 'stepStarted', ...at };
const halfDone: Untimed<RunEvent> = { type: 'stepProgress', ...at, progress: 0.5 };
const done: Untimed<RunEvent> = { type: 'stepCompleted', ...at, outputBytes: 1 };
const saved: Untimed<RunEvent> = { type: 'stepCompleted', ...at, outputBytes: 1, isSaved: true };
const declined: Untimed<RunEvent> = {
  type: 'stepSkipped',
  ...at,
  reason: 'No Word files',
  reasonKind: 'unsupported_format',
  reasonId: 'format-not-supported',
};
/**
 * The tables expect other words than `Broken` on the card and the file, so the raw error must not
 * reach them.
 */
const failed: Untimed<RunEvent> = {
  type: 'stepFailed',
  ...at,
  error: 'Broken',
  failureKind: 'cloud_api',
  reasonId: 'ostrel-failed',
};
/**
 * Arrives as a failed step, yet is expected to count as a declined document and not as a failed
 * file. `as const` keeps the literal types, so that a spread copy still fits the event type.
 */
const unredacted = {
  type: 'stepFailed',
  ...at,
  error: 'Nothing',
  failureKind: 'input_unusable',
  reasonId: 'nothing-to-redact',
} as const;
const lacks = (...terms: string[]): Untimed<RunEvent> => ({
  type: 'runLog',
  message: '',
  notFound: { stepIndex: 0, fileIndex: 0, fileName: 'a.pdf', terms },
});
/**
 * The double ending in capitals shows that the extension is just the last part, with its case
 * kept.
 */
const paused: Untimed<RunEvent> = {
  type: 'reviewPaused',
  ...at,
  outputFiles: [{ filePath: '/t/a.tar.GZ', fileName: 'a.tar.GZ', sizeBytes: 1 }],
};
const resumed: Untimed<RunEvent> = { type: 'reviewResumed', stepIndex: 0, action: 'continue', excludedPaths: [] };

// In the row that stays failed, the failure replaces the whole card, the count of the first
// success included, and none of the later events changes it. In the last row one of four files is
// done and another is half done: (1 + 0.5) / 4 = 0.375.
it.each<[string, Untimed<RunEvent>[], object]>([
  ['is running', [started], { status: 'running' }],
  [
    'counts the documents that lack a word',
    [started, lacks('a', 'b'), done, started, lacks('b'), done],
    {
      status: 'success',
      processedCount: 2,
      misses: new Map([
        ['a', 1],
        ['b', 2],
      ]),
    },
  ],
  [
    'keeps its counts when the next file starts',
    [done, declined, started],
    { status: 'running', processedCount: 1, declinedCount: 1 },
  ],
  [
    'has succeeded when it processed one file and declined another',
    [done, declined],
    { status: 'success', processedCount: 1, declinedCount: 1 },
  ],
  [
    'has succeeded in the other order too',
    [declined, done],
    { status: 'success', processedCount: 1, declinedCount: 1 },
  ],
  [
    'is skipped when it declined all',
    [declined, declined],
    { status: 'skipped', skipReason: 'No Word files', processedCount: 0, declinedCount: 2 },
  ],
  [
    'stays failed',
    [done, failed, started, done, declined, paused, resumed],
    { status: 'failed', error: "Ostrel couldn't process this file" },
  ],
  [
    'says what is wrong with a document in plain words',
    [{ ...failed, serviceSentence: 'There is no page 2; the document has 1.' }],
    { status: 'failed', error: 'There is no page 2; the document has 1.' },
  ],
  [
    'is no failure when there was nothing to redact',
    [unredacted],
    { status: 'skipped', skipReason: 'Nothing to redact', processedCount: 0, declinedCount: 1 },
  ],
  ['waits for a review', [done, paused, done], { status: 'paused', processedCount: 1 }],
  ['goes on after it', [paused, resumed, declined], { status: 'success', processedCount: 1, declinedCount: 1 }],
  ['shows how far it is', [started, halfDone], { status: 'running', progress: 0.5 }],
  [
    'shows how far it is with all files, not with one of them',
    [{ type: 'batchStepStarted', stepIndex: 0, stepName: '', fileCount: 4 }, started, done, started, halfDone],
    { status: 'running', processedCount: 1, progress: 0.375 },
  ],
])('a step’s card %s', (_, events, card) => {
  expect(after(events).stepRunStates).toEqual([card, { status: 'idle' }]);
});

describe('a file', () => {
  const processing = { fileName: '0.pdf', status: 'processing', currentStep: 'OCR' };
  // The name here lacks its ending on purpose: the expected `0.pdf` proves that a file keeps the
  // name it started with. `outcome` is spread last so that it can override `success`.
  const completed = (outcome: object): Untimed<RunEvent> => ({
    type: 'fileCompleted',
    fileIndex: 0,
    fileName: '0',
    success: false,
    outputPaths: [],
    ...outcome,
  });

  // A saved step makes the file succeed at once, and the completion that follows must not count it
  // again. Completion also drops `currentStep`, while the reason of a declined step outlives it.
  it.each<[Untimed<RunEvent>[], object, object]>([
    [[], { fileName: '0.pdf', status: 'pending' }, {}],
    [[started, declined], { ...processing, skipReason: 'No Word files' }, {}],
    [
      [started, failed, completed({})],
      { fileName: '0.pdf', status: 'failed', error: "Ostrel couldn't process this file" },
      { failedFiles: 1 },
    ],
    [[started, completed({ success: true })], { fileName: '0.pdf', status: 'succeeded' }, { succeededFiles: 1 }],
    [[started, done], processing, { succeededFiles: 0 }],
    [[started, saved], { ...processing, status: 'succeeded' }, { succeededFiles: 1 }],
    [[started, saved, completed({ success: true })], { fileName: '0.pdf', status: 'succeeded' }, { succeededFiles: 1 }],
    [[started, unredacted], { ...processing, error: 'Nothing to redact' }, { failedFiles: 0 }],
    [[started, { ...unredacted, isSaved: true }], { ...processing, status: 'succeeded' }, { succeededFiles: 1 }],
    [
      [started, declined, completed({ skipped: true, skipReason: '' })],
      { fileName: '0.pdf', status: 'skipped', skipReason: 'No Word files' },
      { skippedFiles: 1 },
    ],
    [[completed({ success: true, excluded: true })], { fileName: '0.pdf', status: 'excluded' }, { succeededFiles: 0 }],
  ])('after %j is %j', (events, state, counts) => {
    const run = after([file(0), file(1), ...events]);
    expect([...run.fileStates.entries()]).toEqual([
      [0, state],
      [1, { fileName: '1.pdf', status: 'pending' }],
    ]);
    expect(run.summary).toMatchObject(counts);
  });

  // The run has three sources, so indices 3 and 4 lie past them and belong to made documents. Once
  // those start, the sources must be gone from the list.
  it('is no source from which documents are made for data rows', () => {
    const run = after([file(0), file(1), file(2), file(3), file(4)]);
    expect([...run.fileStates].map(({ fileName }) => fileName)).toEqual(['3.pdf', '4.pdf']);
  });

  it('is named in the progress line, and a merge of all files leaves every file alone', () => {
    // The merge comes with index 3, one past the sources. File 0 therefore keeps `OCR` as its
    // current step, and the progress line keeps its name.
    const run = after([
      file(0),
      started,
      { type: 'stepStarted', ...at, fileIndex: 3, stepIndex: 1, stepName: 'Merge' },
    ]);
    expect(run.progress).toEqual({
      fileIndex: 3,
      fileCount: 3,
      stepIndex: 1,
      stepCount: 2,
      stepName: 'Merge',
      fileName: '0.pdf',
      filesInStep: 0,
      filesDone: 0,
      fileShare: 0,
    });
    expect([...run.fileStates]).toEqual([processing]);
  });
});

it('is as far as its finished steps, and the files that the step under way is done with', () => {
  const begun = (stepIndex: number, fileCount: number): Untimed<RunEvent> => ({
    type: 'batchStepStarted',
    stepIndex,
    stepName: '',
    fileCount,
  });
  const merging: Untimed<RunEvent> = { type: 'stepStarted', ...at, fileIndex: 4, stepIndex: 1 };
  const events = [begun(0, 4), started, done, failed, declined, done, begun(1, 2), done, merging];
  // Folds each prefix of the list anew, which gives one share after each event.
  const shares = events.map((_, i) => shareDone(after(events.slice(0, i + 1)).progress));
  // With two steps, a file of the first batch is worth 1/4 / 2 = 0.125, whether it was processed,
  // failed or declined. In the second batch of two, one file makes (1 + 1/2) / 2 = 0.75, although
  // that event still names step 0.
  expect(shares).toEqual([0, 0, 0.125, 0.25, 0.375, 0.5, 0.5, 0.75, 0.75]);
  // The merge starts step 1 without a batch, so the old count of 1 in 4 must go. If it stayed, the
  // share would be 0.625 or more.
  expect(shareDone(after([begun(0, 4), started, done, merging, declined]).progress)).toBe(0.5);
  // Without steps the division would be 0 / 0, so `shareDone` answers 0 itself.
  expect(shareDone(INITIAL_RUN_STATE.progress)).toBe(0);
  // A single document of a thousand pages would otherwise keep the bar empty to the end.
  expect(shareDone(after([begun(0, 1), started, halfDone]).progress)).toBe(0.25);
});

it('shows what a review is about until it is settled', () => {
  const waiting = after([paused]);
  expect(waiting).toMatchObject({
    status: 'reviewPaused',
    review: { stepCount: 2, reviewType: 'output', files: [{ fileName: 'a.tar.GZ', extension: '.GZ', included: true }] },
  });
  expect(after([resumed], waiting)).toMatchObject({ status: 'running', review: undefined });
});

// The numbers are succeeded, failed, skipped and excluded files. One failure outweighs a success,
// a run that only skipped has failed too, and cancelling outweighs three successes.
it.each([
  [[2, 0, 0, 0, false], 'completed'],
  [[1, 1, 0, 0, false], 'failed'],
  [[0, 0, 4, 0, false], 'failed'],
  [[3, 0, 1, 1, false], 'completedWithIssues'],
  [[3, 0, 0, 0, true], 'cancelled'],
] as const)(
  'a run that ends with %j is %s',
  ([succeededFiles, failedFiles, skippedFiles, excludedFiles, cancelled], status) => {
    const counts = { succeededFiles, failedFiles, skippedFiles, excludedFiles };
    // The started step leaves its card running, so the end of the run has to bring it back to
    // idle.
    const ended = after([started, { type: 'runCompleted', ...counts, cancelled }]);
    expect(ended).toMatchObject({
      status,
      stepRunStates: [{ status: 'idle' }, { status: 'idle' }],
      summary: { phase: status, totalFiles: 3, outputFolder: '/out', lastRunAt: 'T1', ...counts },
    });
    // A state without a summary must not get one from the end of a run, though its status still
    // changes.
    expect(after([{ type: 'runCompleted', ...counts, cancelled }], INITIAL_RUN_STATE)).toMatchObject({
      status,
      summary: undefined,
    });
  },
);

// The state is copied for each event, so a copy of the full lists would make the cost grow with
// the square of the events. `before` is held to show that later events don't write into shared
// pages.
it('leaves the state before as it was, and costs the last event what the first did', () => {
  const FILES = 10_000;
  let run = after([]);
  const start = process.cpuUsage();
  for (let fileIndex = 0; fileIndex < FILES; fileIndex++) run = after([file(fileIndex)], run);
  const before = run;
  for (let stepIndex = 0; stepIndex < 5; stepIndex++) {
    for (let fileIndex = 0; fileIndex < FILES; fileIndex++) {
      const place = { ...at, fileIndex, stepIndex };
      run = after(
        [
          { type: 'stepStarted', ...place },
          { type: 'stepCompleted', ...place, outputBytes: 1 },
        ],
        run,
      );
    }
  }
  // Microseconds of processor time, thus 6 seconds; unlike elapsed time, it leaves out waiting for
  // other processes.
  expect(process.cpuUsage(start).user).toBeLessThan(6_000_000);
  // One event for each file at the start, then two in each of five steps: 1 + 5 × 2 = 11 for each
  // file.
  expect([before.events.length, run.events.length]).toEqual([FILES, 11 * FILES]);
  expect([before.fileStates.get(9_999)?.status, run.fileStates.get(9_999)?.status]).toEqual(['pending', 'processing']);
});

it('keeps a list’s gaps', () => {
  // Setting index 700 makes the length 701, the push lands at 701, and filling index 3 leaves the
  // length at 702. Iteration goes by index and passes over the gaps, whatever the order of
  // writing.
  const list = PagedList.empty<{ n: number }>().with(700, { n: 1 }).push({ n: 2 }).with(3, { n: 0 });
  expect([list.length, [...list], list.get(699), list.get(-1)]).toEqual([
    702,
    [{ n: 0 }, { n: 1 }, { n: 2 }],
    undefined,
    undefined,
  ]);
});
