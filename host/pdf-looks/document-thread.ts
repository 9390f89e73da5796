import { oneAfterAnother, runStoppably } from '@orvend/platform-tools';
import type { EndSigns } from '@orvend/platform-tools';
import { Piscina } from 'piscina';
import { THREAD_MEMORY } from './thread-memory';

export type ThreadTask<Task> = Task & { readonly endSigns: EndSigns };

/** Reads documents in a thread of its own, so that a large or hostile one holds nobody else up. */
export class DocumentThread<Task, Result> {
  readonly #thread: Piscina<ThreadTask<Task>, Result>;
  readonly #closing = new AbortController();
  readonly #inTurn = oneAfterAnother();

  constructor(
    worker: string,
    /** The time limit for one document; every reasonable one takes less. */
    private readonly patienceMs: number,
  ) {
    this.#thread = new Piscina({
      filename: worker,
      minThreads: 0,
      maxThreads: 1,
      idleTimeout: 30_000,
      resourceLimits: THREAD_MEMORY,
    });
  }

  run(task: Task): Promise<Result> {
    // The time limit begins when the document's turn comes, so that waiting for others doesn't count.
    return this.#inTurn(() =>
      runStoppably(AbortSignal.any([AbortSignal.timeout(this.patienceMs), this.#closing.signal]), (endSigns, signal) =>
        this.#thread.run({ ...task, endSigns }, { signal }),
      ),
    );
  }

  close(): Promise<void> {
    this.#closing.abort();
    return this.#thread.close();
  }
}
