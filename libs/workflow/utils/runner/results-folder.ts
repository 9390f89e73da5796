import type { ResultSource } from '@orvend/bridge-contract';
import { failedBecauseOf } from '@orvend/core-utils';
import { atMost } from './at-most';
import type { RunnerTransport, SavedResult } from './contract';
import { plainFileName, reserveUniqueFileName } from './result-names';
import { CANCELLED_MESSAGE, classifyStepReason } from './failures';
import type { FileAccess } from './file-access';
import { joinPath } from './paths';
import type { StopSignal } from './stop-signal';
import type { WorkFolders } from './work-folders';

/** How long a run waits for the names that are taken: a network drive can have hundreds of thousands. */
const PATIENCE_MS = 2_000;

export interface FinishedFile {
  readonly path: string;
  /** What it should be called among the results. */
  readonly name: string;
}

/** The folder that belongs to the person. Only finished files come in, each under a name that nothing has. */
export class ResultsFolder {
  /** In lower case, since many disks ignore the difference. */
  private readonly taken = new Set<string>();
  private sets = 0;
  /** Why the folder didn't take the latest results, at most two; none once it has taken one. */
  private refusals: readonly Error[] = [];

  constructor(
    private readonly folder: string,
    private readonly host: Pick<RunnerTransport, 'listDir' | 'fileWrite' | 'fileDelete'>,
    private readonly files: FileAccess,
    private readonly work: WorkFolders,
    private readonly stop: StopSignal,
  ) {}

  /** Learns which names are taken. Without the list, the run finds that out by trying one name after another. */
  async learnNames(): Promise<void> {
    const learn = async () => {
      for (const path of (await this.host.listDir?.(this.folder)) ?? []) this.taken.add(path.toLowerCase());
    };
    // The list only saves time: a move never replaces a file.
    const learned = learn().catch(() => undefined);
    await this.stop.during(() => atMost(PATIENCE_MS, learned)).catch(() => undefined);
  }

  /**
   * Fails if no result could be made or saved. Whether the folder takes files, only one that it gets can tell: on network
   * drives, its rights say little.
   */
  async tryOut(): Promise<void> {
    if (this.work.failure) throw this.work.failure;
    const name = `.${crypto.randomUUID()}.tmp`;
    const trial = this.work.pathOf(name);
    await this.host.fileWrite(trial, 'Ostrel Orvend has tried out this folder. You can delete this file.');
    // It completes no document, so the next start removes what a crash leaves of it.
    const path = await this.place({ path: trial, name }, this.newSet());
    await this.host.fileDelete?.(path).catch(() => undefined);
  }

  /** Fails if there would be no place for what the cloud is to make: it would be paid for all the same. */
  async expectRoom(): Promise<void> {
    const [full, again] = this.refusals.filter((error) => classifyStepReason(error) === 'disk-full');
    // A single one may only have been larger than the others.
    if (full && again) throw again;
    if (this.refusals.length > 0) await this.stop.during(() => this.tryOut());
  }

  private newSet(): SavedResult {
    return { resultsFolder: this.folder, set: this.sets++ };
  }

  /** Moves a file in and answers its new path. */
  private async place({ path, name }: FinishedFile, result: SavedResult): Promise<string> {
    let wanted = name;
    for (;;) {
      const target = joinPath(this.folder, reserveUniqueFileName(wanted, this.taken));
      this.stop.check();
      try {
        await this.files.move(path, target, result);
        return target;
      } catch (error) {
        // Another program, or another run, was faster.
        if (failedBecauseOf('destination-exists', error)) continue;
        const plain = plainFileName(name);
        if (!failedBecauseOf('name-refused', error) || wanted === plain) throw error;
        wanted = plain;
      }
    }
  }

  /** Moves in all files or none. The sources in `completes` are done with that. */
  async placeAll(files: readonly FinishedFile[], completes: readonly ResultSource[]): Promise<string[]> {
    const placed: string[] = [];
    const result = this.newSet();
    try {
      for (const file of files) {
        placed.push(await this.place(file, file === files.at(-1) ? { ...result, completes } : result));
      }
      // Files that arrive after the run's last event would belong to no document.
      if (this.stop.isOver) throw new Error(CANCELLED_MESSAGE);
      this.refusals = [];
      return placed;
    } catch (error) {
      if (error instanceof Error) this.refusals = [error, ...this.refusals].slice(0, 2);
      await Promise.allSettled(placed.map(async (path) => this.host.fileDelete?.(path)));
      throw error;
    }
  }
}
