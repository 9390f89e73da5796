import { watch } from 'node:fs';
import type { FSWatcher } from 'node:fs';

/** Calls back each time that a folder has been quiet for a while after a change of its entries. */
export class FolderSubscription {
  readonly #watcher: FSWatcher;
  #timer: NodeJS.Timeout | null = null;

  /** Throws when the folder can't be watched. */
  constructor(
    folder: string,
    private readonly quietMs: () => number,
    private readonly onQuiet: () => void,
    onError: (error: Error) => void,
  ) {
    this.#watcher = watch(folder, { persistent: false }, () => this.nudge());
    this.#watcher.on('error', onError);
  }

  /** As if something had changed just now. */
  nudge(): void {
    if (this.#timer) clearTimeout(this.#timer);
    this.#timer = setTimeout(this.onQuiet, this.quietMs()).unref();
  }

  close(): void {
    if (this.#timer) clearTimeout(this.#timer);
    this.#timer = null;
    this.#watcher.close();
  }
}
