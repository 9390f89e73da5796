/**
 * How likely a reading must be. Of 2,400 requests, read by what other people had written, the steps that were likelier
 * than not were right in three of four; where nothing lay between DOUBTFUL and SURE, in six of seven.
 */
export const [DOUBTFUL, LIKELY, SURE] = [0.3, 0.5, 0.7];
/** What hides, locks, opens or leaves out something is done at once only from here on. */
export const CERTAIN = 0.95;
