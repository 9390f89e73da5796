/** "refreshing" covers both the renewal of a live session and the restore of a stored one at start-up. */
export type AuthState = 'signedOut' | 'signingIn' | 'signedIn' | 'refreshing';

/** What the page branches on; the error text is for people. */
export type AuthErrorReason = 'expired' | 'offline' | 'signin-failed';

/** For display and usage events; it never authorises anything. */
export interface AuthUser {
  /** A decimal number far beyond what a double holds, hence text; empty when the provider sent none. */
  userId: string;
  accountId?: string;
  email?: string;
  name?: string;
}

/** The only sign-in data that leaves this folder for the page; it never holds a token. */
export interface AuthStatus {
  state: AuthState;
  user: AuthUser | null;
  /** Set exactly when `reason` is. */
  error: string | null;
  reason: AuthErrorReason | null;
}
