import { resolve } from 'node:path';
import type { WatchFolderConfig } from '@orvend/bridge-contract';
import { inTime } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { wayBack } from './circles';
import { PATIENCE_MS } from './missed-files';
import type { SeenFiles } from './seen-files';

interface EndedWatch {
  readonly folder: string;
  readonly seen: SeenFiles;
  /** What lay in the folder when its watch ended. */
  readonly files: Promise<readonly string[]>;
}

/**
 * Knows what had arrived in a folder when its watch ended, and wasn't offered yet. People switch off and on again what
 * seems stuck, and wait for just these documents; what arrives in between is none of the watch's.
 */
export class EndedWatches {
  readonly #ended = new Map<string, EndedWatch>();

  constructor(private readonly looks: Looks) {}

  /** `watches` are all, with this one. */
  add(watch: WatchFolderConfig, seen: SeenFiles, watches: readonly WatchFolderConfig[]): void {
    const { id, watchPath } = watch;
    // In a folder to which its own results come, nobody could tell them from documents.
    const files = wayBack(watch, watches, this.looks).then((way) => (way ? [] : this.looks.documents(watchPath)));
    files.catch(() => undefined);
    this.#ended.set(id, { folder: resolve(watchPath), seen, files });
  }

  /** Files that a run has are no longer awaited. */
  take(id: string, files: readonly string[]): void {
    this.#ended.get(id)?.seen.take(files);
  }

  forget(id: string): void {
    this.#ended.delete(id);
  }

  /** The files that count as seen when a watch begins again; null when it has none to go on with. */
  async seenAgain({ id, watchPath }: WatchFolderConfig): Promise<string[] | null> {
    const ended = this.#ended.get(id);
    if (!ended?.seen.wasListed || ended.folder !== resolve(watchPath)) return null;
    try {
      const [before, now] = await inTime(Promise.all([ended.files, this.looks.documents(watchPath)]), PATIENCE_MS);
      const awaited = new Set(ended.seen.unseen(before));
      return now.filter((file) => !awaited.has(file));
    } catch {
      return null;
    }
  }
}
