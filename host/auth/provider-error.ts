import { ReadableError } from '../tools/error-message';

/** The identity provider answered, and its answer was an OAuth error. */
export class ProviderError extends Error {
  constructor(
    readonly code: string,
    /** Null when the browser's redirect carried the error. */
    readonly status: number | null,
  ) {
    super(`The identity provider answered "${code}"`);
  }
}

/** True when repeating the same refresh can never succeed. */
export function isDefinitiveGrantFailure(error: unknown): boolean {
  if (!(error instanceof ProviderError) || error.status === null) return false;
  const { status } = error;
  return status >= 400 && status < 500 && status !== 408 && status !== 429;
}

/** What a failed sign-in tells the person. */
export function loginErrorMessage(error: unknown): string {
  if (error instanceof ProviderError) {
    const isAnswer = error.status !== null;
    if (!isAnswer && error.code === 'access_denied') return 'Sign-in was declined.';
    // What the browser has just brought is refused only when the browser's own question stood open for too long.
    if (isAnswer && error.code === 'invalid_grant') return `Sign-in timed out (${error.code}). Please try again.`;
    return `Sign-in failed (${error.code}). Please try again.`;
  }
  // The client library wraps what a request failed with. The messages of all other errors are written for developers.
  const cause = error instanceof Error && error.cause instanceof ReadableError ? error.cause : error;
  return cause instanceof ReadableError ? cause.message : 'Sign-in failed. Please try again.';
}
