import { Piscina } from 'piscina';
import { logger } from '../logger';
import { redact } from '../redact';
import { THREAD_MEMORY } from '../thread-memory';
import type { PageSizeReading } from './page-sizes.worker';
import type { PageSize } from './parse-page-sizes';

/** No document of a sane size takes this long. */
const PATIENCE_MS = 60_000;

/** Reads page sizes in a thread of its own, so that neither a large document nor the engine's queue holds others up. */
export class PageSizeReader {
  readonly #thread: Piscina<string, PageSizeReading>;
  #last: Promise<unknown> = Promise.resolve();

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

  /** One size for each page, in page order. */
  async read(file: string): Promise<PageSize[]> {
    // The patience begins with its own turn: no document pays for a slow one before it.
    const reading = this.#last.then(() => this.#thread.run(file, { signal: AbortSignal.timeout(PATIENCE_MS) }));
    this.#last = reading.catch(() => undefined);
    const { sizes, problem } = await reading;
    if (problem !== undefined)
      logger.warn('Page sizes were guessed from the bytes of a PDF', { error: redact(problem) });
    return sizes;
  }

  close(): Promise<void> {
    return this.#thread.destroy();
  }
}
