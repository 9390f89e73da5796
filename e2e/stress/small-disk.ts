import { execFileSync } from 'node:child_process';
import { statfsSync } from 'node:fs';
import type { Disturbance } from './computer';

/** A disk of its own in memory, which can be full. Only the system's administrator may make one. */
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
      // It can't be made smaller than what it holds, and somebody may have written meanwhile.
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
