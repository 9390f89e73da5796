import type { ApiCallResponse } from '@orvend/bridge-contract';
import { ownAnswer } from './api-call';

/** Ends an exchange that has been silent for too long or whose job is cancelled, and tells the two apart. */
export class TimeLimit {
  readonly #controller = new AbortController();
  readonly #timer: NodeJS.Timeout;
  /** The answer to an exchange that was ended early; null when it wasn't. */
  answer: ApiCallResponse | null = null;

  constructor(
    ms: number,
    private readonly cancel?: AbortSignal,
  ) {
    const timedOut = ownAnswer(0, `Request timed out after ${ms}ms`, 'no-answer-in-time');
    this.#timer = setTimeout(() => this.#end(timedOut), ms).unref();
    if (cancel?.aborted) this.#cancelled();
    cancel?.addEventListener('abort', this.#cancelled);
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  /** Passes a body on. Each piece begins the time anew: on a slow line, large documents take longer. */
  async *over(body: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
    for await (const piece of body) {
      if (!this.signal.aborted) this.#timer.refresh();
      yield piece;
    }
  }

  /** Called after the exchange: aborting closes the connection when a part of the answer is unread. */
  release(): void {
    clearTimeout(this.#timer);
    this.cancel?.removeEventListener('abort', this.#cancelled);
    this.#controller.abort();
  }

  readonly #cancelled = (): void => this.#end(ownAnswer(0, 'Request aborted'));

  #end(answer: ApiCallResponse): void {
    this.answer ??= answer;
    this.#controller.abort();
  }
}
