/**
 * How likely a reading must be. Of 4,100 requests, read by what other people had written, all steps were right in seven
 * of eight; where all of them together were likelier than SURE, in 94 of 100.
 */
export const DOUBTFUL = 0.3;
export const LIKELY = 0.5;
export const SURE = 0.7;
/** Less likely readings aren’t worth a choice. */
export const POSSIBLE = 0.2;
/** What locks, leaves out or takes away something is done at once only from here on. */
export const CERTAIN = 0.8;
