import { resolve } from 'node:path';
import type { WatchFolderConfig } from '@orvend/bridge-contract';
import * as z from 'zod';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import { SeenFiles } from './seen-files';
import type { StoredSeen } from './seen-files';
import { readWatch } from './watch-records';

/** Reads the seen files of a stored watch. There can be very many, so each gets only a quick check. */
const SEEN = z.object({
  seenFiles: z.array(z.unknown()).transform((files) => files.filter(isText)),
  seenInDoubt: z.boolean().optional().catch(undefined),
}) satisfies z.ZodType<StoredSeen>;

/** Where the settings store keeps the watches. */
export interface WatchSettings {
  get(key: 'watchFolders'): unknown[];
  set(key: 'watchFolders', value: unknown): Promise<void>;
}

/** The stored watches, in the order in which they were added. Only this class writes them. */
export class WatchList {
  /** The seen files by the watch's id; they count only for the folder in which they were seen. */
  readonly #seen = new Map<string, { folder: string; files: SeenFiles }>();

  constructor(private readonly settings: WatchSettings) {}

  all(): WatchFolderConfig[] {
    return this.#entries().flatMap((entry) => readWatch(entry) ?? []);
  }

  find(id: string): WatchFolderConfig | undefined {
    return this.all().find((watch) => watch.id === id);
  }

  /** Keeps the seen files when the watch still has the same folder. `known` are those of another folder or a new watch. */
  save(watch: WatchFolderConfig, known: readonly string[] | null = null): Promise<void> {
    const before = this.find(watch.id);
    const isSame = before && folderOf(before) === folderOf(watch);
    const seen = isSame ? this.seenBy(before).toStore() : known && { seenFiles: known };
    const entry = { ...watch, seenFiles: undefined, seenInDoubt: undefined, ...seen };
    return before ? this.#change(watch.id, entry) : this.#store([...this.#entries(), entry]);
  }

  setEnabled(id: string, enabled: boolean): Promise<void> {
    return this.#change(id, { enabled });
  }

  remove(id: string): Promise<void> {
    this.#seen.delete(id);
    return this.#store(this.#entries().filter((entry) => readWatch(entry)?.id !== id));
  }

  /** Answers the same object as long as the watch keeps its folder. */
  seenBy(watch: WatchFolderConfig): SeenFiles {
    const folder = folderOf(watch);
    const known = this.#seen.get(watch.id);
    if (known?.folder === folder) return known.files;
    const stored = this.#entries().find((entry) => {
      const other = readWatch(entry);
      return other?.id === watch.id && folderOf(other) === folder;
    });
    const files = new SeenFiles(SEEN.safeParse(stored).data ?? null, (seen) => {
      // The watch has got another folder since, so these files aren't stored.
      if (this.#seen.get(watch.id)?.files !== files) return;
      this.#change(watch.id, { ...seen }).catch((error: unknown) => {
        // The files are still known in memory, and the next save writes them.
        logger.error('Failed to save the files seen by a watch', {
          configId: watch.id,
          error: redactedMessage(error),
        });
      });
    });
    this.#seen.set(watch.id, { folder, files });
    return files;
  }

  #entries(): unknown[] {
    return this.settings.get('watchFolders');
  }

  #change(id: string, changes: Readonly<Record<string, unknown>>): Promise<void> {
    const withId = z.looseObject({ id: z.literal(id) });
    return this.#store(
      this.#entries().map((entry) => {
        const { data: stored } = withId.safeParse(entry);
        return stored ? { ...stored, ...changes } : entry;
      }),
    );
  }

  #store(entries: unknown[]): Promise<void> {
    return this.settings.set('watchFolders', entries);
  }
}

const folderOf = ({ watchPath }: WatchFolderConfig): string => resolve(watchPath);

function isText(value: unknown): value is string {
  return typeof value === 'string';
}
