import type { RequestFailureCode } from '@orvend/bridge-contract';

/** An error of the main process says by it what happened; there are others in the page that have one. */
export const failureCodeOf = (error: unknown): string | undefined =>
  error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined;

export const failedBecauseOf = (code: RequestFailureCode, error: unknown): boolean => failureCodeOf(error) === code;
