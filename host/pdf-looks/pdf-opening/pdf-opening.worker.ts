import { readFile } from 'node:fs/promises';
import type { PdfProblem } from '@orvend/bridge-contract';
import { packSafely } from '@orvend/platform-tools';
import * as z from 'zod';
import type { ThreadTask } from '../document-thread';

const LIBRARY = '@orvend/paxlin/dist/paxlin.es.js';

interface PdfDocument {
  loadPage(page: number): object;
  authenticate(type: { readonly value: number }, password: string): { readonly value: number };
}
type DocumentClass = new (bytes: Uint8Array, password: string) => PdfDocument;

/** The library's own values, which otherwise only its started engine tells. */
const OWNER = { value: 1 };
const AS_USER = 2;

const pdfLibrary = z.object({
  Document: z.custom<DocumentClass>((value) => typeof value === 'function'),
});
/** The library's errors for a document that is itself at fault. */
const declared = z.object({
  reason: z.enum(['password-protected', 'wrong-password', 'damaged-file', 'form-without-pages'] satisfies PdfProblem[]),
});

export interface OpeningTask {
  readonly file: string;
  /** Undefined for a document that isn't to be unlocked. */
  readonly password: string | undefined;
}

/** Runs in a thread of its own, one file at a time. */
export default async function findProblem(task: ThreadTask<OpeningTask>): Promise<PdfProblem | null> {
  packSafely(task.endSigns);
  const { file, password } = task;
  const problem = await openingProblem(await readFile(file), password);
  // Whoever has typed no password would be sent for one to the very step that lacks it.
  return password === '' && problem !== 'damaged-file' ? problem && 'password-needed' : problem;
}

async function openingProblem(bytes: Uint8Array, password: string | undefined): Promise<PdfProblem | null> {
  const { Document } = pdfLibrary.parse(await import(LIBRARY));
  try {
    const document = new Document(bytes, password ?? '');
    // Also a form without pages can be unlocked.
    if (password === undefined) document.loadPage(1);
    else if (document.authenticate(OWNER, password).value === AS_USER) return 'owner-password-needed';
    return null;
  } catch (error) {
    const { data } = declared.safeParse(error);
    if (data) return data.reason;
    throw error;
  }
}
