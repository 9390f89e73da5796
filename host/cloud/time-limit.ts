/** Ends an exchange when its time is up or when its job is cancelled, and tells the two apart. */
export class TimeLimit {
  readonly #controller = new AbortController();
  readonly #timer: NodeJS.Timeout;
  /** Why the exchange was ended, as its answer says it; null while it was not. */
  endedBecause: string | null = null;

  constructor(
    ms: number,
    private readonly cancel?: AbortSignal,
  ) {
    this.#timer = setTimeout(() => this.#end(`Request timed out after ${ms}ms`), ms).unref();
    if (cancel?.aborted) this.#cancelled();
    cancel?.addEventListener('abort', this.#cancelled);
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  /** The exchange is over; what is unread of its answer by now stays unread, and its connection goes. */
  release(): void {
    clearTimeout(this.#timer);
    this.cancel?.removeEventListener('abort', this.#cancelled);
    this.#controller.abort();
  }

  readonly #cancelled = (): void => this.#end('Request aborted');

  #end(reason: string): void {
    this.endedBecause ??= reason;
    this.#controller.abort();
  }
}
