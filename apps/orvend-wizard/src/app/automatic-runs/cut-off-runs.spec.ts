/*
 * Ends a test window in the middle of its runs, opens another over the same stored settings, and
 * checks which rows it shows and which files run again. Runs begin by hand or by arriving files,
 * advance through simulated steps, and have their progress noted when the faked seconds pass. The
 * helpers read the shared `window` at each call, so after a restart they speak of the new one, and
 * a run taken from the old one is of no more use.
 */
import { TestBed } from '@angular/core/testing';
import { getFileName, runHistoryVerdict } from '@orvend/core-utils';
import { WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { markCutOffByQuit } from '../../../../../host/runs/runs-at-quit';
import { TestWindow, watchOf, workflow } from './testing/test-window';

let stored: Record<string, unknown[]>;
let window: TestWindow;

beforeEach(async () => {
  // Only intervals are faked: timeouts and promises go on for real, so the awaited steps of the
  // window aren't held up.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  stored = { savedWorkflows: [workflow('a'), workflow('hand', { mode: 'manual' })], watchFolders: [watchOf('a')] };
  window = await TestWindow.open(stored);
});
afterEach(() => vi.useRealTimers());

const filesOf = (id: string, count: number) => Array.from({ length: count }, (_, i) => `/in-${id}/${i}.pdf`);
const passSeconds = () => vi.advanceTimersByTime(5_000);
const writes = () => window.main.sent('settings:set').length;
/**
 * The quit mark goes on the stored history after the kill and before the next window reads it. A
 * crash gets no mark, and that is the only difference between the two ends.
 */
const startAgain = async (end: string) => {
  await window.kill();
  if (end === 'quit') stored['runHistory'] = [...markCutOffByQuit(stored['runHistory'] ?? [])];
  window = await TestWindow.open(stored);
};
const told = () =>
  window.rows.map((row) => [row.succeeded, row.filesProcessed, runHistoryVerdict(row).label, row.unfinishedFiles]);

describe('a run by hand that is cut off', () => {
  it.each(['quit', 'crash'] as const)('by a %s reads as stopped there, and nothing runs by itself', async (end) => {
    await window.runByHand('hand', filesOf('hand', 4));
    await window.doStep(window.runs[0]!, 0, 3);
    passSeconds();
    expect(window.rows).toEqual([]);
    await startAgain(end);
    expect(told()).toEqual([[3, 4, 'Partial', { fileNames: ['3.pdf'], count: 1, cutOffBy: end }]]);
    expect([window.ran, window.attempts]).toEqual([[], []]);
    // The second start finds the run already turned into a row and must not add it again.
    await startAgain(end);
    expect(window.rows).toHaveLength(1);
  });

  it('before it has saved anything leaves all of its files to run', async () => {
    await window.runByHand('hand', filesOf('hand', 2));
    await startAgain('quit');
    expect(told()).toEqual([[0, 2, 'Partial', { fileNames: ['0.pdf', '1.pdf'], count: 2, cutOffBy: 'quit' }]]);
  });

  it('leaves one row also when it isn’t', async () => {
    await window.runByHand('hand', filesOf('hand', 2));
    await window.doStep(window.runs[0]!, 0, 1);
    await window.finish(window.runs[0]!);
    passSeconds();
    await startAgain('crash');
    expect(told()).toEqual([[2, 2, 'Success', undefined]]);
  });
});

it.each(['quit', 'crash'] as const)('an automatic run that was just stopped doesn’t go on after a %s', async (end) => {
  await window.arrive('a', ...filesOf('a', 2));
  TestBed.inject(WorkflowRunService).cancel('a');
  await window.settle();
  await startAgain(end);
  expect([window.ran, window.attempts]).toEqual([[], []]);
  // With the same counts, a run cut off by a quit reads 'Partial'. This one was stopped first, so
  // `stoppedRun` returns before it adds `cutOffBy`.
  expect(told()).toEqual([[0, 2, 'No output', { fileNames: ['0.pdf', '1.pdf'], count: 2 }]]);
});

it('a run that is cut off has also done what its row doesn’t know of yet', async () => {
  const ofHand = filesOf('hand', 5_150);
  await window.runByHand('hand', ofHand);
  await window.doStep(window.runs[0]!, 0, 100);
  passSeconds();
  await window.arrive('a', ...filesOf('a', 3));
  await window.kill();
  // Only 100 files were noted before the end, but 150 were saved. Each run gets this same list, so
  // it has to pick out its own paths: 5,150 - 150 leaves 5,000 by hand, and 3 - 1 leaves 2 in the
  // automatic run.
  const saved = [...ofHand.slice(0, 150), '/in-a/1.pdf'];
  window = await TestWindow.open(stored, {
    'run:documents-done': (ids) => Object.fromEntries(ids.map((id) => [id, saved])),
  });
  expect(window.ran).toEqual([['/in-a/0.pdf', '/in-a/2.pdf']]);
  const left = ofHand.slice(150).map((file) => getFileName(file));
  expect(told()).toEqual([
    [1, 3, 'Partial', { fileNames: [], count: 2, cutOffBy: 'crash' }],
    [150, 5_150, 'Partial', { fileNames: left, count: 5_000, cutOffBy: 'crash' }],
  ]);
  // The step's own count has to rise from 100 to 150 too, or it would contradict the row.
  expect(window.rows.at(-1)?.stepResults).toMatchObject([{ stepName: 'Flatten PDF', succeeded: 150 }]);
});

it('a run over the rows of a data file that is cut off leaves only those without a result', async () => {
  const rowsDone = (...rows: number[]) => rows.map((row) => ({ row, rowCount: 6, file: '' }));
  const startAfter = async (...rows: number[]) => {
    await window.kill();
    const answer = (ids: readonly string[]) => Object.fromEntries(ids.map((id) => [id, rowsDone(...rows)]));
    window = await TestWindow.open(stored, { 'run:documents-done': answer });
  };
  const left = () => window.runs.map(({ request }) => [request.sourceFiles, request.dataRows]);
  await window.runByHand('hand', ['/in-hand/form.pdf']);
  await window.arrive('a', '/in-a/form.pdf');
  // Of the six rows 0 to 5, these three have a result, so 2, 4 and 5 are left. The one file still
  // waits, so `filesProcessed > waitingFiles.length` is 1 > 1 and false; the three successes alone
  // show that the run has done some.
  await startAfter(0, 1, 3);
  expect(left()).toEqual([[['/in-a/form.pdf'], [2, 4, 5]]]);
  const ofHand = { fileNames: ['form.pdf'], count: 3, dataRows: { rows: [2, 4, 5], file: '' }, cutOffBy: 'crash' };
  // The newer run has taken over the names and rows, so the older row lists none but keeps its
  // count of 3.
  const automatic = { ...ofHand, fileNames: [], dataRows: { rows: [], file: '' } };
  expect(told()).toEqual([
    [3, 1, 'Partial', automatic],
    [3, 1, 'Partial', ofHand],
  ]);

  // The runs of the others are cut off as well.
  await window.runByHand('hand', ['/in-hand/form.pdf'], [2, 4, 5]);
  // Both runs now cover only rows 2, 4 and 5, so with 2 and 5 done each has row 4 left.
  await startAfter(2, 5);
  expect(left()).toEqual([[['/in-a/form.pdf'], [4]]]);
  expect(told()[0]).toEqual([2, 1, 'Partial', { ...ofHand, count: 1, dataRows: { rows: [4], file: '' } }]);
  await window.runByHand('hand', ['/in-hand/form.pdf'], [4]);
  await startAfter(4);
  expect([left(), told()[0]]).toEqual([[], [1, 1, 'Success', undefined]]);
});

describe('an automatic run that is cut off', () => {
  it('goes on with what is left in a run of its own', async () => {
    await window.arrive('a', ...filesOf('a', 4));
    await window.doStep(window.runs[0]!, 0, 3);
    passSeconds();
    await startAgain('crash');
    expect(window.ran).toEqual([['/in-a/3.pdf']]);
    await window.finish(window.runs[0]!);
    expect(told()).toEqual([
      [1, 1, 'Success', undefined],
      [3, 4, 'Partial', { fileNames: [], count: 1, cutOffBy: 'crash' }],
    ]);
  });

  it('runs a failed document again, but none that was saved as it was', async () => {
    await window.arrive('a', ...filesOf('a', 3));
    const [run] = window.runs;
    const failed = { stepIndex: 0, stepName: 'Flatten PDF', blockId: 'flatten-pdf', error: '', timestampUtc: '' };
    const failure = { ...failed, type: 'stepFailed', failureKind: 'unknown' } as const;
    run?.events.next({ type: 'fileStarted', timestampUtc: '', fileIndex: 0, fileName: '0.pdf' });
    run?.events.next({ ...failure, fileIndex: 0, reasonId: 'nothing-to-redact', isSaved: true });
    run?.events.next({ ...failure, fileIndex: 1, reasonId: 'ostrel-failed' });
    passSeconds();
    await startAgain('quit');
    // The failure of 0.pdf is marked as saved, so it isn't repeated. 1.pdf failed without that and
    // 2.pdf never started, so both run again. Nothing succeeded, yet 3 processed against 2 waiting
    // still counts as progress.
    expect(window.ran).toEqual([['/in-a/1.pdf', '/in-a/2.pdf']]);
    expect(window.rows).toMatchObject([{ filesProcessed: 3, failed: 2, takenUp: 2 }]);
  });

  it('is given up only when it gets no further', async () => {
    await window.arrive('a', ...filesOf('a', 4));
    // Each round finishes one file before the crash, which sets the earlier crashes back to 0 and
    // counts this one as 1, below the limit of 2. The crash after the loop comes without progress:
    // 1 + 1 reaches the limit, and the last file isn't tried again.
    for (const left of [3, 2, 1]) {
      await window.doStep(window.runs[0]!, 0, 1);
      passSeconds();
      await startAgain('crash');
      expect(window.ran.map((files) => files.length)).toEqual([left]);
    }
    await startAgain('crash');
    expect([window.ran, window.attempts]).toEqual([[], [['didnt-run', 'needs-setup', ['/in-a/3.pdf']]]]);
  });
});

it('notes thousands of results at once, and never holds the page up', async () => {
  await window.runByHand('hand', filesOf('hand', 10_000));
  await window.arrive('a', ...filesOf('a', 10_000));
  for (const run of window.runs) await window.doStep(run, 0, 9_000);
  const runs = TestBed.inject(WorkflowStore).runs;
  // Each finished file gives two events, so 9,000 files make 18,000. All must have reached the
  // store before the measurement, or part of the work would escape it.
  await vi.waitFor(() => expect([...runs().values()].map(({ events }) => events.length)).toEqual([18_000, 18_000]));
  const before = writes();
  const start = process.cpuUsage();
  passSeconds();
  // CPU time is in microseconds, so the limit is 0.4 seconds. Unlike elapsed time, it doesn't grow
  // while other processes hold the machine.
  expect(process.cpuUsage(start).user).toBeLessThan(400_000);
  expect(stored['runHistory']).toMatchObject([{ succeeded: 9_000 }, { succeeded: 9_000 }]);
  // One write has to carry the progress of both runs.
  expect(writes() - before).toBe(1);
});
