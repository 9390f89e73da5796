import { recordsIn, toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantMessage, AssistantRequest } from './assistant-request';

export function textOf(message: AssistantMessage | undefined): string {
  const content = message?.content ?? '';
  return typeof content === 'string'
    ? content
    : content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n');
}

/** What the person typed, however many tools have answered since. */
const wishesIn = ({ messages }: AssistantRequest): string[] =>
  messages.flatMap((message) => (message.role === 'user' && textOf(message)) || []);

export const lastWish = (request: AssistantRequest): string => wishesIn(request).at(-1) ?? '';
export const wishBefore = (request: AssistantRequest): string | undefined => wishesIn(request).at(-2);

interface PastTurn {
  readonly wish: string;
  /** All messages that followed the wish. */
  readonly messages: readonly AssistantMessage[];
}

/** Everything before the last message, the latest first. */
export function pastTurns({ messages }: AssistantRequest): PastTurn[] {
  const turns: { wish: string; messages: AssistantMessage[] }[] = [];
  for (const message of messages.slice(0, -1)) {
    const wish = message.role === 'user' ? textOf(message) : '';
    if (wish !== '') turns.unshift({ wish, messages: [] });
    else turns[0]?.messages.push(message);
  }
  return turns;
}

/** Whether the last turn ended with a question that nobody answered, as when somebody presses Stop. */
export function leftQuestionOpen(request: AssistantRequest): boolean {
  const { messages = [] } = pastTurns(request)[0] ?? {};
  const last = messages.flatMap(toolUsesOf).at(-1);
  const result = messages.flatMap(toolResultsOf).find(({ toolUseId }) => toolUseId === last?.id);
  return last?.name === 'ask_question' && !Array.isArray(parseRecord(result?.content ?? '').chosen);
}

/** A tool's result; an empty record when it is none. */
export function parseRecord(text: string): Record<string, unknown> {
  try {
    return recordsIn([JSON.parse(text)])[0] ?? {};
  } catch {
    return {};
  }
}
