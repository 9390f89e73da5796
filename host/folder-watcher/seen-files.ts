import { inSlices } from '../tools/in-slices';

/** How a listing of the folder differs from its baseline. */
export interface Found {
  /** New files, which nobody else gets until they are released. */
  fresh: string[];
  gone: ReadonlySet<string>;
}

/** What the settings hold about a watched folder. */
export interface StoredSeen {
  readonly seenFiles: readonly string[];
  /** The settings come from a backup or another computer, so files that look new may have run since. */
  readonly seenInDoubt?: boolean | undefined;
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
  /** Files that arrived while the application was closed. Null until the folder was listed for the first time since. */
  #missed: Set<string> | null = new Set();
  /** In doubt, the known files of a folder that was found empty. What comes under their names may have run. */
  readonly #absent = new Set<string>();
  #noting: Promise<void> | null = null;
  #inDoubt: boolean;
  /** As long as the page hasn't asked for missed files, nobody else gets them. */
  #awaitsCatchup = false;

  /** `save` writes the whole settings file, so it is called only for a change. */
  constructor(
    stored: StoredSeen | null,
    private readonly save: (stored: StoredSeen) => void,
  ) {
    this.#stored = stored?.seenFiles ?? null;
    this.#inDoubt = stored?.seenInDoubt ?? false;
  }

  /** Whether missed files may have run already. It ends once the page has them all, however long their drive is away. */
  get inDoubt(): boolean {
    return this.#inDoubt;
  }

  /** Null before the folder was listed for the first time. */
  toStore(): StoredSeen | null {
    const { baseline } = this;
    const seenFiles = baseline && [...new Set([...baseline, ...this.#absent])];
    return seenFiles && { seenFiles, seenInDoubt: this.#inDoubt || undefined };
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

  /** Those that aren't in the baseline. */
  unseen(files: readonly string[]): string[] {
    const { baseline } = this;
    return files.filter((file) => !baseline?.has(file));
  }

  /** Makes the files of a folder its first baseline, unless another listing was faster. */
  begin(files: readonly string[]): void {
    if (!this.wasListed) this.update(files);
  }

  /**
   * Lists the folder and claims its new files, so that nobody else gets them until they are released. The catch-up gets
   * only those that were missed.
   */
  async findNew(list: () => Promise<readonly string[]>, atCatchup: boolean): Promise<Found> {
    // Read before the listing: a file that joins the baseline meanwhile may be missing in the list without being gone.
    const before = this.baseline;
    const files = await list();
    const fresh: string[] = [];
    const gone = new Set(before);
    this.begin(files);
    await (atCatchup ? this.noteMissed(files) : this.#noting);
    for await (const some of inSlices(files)) {
      for (const file of some) gone.delete(file);
      fresh.push(...this.#claimNew(some, atCatchup));
    }
    return { fresh, gone };
  }

  #claimNew(files: readonly string[], atCatchup: boolean): string[] {
    const isFor = (file: string): boolean => (this.wasMissed(file) ? atCatchup || !this.#awaitsCatchup : !atCatchup);
    const fresh = this.unseen(files).filter((file) => !this.#claimed.has(file) && isFor(file));
    for (const file of fresh) this.#claimed.add(file);
    return fresh;
  }

  release(files: readonly string[]): void {
    for (const file of files) this.#claimed.delete(file);
  }

  /** Called at launch. */
  expectMissed(inDoubt: boolean): void {
    this.#missed = null;
    this.#awaitsCatchup = true;
    if (!inDoubt || this.#inDoubt) return;
    this.#inDoubt = true;
    this.#store();
  }

  /**
   * Takes what lies in a folder that was just opened. Only the first listing since the launch counts, which a sleeping
   * drive can delay. In doubt, an empty one answers nothing: the drive may be missing, or its files not be back yet.
   */
  async noteMissed(files: readonly string[]): Promise<void> {
    if (this.#missed) return;
    if (this.#inDoubt && files.length === 0) for (const file of this.baseline ?? []) this.#absent.add(file);
    else await (this.#noting ??= this.#note(files));
  }

  async #note(files: readonly string[]): Promise<void> {
    // The drive of the known files is back.
    this.update([...this.#absent]);
    const missed: string[] = [];
    for await (const some of inSlices(files)) missed.push(...this.unseen(some));
    this.#missed = new Set(this.unseen(missed));
    if (this.#inDoubt) this.#store();
  }

  wasMissed(file: string): boolean {
    return (this.#missed ?? this.#absent).has(file);
  }

  endCatchup(): void {
    this.#awaitsCatchup = false;
  }

  /** Answers those that were new. */
  take(files: readonly string[]): string[] {
    const taken = this.wasListed ? this.unseen(files) : [];
    if (taken.length > 0) this.update(taken);
    return taken;
  }

  update(added: readonly string[], gone: ReadonlySet<string> = new Set()): void {
    if (this.baseline && added.length === 0 && gone.size === 0) return;
    const baseline = new Set(this.baseline);
    for (const file of gone) baseline.delete(file);
    for (const file of added) {
      baseline.add(file);
      // Scanners begin anew with the same names.
      this.#missed?.delete(file);
      this.#absent.delete(file);
    }
    this.#baseline = baseline;
    this.#store();
  }

  #store(): void {
    if (this.#missed?.size === 0) this.#inDoubt = false;
    const stored = this.toStore();
    if (stored) this.save(stored);
  }
}
