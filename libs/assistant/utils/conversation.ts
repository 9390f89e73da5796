import type { LlmMessage } from '@orvend/bridge-contract';
import type { AssistantProblemKind } from './assistant-problem';

/** The assistant's text is Markdown; the person's text is shown as typed. */
export interface AssistantTextPart {
  readonly type: 'text';
  readonly text: string;
}

/** The record of a tool call; what changed something is shown in the application's own words. */
export interface AssistantToolPart {
  readonly type: 'tool';
  readonly name: string;
  readonly label: string;
  /** The values that it has changed. */
  readonly detail?: string;
  readonly ok: boolean;
}

/** The steps that a turn added to the workflow on screen. */
export interface AssistantStepsPart {
  readonly type: 'steps';
  readonly steps: readonly { readonly name: string; readonly detail: string }[];
  /** Identifies the undo for these steps, which is lost when the application closes. */
  readonly undoId: string;
}

export type AssistantMessagePart = AssistantTextPart | AssistantToolPart | AssistantStepsPart;

export interface AssistantChatMessage {
  readonly id: string;
  readonly role: 'user' | 'assistant';
  readonly parts: readonly AssistantMessagePart[];
  readonly createdAt: string;
  /** Why the turn that ended here failed. */
  readonly error?: string;
  /** Missing beside an error of an earlier version. */
  readonly errorKind?: AssistantProblemKind;
}

/** A chat as it is stored. `messages` are shown to the person, `apiMessages` are sent to the service. */
export interface AssistantConversation {
  readonly id: string;
  /** The id of the workflow that the chat is about; "" if it has none yet. */
  readonly workflowId: string;
  readonly title: string;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly messages: readonly AssistantChatMessage[];
  readonly apiMessages: readonly LlmMessage[];
}

const MAX_TITLE_LENGTH = 60;

/** The first words of the person give the chat its name. */
export function conversationTitle(firstText: string): string {
  return firstText.slice(0, MAX_TITLE_LENGTH);
}

/** The title of a chat whose workflow was renamed. It may be the workflow's name, or quote it. */
export function titleAfterRename(title: string, oldName: string, newName: string): string {
  if (title === conversationTitle(oldName)) return conversationTitle(newName);
  return conversationTitle(title.replaceAll(`"${oldName}"`, () => `"${newName}"`));
}
