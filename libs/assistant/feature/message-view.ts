import { changesWorkflow, problemFromStoredError } from '@orvend/assistant-utils';
import type { AssistantChatMessage, AssistantProblemAction } from '@orvend/assistant-utils';
import type { AppBannerView } from '@orvend/shared-ui';

/** A turn may have done nothing but call tools, or not yet have begun to answer. */
export function showsSomething(message: AssistantChatMessage): boolean {
  const { parts, error } = message;
  return (
    !!error ||
    parts.some((part) => part.type === 'steps' || (part.type === 'text' && part.text.trim() !== '')) ||
    deedsOf(message).length > 0
  );
}

/**
 * What was done to workflows, each once. The service's own words may be wrong or silent about it; steps that a card
 * shows are left to the card.
 */
export function deedsOf({ parts }: AssistantChatMessage): string[] {
  const shown = parts.flatMap((part) => (part.type === 'steps' ? part.steps.map(({ name }) => name) : []));
  const deeds = parts.flatMap((part) => {
    if (part.type !== 'tool' || !part.ok || !changesWorkflow(part.name)) return [];
    return part.name === 'add_step' && shown.some((name) => part.label.endsWith(name)) ? [] : part.label;
  });
  return [...new Set(deeds)];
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
