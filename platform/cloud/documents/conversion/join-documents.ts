/*
 * Writes each document to a file in a new temporary folder, has qpdf put their pages together in
 * the order of the array, and reads back the result. A single document is returned as it came,
 * without a copy.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runProgram } from '../programs';

/** One document of several, with the properties of the first. */
export async function joinDocuments(documents: Uint8Array[]): Promise<Uint8Array> {
  const [first] = documents;
  if (first && documents.length === 1) return first;
  const folder = join(tmpdir(), randomUUID());
  await mkdir(folder);
  const files = documents.map((_, index) => join(folder, `${index}.pdf`));
  await Promise.all(files.map((file, index) => writeFile(file, documents[index] ?? '')));
  const [start = '', ...others] = files;
  const result = join(folder, 'result.pdf');
  // The dot stands for the main input, `start`; without it, only the pages of the others would be
  // in the result.
  await runProgram('qpdf', [start, '--pages', '.', ...others, '--', result]);
  return readFile(result);
}
