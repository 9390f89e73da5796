/** How many quiet periods the others wait for one file: a large document may take that long to be copied. */
const MOST_PERIODS = 40;

/** Knows files that some programs write without a pause, such as what a device measures all day. */
export class EndlessFiles {
  readonly #writing = new Map<string, { readonly since: number; last: number }>();

  constructor(private readonly quietMs: number) {}

  /** Called at each change of a file. */
  hear(name: string): void {
    const now = performance.now();
    const writing = this.#writing.get(name);
    if (writing && now - writing.last <= this.quietMs) writing.last = now;
    else this.#writing.set(name, { since: now, last: now });
  }

  /** Whether a file is being written for longer than others should wait for it. */
  has(name: string): boolean {
    const { since, last } = this.#writing.get(name) ?? { since: 0, last: -Infinity };
    return performance.now() - last <= this.quietMs && last - since > MOST_PERIODS * this.quietMs;
  }

  /** Called when all others have been quiet. */
  forgetOthers(): void {
    for (const name of this.#writing.keys()) if (!this.has(name)) this.#writing.delete(name);
  }
}
