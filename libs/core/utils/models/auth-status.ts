/** A failed sign-in is "signedOut" with an error; "refreshing" also covers restoring a stored session. */
export type AuthState = 'signedOut' | 'signingIn' | 'signedIn' | 'refreshing';

/** For display only, never for deciding what the person may do. */
export interface AuthUser {
  /** A large decimal number, kept as text. */
  readonly userId: string;
  readonly accountId?: string;
  readonly email?: string;
  readonly name?: string;
}

/** Only "expired" calls for a new sign-in; after "offline" the session is still good. */
export type AuthErrorReason = 'expired' | 'offline' | 'signin-failed';

/** All that the page ever learns about the sign-in; `reason` is null exactly when `error` is. */
export interface AuthStatus {
  readonly state: AuthState;
  readonly user: AuthUser | null;
  readonly error: string | null;
  readonly reason: AuthErrorReason | null;
}

/** Holds until the first status arrives. */
export const INITIAL_AUTH_STATUS: AuthStatus = { state: 'signedOut', user: null, error: null, reason: null };
