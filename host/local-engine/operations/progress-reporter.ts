import type { LocalOpProgress } from '../protocol';

export type ProgressSink = (progress: LocalOpProgress) => void;

const PROGRESS_INTERVAL_MS = 250;

/** Passes on the first and the last unit, and in between no more than the page can use. */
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

/** For operations that can't be watched. */
export const reportDone = (requestId: string, sink: ProgressSink): void => sink({ requestId, current: 1, total: 1 });
