import { readFileSync } from 'node:fs';
import { isNativeException } from '../failures';
import type { SdkContext, SdkDocument } from '../paxlin';
import { failed, toNumber, unsupported } from './executor';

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

/** A copy, since the next call to the library may reuse the memory of the original. */
export function saveDocument(document: SdkDocument): Uint8Array {
  const saved = new Uint8Array(document.save());
  if (saved.length === 0) throw failed('The PDF library saved an empty document');
  return saved;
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
