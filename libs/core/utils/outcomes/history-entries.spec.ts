/*
 * Checks how the history labels runs and how it stays small without losing documents that still
 * wait for a run. Entries are built with only the fields that a test needs and cast to the full
 * type. Compaction and the limit are separate steps: the first empties old rows of results and
 * names, the second drops rows that have nothing left, so it has to come after the first. Several
 * tests hand over lists out of order, because compaction goes by start time while the limit goes
 * by position.
 */
import { expect, it } from 'vitest';
import type { RunFileResult, RunHistoryEntry } from '../models/run-history';
import {
  compactRunHistoryDetail,
  runBelongsToWorkflow,
  runDetailOf,
  runHistoryVerdict,
  withinHistoryLimit,
} from './history-entries';
import type { RunAttempt } from './run-attempts';
import type { RunReasonId } from './run-reasons';

/**
 * The id is also the start time in seconds, so a higher id is a newer run.
 */
const run = (id: number, more: Partial<RunHistoryEntry> = {}) =>
  ({ id: `${id}`, startedAt: new Date(id * 1000).toISOString(), ...more }) as RunHistoryEntry;
const idsOf = (runs: readonly RunHistoryEntry[]) => runs.map(({ id }) => Number(id));

// The order of the checks shows here: with one skip and one exclusion the skip names the badge,
// and with nothing saved only a failure makes it an error.
it.each([
  [[3, 0, 0, 0], 'success', 'Success'],
  [[3, 0, undefined, undefined], 'success', 'Success'],
  [[0, 0, 4, 0], 'warning', 'No output'],
  [[3, 0, 1, 1], 'warning', 'Completed with skips'],
  [[2, 0, 0, 2], 'warning', 'Completed with exclusions'],
  [[2, 1, 1, 0], 'warning', 'Partial'],
  [[0, 3, 0, 0], 'error', 'Failed'],
])('a run with %j gets the %s badge "%s"', ([succeeded, failed, skipped, excluded], type, label) => {
  const counts = { succeeded, failed, skipped, excluded } as RunHistoryEntry;
  expect(runHistoryVerdict(counts)).toEqual({ type, label });
});

it('calls no document failed that had nothing to redact, also when the results are gone', () => {
  const result = (fileIndex: number, reasonId: RunReasonId) =>
    ({ fileIndex, outcome: 'failed', failure: { reasonId } }) as RunFileResult;
  const unchanged = [result(0, 'nothing-to-redact'), result(1, 'nothing-to-redact')];
  const runs = [
    run(3, { filesProcessed: 7, succeeded: 5, failed: 2, fileResults: unchanged }),
    run(2, { filesProcessed: 2, succeeded: 0, failed: 2, fileResults: unchanged }),
    run(1, { filesProcessed: 3, succeeded: 0, failed: 3, fileResults: [...unchanged, result(2, 'damaged-file')] }),
  ];
  // Keeping no results forces compaction to store `unchanged` before it deletes them. Without that
  // number the second run, with 0 saved and 2 failed, would turn from skips into "Failed".
  for (const entries of [runs, compactRunHistoryDetail(runs, 0)]) {
    expect(entries.map((entry) => runHistoryVerdict(entry).label)).toEqual([
      'Completed with skips',
      'Completed with skips',
      'Partial',
    ]);
  }
});

it('never calls a run complete that was stopped half-way, however old it is', () => {
  const large = { fileNames: Array.from({ length: 50_000 }, (_, i) => `${i}.pdf`), count: 50_000 };
  const stopped = run(1, { succeeded: 92, failed: 0, unfinishedFiles: large });
  // Run 2 is the newest and costs nothing. Run 1 would take 50 + 50,000, more than the 50,000
  // allowed, so it loses its names, while its count still makes it partial.
  const [old] = compactRunHistoryDetail([stopped, run(2, { unfinishedFiles: large })]);
  expect([stopped, old!].map((entry) => runHistoryVerdict(entry).label)).toEqual(['Partial', 'Partial']);
  expect(old?.unfinishedFiles?.fileNames).toEqual([]);
  // Nothing was saved or failed here, so the cut-off has to be looked at first, or the label would
  // be "No output".
  const cutOff = run(1, { succeeded: 0, failed: 0, unfinishedFiles: { fileNames: [], count: 3, cutOffBy: 'quit' } });
  expect(runHistoryVerdict(cutOff).label).toBe('Partial');
});

it('offers all that was left of any run, until it is too much; of the newest whatever it is', () => {
  const left = (id: number, count: number) =>
    run(id, { fileResults: [], unfinishedFiles: { fileNames: Array.from({ length: count }, String), count } });
  const kept = (...runs: RunHistoryEntry[]) =>
    compactRunHistoryDetail(runs, 0).map(({ unfinishedFiles }) => unfinishedFiles?.fileNames.length);
  expect(kept(left(3, 5_000), left(2, 5_000), left(1, 5_000))).toEqual([5_000, 5_000, 5_000]);
  // Run 4 is free, run 3 takes 7,050, and run 2 with 44,050 more would pass the limit. Run 1 still
  // fits with 550: a run that is too large doesn't stop older ones from keeping their names.
  expect(kept(left(1, 500), left(4, 12_000), left(2, 44_000), left(3, 7_000))).toEqual([500, 12_000, 0, 7_000]);
  expect(kept(left(2, 50_000), left(1, 1))).toEqual([50_000, 1]);
});

it('doesn’t grow for ever where nothing ever comes through', () => {
  const attempt = { status: 'didnt-run', waitingFiles: ['/in/a.pdf'], waitingCount: 1 } as Partial<RunAttempt>;
  const kinds = [{ attempt: attempt as RunAttempt }, { unfinishedFiles: { fileNames: ['a.pdf'], count: 1 } }];
  const waits = run(0, { attempt: { ...attempt, status: 'waiting' } as RunAttempt });
  // Each row costs 50 + 1, so 980 rows fit beside the newest one. By names alone all 5,000 would
  // fit.
  const runs = [...Array.from({ length: 5_000 }, (_, i) => run(5_000 - i, kinds[i % 2])), waits];
  const kept = withinHistoryLimit(compactRunHistoryDetail(runs));
  // The waiting run is the oldest, but waiting files cost nothing and are never taken, so it
  // outlasts thousands of newer rows.
  expect([kept.length < 1_000, kept[0], kept.at(-1)]).toEqual([true, runs[0], waits]);
});

it('takes the results from all but the newest runs, wherever they stand', () => {
  const files = { fileResults: [], fileResultsOmitted: 1 };
  const runs = [3, 1, 5, 2, 4].map((id) => run(id, { ...files, stepResults: [] }));
  const old = run(0);
  // Runs 5, 4 and 3 are the newest with results. The run with id 0 has none and takes no place
  // among the three.
  const compacted = compactRunHistoryDetail([...runs, old], 3);
  expect(idsOf(compacted)).toEqual([3, 1, 5, 2, 4, 0]);
  expect(idsOf(compacted.filter((entry) => entry.fileResults))).toEqual([3, 5, 4]);
  expect(compacted[1]).toEqual(run(1, { stepResults: [] }));
  // The same list, not a copy, when there is nothing to take.
  expect(compactRunHistoryDetail(runs, 5)).toBe(runs);
  // A run with an attempt isn't counted among the detailed ones, so five others still fit and its
  // own files stay.
  const atWork = run(0, { ...files, attempt: { status: 'running' } as RunAttempt });
  expect(compactRunHistoryDetail([...runs, atWork], 5).at(-1)).toBe(atWork);
});

it('never stores a history without the runs that have documents left', () => {
  const attempt = (status: RunAttempt['status'], ...waitingFiles: string[]) => ({
    attempt: { status, waitingFiles } as Partial<RunAttempt> as RunAttempt,
  });
  const left = new Map<number, Partial<RunHistoryEntry>>([
    [210, attempt('waiting', '/in/a.pdf')],
    [220, attempt('didnt-run', '/in/b.pdf')],
    [230, attempt('running')],
    [240, { unfinishedFiles: { fileNames: ['c.pdf'], count: 1 } }],
  ]);
  const runs = Array.from({ length: 250 }, (_, id) => run(id, left.get(id) ?? attempt('didnt-run')));
  // The first 200 stay by their place in the list. Of the rest, 230 has no waiting files and stays
  // because it is running; the others in the gaps have nothing left.
  expect(idsOf(withinHistoryLimit(runs))).toEqual([...Array(200).keys(), 210, 220, 230, 240]);
  const allLeft = Array.from({ length: 250 }, (_, id) => run(id, left.get(240)));
  // The first run stays by position alone, the last has neither a place nor documents left. The
  // result may exceed 200.
  expect(withinHistoryLimit([run(250), ...allLeft, run(251)])).toEqual([run(250), ...allLeft]);
});

it('belongs to a workflow by id, and by name only without one', () => {
  const workflow = { id: 'a', name: 'Invoices' };
  const belongs = (workflowId: string | undefined, workflowName: string) =>
    runBelongsToWorkflow({ workflowId, workflowName } as RunHistoryEntry, workflow);
  // The second case has the right name but another id, and the id decides.
  expect([belongs('a', 'Old name'), belongs('b', 'Invoices'), belongs(undefined, 'Invoices')]).toEqual([
    true,
    false,
    true,
  ]);
});

it('has no gaps in its detail', () => {
  // An empty list of results counts as no detail, just like an absent one.
  expect(runDetailOf(run(1, { fileResults: [] }))).toEqual({
    hasDetail: false,
    fileResults: [],
    fileResultsOmitted: 0,
    stepResults: [],
    mergedToSingleFile: false,
    outputPaths: [],
  });
});
