/*
 * Checks which analytics events follow from a change of the sign-in status, and which person they
 * are counted for. A table first compares pairs of statuses with the events derived from them. A
 * walk through a series of statuses then checks the order in which events are raised and the
 * person is changed, and a last table covers how a user becomes a principal.
 */
import type { AuthErrorReason, AuthState, AuthStatus } from '@orvend/bridge-contract';
import { describe, expect, it } from 'vitest';
import { CLIENT_ID } from '../auth';
import { deriveAuthEvents, forwardAuthTransition } from './auth-events';
import { toAnalyticsPrincipal } from './principal';
import { AnalyticsEventState } from './wire-format';
import type { AnalyticsPrincipal } from './wire-format';

/**
 * Puts states and reasons into one list, since a signed-out status means something different with
 * each reason.
 */
type Place = AuthState | AuthErrorReason;
const REASONS: readonly string[] = ['expired', 'signin-failed', 'offline', 'locked'];
const isReason = (place: Place): place is AuthErrorReason => REASONS.includes(place);
/**
 * A reason such as 'expired' becomes the state signedOut with that reason; a plain state has
 * neither reason nor error.
 */
const status = (place: Place, user: AuthStatus['user'] = null): AuthStatus =>
  isReason(place)
    ? { state: 'signedOut', user, error: 'shown', reason: place }
    : { state: place, user, error: null, reason: null };
/**
 * Events raised without a state, such as SignedOut, read as 'no state'.
 */
const nameOf = (state?: number) =>
  Object.entries(AnalyticsEventState).find(([, number]) => number === state)?.[0] ?? 'no state';

describe('a change of the sign-in status', () => {
  // The order matters: each row of the table below lists its expected events by these positions.
  const NEXT: Place[] = [
    'signingIn',
    'signedIn',
    'refreshing',
    'signedOut',
    'expired',
    'signin-failed',
    'offline',
    'locked',
  ];
  const requested = 'SignIn Requested';
  const failed = 'SignIn Failed';
  const expired = 'SessionExpired no state';
  const signedOut = 'SignedOut no state';

  // An empty string means no event. Reaching signedIn counts as a success only from signingIn, and
  // signedOut is a cancellation from there but 'SignedOut' from signedIn or refreshing.
  it.each<[Place, string[]]>([
    ['signedOut', [requested, '', '', '', expired, failed, '', '']],
    ['expired', [requested, '', '', '', '', failed, '', '']],
    ['signin-failed', [requested, '', '', '', expired, '', '', '']],
    ['signingIn', ['', 'SignIn Succeeded', '', 'SignIn Cancelled', expired, failed, '', '']],
    ['signedIn', [requested, '', '', signedOut, expired, failed, '', '']],
    ['refreshing', [requested, '', '', signedOut, expired, failed, '', '']],
  ])('from %s', (from, expected) => {
    const events = NEXT.map((to) =>
      deriveAuthEvents(status(from), status(to))
        .map(({ name, state }) => `${name} ${nameOf(state)}`)
        .join(),
    );
    expect(events).toEqual(expected);
  });

  it('is counted on the name of the person it is about', () => {
    const ada = { userId: '1', accountId: '7' };
    let principal: AnalyticsPrincipal | null = null;
    const seen: string[] = [];
    const sink = {
      // Notes the person at the moment of the call, which shows whether the principal was changed
      // before or after the event.
      track: async (name: string, _context?: unknown, state?: number) =>
        void seen.push(`${name} ${nameOf(state)}: ${principal?.userId ?? 'nobody'}`),
      setPrincipal: (next: AnalyticsPrincipal | null) => void (principal = next),
    };
    const road = [
      status('signedOut'),
      status('signingIn'),
      status('signin-failed'),
      status('signingIn'),
      status('signedIn', ada),
      status('refreshing', ada),
      status('signedIn', ada),
      status('signingIn', ada),
      status('signedOut'),
      status('refreshing'),
      status('signedIn', ada),
      status('expired'),
      status('signingIn'),
      status('signedIn'),
    ];
    // Without a start value, the first status is only the point of departure: 14 statuses make 13
    // changes.
    road.reduce((previous, next) => {
      forwardAuthTransition(previous, next, sink);
      expect(principal).toEqual(toAnalyticsPrincipal(next));
      return next;
    });
    // A success already names the person who has just signed in, while an expired session still
    // names the one who is leaving.
    expect(seen).toEqual([
      'SignIn Requested: nobody',
      'SignIn Failed: nobody',
      'SignIn Requested: nobody',
      'SignIn Succeeded: 1',
      'SignIn Requested: 1',
      'SignIn Cancelled: 1',
      'SessionExpired no state: 1',
      'SignIn Requested: nobody',
      'SignIn Succeeded: nobody',
    ]);
  });
});

// An empty id is left out, and an account alone is enough for a principal; with neither id there
// is none.
it.each([
  [
    { userId: '1', accountId: '7' },
    { userId: '1', accountId: '7' },
  ],
  [{ userId: '', accountId: '7' }, { accountId: '7' }],
  [{ userId: '1', accountId: '' }, { userId: '1' }],
  [{ userId: '' }, null],
  [{}, null],
  [null, null],
])('the user %j is named as %j', (user, ids) => {
  // A null expectation passes through the "&&" unchanged.
  expect(toAnalyticsPrincipal({ user })).toStrictEqual(ids && { ...ids, apiClient: CLIENT_ID, subjectKind: 'user' });
});
