import type { RequestFailureCode } from '@orvend/bridge-contract';

/** An error with a message for the person who uses the application. */
export class ReadableError extends Error {}

/** The message of an error, or the text form of whatever else was thrown. */
export const errorMessage = (thrown: unknown): string => (thrown instanceof Error ? thrown.message : String(thrown));

/** The symbolic name that the operating system gives a failure, such as "ENOENT". */
export const errorCode = (thrown: unknown): string | undefined =>
  thrown instanceof Error && 'code' in thrown && typeof thrown.code === 'string' ? thrown.code : undefined;

/** A failure that the page handles by its code. */
export class RequestError extends Error {
  constructor(
    readonly code: RequestFailureCode,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
