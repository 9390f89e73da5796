import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmdirSync, statfsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Disturbance } from './computer';

/** A separate disk in memory that can be made full. Only root can create one. */
export class SmallDisk {
  constructor(private readonly folder: string) {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'mode=700', 'tmpfs', folder], { stdio: 'pipe' });
  }

  readonly full: Disturbance = () => {
    this.#fill();
    return Promise.resolve(() => {
      this.#resize(ROOMY);
      return Promise.resolve();
    });
  };

  remove(): void {
    execFileSync('umount', ['--lazy', this.folder]);
  }

  #fill(attempts = 20): void {
    const { blocks, bfree, bsize } = statfsSync(this.folder);
    try {
      this.#resize((blocks - bfree) * bsize + LEFT);
    } catch (error) {
      // The disk can't be smaller than its content, which may have grown since it was measured.
      if (attempts === 0) throw error;
      this.#fill(attempts - 1);
    }
  }

  #resize(bytes: number): void {
    execFileSync('mount', ['-o', `remount,size=${bytes}`, this.folder]);
  }
}

/** Not in every container, even for root. */
export function canMakeDisks(): boolean {
  const folder = mkdtempSync(join(tmpdir(), 'disk-'));
  try {
    new SmallDisk(folder).remove();
    return true;
  } catch {
    return false;
  } finally {
    rmdirSync(folder);
  }
}

const ROOMY = 4 * 2 ** 30;
const LEFT = 2 ** 20;
