import { readFile } from 'node:fs/promises';
import type { PdfProblem } from '@orvend/bridge-contract';
import { packSafely } from '@orvend/platform-tools';
import * as z from 'zod';
import type { ThreadTask } from '../document-thread';

const LIBRARY = '@orvend/paxlin/dist/paxlin.es.js';

type DocumentClass = new (bytes: Uint8Array, password: string) => unknown;

const pdfLibrary = z.object({
  Document: z.custom<DocumentClass>((value) => typeof value === 'function'),
});
/** The library's errors for a document that is itself at fault. */
const declared = z.object({
  reason: z.enum(['password-protected', 'wrong-password', 'damaged-file'] satisfies PdfProblem[]),
});

export interface OpeningTask {
  readonly file: string;
  /** Empty when there is no password. */
  readonly password: string;
}

/** Runs in a thread of its own, one file at a time. */
export default async function findProblem(task: ThreadTask<OpeningTask>): Promise<PdfProblem | null> {
  packSafely(task.endSigns);
  const bytes = await readFile(task.file);
  const { Document } = pdfLibrary.parse(await import(LIBRARY));
  try {
    new Document(bytes, task.password);
    return null;
  } catch (error) {
    const { data } = declared.safeParse(error);
    if (data) return data.reason;
    throw error;
  }
}
