import { execFileSync } from 'node:child_process';
import { statfsSync } from 'node:fs';
import type { Disturbance } from './computer';

/** A separate disk in memory that can be made full. Only root can create one. */
export class SmallDisk {
  constructor(private readonly folder: string) {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'mode=700', 'tmpfs', folder]);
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

const ROOMY = 4 * 2 ** 30;
const LEFT = 2 ** 20;
