import { CANCELLED_MESSAGE } from './failures';

/** A stopped run ends well within a second, whatever it waits for. */
const LOOK_AGAIN_MS = 100;

/** How a run learns that it was stopped, and how it unwinds then. */
export class StopSignal {
  private readonly calls = new Set<Promise<unknown>>();

  constructor(readonly isStopped: () => boolean) {}

  /** Ends the run here if it was stopped. */
  check(): void {
    if (this.isStopped()) throw new Error(CANCELLED_MESSAGE);
  }

  /** Waits for a long call, but no longer than until the run is stopped. */
  async during<T>(call: () => Promise<T>): Promise<T> {
    this.check();
    const answer = call();
    this.calls.add(answer);
    let timer: ReturnType<typeof setInterval> | undefined;
    const stopped = new Promise<never>((_, reject) => {
      timer = setInterval(() => {
        if (this.isStopped()) reject(new Error(CANCELLED_MESSAGE));
      }, LOOK_AGAIN_MS);
    });
    const forget = () => this.calls.delete(answer);
    answer.then(forget, forget);
    try {
      const result = await Promise.race([answer, stopped]);
      this.check();
      return result;
    } finally {
      clearInterval(timer);
    }
  }

  /** Whether an error only says that the run was stopped. Whatever fails in a stopped run does. */
  explains(error: unknown): boolean {
    return this.isStopped() || (error instanceof Error && error.message === CANCELLED_MESSAGE);
  }

  /** Waits for the calls that a stopped run left behind: they may still write files. */
  async callsEnded(): Promise<void> {
    await Promise.allSettled(this.calls);
  }
}
