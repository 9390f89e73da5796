import type { PageSize } from '@orvend/bridge-contract';
import type { RunnerTransport, SavedResult } from './contract';
import { getFileName, joinPath } from './paths';
import type { StopSignal } from './stop-signal';

type FileCapabilities = Pick<RunnerTransport, 'fileRead' | 'fileWrite' | 'fileSize' | 'pathOps' | 'localExec'>;

/** What a step reads. */
export interface InputFile {
  readonly path: string;
  readonly name: string;
  /** NaN when it can't be learned. */
  readonly size: number;
}

/** Files by their paths. Only with a host that can't copy or move does their content pass through here. */
export class FileAccess {
  private readonly sizes = new Map<string, number>();

  constructor(
    private readonly host: FileCapabilities,
    private readonly stop: StopSignal,
  ) {}

  /** NaN when it can't be learned. */
  async sizeOf(path: string): Promise<number> {
    const { fileSize } = this.host;
    // Each size is read once: a step's result is the next step's document, and nobody else changes it.
    const known = this.sizes.get(path);
    if (known !== undefined || !fileSize) return known ?? NaN;
    try {
      const size = await this.stop.during(() => fileSize(path));
      this.sizes.set(path, size);
      return size;
    } catch {
      return NaN;
    }
  }

  /** Learns the sizes of a folder's files with one question: a question for each would hold up a large run. */
  async learnSizes(paths: readonly string[]): Promise<void> {
    const { readSizes } = this.host.pathOps ?? {};
    if (!readSizes) return;
    const [first = ''] = paths;
    const folder = first.slice(0, -getFileName(first).length - 1);
    const names = paths.map(getFileName).filter((name, i) => joinPath(folder, name) === paths[i]);
    const sizes = await this.stop.during(() => readSizes(folder, names)).catch(() => []);
    for (const [i, name] of names.entries()) if (sizes[i]) this.sizes.set(joinPath(folder, name), sizes[i]);
  }

  async asInput(path: string, name = getFileName(path)): Promise<InputFile> {
    return { path, name, size: await this.sizeOf(path) };
  }

  /** Empty when they can't be read. */
  async pageSizesOf(path: string, as: 'shown' | 'defined' = 'defined'): Promise<readonly PageSize[]> {
    const { readPageSizes, readShownSizes } = this.host.pathOps ?? {};
    const read = as === 'shown' ? readShownSizes : readPageSizes;
    try {
      return read ? await this.stop.during(() => read(path)) : [];
    } catch {
      return [];
    }
  }

  async copy(source: string, target: string): Promise<void> {
    const copy = this.host.pathOps?.copyFile ?? this.passThrough;
    await this.stop.during(() => copy(source, target));
  }

  /** Fails when something has the target's name. Also seen through in a stopped run, which has to know where the file is. */
  async move(source: string, target: string, result?: SavedResult): Promise<void> {
    const move = this.host.pathOps?.moveFile ?? this.host.localExec?.moveFile ?? this.passThrough;
    await move(source, target, result);
  }

  private readonly passThrough = async (source: string, target: string): Promise<void> => {
    await this.host.fileWrite(target, await this.host.fileRead(source));
  };
}
