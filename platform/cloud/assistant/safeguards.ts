import { CERTAIN, LIKELY, SURE } from './certainty';
import type { Call, Draft } from './draft';
import { PERSONAL } from './reading/personal-data';

/** Nobody sees in the results what was left readable, that they were locked, or which pages there were before. */
const UNSEEN = /redact-pdf|extract-|^remove_step protect-pdf|^update_step_parameters (?:delete-pages|split-pdf)/;
const GUARDED = /delete-pages|split-pdf|protect-pdf|^run_workflow/;

/** A new workflow that hides all that tells who somebody is leaves nothing readable by mistake. */
const hidesAll = (draft: Draft): boolean =>
  draft.lengthBefore === 0 && draft.valuesAt(draft.indexOf('extract-pii'))['piiTypes'] === PERSONAL;

/** How likely it must be that a call is wanted, to make it before the person has seen what it comes to. */
export function neededFor({ name, step = '' }: Call, draft: Draft, isOpen: boolean): number {
  const deed = `${name} ${step}`;
  if (UNSEEN.test(deed)) return hidesAll(draft) && !isOpen ? CERTAIN : 1;
  if (GUARDED.test(deed)) return isOpen ? 1 : CERTAIN;
  return name === 'remove_step' ? CERTAIN : draft.lengthBefore > 0 ? SURE : LIKELY;
}
