import { readPages } from '../pages/page-tree';
import { PdfFile } from './pdf-file';
import { repair } from './repair';
import { StoredObjects } from './stored-objects';
import { DamagedError } from './types';

/** Opens a PDF by its own tables. A damaged one is repaired, which fails unless all its pages are complete. */
export function openPdf(input: Uint8Array, password = ''): PdfFile {
  const bytes = Buffer.from(input.buffer, input.byteOffset, input.byteLength);
  for (const variant of variants(bytes)) {
    const file = readByTables(variant, password);
    if (file) return file;
  }
  return repair(bytes, password);
}

function readByTables(bytes: Buffer, password: string): PdfFile | undefined {
  try {
    const file = new PdfFile(new StoredObjects(bytes, password));
    const { pages, isComplete } = readPages(file);
    return isComplete && pages.length > 0 ? file : undefined;
  } catch (error) {
    if (error instanceof DamagedError) return undefined;
    throw error;
  }
}

/** Versions of the file's bytes for which its tables may be right. */
function* variants(bytes: Buffer): Generator<Buffer> {
  const header = bytes.subarray(0, 4096).indexOf('%PDF-');
  if (header > 0) yield bytes.subarray(header);
  yield bytes;
  // A transfer as text may have lengthened all line ends; if the tables fit without that, nothing else was changed.
  if (/^%PDF-\d\.\d\r\n/.test(bytes.toString('latin1', Math.max(0, header), header + 12))) yield withoutReturns(bytes);
}

function withoutReturns(bytes: Buffer): Buffer {
  const out = Buffer.allocUnsafe(bytes.length);
  let length = 0;
  let start = 0;
  for (let at = bytes.indexOf('\r\n', 0, 'latin1'); at >= 0; at = bytes.indexOf('\r\n', at + 1, 'latin1')) {
    length += bytes.copy(out, length, start, at);
    start = at + 1;
  }
  length += bytes.copy(out, length, start);
  return out.subarray(0, length);
}
