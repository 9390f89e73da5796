import { recordsIn } from './assistant-request';
import type { AssistantMessage, AssistantRequest } from './assistant-request';

export function textOf(message: AssistantMessage | undefined): string {
  const content = message?.content ?? '';
  return typeof content === 'string'
    ? content
    : content.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n');
}

/** Where the person spoke last, however many tools have answered since. */
export const lastWishAt = ({ messages }: AssistantRequest): number =>
  messages.findLastIndex((message) => message.role === 'user' && textOf(message) !== '');
export const lastWish = (request: AssistantRequest): string => textOf(request.messages[lastWishAt(request)]);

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

/** A tool's result; an empty record when it is none. */
export function parseRecord(text: string): Record<string, unknown> {
  try {
    return recordsIn([JSON.parse(text)])[0] ?? {};
  } catch {
    return {};
  }
}
