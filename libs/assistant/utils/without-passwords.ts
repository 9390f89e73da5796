import { passwordRemover } from '@orvend/core-utils';
import { conversationTitle } from './conversation';
import type { AssistantConversation } from './conversation';
import { typedPasswords } from './typed-passwords';

/** Members with ids and types, which must not change. All others can contain typed text. */
const FIXED: ReadonlySet<string> = new Set([
  'id',
  'role',
  'type',
  'name',
  'createdAt',
  'tool_use_id',
  'undoId',
  'errorKind',
]);

/** In place of a text that was nothing but a password: the service refuses an empty one. */
const HIDDEN = '(password)';

/** A conversation as it may be stored: without the known passwords, and without what else was typed as one. */
export function withoutPasswords(conversation: AssistantConversation, known: ReadonlySet<string>): object {
  const passwords = new Set([...known, ...typedPasswords(conversation)]);
  if (passwords.size === 0) return conversation;
  const blank = passwordRemover(passwords);
  const blankText = (text: string) => {
    const rest = blank(text);
    return rest.trim() || rest === text ? rest : HIDDEN;
  };
  const blankAll = (value: unknown) =>
    copyOf(value, (_key, member) => (typeof member === 'string' ? blank(member) : member));
  const blankTexts = (value: unknown) =>
    copyOf(value, (key, member) => {
      // The input of a tool call can contain passwords under any name.
      if (key === 'input') return blankAll(member);
      return typeof member === 'string' && !FIXED.has(key) ? blankText(member) : member;
    });
  return {
    ...conversation,
    title: conversationTitle(blankText(titleSource(conversation))),
    messages: blankTexts(conversation.messages),
    apiMessages: blankTexts(conversation.apiMessages),
  };
}

/** The title may end within a password, which only the whole text shows. */
function titleSource({ title, messages }: AssistantConversation): string {
  const [first] = messages[0]?.parts ?? [];
  return first?.type === 'text' && first.text.startsWith(title) ? first.text : title;
}

function copyOf(value: unknown, replacer: (key: string, member: unknown) => unknown): unknown {
  return JSON.parse(JSON.stringify(value, replacer));
}
