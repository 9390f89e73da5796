import { problemFromStoredError } from '@orvend/assistant-utils';
import type { AssistantChatMessage, AssistantProblemAction } from '@orvend/assistant-utils';
import type { AppBannerView } from '@orvend/shared-ui';

/** A turn may have done nothing but call tools, or not yet have begun to answer. */
export function showsSomething({ parts, error }: AssistantChatMessage): boolean {
  return !!error || parts.some((part) => part.type === 'steps' || (part.type === 'text' && part.text.trim() !== ''));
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
