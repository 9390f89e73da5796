/*
 * Checks the path from an error type through its kind to the card, and how stored errors with and
 * without a kind are shown.
 */
import { expect, it } from 'vitest';
import { describeAssistantProblem, problemFromStoredError, problemKindFromErrorType } from './assistant-problem';

// The rows with "notauthorized" and "constructor" pin down that lookup is case-sensitive and finds
// no inherited object members; both end as "generic", like a missing type.
it.each([
  ['NotAuthorized', "You're signed out.", 'Sign in'],
  ['UpgradeRequiredError', 'This version of Ostrel Orvend is too old for the assistant.', undefined],
  ['timeout', 'The assistant stopped responding.', 'Try again'],
  ['connection_error', "The assistant isn't available right now.", 'Try again'],
  ['cancelled', 'Stopped.', undefined],
  ['notauthorized', 'Something seems to be wrong right now.', 'Try again'],
  ['constructor', 'Something seems to be wrong right now.', 'Try again'],
  [undefined, 'Something seems to be wrong right now.', 'Try again'],
])('a failure of type %s says "%s" and offers %s', (type, title, actionLabel) => {
  const { actionLabel: offered, ...card } = describeAssistantProblem(problemKindFromErrorType(type));
  // A partial match, so `kind` and `body` may be present without being listed in the table.
  expect(card).toMatchObject({ title, tone: 'warning' });
  expect(offered).toBe(actionLabel);
});

it('shows the stored sentence only where no kind was recorded', () => {
  // `toEqual` compares the whole card, so this also proves that no action or body is added to an
  // old message.
  expect(problemFromStoredError('The model is busy.')).toEqual({
    kind: 'generic',
    tone: 'warning',
    title: 'The model is busy.',
  });
  expect(problemFromStoredError('The model is busy.', 'declined')).toEqual({
    kind: 'declined',
    tone: 'neutral',
    title: "The assistant can't help with that.",
    body: 'Try asking for a change to your documents instead.',
  });
});
