import type { PdfProblem } from '@orvend/bridge-contract';
import { DocumentThread } from '../document-thread';
import type { OpeningTask } from './pdf-opening.worker';

/** A run waits for the answer, which only explains a failure: better none than a late one. */
const PATIENCE_MS = 10_000;

/** Finds out why a PDF can't be worked on. */
export class PdfOpener {
  readonly #thread: DocumentThread<OpeningTask, PdfProblem | null>;

  /** The bundled worker lies beside the main process's code. */
  constructor(worker = new URL('./pdf-opening.worker.js', import.meta.url).href) {
    this.#thread = new DocumentThread(worker, PATIENCE_MS);
  }

  /** Null for a document that opens. Fails when that can't be found out. */
  problemOf(file: string, password: string): Promise<PdfProblem | null> {
    return this.#thread.run({ file, password });
  }

  close(): Promise<void> {
    return this.#thread.close();
  }
}
