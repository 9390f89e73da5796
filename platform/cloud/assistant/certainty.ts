import type { Clause } from './reading/clauses';

/**
 * How likely a reading must be. Of 40,000 sentences, each read by what four fifths of the others had taught, one in twenty
 * was wrong from SURE on, which is done at once, and one in ten from HEARD on, which is offered. Below FAINT, it is
 * background as a rule.
 */
export const SURE = 0.9;
export const HEARD = 0.65;
export const FAINT = 0.5;

/** Clear enough to build on. Whether it is a wish or a hint matters less than whether it is wanted at all. */
export const isHeard = ({ what, stance }: Clause): boolean =>
  what.chance >= HEARD && (stance.chance >= HEARD || (stance.label === 'do' && stance.next !== 'dont'));
export const isClear = ({ what }: Clause): boolean => what.chance >= SURE;
export const isFaint = ({ what }: Clause): boolean => what.chance < FAINT;
export const isQuestion = ({ stance }: Clause): boolean => stance.label === 'ask' && stance.chance >= HEARD;
/** "Not the names": says plainly what isn't wanted. */
export const isRefusal = ({ stance }: Clause): boolean => stance.label === 'dont' && stance.chance >= HEARD;
