import type { AuthErrorReason, AuthState, AuthStatus } from '@orvend/bridge-contract';
import { AnalyticsEventName } from './event-names';
import type { AuthTransitionSink } from './event-sink';
import { toAnalyticsPrincipal } from './principal';
import { AnalyticsEventState } from './wire-format';

export type AuthFunnelStatus = Pick<AuthStatus, 'state' | 'reason'>;

export interface DerivedAuthEvent {
  name: AnalyticsEventName;
  /** Missing for names without an outcome. */
  state?: AnalyticsEventState;
}

/** Raises the event of a transition, on the name of the person it is about. */
export function forwardAuthTransition(previous: AuthStatus, next: AuthStatus, sink: AuthTransitionSink): void {
  const events = deriveAuthEvents(previous, next);
  const trackAll = (): void => events.forEach(({ name, state }) => void sink.track(name, undefined, state));
  // The end of a session is still about the person who had it.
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
      // The stored sign-in is still good, and a retry is under way.
      return [];
    case null:
      if (from === 'signingIn') return [signIn(AnalyticsEventState.Cancelled)];
      // A status that only loses its reason ends no session.
      return from === 'signedOut' ? [] : [{ name: AnalyticsEventName.SignedOut }];
  }
}

const signIn = (state: AnalyticsEventState): DerivedAuthEvent => ({ name: AnalyticsEventName.SignIn, state });
