import type { ChildProcess } from 'node:child_process';
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { eventually } from './application';

/** A display of its own with a window manager, on which windows and the desktop's dialogs really open. */
export class Screen {
  private constructor(
    readonly env: { DISPLAY: string },
    private readonly helpers: readonly ChildProcess[],
  ) {}

  static async open(): Promise<Screen> {
    const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1440x900x24'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    const [number] = await once(display.stdout, 'data');
    const env = { DISPLAY: `:${String(number).trim()}` };
    const manager = spawn('openbox', { stdio: 'ignore', env: { ...process.env, ...env } });
    return new Screen(env, [manager, display]);
  }

  close(): void {
    for (const helper of this.helpers) helper.kill();
  }

  /** Types a path into the file dialog of this title, as people do who know where they want to go. */
  async pick(title: string, path: string): Promise<void> {
    await eventually(() => this.#activeWindow() === title, `the dialog “${title}”`);
    // The list of files is read after the window shows.
    await wait(300);
    this.#hands('type', '--delay', '5', path);
    await wait(300);
    this.#hands('key', 'Return');
    await eventually(() => this.#activeWindow() !== title, `the end of the dialog “${title}”`);
  }

  #activeWindow(): string {
    try {
      return this.#hands('getactivewindow', 'getwindowname');
    } catch {
      return ''; // Between two windows there is none.
    }
  }

  #hands(...args: string[]): string {
    const env = { ...process.env, ...this.env };
    return execFileSync('xdotool', args, { encoding: 'utf8', stdio: 'pipe', env }).trim();
  }
}
