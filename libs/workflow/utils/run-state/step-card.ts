import type { StepRunState } from '@orvend/core-utils';

// One card stands for a step on all files. It ends as failed before success before skipped, in whatever order the files
// come through; the two counts decide.

type CardRule = (card: StepRunState) => StepRunState;

const tallies = ({ processedCount, declinedCount, misses }: StepRunState): Partial<StepRunState> => ({
  ...(misses && { misses }),
  ...(processedCount !== undefined && { processedCount }),
  ...(declinedCount !== undefined && { declinedCount }),
});

const unlessFailed =
  (rule: CardRule): CardRule =>
  (card) =>
    card.status === 'failed' ? card : rule(card);

const withOneMoreProcessed: CardRule = (card) => ({
  ...tallies(card),
  status: 'success',
  processedCount: (card.processedCount ?? 0) + 1,
});

export const started = (progress: number): CardRule =>
  unlessFailed((card) => ({ ...tallies(card), status: 'running', ...(progress > 0 && { progress }) }));

export const completed = unlessFailed((card) => (card.status === 'paused' ? card : withOneMoreProcessed(card)));

export const declined = (reason: string): CardRule =>
  unlessFailed((card) => {
    const { processedCount = 0, declinedCount = 0 } = card;
    const counts = { processedCount, declinedCount: declinedCount + 1 };
    return processedCount > 0 ? { ...counts, status: 'success' } : { ...counts, status: 'skipped', skipReason: reason };
  });

export const missed =
  (terms: readonly string[]): CardRule =>
  (card) => ({
    ...card,
    misses: new Map([
      ...(card.misses ?? []),
      ...terms.map((term) => [term, (card.misses?.get(term) ?? 0) + 1] as const),
    ]),
  });

export const failed =
  (error: string): CardRule =>
  () => ({ status: 'failed', error });

export const paused = unlessFailed((card) => ({ ...tallies(card), status: 'paused' }));

export const resumed: CardRule = (card) => (card.status === 'paused' ? withOneMoreProcessed(card) : card);

export const progressed =
  (progress: number): CardRule =>
  (card) => ({ ...card, progress });

/** A card that still runs or waits when its run is over goes back to rest. */
export const rested: CardRule = (card) =>
  card.status === 'running' || card.status === 'paused' ? { ...tallies(card), status: 'idle' } : card;
