/*
 * Runs whole workflows against a fixture and checks what a person's decision in a review does to
 * the files saved, the counts and the events. The helper marks all steps with one kind of review,
 * records the names on offer and answers with what the test decides. Both kinds depend on release
 * checks, which are mocked here and read one shared switch; the last test turns it off and has to
 * turn it on again.
 */
import type { WorkflowStep } from '@orvend/core-utils';
import { describe, expect, it, vi } from 'vitest';
import type { ReviewDecision, ReviewRequest, RunRequest } from './contract';
import type { Steps } from './testing/run-fixture';
import { only, useRunFixture, workflow } from './testing/run-fixture';

/**
 * Vitest moves `vi.mock` above the imports, so its factory can use this object only if it is
 * hoisted as well.
 */
const released = vi.hoisted(() => ({ reviews: true }));

// Both kinds of review wait behind release flags.
vi.mock('@orvend/core-utils', async (load) => ({
  ...(await load<object>()),
  // Reads the switch at call time, so a test can change it after the module has been mocked. The
  // rest of the package stays real.
  pausesForReview: (step: WorkflowStep) => released.reviews && step.pauseForReview === true,
  reviewsMergeOrder: (step: WorkflowStep) => released.reviews && step.reviewMergeOrder === true,
}));

/**
 * Runs within one test share the output folder, while the expected contents count on finding it
 * empty when a test begins.
 */
const fixture = useRunFixture();

/** Runs with every step marked for review; `decide` gets the names on offer and says which to take out. */
async function review(
  steps: Steps,
  names: readonly string[],
  flag: 'pauseForReview' | 'reviewMergeOrder',
  decide: (pathOf: (name: string) => string) => Partial<ReviewDecision>,
) {
  // Gets one list for each review that takes place, so an empty array means that nobody was asked.
  const offered: string[][] = [];
  const reviewCallback = ({ outputFiles }: ReviewRequest): Promise<ReviewDecision> => {
    offered.push(outputFiles.map(({ fileName }) => fileName));
    // Answers "" for a name that isn't on offer. A decision that names b.pdf again in a later
    // review, where it is gone, therefore excludes nothing more.
    const pathOf = (name: string) => outputFiles.find(({ fileName }) => fileName === name)?.filePath ?? '';
    // The test's decision is spread last, so it can replace "continue" with "cancel".
    return Promise.resolve({ action: 'continue', excludedPaths: [], ...decide(pathOf) });
  };
  const request: Partial<RunRequest> = {
    reviewCallback,
    steps: workflow(steps).map((step) => ({ ...step, [flag]: true })),
  };
  return { ...(await fixture.run(steps, names, request)), offered };
}

describe('a review of results', () => {
  it('offers them before they are saved, and saves what the person keeps', async () => {
    const { events, counts, offered } = await review(
      ['flatten-pdf', 'ocr-pdf'],
      ['a.pdf', 'b.pdf', 'c.pdf'],
      'pauseForReview',
      (pathOf) => {
        // Called in both reviews, so the folder has to be empty even after the last step has run.
        expect(fixture.contentOf('out')).toEqual({});
        return { excludedPaths: [pathOf('b.pdf')] };
      },
    );
    // The second step doesn't offer b.pdf any more: what was taken out goes no further.
    expect(offered).toEqual([
      ['a.pdf', 'b.pdf', 'c.pdf'],
      ['a.pdf', 'c.pdf'],
    ]);
    // The first number counts the two documents kept, the last the one taken out. Its event below
    // still reports success, with `excluded` set.
    expect(counts).toEqual([2, 0, 0, 1]);
    expect(fixture.contentOf('out')).toEqual({ 'a.pdf': 'ocr(flatten(a))', 'c.pdf': 'ocr(flatten(c))' });
    expect(only(events, 'fileCompleted').map(({ success, excluded }) => [success, excluded])).toEqual([
      [true, false],
      [true, true],
      [true, false],
    ]);
  });

  it('lets go of single parts, and of a merged document with all that went into it', async () => {
    // Makes two parts for a split and one file for anything else, so that a single part can be
    // taken out.
    fixture.host.engine = ({ op }, history) => (op === 'split' ? ['1', '2'] : [history]);
    const split = await review([['split-pdf', { pageIndices: '0|1' }]], ['a.pdf'], 'pauseForReview', (pathOf) => ({
      excludedPaths: [pathOf('a_part1.pdf')],
    }));
    // The document still counts as done, since one of its parts was kept.
    expect([split.counts, fixture.contentOf('out')]).toEqual([[1, 0, 0, 0], { 'a_part2.pdf': '2' }]);
    const merged = await review(['merge-pdfs'], ['a.pdf', 'b.pdf'], 'pauseForReview', (pathOf) => ({
      excludedPaths: [pathOf('merged.pdf')],
    }));
    // Taking out the merged file counts both of its sources as excluded. The part in the folder is
    // left from the run before.
    expect([merged.counts, Object.keys(fixture.contentOf('out'))]).toEqual([[0, 0, 0, 2], ['a_part2.pdf']]);
  });
});

describe('a review of the merge order', () => {
  // In the first case the order names b and a but not c, which then follows at the end:
  // merge(b+a+c). In the last case the run is cancelled, so neither file is counted as done or as
  // excluded.
  it.each<[string, string[], (pathOf: (name: string) => string) => Partial<ReviewDecision>, object, number[]]>([
    [
      'takes the new order, and forgets none',
      ['a.pdf', 'b.pdf', 'c.pdf'],
      (pathOf) => ({ orderedPaths: [pathOf('b.pdf'), pathOf('a.pdf')] }),
      { 'merged.pdf': 'merge(b+a+c)' },
      [3, 0, 0, 0],
    ],
    [
      'leaves files out',
      ['a.pdf', 'b.pdf', 'c.pdf'],
      (pathOf) => ({ excludedPaths: [pathOf('a.pdf')] }),
      { 'merged.pdf': 'merge(b+c)' },
      [2, 0, 0, 1],
    ],
    [
      'may leave nothing',
      ['a.pdf', 'b.pdf'],
      (pathOf) => ({ excludedPaths: [pathOf('a.pdf'), pathOf('b.pdf')] }),
      {},
      [0, 0, 0, 2],
    ],
    ['may end the run', ['a.pdf', 'b.pdf'], () => ({ action: 'cancel' }), {}, [0, 0, 0, 0]],
  ])('%s', async (_, names, decide, results, counts) => {
    const ending = await review(['merge-pdfs'], names, 'reviewMergeOrder', decide);
    expect([fixture.contentOf('out'), ending.counts]).toEqual([results, counts]);
    // The list has one entry: the merge is the first step, and it pauses once.
    expect(only(ending.events, 'reviewPaused')).toMatchObject([{ reviewType: 'mergeOrder', stepIndex: 0 }]);
    // The sources keep their names and contents, whatever was decided.
    expect(fixture.contentOf('in')).toEqual(Object.fromEntries(names.map((name) => [name, name.replace('.pdf', '')])));
  });
});

it('asks nobody before reviews are released', async () => {
  // The steps are still marked for review, so the switch alone keeps the run from asking.
  released.reviews = false;
  const { offered, counts } = await review(
    ['flatten-pdf', 'merge-pdfs'],
    ['a.pdf', 'b.pdf'],
    'pauseForReview',
    () => ({}),
  );
  // Put back before the comparison, so that a failed one doesn't leave reviews switched off.
  released.reviews = true;
  expect([offered, counts]).toEqual([[], [2, 0, 0, 0]]);
});
