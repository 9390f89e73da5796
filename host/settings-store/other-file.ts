import { copyFileSync, linkSync, readFileSync, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { logger } from '../logger';
import { redactedMessage } from '../redact';

/** Beside the settings file. Only the last one is kept. */
const KEPT_AS = 'settings.other.json';

/**
 * Notices when somebody edits or replaces the settings file while the application runs. Behind a closed window it runs
 * on, so many don't know; the next save would replace their file without a word.
 */
export class OtherFile {
  #ours: readonly Uint8Array[] = [];
  /** Tells without reading it that the file is still the own one. */
  #stamp = '';

  constructor(
    private readonly path: string,
    private readonly onFound: () => void,
  ) {}

  /** Called with the content each time that the application has read or written the file. */
  knowOurs(content: readonly Uint8Array[]): void {
    this.#ours = content;
    this.#stamp = this.#stampOf();
  }

  /** Called before the file is replaced. */
  keep(): void {
    const found = this.#stampOf();
    if (found === '' || found === this.#stamp) return;
    const kept = join(dirname(this.path), KEPT_AS);
    try {
      // Some drives change a file's time by themselves, and backup programs may.
      if (Buffer.concat(this.#ours).equals(readFileSync(this.path))) return;
      rmSync(kept, { force: true });
      try {
        linkSync(this.path, kept);
      } catch {
        copyFileSync(this.path, kept);
      }
      logger.warn('The settings file was changed from outside; it is kept beside the own one', { file: KEPT_AS });
      this.onFound();
    } catch (error) {
      logger.warn('A settings file from outside could not be kept', { error: redactedMessage(error) });
    }
  }

  #stampOf(): string {
    const found = statSync(this.path, { throwIfNoEntry: false });
    return found ? `${found.size}:${found.mtimeMs}` : '';
  }
}
