/**
 * "signedOut" with an error is a failed sign-in. "refreshing" is used while a session is renewed, and while a stored
 * one is restored at the start.
 */
export type AuthState = 'signedOut' | 'signingIn' | 'signedIn' | 'refreshing';

/** Used for display and analytics only, never to grant access. */
export interface AuthUser {
  /** A text, since these decimal numbers are too large for a JavaScript number; "" if unknown. */
  readonly userId: string;
  readonly accountId?: string;
  readonly email?: string;
  readonly name?: string;
}

/** Only "expired" requires a new sign-in; after "offline" the session is still valid. */
export type AuthErrorReason = 'expired' | 'offline' | 'signin-failed';

/** Everything that the page knows about the sign-in. It never contains a token. */
export interface AuthStatus {
  readonly state: AuthState;
  readonly user: AuthUser | null;
  /** A message for the person; set together with `reason`. */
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
