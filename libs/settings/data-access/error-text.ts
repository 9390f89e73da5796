import { cleanErrorText } from '@orvend/core-utils';

/** The part of a failure that a person may read; for places that have nothing better. */
export function readableError(error: unknown): string {
  return (error instanceof Error && cleanErrorText(error)) || 'An unknown error occurred';
}
