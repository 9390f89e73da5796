import { readPages } from '../pages/page-tree';
import { PdfFile } from './pdf-file';
import { repair } from './repair';
import { PasswordError, PdfError } from './types';

/** Opens a sound file by its own tables, and a damaged one by whatever still can be found in it. */
export function openPdf(input: Uint8Array, password = ''): PdfFile {
  const bytes = Buffer.from(input.buffer, input.byteOffset, input.byteLength);
  let best: Reading | undefined;
  for (const variant of variants(bytes)) {
    const reading = read(() => new PdfFile(variant, password));
    if (reading?.isComplete) return reading.file;
    if (reading && reading.pages > (best?.pages ?? 0)) best = reading;
  }
  if (!best) return repair(bytes, password);
  // Tables that fit may still have lost a page that the file holds.
  const repaired = read(() => repair(bytes, password));
  return repaired && repaired.pages > best.pages ? repaired.file : best.file;
}

interface Reading {
  readonly file: PdfFile;
  readonly pages: number;
  readonly isComplete: boolean;
}

function read(open: () => PdfFile): Reading | undefined {
  try {
    const file = open();
    const pages = readPages(file).pages.length;
    const stated = file.number(file.dict(file.catalog.get('Pages'))?.get('Count')) ?? 0;
    return { file, pages, isComplete: pages > 0 && pages >= stated };
  } catch (error) {
    if (error instanceof PasswordError || !(error instanceof PdfError)) throw error;
    return undefined;
  }
}

/** Readings under which a file's tables may fit exactly. */
function* variants(bytes: Buffer): Generator<Buffer> {
  const header = bytes.subarray(0, 4096).indexOf('%PDF-');
  if (header > 0) yield bytes.subarray(header);
  yield bytes;
  // A transfer as text has doubled the line ends; if the tables fit without, that undoes it exactly.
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
