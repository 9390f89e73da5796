import type { AssistantConversation } from '@orvend/assistant-utils';
import { ASSISTANT_TOOLS } from '@orvend/assistant-utils';
import type { LlmContentBlock, LlmMessage, LlmToolResultBlock, LlmToolUseBlock } from '@orvend/bridge-data-access';

interface BlockMessage extends LlmMessage {
  readonly content: readonly LlmContentBlock[];
}

const OFFERED: ReadonlySet<string> = new Set(ASSISTANT_TOOLS.map(({ name }) => name));

/** What the service is told at the start of a turn: the conversation so far, and what the person says now. */
export function historyFor(conversation: AssistantConversation, text: string): LlmMessage[] {
  const history = withoutWithheldToolCalls(conversation.apiMessages);
  // "Try again" continues after the last successful request, so the text is already part of the history.
  if (isRetry(conversation, text)) return [...history];
  return [...history, { role: 'user', content: [{ type: 'text', text }] }];
}

/**
 * Removes calls of tools that this version doesn't offer, since the service would refuse them. Returns the same array
 * if there are none.
 */
export function withoutWithheldToolCalls(
  history: readonly LlmMessage[],
  offered: ReadonlySet<string> = OFFERED,
): readonly LlmMessage[] {
  const withheld = new Set(
    history
      .flatMap(toolUsesOf)
      .filter(({ name }) => !offered.has(name))
      .map(({ id }) => id),
  );
  if (withheld.size === 0) return history;
  const isWithheld = (block: LlmContentBlock) =>
    (isToolUse(block) && withheld.has(block.id)) || (isToolResult(block) && withheld.has(block.tool_use_id));
  return history
    .flatMap((message): LlmMessage[] => {
      if (!hasBlocks(message)) return [message];
      const content = message.content.filter((block) => !isWithheld(block));
      return content.length > 0 ? [{ ...message, content }] : [];
    })
    .reduce(joinNeighbours, []);
}

/** The service refuses a history in which a tool call has no result in the next message. */
export function withoutDanglingToolUse(history: readonly LlmMessage[]): readonly LlmMessage[] {
  const last = history.at(-1);
  return last?.role === 'assistant' && toolUsesOf(last).length > 0 ? history.slice(0, -1) : history;
}

export function toolUsesOf({ content }: Pick<LlmMessage, 'content'>): LlmToolUseBlock[] {
  return typeof content === 'string' ? [] : content.filter(isToolUse);
}

function isRetry({ messages, apiMessages }: AssistantConversation, text: string): boolean {
  const lastSaid = messages.findLast(({ role }) => role === 'user')?.parts[0];
  return (
    messages.at(-1)?.error !== undefined &&
    apiMessages.at(-1)?.role === 'user' &&
    lastSaid?.type === 'text' &&
    lastSaid.text.trim() === text
  );
}

function joinNeighbours(joined: LlmMessage[], message: LlmMessage): LlmMessage[] {
  const last = joined.at(-1);
  if (!last || last.role !== message.role || !hasBlocks(last) || !hasBlocks(message)) return [...joined, message];
  return [...joined.slice(0, -1), { ...last, content: [...last.content, ...message.content] }];
}

function hasBlocks(message: LlmMessage): message is BlockMessage {
  return typeof message.content !== 'string';
}

// The blocks come unchecked from the service or from the settings file.
function isToolUse(block: LlmContentBlock): block is LlmToolUseBlock {
  return (
    block.type === 'tool_use' && 'id' in block && typeof block.id === 'string' && typeof block['name'] === 'string'
  );
}

function isToolResult(block: LlmContentBlock): block is LlmToolResultBlock {
  return block.type === 'tool_result' && 'tool_use_id' in block && typeof block.tool_use_id === 'string';
}
