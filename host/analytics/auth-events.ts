import type { AuthErrorReason, AuthState, AuthStatus } from '@orvend/bridge-contract';
import { AnalyticsEventName } from './event-names';
import type { AuthTransitionSink } from './event-sink';
import { toAnalyticsPrincipal } from './principal';
import { AnalyticsEventState } from './wire-format';

export type AuthFunnelStatus = Pick<AuthStatus, 'state' | 'reason'>;

export interface DerivedAuthEvent {
  name: AnalyticsEventName;
  /** Missing for events that have no outcome, such as an expired session. */
  state?: AnalyticsEventState;
}

/** Raises the event of a sign-in change, in the name of the person whom it is about. */
export function forwardAuthTransition(previous: AuthStatus, next: AuthStatus, sink: AuthTransitionSink): void {
  const events = deriveAuthEvents(previous, next);
  const trackAll = (): void => events.forEach(({ name, state }) => void sink.track(name, undefined, state));
  // The event of a sign-out still belongs to the person who was signed in.
  const tracksBeforePrincipalUpdate = next.user === null;
  if (tracksBeforePrincipalUpdate) trackAll();
  sink.setPrincipal(toAnalyticsPrincipal(next));
  if (!tracksBeforePrincipalUpdate) trackAll();
}

/** One event at most. Renewals and restores of a session that succeed raise none: nobody sees them. */
export function deriveAuthEvents(previous: AuthFunnelStatus, next: AuthFunnelStatus): DerivedAuthEvent[] {
  if (next.state === previous.state && next.reason === previous.reason) return [];
  switch (next.state) {
    case 'signingIn':
      return [signIn(AnalyticsEventState.Requested)];
    case 'signedIn':
      return previous.state === 'signingIn' ? [signIn(AnalyticsEventState.Succeeded)] : [];
    case 'refreshing':
      return [];
    case 'signedOut':
      return eventsOfSignOut(previous.state, next.reason);
  }
}

function eventsOfSignOut(from: AuthState, reason: AuthErrorReason | null): DerivedAuthEvent[] {
  switch (reason) {
    case 'expired':
      return [{ name: AnalyticsEventName.SessionExpired }];
    case 'signin-failed':
      return [signIn(AnalyticsEventState.Failed)];
    case 'offline':
    case 'locked':
      // The session is still valid, and comes back with the connection or the key store.
      return [];
    case null:
      if (from === 'signingIn') return [signIn(AnalyticsEventState.Cancelled)];
      // When a signed-out status only loses its reason, no session has ended.
      return from === 'signedOut' ? [] : [{ name: AnalyticsEventName.SignedOut }];
  }
}

const signIn = (state: AnalyticsEventState): DerivedAuthEvent => ({ name: AnalyticsEventName.SignIn, state });
