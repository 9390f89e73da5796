import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import * as z from 'zod';
import { writeFileAtomicAsync } from '../tools/atomic-file';
import { isNear } from '../folder-looks';
import type { Entry, Looks } from '../folder-looks';
import { logger } from '../tools/logger';
import { isWithin } from './path-guard';
import { readJson } from '../tools/read-json';
import { redactedMessage } from '../secrets/redact';

/** What the system would say of it. */
export const DRIVE_MISSING = 'ENODEV';

/**
 * Remembers at which folders drives begin: shares in the network, sticks, encrypted folders. While such a drive is
 * missing, an ordinary folder on another disk has its name, mostly an empty one. Nobody would look for results there.
 */
export class Drives {
  /** These fail for a folder whose drive is missing. */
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
        await this.#expectDrive(path, found);
        return found;
      },
      documents: (folder) => this.#onItsDrive(folder, plain.documents),
      countFiles: (folder) => this.#onItsDrive(folder, plain.countFiles),
    };
  }

  /** Called when somebody has picked a folder: it is meant as it is now, whatever drive was there before. */
  async accept(folder: string): Promise<void> {
    const { missing } = await this.#disksAt(folder).catch(() => ({ missing: [] }));
    for (const drive of missing) this.#known.delete(drive);
    if (missing.length > 0) await this.#store();
  }

  async #expectDrive(path: string, found: Entry | null): Promise<void> {
    // The folder that a missing drive leaves behind is another one. A run asks for each of its results.
    if (found && (found.kind !== 'folder' || this.#present.get(path) === found.identity)) return;
    if (!found && (this.#known.size === 0 || isNear(path))) return;
    const { start, missing } = await this.#disksAt(path);
    if (missing.length > 0)
      throw Object.assign(new Error('The drive of the folder is missing'), { code: DRIVE_MISSING });
    if (!found) return;
    this.#present.set(path, found.identity);
    // The disk of the data folder is there whenever this runs, also under another name on another machine.
    if (this.#known.has(start) || isWithin(this.dataFolder, start)) return;
    this.#known.add(start);
    await this.#store();
  }

  /** Asks before and after the look, since the drive may come or go meanwhile. */
  async #onItsDrive<T>(folder: string, look: (folder: string) => Promise<T>): Promise<T> {
    await this.looks.entry(folder);
    const found = await look(folder);
    await this.looks.entry(folder);
    return found;
  }

  /** Where the disk of a path begins, and the drives on which the path was and is no longer. */
  async #disksAt(path: string): Promise<{ start: string; missing: string[] }> {
    const { folder, start } = await this.plain.disk(path);
    const missing = [...this.#known].filter(
      (drive) => drive !== start && isWithin(folder, drive) && isWithin(drive, start),
    );
    return { start, missing };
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
