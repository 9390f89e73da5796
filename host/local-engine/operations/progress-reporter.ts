import type { LocalOpProgress } from '../protocol';

export type ProgressSink = (progress: LocalOpProgress) => void;

const PROGRESS_INTERVAL_MS = 250;

/** Reports the progress of an operation, but in between no more often than the page can show it. */
export class ProgressReporter {
  #lastPost = -Infinity;

  constructor(
    private readonly requestId: string,
    private readonly total: number,
    private readonly sink: ProgressSink,
  ) {}

  report(current: number): void {
    const now = performance.now();
    if (current !== this.total && now - this.#lastPost < PROGRESS_INTERVAL_MS) return;
    this.#lastPost = now;
    this.sink({ requestId: this.requestId, current, total: this.total });
  }
}

/** Reports the end of an operation that has no progress in between. */
export const reportDone = (requestId: string, sink: ProgressSink): void => sink({ requestId, current: 1, total: 1 });
