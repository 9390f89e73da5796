/** Work that can be stopped by the id of its request while it runs. */
export class Stoppable {
  readonly #running = new Map<string, AbortController>();

  /** Without an id, nobody can stop it. */
  async run<T>(id: string | undefined, work: (stop: AbortSignal) => Promise<T>): Promise<T> {
    const controller = new AbortController();
    if (id) this.#running.set(id, controller);
    try {
      return await work(controller.signal);
    } finally {
      // A later request may have taken the id over.
      if (id && this.#running.get(id) === controller) this.#running.delete(id);
    }
  }

  /** Answers whether there was anything to stop. */
  stop(id: string): boolean {
    const controller = this.#running.get(id);
    controller?.abort();
    return controller !== undefined;
  }
}
