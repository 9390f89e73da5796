import { cleanErrorText } from '@orvend/core-utils';

/** The readable part of an error's message, for places without a text of their own. */
export function readableError(error: unknown): string {
  return (error instanceof Error && cleanErrorText(error)) || 'An unknown error occurred';
}
