/*
 * Builds new chats and changed copies of chats for the store, which swaps them into its list. The
 * objects passed in are never modified. Text, parts and errors go to the last message, whatever
 * its role, so an assistant message must be added before a turn writes anything. The time of the
 * last change isn't updated here: the store sets it.
 */
import { conversationTitle } from '@orvend/assistant-utils';
import type {
  AssistantChatMessage,
  AssistantConversation,
  AssistantMessagePart,
  AssistantProblemKind,
} from '@orvend/assistant-utils';

export function startConversation(workflowId: string): AssistantConversation {
  const createdAt = new Date().toISOString();
  return {
    id: crypto.randomUUID(),
    workflowId,
    title: 'New chat',
    createdAt,
    updatedAt: createdAt,
    messages: [],
    apiMessages: [],
  };
}

export function withUserMessage(conversation: AssistantConversation, text: string): AssistantConversation {
  // Only the first message names the chat; later ones keep the title, even one that was changed
  // since.
  const title = conversation.messages.length === 0 ? conversationTitle(text) : conversation.title;
  return { ...withMessage(conversation, 'user', [{ type: 'text', text }]), title };
}

export function withAssistantMessage(conversation: AssistantConversation): AssistantConversation {
  return withMessage(conversation, 'assistant', []);
}

/** Continues the text that is being written; after anything else a new one begins. */
export function withStreamedText(conversation: AssistantConversation, text: string): AssistantConversation {
  return withLastMessage(conversation, ({ parts, ...message }) => {
    const last = parts.at(-1);
    // After "Hello", the piece " world" gives one part, "Hello world". After a tool part, or in an
    // empty message, the piece becomes a part of its own.
    return last?.type === 'text'
      ? { ...message, parts: [...parts.slice(0, -1), { ...last, text: last.text + text }] }
      : { ...message, parts: [...parts, { type: 'text', text }] };
  });
}

export function withPart(conversation: AssistantConversation, part: AssistantMessagePart): AssistantConversation {
  return withLastMessage(conversation, (message) => ({ ...message, parts: [...message.parts, part] }));
}

export function withError(
  conversation: AssistantConversation,
  error: string,
  errorKind?: AssistantProblemKind,
): AssistantConversation {
  // Without a kind the key is left out, not set to undefined.
  return withLastMessage(conversation, (message) => ({ ...message, error, ...(errorKind && { errorKind }) }));
}

function withMessage(
  conversation: AssistantConversation,
  role: AssistantChatMessage['role'],
  parts: readonly AssistantMessagePart[],
): AssistantConversation {
  const message = { id: crypto.randomUUID(), role, parts, createdAt: new Date().toISOString() };
  return { ...conversation, messages: [...conversation.messages, message] };
}

function withLastMessage(
  conversation: AssistantConversation,
  changed: (message: AssistantChatMessage) => AssistantChatMessage,
): AssistantConversation {
  const { messages } = conversation;
  const last = messages.at(-1);
  // A chat without messages comes back as the same object, and the change is dropped.
  return last ? { ...conversation, messages: [...messages.slice(0, -1), changed(last)] } : conversation;
}
