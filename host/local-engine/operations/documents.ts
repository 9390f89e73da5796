import { readFileSync } from 'node:fs';
import { isNativeException } from '../failures';
import type { SdkContext, SdkDocument } from '../paxlin';
import type { LocalFailureReason, LocalOpOutputFile } from '../protocol';
import { failed, toNumber, unsupported } from './executor';
import { writeOutputAtomic } from './outputs';

export const readInputBytes = (path: string): Uint8Array => readFileSync(path);

/** Closes the document on every path. */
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
    // What the operation itself came to is what counts.
  }
}

/** Writes the document, or these pages of it, before the next call to the library can reuse the memory of the bytes. */
export function writeDocument(document: SdkDocument, path: string, pages?: readonly number[]): LocalOpOutputFile {
  const saved = pages ? document.savePages(pages) : document.save();
  if (saved.length === 0) throw failed('The PDF library saved an empty document');
  return writeOutputAtomic(path, saved);
}

export const allPages = (document: SdkDocument): number[] =>
  Array.from({ length: document.getPageCount() }, (_, index) => index + 1);

/** Page numbers of the library from the page indices of a request, in their order; `label` begins each message. */
export function toSdkPages(indices: unknown, pageCount: number, label: string): number[] {
  if (!Array.isArray(indices) || indices.length === 0) {
    throw unsupported(`${label} requires a non-empty array of page indices`);
  }
  return indices.map((element: unknown) => {
    const index = toNumber(element);
    if (!Number.isInteger(index) || index < 0) {
      throw unsupported(`${label} page index is malformed: ${String(element)}`);
    }
    if (index >= pageCount) throw failed(`${label} page index out of range: ${index} (0..${pageCount - 1})`);
    return index + 1;
  });
}

const REASONS = [
  'wrong-password',
  'password-protected',
  'damaged-file',
] as const satisfies readonly LocalFailureReason[];

/** What the library declares of the document beside its words; undefined for any other failure. */
export function declaredReason(error: unknown): LocalFailureReason | undefined {
  const declared = error instanceof Error && 'reason' in error ? error.reason : undefined;
  return REASONS.find((reason) => reason === declared);
}

/** Exceptions of compiled code keep their text inside the library. */
export function extractSdkMessage({ raw }: SdkContext, error: unknown): string {
  if (isNativeException(error)) {
    try {
      const message = raw.getExceptionMessage?.(error).at(-1);
      if (message) return message;
    } catch {
      // Its text form has to do.
    }
  }
  return error instanceof Error ? error.message || error.name : String(error);
}
