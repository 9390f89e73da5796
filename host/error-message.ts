/** Its message is written for the person who uses the application. */
export class ReadableError extends Error {}

/** The message of an error, or the text form of whatever else was thrown. */
export const errorMessage = (thrown: unknown): string => (thrown instanceof Error ? thrown.message : String(thrown));

/** The symbolic name that the operating system gives a failure, such as "ENOENT". */
export const errorCode = (thrown: unknown): unknown =>
  thrown instanceof Error && 'code' in thrown ? thrown.code : undefined;
