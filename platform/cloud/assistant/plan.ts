import type { AssistantRequest } from './assistant-request';
import { obey } from './commands';
import { isForeign } from './meaning/reader';
import { DO_THAT, WHAT } from './questions';
import type { Asked } from './questions';
import { isCertain } from './safeguards';
import { tell } from './telling';
import type { Plan } from './telling';
import { withMemory } from './undo';
import { understand } from './understand';

/** One rule for everything: what is sure is done, and all else is offered. */
export function planFor(asked: Asked, request: AssistantRequest): Plan {
  if (isForeign(asked.text)) return { calls: [], notes: ['I understand only English.'], question: WHAT };
  const { draft, commands, told, question, doubts, isSure, message } = understand(asked, request);
  if (question) return { calls: [], notes: told, question };
  const [others, replies] = obey(commands, draft, request);
  const notes = [...told, ...replies];
  const calls = withMemory([...draft.calls, ...others], draft.lengthBefore > 0);
  const deeds = calls.flatMap(({ deed }) => deed ?? []);
  // Whoever agrees has read all this, and whoever has picked an answer was understood.
  if (asked.isAgreed && calls.length > 0) return { calls, notes: [] };
  if (asked.settled.length > 0 && calls.length > 0) return { calls, notes };
  const doubt = doubts.length > 0 ? [`I didn’t understand ${doubts.map((said) => `“${said}”`).join(' and ')}.`] : [];
  const isClear = isSure && calls.every((call) => isCertain(call, message));
  if (deeds.length > 0 && !isClear)
    return { calls: [], notes: [...notes, ...doubt, `I would ${deeds.join(', ')}.`], question: DO_THAT };
  if (calls.length + notes.length > 0) return { calls, notes: [...notes, ...doubt] };
  return tell(message, draft, request);
}
