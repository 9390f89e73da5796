/*
 * Checks the helpers behind the release switches, and how file sizes limit the number of files
 * handled at once. Calls that leave out the switch use the constants, so these expectations hold
 * only while the constants are false.
 */
import { describe, expect, it } from 'vitest';
import { concurrencyForFileSizes, MAX_UPLOAD_BYTES } from './file-limits';
import { isStepOffered, pausesForReview, resolvedTheme, reviewsMergeOrder } from './release-flags';

describe('release flags', () => {
  it('hide the data steps, but not the Find steps', () => {
    expect(isStepOffered('extract-tables')).toBe(false);
    expect(isStepOffered('extract-tables', true)).toBe(true);
    expect(isStepOffered('extract-pii')).toBe(true);
  });

  it('answer each review only to its own flag', () => {
    const step = { pauseForReview: true, reviewMergeOrder: true };
    // The step asks for both reviews, so only the switch can make the first answer false; the
    // third call has the switch but no request.
    expect([pausesForReview(step), pausesForReview(step, true), pausesForReview({}, true)]).toEqual([
      false,
      true,
      false,
    ]);
    expect([reviewsMergeOrder(step), reviewsMergeOrder(step, true), reviewsMergeOrder({}, true)]).toEqual([
      false,
      true,
      false,
    ]);
  });

  it.each([
    ['dark', true, false, 'light'],
    ['dark', false, true, 'dark'],
    ['light', true, true, 'light'],
    ['system', true, true, 'dark'],
    ['system', false, true, 'light'],
  ] as const)('theme %s, system dark %s, enabled %s: %s', (preference, systemIsDark, enabled, expected) => {
    expect(resolvedTheme(preference, systemIsDark, enabled)).toBe(expected);
  });
});

// One file at the threshold, which equals the upload limit, brings three down to one; a byte less
// does not. Zero asked for still gives one.
it.each([
  [[1000, 3000], 3, 3],
  [[1000, MAX_UPLOAD_BYTES], 3, 1],
  [[1000, MAX_UPLOAD_BYTES - 1], 3, 3],
  [[], 0, 1],
])('handles files of %j bytes, %i asked for, %i at once', (sizes, requested, expected) => {
  expect(concurrencyForFileSizes(sizes, requested)).toBe(expected);
});
