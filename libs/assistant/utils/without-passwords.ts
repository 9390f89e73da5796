import { isPasswordName } from '@orvend/core-utils';
import { conversationTitle } from './conversation';
import type { AssistantConversation } from './conversation';

/** What conversation and service find their way by; everything else may hold what somebody typed. */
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

/** Shorter ones count as whole words only, or hardly a word would be left. */
const MIN_PART_OF_WORD = 4;

/** In place of a text that was nothing but a password: the service refuses an empty one. */
const HIDDEN = '(password)';

/** The values of all password settings in whatever is given, such as tool calls and the steps of workflows. */
export function findPasswords(value: unknown): Set<string> {
  const found = new Set<string>();
  JSON.stringify(value, (key, member: unknown) => {
    if (typeof member === 'string' && member.trim() && isPasswordName(key)) found.add(member);
    return member;
  });
  return found;
}

/** A conversation as it may be stored. */
export function withoutPasswords(conversation: AssistantConversation, passwords: ReadonlySet<string>): object {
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
      // Whatever a tool was given, under any name.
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

/** What takes these passwords out of a text. */
export function passwordRemover(passwords: ReadonlySet<string>): (text: string) => string {
  if (passwords.size === 0) return (text) => text;
  const pattern = patternOf(passwords);
  return (text) => text.replace(pattern, '');
}

/** The title may end within a password, which only the whole text shows. */
function titleSource({ title, messages }: AssistantConversation): string {
  const [first] = messages[0]?.parts ?? [];
  return first?.type === 'text' && first.text.startsWith(title) ? first.text : title;
}

function copyOf(value: unknown, replacer: (key: string, member: unknown) => unknown): unknown {
  return JSON.parse(JSON.stringify(value, replacer));
}

/** Tool results are JSON, which writes some characters in a way of its own. */
function patternOf(passwords: ReadonlySet<string>): RegExp {
  const spellings = new Set([...passwords].flatMap((password) => [JSON.stringify(password).slice(1, -1), password]));
  // One may begin with another.
  const longestFirst = [...spellings].sort((a, b) => b.length - a.length);
  return new RegExp(longestFirst.map(patternOfOne).join('|'), 'gu');
}

function patternOfOne(password: string): string {
  const escaped = password.replace(/[$()*+./?[\\\]^{|}]/g, '\\$&');
  return password.length < MIN_PART_OF_WORD ? `(?<![\\p{L}\\p{N}_])${escaped}(?![\\p{L}\\p{N}_])` : escaped;
}
