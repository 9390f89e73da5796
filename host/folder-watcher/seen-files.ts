import { logger } from '../logger';
import { redactedMessage } from '../redact';
import type { SettingsStore } from '../settings-store';
import { isRecord, isText } from '../shapes';

/**
 * The baseline of each watch, kept with its record in the settings, and the files that are on their way into it. A
 * file is handed out once; it is offered again unless it was added to the baseline before it was released.
 */
export class SeenFiles {
  /** Under examination, or handed to the page but not yet in the baseline. */
  readonly #claimed = new Map<string, Set<string>>();
  /** Found at launch; only the catch-up offers them. */
  readonly #leftToCatchup = new Map<string, ReadonlySet<string>>();

  /** Stored lists as sets: with tens of thousands of files, making one takes a while. */
  readonly #sets = new WeakMap<unknown[], ReadonlySet<string>>();

  constructor(private readonly settings: Pick<SettingsStore, 'get' | 'set'>) {}

  /** Null before a folder was listed for the first time. */
  baseline(id: string): ReadonlySet<string> | null {
    const record = this.#stored().find((entry) => isRecord(entry) && entry['id'] === id);
    const files = isRecord(record) ? record['seenFiles'] : null;
    if (!Array.isArray(files)) return null;
    const seen = this.#sets.get(files) ?? new Set(files.filter(isText));
    this.#sets.set(files, seen);
    return seen;
  }

  /** Takes the new ones among the files of a folder; until they are released, nobody else gets them. */
  claimNew(id: string, files: readonly string[], atCatchup: boolean): string[] {
    const seen = this.baseline(id);
    const waiting = atCatchup ? undefined : this.#leftToCatchup.get(id);
    const claimed = this.#claimed.get(id) ?? new Set();
    this.#claimed.set(id, claimed);
    const fresh = files.filter((file) => !seen?.has(file) && !claimed.has(file) && !waiting?.has(file));
    for (const file of fresh) claimed.add(file);
    return fresh;
  }

  release(id: string, files: readonly string[]): void {
    for (const file of files) this.#claimed.get(id)?.delete(file);
  }

  leaveToCatchup(id: string, files: readonly string[]): void {
    const seen = this.baseline(id);
    this.#leftToCatchup.set(id, new Set(files.filter((file) => !seen?.has(file))));
  }

  endCatchup(id: string): void {
    this.#leftToCatchup.delete(id);
  }

  /** Writes only what changed: each write is one of the whole settings file. */
  update(id: string, added: readonly string[], gone: ReadonlySet<string> = new Set()): void {
    const before = this.baseline(id);
    if (before && added.length === 0 && gone.size === 0) return;
    const seen = new Set(before);
    for (const file of gone) seen.delete(file);
    for (const file of added) seen.add(file);
    const seenFiles = [...seen];
    this.#sets.set(seenFiles, seen);
    const records = this.#stored().map((entry) =>
      isRecord(entry) && entry['id'] === id ? { ...entry, seenFiles } : entry,
    );
    this.settings.set('watchFolders', records).catch((error: unknown) => {
      // It stays in memory and goes into the file with the next save.
      logger.error('Failed to save the files seen by a watch', { configId: id, error: redactedMessage(error) });
    });
  }

  #stored(): unknown[] {
    const records = this.settings.get('watchFolders');
    return Array.isArray(records) ? records : [];
  }
}
