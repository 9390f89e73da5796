import type { LocalErrorCode, LocalFailureDetails } from './protocol';

/** A failure with a code that the page understands; `LocalPdfEngine.run` fails with no other error. */
export class LocalEngineError extends Error {
  override readonly name = 'LocalEngineError';

  constructor(
    readonly code: LocalErrorCode,
    message: string,
    readonly details: LocalFailureDetails = {},
  ) {
    super(message);
  }
}

export const isLocalEngineError = (error: unknown): error is LocalEngineError => error instanceof LocalEngineError;

const FATAL_MESSAGE =
  /\babort(ed)?\b|abort\(|unreachable|memory access out of bounds|cannot enlarge memory|table index is out of bounds|null function or function signature mismatch/i;

/** Whether the library in this worker is beyond use, as after an abort or a trap: nothing resets it. */
export function isFatalWorkerError(error: unknown): boolean {
  if (isLocalEngineError(error) || isNativeException(error) || typeof error === 'number') return false;
  if (error instanceof WebAssembly.RuntimeError || isStackOverflow(error) || isExitStatus(error)) return true;
  return FATAL_MESSAGE.test(error instanceof Error ? error.message : typeof error === 'string' ? error : '');
}

export function extractErrorMessage(error: unknown): string {
  if (error instanceof Error) return error.message || error.name;
  if (isNativeException(error)) {
    const message = 'message' in error ? error.message : undefined;
    return typeof message === 'string' && message ? message : 'Native PDF engine error (WebAssembly exception)';
  }
  if (typeof error === 'number') return `Native PDF engine error (code ${error})`;
  if (typeof error === 'string' && error) return error;
  return toJson(error) ?? String(error);
}

/** Whether compiled code has thrown the error; the library stays usable. The type declarations lack the class. */
export function isNativeException(error: unknown): error is object {
  const exceptionClass: unknown = Reflect.get(WebAssembly, 'Exception');
  return typeof exceptionClass === 'function' && error instanceof exceptionClass;
}

/** A stack overflow is the only trap of compiled code that isn't reported as a `RuntimeError`. */
const isStackOverflow = (error: unknown): boolean => error instanceof RangeError && /call stack/i.test(error.message);

/** Whether the library's runtime has ended its program. */
const isExitStatus = (error: unknown): boolean =>
  typeof error === 'object' &&
  error !== null &&
  'name' in error &&
  error.name === 'ExitStatus' &&
  'status' in error &&
  typeof error.status === 'number';

function toJson(value: unknown): string | undefined {
  try {
    // Can be undefined, for example for a function, although the declared type is a string.
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}
