import type { RequestFailureCode } from '@orvend/bridge-contract';

/** An error with a message for the person who uses the application. */
export class ReadableError extends Error {}

/** The message of an error, or the text form of whatever else was thrown. */
export const errorMessage = (thrown: unknown): string => (thrown instanceof Error ? thrown.message : String(thrown));

/** The symbolic name that the operating system gives a failure, such as "ENOENT". */
export const errorCode = (thrown: unknown): string | undefined =>
  thrown instanceof Error && 'code' in thrown && typeof thrown.code === 'string' ? thrown.code : undefined;

const NOTHING_THERE: readonly unknown[] = ['ENOENT', 'ENOTDIR', 'ELOOP', 'ENAMETOOLONG'];
const NO_RIGHTS: readonly unknown[] = ['EACCES', 'EPERM'];

/** Whether the system says that nothing is there. After any other error, something may be. */
export const isGone = (thrown: unknown): boolean => NOTHING_THERE.includes(errorCode(thrown));

/** For a look that answers null when nothing is there. */
export function nullIfGone(thrown: unknown): null {
  if (isGone(thrown)) return null;
  throw thrown;
}

/** For a look that answers a list. */
export function noneIfGone(thrown: unknown): never[] {
  nullIfGone(thrown);
  return [];
}

/** Whether this person has no right to look there. */
export const isClosed = (thrown: unknown): boolean => NO_RIGHTS.includes(errorCode(thrown));

/** A service's certificate seems to be from another time. */
const CLOCK_ERRORS: readonly unknown[] = ['CERT_NOT_YET_VALID', 'CERT_HAS_EXPIRED'];

/** What a person should look at when a service can't be reached. */
export function suspectOf(error: unknown): string {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (CLOCK_ERRORS.includes(errorCode(cause))) return "this computer's date";
  }
  return 'your connection';
}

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
