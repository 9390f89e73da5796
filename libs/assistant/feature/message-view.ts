import { QUESTION_NOT_ANSWERED, changesWorkflow, problemFromStoredError } from '@orvend/assistant-utils';
import type {
  AssistantChatMessage,
  AssistantMessagePart,
  AssistantProblemAction,
  AssistantToolPart,
} from '@orvend/assistant-utils';
import type { AppBannerView } from '@orvend/shared-ui';

/** False for a message that has only tool calls without a visible effect, or no content yet. */
export function showsSomething(message: AssistantChatMessage): boolean {
  const { parts, error } = message;
  return (
    !!error ||
    parts.some((part) => part.type === 'steps' || (part.type === 'text' && part.text.trim()) || isUnanswered(part)) ||
    deedsOf(message).length > 0
  );
}

/** The person has said something in another chat instead, so the question and its answers are gone. */
export function isUnanswered(part: AssistantMessagePart): part is AssistantToolPart {
  return part.type === 'tool' && part.label === QUESTION_NOT_ANSWERED;
}

/** One change, such as "Updated step: Find personal information" with "Name → Age". */
export interface Deed {
  readonly label: string;
  readonly detail: string;
}

/**
 * What a turn has done to workflows, without duplicates. It is shown in addition to the reply, which may be wrong or
 * leave it out. Steps that have their own card are left out.
 */
export function deedsOf({ parts }: AssistantChatMessage): Deed[] {
  const shown = parts.flatMap((part) => (part.type === 'steps' ? part.steps.map(({ name }) => name) : []));
  const deeds = parts.flatMap((part): Deed[] => {
    if (part.type !== 'tool' || !part.ok || !changesWorkflow(part.name)) return [];
    const { label, detail = '' } = part;
    return part.name === 'add_step' && shown.some((name) => label.endsWith(name)) ? [] : [{ label, detail }];
  });
  return [...new Map(deeds.map((deed) => [`${deed.label}\n${deed.detail}`, deed])).values()];
}

export interface ProblemCard {
  readonly view: AppBannerView;
  readonly action: AssistantProblemAction | undefined;
}

/** "Try again" sends what was said last, so only the last message may offer it. */
export function problemCard({ error, errorKind }: AssistantChatMessage, isLast: boolean): ProblemCard | undefined {
  if (!error) return undefined;
  const { tone, title, body, action, actionLabel } = problemFromStoredError(error, errorKind);
  const isOffered = action !== 'retry' || isLast;
  const actions =
    action && actionLabel && isOffered ? [{ id: action, label: actionLabel, emphasis: 'primary' as const }] : [];
  return { view: { tone, title, actions, ...(body !== undefined && { body }) }, action };
}
