import type { Clause } from './reading/clauses';

/**
 * How likely a reading must be. Of sentences by people whose others were held back, one in twenty is wrong from SURE on,
 * one in eleven from HEARD on, and most below FAINT: they are background, as a rule.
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
/** So clear that a question beside it changes nothing. */
export const isPlain = (clause: Clause): boolean => isClear(clause) && clause.stance.label === 'do';
