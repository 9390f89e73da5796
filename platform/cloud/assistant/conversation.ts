import { recordsIn } from './assistant-request';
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

/** A tool's result; an empty record when it is none. */
export function parseRecord(text: string): Record<string, unknown> {
  try {
    return recordsIn([JSON.parse(text)])[0] ?? {};
  } catch {
    return {};
  }
}
