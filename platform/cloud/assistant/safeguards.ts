import { CERTAIN, LIKELY, SURE } from './certainty';
import type { Call, Draft } from './draft';
import { PERSONAL } from './reading/personal-data';
import { rowOf } from './steps';

/** A new workflow that hides all that tells who somebody is leaves nothing readable by mistake. */
const hidesAll = (draft: Draft): boolean =>
  draft.lengthBefore === 0 && draft.valuesAt(draft.indexOf('extract-pii'))['piiTypes'] === PERSONAL;

/** How likely it must be that a call is wanted, to make it before the person has seen what it comes to. */
export function neededFor({ name, step = '' }: Call, draft: Draft, isOpen: boolean): number {
  const asksFor = rowOf(step)?.asksFor;
  if (asksFor === 'everything' || asksFor?.includes(name)) return hidesAll(draft) && !isOpen ? CERTAIN : 1;
  if (asksFor || name === 'run_workflow') return isOpen ? 1 : CERTAIN;
  return name === 'remove_step' ? CERTAIN : draft.lengthBefore > 0 ? SURE : LIKELY;
}
