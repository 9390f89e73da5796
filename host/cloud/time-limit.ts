/** Ends an exchange when its time is up or when its job is cancelled, and tells the two apart. */
export class TimeLimit {
  readonly #controller = new AbortController();
  readonly #timer: NodeJS.Timeout;
  /** Why the exchange was ended early, as a text for its answer; null when it wasn't. */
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

  /** Called after the exchange: aborting closes the connection when a part of the answer is unread. */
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
