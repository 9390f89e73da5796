import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { errorCode } from '../../host/tools/error-message';

/** Another program that writes files to the results folder, under the names that runs want to use. */
export class OtherProgram {
  readonly #written: string[] = [];
  #isAtWork = true;

  constructor(
    private readonly folder: string,
    private readonly names: readonly string[],
    private readonly pauseMs = 20,
  ) {}

  async work(): Promise<void> {
    while (this.#isAtWork) {
      const name = this.names[Math.floor(Math.random() * this.names.length)] ?? '';
      const number = 1 + Math.floor(Math.random() * 3);
      const path = join(this.folder, number > 1 ? name.replace(/(\.\w+)$/, ` (${number})$1`) : name);
      try {
        writeFileSync(path, `Mine: ${path}`, { flag: 'wx' });
        this.#written.push(path);
      } catch (error) {
        // A run may have taken the name first. If the disk is full, an empty file is left and has to be deleted.
        if (errorCode(error) === 'ENOSPC') rmSync(path, { force: true });
      }
      await wait(this.pauseMs);
    }
  }

  /** Stops writing, checks that no run has replaced a file, and returns all of them. */
  end(): string[] {
    this.#isAtWork = false;
    for (const path of this.#written) {
      if (readFileSync(path, 'utf8') !== `Mine: ${path}`) throw new Error(`A run has replaced ${path}`);
    }
    return this.#written;
  }
}
