import { CERTAIN, LIKELY, SURE } from './certainty';
import type { Call } from './draft';
import { chanceToStay, restricts } from './message';
import type { Message } from './message';
import { MORE } from './editor';
import type { Editor } from './editor';
import { hasSecretLeft } from './reading/secrets';
import { PERSONAL } from './reading/personal-data';
import { FINDERS } from './steps';

const HIDING = ['redact-pdf', ...FINDERS];
const GUARDED = ['delete-pages', 'split-pdf', 'protect-pdf', 'unprotect-pdf', ...HIDING];
/** Whether a step hides, locks, opens or leaves out something. */
export const isGuarded = (id: string): boolean => GUARDED.includes(id);

/** Whether a call may be made before the person has seen what it comes to. */
export function isCertain({ name, step = name }: Call, message: Message, { chance, used }: Editor): boolean {
  const { readings, text } = message;
  const isAsked = /\?/.test(text);
  // "As PDF too" wants both.
  if (name === 'remove_step' && (isAsked || MORE.test(text))) return false;
  if (name === 'run_workflow') return (readings.get('run') ?? 0) > CERTAIN && !isAsked;
  // "Delete everything" may mean the files.
  if (name === 'remove_step' && (readings.get('clear') ?? 0) > LIKELY) return false;
  if (!isGuarded(step) || name === 'move_step') return true;
  if (isAsked || restricts(message)) return false;
  // Nobody sees what a search leaves out, unless all personal information is meant.
  if (HIDING.includes(step))
    return used.some(({ values }) => values.join() === PERSONAL) && chanceToStay(message, 'redact-pdf') > CERTAIN;
  if (name === 'remove_step') return (readings.get(`remove ${step}`) ?? 0) > CERTAIN;
  // Whoever types a password or pages means to use them.
  const isTyped = used.some(({ slot }) => slot.name.startsWith(`${step} `));
  const needed = isTyped && name === 'add_step' ? SURE : CERTAIN;
  return chance > CERTAIN && !hasSecretLeft(text, used) && chanceToStay(message, step) > needed;
}
