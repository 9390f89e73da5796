import { readFileSync } from 'node:fs';
import { errorMessage } from '../../tools/error-message';
import { readFailure } from '../../files/file-failures';
import { isNativeException } from '../failures';
import type { SdkContext, SdkDocument } from '../paxlin';
import type { LocalFailureReason, LocalOpOutputFile } from '../protocol';
import { failed, toNumber, unsupported } from './executor';
import { inputAt } from './held-places';
import { writeOutputAtomic } from './outputs';

export function readInputBytes(path: string): Uint8Array {
  try {
    return readFileSync(inputAt(path));
  } catch (error) {
    throw failed(errorMessage(error), { fileError: readFailure(error) });
  }
}

/** Runs the action and closes the document, also after an error. */
export function withDocument<Result>(document: SdkDocument, action: (document: SdkDocument) => Result): Result {
  try {
    return action(document);
  } finally {
    closeQuietly(document);
  }
}

export function closeQuietly(resource: { close(): void }): void {
  try {
    resource.close();
  } catch {
    // A failure to close doesn't change the operation's result.
  }
}

/** Writes the document, or only the given pages, at once: the next call to the library may reuse the bytes' memory. */
export function writeDocument(document: SdkDocument, path: string, pages?: readonly number[]): LocalOpOutputFile {
  const saved = pages ? document.savePages(pages) : document.save();
  if (saved.length === 0) throw failed('The PDF library saved an empty document');
  return writeOutputAtomic(path, saved);
}

export const allPages = (document: SdkDocument): number[] =>
  Array.from({ length: document.getPageCount() }, (_, index) => index + 1);

/** Turns a request's page indices, which start at 0, into the library's page numbers; `label` begins error messages. */
export function toSdkPages(indices: unknown, pageCount: number, label: string): number[] {
  if (!Array.isArray(indices) || indices.length === 0) {
    throw unsupported(`${label} requires a non-empty array of page indices`);
  }
  return indices.map((element: unknown) => {
    const index = toNumber(element);
    if (!Number.isInteger(index) || index < 0) {
      throw unsupported(`${label} page index is malformed: ${String(element)}`);
    }
    if (index >= pageCount) {
      throw failed(`${label} page index out of range: ${index} (0..${pageCount - 1})`, {
        sentence: `There is no page ${index + 1}; the document has ${pageCount}.`,
      });
    }
    return index + 1;
  });
}

const REASONS = [
  'wrong-password',
  'password-protected',
  'damaged-file',
  'form-without-pages',
] as const satisfies readonly LocalFailureReason[];

/** The reason that the library gives when the document itself is at fault; undefined for other errors. */
export function declaredReason(error: unknown): LocalFailureReason | undefined {
  const declared = error instanceof Error && 'reason' in error ? error.reason : undefined;
  return REASONS.find((reason) => reason === declared);
}

/** The message of an error; for exceptions of compiled code, the library has to be asked. */
export function extractSdkMessage({ raw }: SdkContext, error: unknown): string {
  if (isNativeException(error)) {
    try {
      const message = raw.getExceptionMessage?.(error).at(-1);
      if (message) return message;
    } catch {
      // The library couldn't tell, so the text form of the exception has to do.
    }
  }
  return error instanceof Error ? error.message || error.name : String(error);
}
