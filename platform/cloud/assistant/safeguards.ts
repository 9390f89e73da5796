import { recordsIn } from './assistant-request';
import { CERTAIN, LIKELY, SURE } from './certainty';
import type { Call, Draft } from './draft';
import { FINDERS } from './steps';

const HIDING = ['redact-pdf', ...FINDERS];
const BY_PAGES = ['delete-pages', 'split-pdf'];
const GUARDED = [...BY_PAGES, 'protect-pdf', 'unprotect-pdf'];

/** How likely it must be that a call is wanted, to make it before the person has seen what it comes to. */
export function neededFor({ name, step = '', input }: Call, draft: Draft, isOpen: boolean): number {
  if (name === 'move_step') return SURE;
  // Nobody sees in the results what was left readable, what others may do with them, or which pages were there before.
  const isUnseen = HIDING.includes(step) || recordsIn([input['parameters']]).some(({ permissions }) => permissions);
  const isOpened = step === 'protect-pdf' && name === 'remove_step';
  if (isUnseen || isOpened || (BY_PAGES.includes(step) && name === 'update_step_parameters')) return 1;
  if (GUARDED.includes(step) || name === 'remove_step' || name === 'run_workflow') return isOpen ? 1 : CERTAIN;
  return draft.lengthBefore > 0 ? SURE : LIKELY;
}
