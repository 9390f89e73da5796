/*
 * Pins the notice for each reason that watching stopped, and the check on stored reasons. The
 * facts leave out wayBack, so the second notice speaks of other automatic workflows in general.
 */
import { expect, it } from 'vitest';
import { describeWatchStop, isWatchStopReason, WATCH_STOP_REASONS } from './watch-stops';

it('says why watching stopped, and what to press', () => {
  // The spaces around the workflow name must be gone from the titles.
  const facts = { workflowName: ' Archive invoices ', watchedFolderName: 'Incoming' };
  // Runs through the list of reasons itself, so the notices below must stand in its order, and a
  // new reason fails here until its notice is added.
  expect(WATCH_STOP_REASONS.map((reason) => describeWatchStop(reason, facts))).toEqual([
    {
      title: 'Archive invoices stopped running automatically.',
      body: 'Results were set to Incoming, the folder it watches, so every result would be processed again. Choose another results folder, then switch it back on.',
      fix: { kind: 'choose-folder', label: 'Choose another folder', target: 'output' },
    },
    {
      title: 'Archive invoices stopped running automatically.',
      body: 'Other automatic workflows would bring its results back to Incoming, so every result would be processed again. Choose another results folder, then switch it back on.',
      fix: { kind: 'choose-folder', label: 'Choose another folder', target: 'output' },
    },
    {
      title: 'Archive invoices stopped running automatically.',
      body: "Can't find Incoming. It may have been moved or renamed. Choose another documents folder, then switch it back on.",
      fix: { kind: 'choose-folder', label: 'Choose another folder', target: 'source' },
    },
    {
      title: 'Archive invoices stopped running automatically.',
      body: "Ostrel Orvend couldn't watch Incoming. Switch it back on to try again.",
    },
  ]);
  // Names made of spaces count as missing and give the general words. This reason has no fix,
  // since switching watching back on is all it asks.
  expect(describeWatchStop('watch-failed', { workflowName: '  ', watchedFolderName: ' ' })).toEqual({
    title: 'This workflow stopped running automatically.',
    body: "Ostrel Orvend couldn't watch the folder it watches. Switch it back on to try again.",
  });
});

it('refuses stored reasons that it does not know', () => {
  // Only the first of the six values is a known reason; the others include a near match, an empty
  // text and values that aren't text.
  expect(['folder-missing', 'watch-exploded', '', undefined, 7, {}].map(isWatchStopReason)).toEqual([
    true,
    ...Array<boolean>(5).fill(false),
  ]);
});
