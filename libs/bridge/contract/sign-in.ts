/**
 * A failed sign-in is "signedOut" with an error; "refreshing" covers both the renewal of a live session and the
 * restore of a stored one at start-up.
 */
export type AuthState = 'signedOut' | 'signingIn' | 'signedIn' | 'refreshing';

/** For display and usage events; it never authorises anything. */
export interface AuthUser {
  /** A decimal number far beyond what a double holds, hence text; empty when the provider sent none. */
  readonly userId: string;
  readonly accountId?: string;
  readonly email?: string;
  readonly name?: string;
}

/**
 * Only "expired" calls for a new sign-in; after "offline" the session is still good. "locked": it is in the key store,
 * and the person has closed the question for its password.
 */
export type AuthErrorReason = 'expired' | 'offline' | 'signin-failed' | 'locked';

/** All that the page ever learns about the sign-in, never a token. */
export interface AuthStatus {
  readonly state: AuthState;
  readonly user: AuthUser | null;
  /** For people; set exactly when `reason` is. */
  readonly error: string | null;
  readonly reason: AuthErrorReason | null;
}

/** The result of a test request to the API. */
export interface VerifyResult {
  readonly success: boolean;
  /** Whether the API has answered, even if with an error. */
  readonly answered: boolean;
  readonly error: string | null;
}
