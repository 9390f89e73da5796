import type { RunnerTransport } from './contract';
import { joinPath } from './paths';

type FolderCapabilities = Pick<RunnerTransport, 'createTempDir' | 'cleanupDir' | 'localExec'>;
type Engine = NonNullable<FolderCapabilities['localExec']>;

/** The run's temporary folders. Everything that a step makes for a document begins in a folder of its own. */
export class WorkFolders {
  /** The folders that the local engine was given and that are still there. */
  private readonly staging = new Set<string>();
  private readonly removals = new Set<Promise<void>>();
  /** The engine's next folder. Making one takes as long as a step on a small document, so it is made ahead. */
  private nextStaging: Promise<string> | undefined;

  private constructor(
    private readonly host: FolderCapabilities,
    private readonly root: string,
    /** Why there is no folder to work in: no document can be made then. */
    readonly failure?: Error,
  ) {}

  /** A host without temporary folders has the run work beside its results. */
  static async open(host: FolderCapabilities, destDir: string): Promise<WorkFolders> {
    try {
      return new WorkFolders(host, (await host.createTempDir?.()) ?? joinPath(destDir, '~tmp'));
    } catch (error) {
      return new WorkFolders(host, '', error instanceof Error ? error : new Error(String(error)));
    }
  }

  /** Not made yet: whoever writes the first file makes it. */
  for(fileIndex: number, stepIndex: number): string {
    return this.pathOf(`f${fileIndex}s${stepIndex}`);
  }

  pathOf(name: string): string {
    return joinPath(this.root, name);
  }

  forEngine(engine: Engine): Promise<string> {
    const folder = this.nextStaging ?? this.makeStaging(engine);
    this.nextStaging = this.makeStaging(engine);
    // The step that gets this folder learns why making it failed.
    this.nextStaging.catch(() => undefined);
    return folder;
  }

  /** Only the run's end waits for this. What can't be removed stays until the system clears its temporary files. */
  remove(folder: string | undefined): void {
    if (folder === undefined) return;
    const remove = this.staging.delete(folder) ? this.host.localExec?.cleanupStagingDir : this.host.cleanupDir;
    const removal = remove?.(folder).catch(() => undefined);
    if (!removal) return;
    this.removals.add(removal);
    void removal.then(() => this.removals.delete(removal));
  }

  async removeAll(): Promise<void> {
    await this.nextStaging?.catch(() => undefined);
    for (const folder of this.staging) this.remove(folder);
    if (!this.failure) this.remove(this.root);
    await Promise.all(this.removals);
  }

  private async makeStaging(engine: Engine): Promise<string> {
    const folder = await engine.createStagingDir();
    this.staging.add(folder);
    return folder;
  }
}
