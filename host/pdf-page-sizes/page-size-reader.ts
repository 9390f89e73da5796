import type { PageSize } from '@orvend/bridge-contract';
import { oneAfterAnother, runStoppably } from '@orvend/platform-tools';
import { Piscina } from 'piscina';
import { THREAD_MEMORY } from '../thread-memory';
import type { PageSizesTask } from './page-sizes.worker';

/** No document of a sane size takes this long. */
const PATIENCE_MS = 60_000;

/** Reads page sizes in a thread of its own, so that neither a large document nor the engine's queue holds others up. */
export class PageSizeReader {
  readonly #thread: Piscina<PageSizesTask, PageSize[]>;
  readonly #closing = new AbortController();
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
    return this.#inTurn(() =>
      runStoppably(AbortSignal.any([AbortSignal.timeout(PATIENCE_MS), this.#closing.signal]), (endSigns, signal) =>
        this.#thread.run({ file, endSigns }, { signal }),
      ),
    );
  }

  close(): Promise<void> {
    this.#closing.abort();
    return this.#thread.close();
  }
}
