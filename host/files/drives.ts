import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as z from 'zod';
import { writeFileAtomicAsync } from '../tools/atomic-file';
import type { Entry, Looks } from '../folder-looks';
import { logger } from '../tools/logger';
import { isWithin } from './path-guard';
import { readJson } from '../tools/read-json';
import { redactedMessage } from '../secrets/redact';

/**
 * Remembers at which folders drives begin: shares in the network, sticks, encrypted folders. While such a drive is
 * missing, an ordinary folder on another disk has its name, mostly an empty one. Nobody would look for results there.
 */
export class Drives {
  /** To these, a folder is missing as long as its drive is. */
  readonly looks: Looks;
  readonly #file: string;
  readonly #known: Set<string>;
  /** The folders that were found on their drives, with their identities. */
  readonly #present = new Map<string, string>();

  constructor(
    private readonly dataFolder: string,
    private readonly plain: Looks,
  ) {
    this.#file = join(dataFolder, 'drives.json');
    this.#known = new Set(storedIn(this.#file));
    this.looks = {
      ...plain,
      entry: async (path) => {
        const found = await plain.entry(path);
        return found?.kind === 'folder' && !(await this.#hold(path, found)) ? null : found;
      },
      documents: (folder) => this.#onItsDrive(folder, plain.documents),
      countFiles: (folder) => this.#onItsDrive(folder, plain.countFiles),
    };
  }

  /** Called when somebody has picked a folder: it is meant as it is now, whatever drive was there before. */
  async accept(folder: string): Promise<void> {
    const missing = (await this.#missingAt(folder)) ?? [];
    for (const drive of missing) this.#known.delete(drive);
    if (missing.length > 0) await this.#store();
  }

  async #hold(folder: string, { identity }: Entry): Promise<boolean> {
    // The folder that a missing drive leaves behind is another one. A run asks for each of its results.
    if (this.#present.get(folder) === identity) return true;
    const missing = await this.#missingAt(folder);
    if (missing?.length === 0) this.#present.set(folder, identity);
    return !missing?.length;
  }

  /** Asks before and after the look, since the drive may come or go meanwhile. */
  async #onItsDrive<T>(folder: string, look: (folder: string) => Promise<T>): Promise<T> {
    const before = await this.looks.entry(folder);
    const found = await look(folder);
    if (before && (await this.looks.entry(folder))) return found;
    throw new Error('The drive of the folder is missing');
  }

  /**
   * The drives on which the folder was and is no longer. Remembers the one on which it is now. Null when the folder can't
   * be looked at: whoever asked for it learns why from the next look.
   */
  async #missingAt(path: string): Promise<string[] | null> {
    const disk = await this.plain.disk(path).catch(() => null);
    if (!disk) return null;
    const { folder, start } = disk;
    const missing = [...this.#known].filter(
      (drive) => drive !== start && isWithin(folder, drive) && isWithin(drive, start),
    );
    // The disk of the data folder is there whenever this runs, also under another name on another machine.
    const isNew = !this.#known.has(start) && !isWithin(this.dataFolder, start);
    if (missing.length === 0 && isNew) {
      this.#known.add(start);
      await this.#store();
    }
    return missing;
  }

  async #store(): Promise<void> {
    try {
      await writeFileAtomicAsync(this.#file, JSON.stringify([...this.#known]), { backup: false });
    } catch (error) {
      logger.warn('Failed to note a drive', { error: redactedMessage(error) });
    }
  }
}

function storedIn(file: string): string[] {
  try {
    return readJson(readFileSync(file, 'utf8'), z.array(z.string())) ?? [];
  } catch {
    return []; // no drive was seen yet
  }
}
