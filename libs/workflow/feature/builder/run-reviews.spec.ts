/*
 * Starts a run, asks its review callback a question as a step would, and checks that the decision
 * given through RunReviews is what the waiting promise resolves to.
 */
import type { ReviewDecision } from '@orvend/workflow-utils';
import { RunControl } from './run-control';
import { RunReviews } from './run-reviews';
import { settle } from './testing/builder-desk';
import { RunDesk, readyEntry } from './testing/run-desk';

const SORTED: ReviewDecision = { action: 'continue', orderedPaths: ['/b', '/a'], excludedPaths: ['/c'] };

it.each<[string, (reviews: RunReviews) => void, ReviewDecision]>([
  ['goes on as the person decided', (reviews) => reviews.onReviewContinue(SORTED), SORTED],
  ['ends', (reviews) => reviews.onReviewCancel(), { action: 'cancel', excludedPaths: [] }],
])('a run that waits for a review %s', async (_, answer, decision) => {
  const desk = new RunDesk();
  await desk.load(readyEntry('a'));
  desk.open('a');
  await settle();
  desk.get(RunControl).run();
  await settle();
  // Stays pending until the person decides. A file is opened before that, and this must not settle
  // the review.
  const waiting = desk.runs[0]?.request.reviewCallback?.({ stepIndex: 0, stepName: 'Merge PDFs', outputFiles: [] });
  const reviews = desk.get(RunReviews);
  reviews.onOpenReviewFile('/a');
  answer(reviews);
  expect(await waiting).toEqual(decision);
  expect(desk.main.sent('shell:open-file')).toEqual(['/a']);
});
