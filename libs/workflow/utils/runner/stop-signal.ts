import { CANCELLED_MESSAGE } from './failures';

/** The time between two looks whether the run was stopped, short enough for it to end within a second. */
const LOOK_AGAIN_MS = 100;

/** How long a stopped run waits for what it began and can't leave half-way, such as a move. */
const PATIENCE_MS = 2_000;

/** How a run learns that it was stopped, and how it unwinds then. */
export class StopSignal {
  /** The run has reported its end; results that still arrive belong to nobody. */
  isOver = false;
  private readonly calls = new Set<Promise<unknown>>();

  constructor(readonly isStopped: () => boolean) {}

  /** Ends the run here if it was stopped. */
  check(): void {
    if (this.isStopped()) throw new Error(CANCELLED_MESSAGE);
  }

  /** Waits for a long call, but no longer than until the run is stopped. */
  async during<T>(call: () => Promise<T>): Promise<T> {
    this.check();
    const result = await this.follow(call(), 0);
    this.check();
    return result;
  }

  /** Waits for work that heeds the stop by itself, unless something in it hangs. */
  unwinding(work: Promise<void>): Promise<void> {
    return this.follow(work, PATIENCE_MS);
  }

  private async follow<T>(work: Promise<T>, patienceMs: number): Promise<T> {
    this.calls.add(work);
    const forget = () => this.calls.delete(work);
    work.then(forget, forget);
    let timer: ReturnType<typeof setInterval> | undefined;
    const stopped = new Promise<never>((_, reject) => {
      let since: number | undefined;
      timer = setInterval(() => {
        if (!this.isStopped()) return;
        since ??= performance.now();
        if (performance.now() - since >= patienceMs) reject(new Error(CANCELLED_MESSAGE));
      }, LOOK_AGAIN_MS);
    });
    try {
      return await Promise.race([work, stopped]);
    } finally {
      clearInterval(timer);
    }
  }

  /** Whether an error only says that the run was stopped. In a stopped run, every error does. */
  explains(error: unknown): boolean {
    return this.isStopped() || (error instanceof Error && error.message === CANCELLED_MESSAGE);
  }

  /** Waits for the calls that a stopped run left behind: they may still write files. */
  async callsEnded(): Promise<void> {
    await Promise.allSettled(this.calls);
  }
}
