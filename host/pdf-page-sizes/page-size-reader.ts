import type { PageSize } from '@orvend/bridge-contract';
import { oneAfterAnother } from '@orvend/platform-tools';
import { Piscina } from 'piscina';
import { THREAD_MEMORY } from '../thread-memory';

/** No document of a sane size takes this long. */
const PATIENCE_MS = 60_000;

/** Reads page sizes in a thread of its own, so that neither a large document nor the engine's queue holds others up. */
export class PageSizeReader {
  readonly #thread: Piscina<string, PageSize[]>;
  readonly #inTurn = oneAfterAnother();

  /** The bundled worker lies beside the main process's code. */
  constructor(worker = new URL('./page-sizes.worker.js', import.meta.url).href) {
    this.#thread = new Piscina({
      filename: worker,
      minThreads: 0,
      maxThreads: 1,
      idleTimeout: 30_000,
      resourceLimits: THREAD_MEMORY,
    });
  }

  /** One size for each page, in page order. Fails when they can't be read: a guess would put boxes in wrong places. */
  read(file: string): Promise<PageSize[]> {
    // The patience begins with its own turn: no document pays for a slow one before it.
    return this.#inTurn(() => this.#thread.run(file, { signal: AbortSignal.timeout(PATIENCE_MS) }));
  }

  close(): Promise<void> {
    return this.#thread.destroy();
  }
}
