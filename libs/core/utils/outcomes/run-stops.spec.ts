/*
 * Pins the exact words shown for a stopped run and on the buttons that retry or continue one. The
 * stops are described once with counts and once with no facts, since each count is optional and
 * the sentence must still read well without it. The labels are checked with no count, with one and
 * with several.
 */
import { describe, expect, it } from 'vitest';
import { retryGroupLabel, retryLabel, runAgainLabel, runTheRestLabel } from './retry-labels';
import { describeRunStop } from './run-stops';

describe('run stops', () => {
  it('say how far the run got', () => {
    const facts = { processedCount: 18, remainingCount: 12, totalCount: 30 };
    expect(describeRunStop('out-of-credits', facts)).toEqual({
      id: 'out-of-credits',
      title: "The run stopped after 18 documents. You're out of credits.",
      explanation: "The other 12 weren't processed. Add credits, then run the rest.",
      fix: { kind: 'add-credits', label: 'Add credits' },
      secondary: { kind: 'run-the-rest', label: 'Run the other 12' },
    });
    // A known processedCount with no total gives a question mark in place of the total.
    expect(describeRunStop('offline', { processedCount: 8 }).title).toBe(
      'The connection to Ostrel was lost after 8 of ? documents.',
    );
  });

  it('fall back to general words', () => {
    expect(describeRunStop('offline')).toMatchObject({
      title: 'The connection to Ostrel was lost.',
      explanation:
        "Check your internet connection, then run the rest that weren't processed. Automatic workflows try again on their own once you’re back online.",
      fix: { label: 'Run the rest' },
    });
    // With no facts the folder, the format and the converter all take their default words, and the
    // converter's name appears in both the label and blockName.
    expect(describeRunStop('no-usable-input')).toMatchObject({
      explanation: 'Incoming only has other files. Add a step that turns them into PDFs before Merge.',
      fix: { kind: 'add-step', label: 'Add "Word to PDF" before Merge', blockName: 'Word to PDF' },
    });
  });
});

it('words one retry for each place it stands in', () => {
  expect([undefined, 1, 3].map((count) => retryLabel(count))).toEqual([
    'Retry',
    'Retry this file',
    'Retry the 3 files',
  ]);
  expect([undefined, 1, 3].map((count) => retryGroupLabel(count))).toEqual([
    'Retry',
    'Retry this one',
    'Retry these 3',
  ]);
  expect([undefined, 22].map((count) => runTheRestLabel(count))).toEqual(['Run the rest', 'Run the other 22']);
  // The flag chooses between naming the failed files and the wording of runTheRestLabel.
  expect([runAgainLabel(1, true), runAgainLabel(3, true), runAgainLabel(22, false)]).toEqual([
    'Run again for the failed file',
    'Run again for 3 failed',
    'Run the other 22',
  ]);
});
