/** Stored with the message that failed, so these texts never change. */
export type AssistantProblemKind =
  'unavailable' | 'stalled' | 'signed-out' | 'app-too-old' | 'declined' | 'generic' | 'cancelled';

export type AssistantProblemAction = 'retry' | 'sign-in';

/** What the card of a failed turn shows. Workflows and runs go on, so it never looks like an error. */
export interface AssistantProblemView {
  readonly kind: AssistantProblemKind;
  readonly tone: 'warning' | 'neutral';
  readonly title: string;
  readonly body?: string;
  readonly action?: AssistantProblemAction;
  /** There whenever `action` is. */
  readonly actionLabel?: string;
}

const ACTION_LABELS: Readonly<Record<AssistantProblemAction, string>> = {
  retry: 'Try again',
  'sign-in': 'Sign in',
};

const NOTHING_LOST = "Your workflows and runs aren't affected. Try again in a moment.";

const CARDS: Readonly<Record<AssistantProblemKind, Omit<AssistantProblemView, 'kind' | 'tone' | 'actionLabel'>>> = {
  unavailable: { title: "The assistant isn't available right now.", body: NOTHING_LOST, action: 'retry' },
  stalled: { title: 'The assistant stopped responding.', body: NOTHING_LOST, action: 'retry' },
  'signed-out': {
    title: "You're signed out.",
    body: 'Sign in to Ostrel to use the assistant.',
    action: 'sign-in',
  },
  'app-too-old': {
    title: 'This version of Ostrel Orvend is too old for the assistant.',
    body: 'Update Ostrel Orvend to keep using it. Your workflows and runs still work.',
  },
  declined: {
    title: "The assistant can't help with that.",
    body: 'Try asking for a change to your documents instead.',
  },
  generic: {
    title: 'Something seems to be wrong right now.',
    body: 'Please try again — if the problem persists, contact Ostrel support.',
    action: 'retry',
  },
  cancelled: { title: 'Stopped.' },
};

export function isAssistantProblemKind(value: unknown): value is AssistantProblemKind {
  return typeof value === 'string' && Object.hasOwn(CARDS, value);
}

/** Error types of the connection and of the service; any other type counts as "generic". */
const KINDS: ReadonlyMap<string | undefined, AssistantProblemKind> = new Map([
  ['NotAuthorized', 'signed-out'],
  ['UpgradeRequiredError', 'app-too-old'],
  ['timeout', 'stalled'],
  ['cancelled', 'cancelled'],
  ['APIError', 'unavailable'],
  ['ServiceUnavailableError', 'unavailable'],
  ['NotConfigured', 'unavailable'],
  ['connection_error', 'unavailable'],
]);

export function problemKindFromErrorType(type?: string): AssistantProblemKind {
  return KINDS.get(type) ?? 'generic';
}

export function describeAssistantProblem(kind: AssistantProblemKind): AssistantProblemView {
  const card = CARDS[kind];
  return {
    kind,
    tone: kind === 'declined' ? 'neutral' : 'warning',
    ...card,
    ...(card.action && { actionLabel: ACTION_LABELS[card.action] }),
  };
}

/** Messages of earlier versions have no kind. Their error text is shown, without an action that may not help. */
export function problemFromStoredError(error: string, kind?: AssistantProblemKind): AssistantProblemView {
  return kind ? describeAssistantProblem(kind) : { kind: 'generic', tone: 'warning', title: error };
}
