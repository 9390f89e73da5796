import { inSlices } from '../in-slices';

/** What a listing says against the baseline. */
export interface Found {
  /** Claimed for whoever looked. */
  fresh: string[];
  gone: ReadonlySet<string>;
}

/**
 * What is known of one watched folder: its baseline, the files that the page was told of or that were there before, and
 * the files that are on their way into it. A file is handed out once; it is offered again unless it was added to the
 * baseline before it was released.
 */
export class SeenFiles {
  /** Never changed, only replaced, so that whoever lists the folder can compare with the baseline of before. */
  #baseline: ReadonlySet<string> | null = null;
  /** What the baseline is made of when somebody needs it: a launch has many folders, and they answer one by one. */
  #stored: readonly string[] | null;
  /** Under examination, or handed to the page but not yet in the baseline. */
  readonly #claimed = new Set<string>();
  /** Found at launch; only the catch-up offers them. */
  #leftToCatchup: ReadonlySet<string> = new Set();

  /** Each save is one of the whole settings file. */
  constructor(
    stored: readonly string[] | null,
    private readonly save: (baseline: ReadonlySet<string>) => void,
  ) {
    this.#stored = stored;
  }

  get wasListed(): boolean {
    return this.#stored !== null || this.#baseline !== null;
  }

  /** Null before the folder was listed for the first time. */
  get baseline(): ReadonlySet<string> | null {
    if (this.#stored) this.#baseline = new Set(this.#stored);
    this.#stored = null;
    return this.#baseline;
  }

  /** The baseline of a folder that was never listed. Another look at it may be faster, and then holds. */
  async begin(list: () => Promise<readonly string[]>): Promise<void> {
    const files = await list();
    if (!this.wasListed) this.update(files);
  }

  /** Lists the folder for the first time, or takes what is new in it: until it is released, nobody else gets it. */
  async findNew(list: () => Promise<readonly string[]>, atCatchup: boolean): Promise<Found> {
    // Read before the listing: what is added to it meanwhile may be missing there without being gone.
    const before = this.baseline;
    const files = await list();
    const fresh: string[] = [];
    const gone = new Set(before);
    if (!this.wasListed) {
      this.update(files);
      return { fresh, gone };
    }
    for await (const some of inSlices(files)) {
      for (const file of some) gone.delete(file);
      fresh.push(...this.#claimNew(some, atCatchup));
    }
    return { fresh, gone };
  }

  #claimNew(files: readonly string[], atCatchup: boolean): string[] {
    const isNew = (file: string): boolean =>
      !this.baseline?.has(file) && !this.#claimed.has(file) && (atCatchup || !this.#leftToCatchup.has(file));
    const fresh = files.filter(isNew);
    for (const file of fresh) this.#claimed.add(file);
    return fresh;
  }

  release(files: readonly string[]): void {
    for (const file of files) this.#claimed.delete(file);
  }

  /** Walks many files, and by its end the catch-up may be over: `isStillToCome` is asked then. */
  async leaveToCatchup(files: readonly string[], isStillToCome: () => boolean): Promise<void> {
    const left = new Set<string>();
    for await (const some of inSlices(files)) {
      for (const file of some) if (!this.baseline?.has(file)) left.add(file);
    }
    if (isStillToCome()) this.#leftToCatchup = left;
  }

  endCatchup(): void {
    this.#leftToCatchup = new Set();
  }

  update(added: readonly string[], gone: ReadonlySet<string> = new Set()): void {
    if (this.baseline && added.length === 0 && gone.size === 0) return;
    const baseline = new Set(this.baseline);
    for (const file of gone) baseline.delete(file);
    for (const file of added) baseline.add(file);
    this.#baseline = baseline;
    this.save(baseline);
  }
}
