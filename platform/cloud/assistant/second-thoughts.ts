import type { AssistantRequest } from './assistant-request';
import { addedBy, changeToUndo, lastChange } from './undo';
import type { Change } from './undo';
import { commandIn } from './wish';
import type { Intent } from './wish';

/** "No, smaller", "smaller instead": what was built on the misunderstanding goes. */
const MEANT_OTHERWISE = /^no,(?!.*\b(?:also|too|as well|first)\b)|\binstead\W*$/i;

/** "Forget it", "actually no, leave them". "No, that's all" rejects nothing. */
const REJECTION =
  /\b(?:forget (?:it|that)|never ?mind|scratch that|cancel (?:it|that))\b|^\W*(?:actually|wait|oh)\W+no\b|^\W*(?:no|nah|nope)\W+(?:leave|don['’]?t|do not|not that)\b/i;
/** "Never mind, it's fine." */
const CONTENT = /\b(?:fine|ok|okay|good|works)\b/i;

/** Whether somebody only says no. */
export const isNoAlone = (intents: readonly Intent[]): boolean =>
  intents.length > 0 && intents.every((intent) => intent.kind === 'command' && intent.command === 'never-mind');

/** What the assistant has done and the person no longer wants. */
export function unwantedChange(
  text: string,
  intents: readonly Intent[],
  request: AssistantRequest,
): Change | undefined {
  if (commandIn(intents, 'undo')) return changeToUndo(request);
  if (commandIn(intents, 'put-back')) return lastChange(request);
  const change = lastChange(request, 1);
  if (!change) return undefined;
  if (isNoAlone(intents)) return REJECTION.test(text) && !CONTENT.test(text) ? change : undefined;
  const wished = intents.flatMap((intent) => (intent.kind === 'step' && !intent.denied ? intent.row.id : []));
  // A step that the person wants with other settings stays.
  const isOther = wished.length > 0 && !addedBy(change).some((id) => wished.includes(id));
  return isOther && MEANT_OTHERWISE.test(text) ? change : undefined;
}
