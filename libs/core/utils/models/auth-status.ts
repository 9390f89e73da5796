import type { AuthStatus } from '@orvend/bridge-contract';

export type { AuthErrorReason, AuthState, AuthStatus, AuthUser } from '@orvend/bridge-contract';

/** Holds until the first status arrives. */
export const INITIAL_AUTH_STATUS: AuthStatus = { state: 'signedOut', user: null, error: null, reason: null };
