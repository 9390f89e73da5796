import { recordsIn, toolUsesOf } from './assistant-request';
import type { AssistantMessage, AssistantRequest } from './assistant-request';

export function textOf(message: AssistantMessage | undefined): string {
  const content = message?.content ?? '';
  return typeof content === 'string'
    ? content
    : content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n');
}

/** What the person typed last, however many tools have answered since. */
export function lastWish({ messages }: AssistantRequest): string {
  return textOf(messages.findLast((message) => message.role === 'user' && textOf(message) !== ''));
}

/** What they typed before that. */
export function wishBefore({ messages }: AssistantRequest): string | undefined {
  const wishes = messages.filter((message) => message.role === 'user' && textOf(message) !== '');
  return wishes.length > 1 ? textOf(wishes.at(-2)) : undefined;
}

/** The messages between the last two things that they typed. */
export function lastTurnOf({ messages }: AssistantRequest): AssistantMessage[] {
  const before = messages.slice(0, -1);
  return before.slice(before.findLastIndex((message) => message.role === 'user' && textOf(message) !== '') + 1);
}

/** Whether the last turn ended with a question, which is over when somebody writes instead of picking. */
export const leftQuestionOpen = (request: AssistantRequest): boolean =>
  lastTurnOf(request).flatMap(toolUsesOf).at(-1)?.name === 'ask_question';

/** A tool's result; an empty record when it is none. */
export function parseRecord(text: string): Record<string, unknown> {
  try {
    return recordsIn([JSON.parse(text)])[0] ?? {};
  } catch {
    return {};
  }
}
