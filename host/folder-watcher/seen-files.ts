import { inSlices } from '../in-slices';

/** How a listing of the folder differs from its baseline. */
export interface Found {
  /** New files, which nobody else gets until they are released. */
  fresh: string[];
  gone: ReadonlySet<string>;
}

/**
 * What is known about one watched folder. The baseline holds the files that the page was told of and those that were
 * there before. A new file is handed out once; when it is released without being in the baseline, it is offered again.
 */
export class SeenFiles {
  /** Replaced by a new set at each change, so that a listing under way can compare with the earlier one. */
  #baseline: ReadonlySet<string> | null = null;
  /** The baseline as stored. It becomes a set only when needed, since a launch has many folders. */
  #stored: readonly string[] | null;
  /** Files that are being checked or offered to the page, and are not in the baseline yet. */
  readonly #claimed = new Set<string>();
  /** Files that were found at launch and are offered only by the catch-up. */
  #leftToCatchup: ReadonlySet<string> = new Set();

  /** `save` writes the whole settings file, so it is called only for a change. */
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

  /** Makes the files of a folder its first baseline, unless another listing was faster. */
  async begin(list: () => Promise<readonly string[]>): Promise<void> {
    const files = await list();
    if (!this.wasListed) this.update(files);
  }

  /** Lists the folder and claims its new files, so that nobody else gets them until they are released. */
  async findNew(list: () => Promise<readonly string[]>, atCatchup: boolean): Promise<Found> {
    // Read before the listing: a file that joins the baseline meanwhile may be missing in the list without being gone.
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

  /** Leaves files to the catch-up. Comparing many takes a while, so `isStillToCome` is asked at the end. */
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

  /** Answers those that were new. */
  take(files: readonly string[]): string[] {
    const taken = this.wasListed ? files.filter((file) => !this.baseline?.has(file)) : [];
    if (taken.length > 0) this.update(taken);
    return taken;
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
