import type { PdfProblem } from '@orvend/bridge-contract';
import { DocumentThread } from '../document-thread';
import type { OpeningTask } from './pdf-opening.worker';

/** The time limit for an answer. It only explains a run's failure, and the run waits for it. */
const PATIENCE_MS = 10_000;

/** Finds out why a PDF can't be worked on. */
export class PdfOpener {
  readonly #thread: DocumentThread<OpeningTask, PdfProblem | null>;

  /** The bundled worker lies beside the main process's code. */
  constructor(worker = new URL('./pdf-opening.worker.js', import.meta.url).href) {
    this.#thread = new DocumentThread(worker, PATIENCE_MS);
  }

  /** With a password, the document has to let itself be unlocked. Fails when the document can't be checked. */
  problemOf(file: string, password?: string): Promise<PdfProblem | null> {
    return this.#thread.run({ file, password });
  }

  close(): Promise<void> {
    return this.#thread.close();
  }
}
