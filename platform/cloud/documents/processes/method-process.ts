/*
 * Takes a single message, checks it, runs the method it names and sends the outcome back over the
 * IPC channel. Progress uses the same channel while the method works, so several messages may
 * precede the last one. Failures inside `run` become a `problem` instead of a rejection, which
 * nothing here would catch.
 */
import * as z from 'zod';
import { INVALID_REQUEST, METHOD_REQUEST } from './messages';
import type { MethodAnswer } from './messages';
import { DocumentError } from '../method';
import { ProgramError } from '../programs';
import { isMethod, loadMethod } from '../methods/registry';

/** The process of one request: it gets its task, tells its progress and result, and is ended by the service. */
process.once('message', (message) => void run(message).then(answer));

async function run(message: unknown): Promise<MethodAnswer> {
  try {
    const { method: name, params, files, folder, limitMs } = METHOD_REQUEST.parse(message);
    if (!isMethod(name)) throw new Error(`There is no method “${name}”.`);
    const method = await loadMethod(name);
    const read = method.params.safeParse(params);
    if (!read.success) {
      return { problem: { type: INVALID_REQUEST, detail: `Parameters of “${name}”: ${z.prettifyError(read.error)}` } };
    }
    // A method that reports 1.2 is heard as 1, and -0.1 as 0.
    const progress = (fraction: number): void => answer({ progress: Math.min(1, Math.max(0, fraction)) });
    return { result: await method.run({ files, params: read.data, folder, limitMs, progress }) };
  } catch (error) {
    return { problem: problemOf(error) };
  }
}

/**
 * A `DocumentError` brings its own type and text; any other error is logged here and leaves with a
 * general text only.
 */
function problemOf(error: unknown): { type: string; detail: string } {
  if (error instanceof ProgramError) console.error('cloud: a program could not process a document:', error.said);
  if (error instanceof DocumentError) return { type: error.type, detail: error.detail };
  console.error('cloud: a document method failed:', error);
  if (error instanceof RangeError || error instanceof WebAssembly.RuntimeError) {
    return { type: 'DocumentFailed', detail: 'The document is damaged, or too large for the memory of one request.' };
  }
  return { type: 'DocumentFailed', detail: 'The document could not be processed; it may be damaged.' };
}

function answer(message: MethodAnswer): void {
  // Once the parent has disconnected there is no channel left to send on.
  if (process.connected) process.send?.(message);
}
