import { mkdir, mkdtemp, readdir, rm, unlink, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { unwrittenWork } from '../files/file-failures';
import type { Looks } from '../folder-looks';
import { inSlices } from '../tools/in-slices';
import { logger } from '../tools/logger';
import type { PathGuard } from '../files/path-guard';
import { redactedMessage } from '../secrets/redact';

const FILES_REMOVED_AT_ONCE = 256;

/**
 * Manages the runs' temporary folders, which hold copies of people's documents. Each one has a note in the data folder,
 * so that the next launch can remove those left by a crash, and none that belongs to another application.
 */
export class RunFolders {
  readonly #notes: string;
  #notesFolder: Promise<unknown> | undefined;
  /** The folders of an earlier launch; read before this launch writes notes of its own. */
  readonly #leftBehind: Promise<string[]>;

  constructor(
    dataFolder: string,
    private readonly guard: Pick<PathGuard, 'openTempRoot' | 'isTempSubdir'>,
    private readonly looks: Pick<Looks, 'tree'>,
  ) {
    this.#notes = join(dataFolder, 'run-folders');
    this.#leftBehind = readdir(this.#notes).catch(() => []);
  }

  async create(): Promise<string> {
    await this.#leftBehind;
    const making = this.guard.openTempRoot().then((root) => mkdtemp(join(root, 'run-')));
    const folder = await making.catch((error: unknown) => {
      throw unwrittenWork('There is no folder for temporary files', error);
    });
    // Not awaited, since a run makes a folder for each document and step and should not wait for notes.
    void this.#note(folder);
    return folder;
  }

  /** Never fails. `folder` may also be a folder inside a run's folder. */
  async remove(folder: string): Promise<void> {
    if (!(await this.guard.isTempSubdir(folder))) {
      logger.warn('Refused to clean up outside the temp root');
      return;
    }
    try {
      await this.#removeWhole(folder);
      await rm(this.#noteOf(folder), { force: true });
    } catch (error) {
      logger.warn('Failed to clean up temp dir', { error: redactedMessage(error) });
    }
  }

  async removeLeftBehind(): Promise<void> {
    const names = await this.#leftBehind;
    if (names.length === 0) return;
    const root = await this.guard.openTempRoot();
    for (const name of names) await this.remove(join(root, name));
    logger.info('Removed the temp dirs of an earlier launch', { count: names.length });
  }

  async #note(folder: string): Promise<void> {
    try {
      this.#notesFolder ??= mkdir(this.#notes, { recursive: true });
      await this.#notesFolder;
      await writeFile(this.#noteOf(folder), '');
    } catch (error) {
      // The run works without the note; only after a crash, its folder stays until the system deletes temporary files.
      logger.warn('Failed to note a temp dir', { error: redactedMessage(error) });
    }
  }

  #noteOf(folder: string): string {
    return join(this.#notes, basename(folder));
  }

  /** Removes the files in small groups first: tens of thousands at once would hold up every other request. */
  async #removeWhole(folder: string): Promise<void> {
    const tree = await this.looks.tree(folder).catch(() => []);
    for await (const files of inSlices(tree, FILES_REMOVED_AT_ONCE)) {
      // A file that can't be removed makes the `rm` below fail, which is reported.
      await Promise.allSettled(files.map((file) => unlink(join(folder, file))));
    }
    await rm(folder, { recursive: true, force: true });
  }
}
