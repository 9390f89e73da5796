import type { ChildProcess } from 'node:child_process';
import { execFileSync, spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { once } from 'node:events';
import { processesWhere, untilAtRest } from '../../scripts/processes.mjs';
import { eventually } from './application';

/** A virtual display with a window manager, on which the application's windows and the system's dialogs open. */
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

  /** Types a path into the file dialog with this title and confirms it. */
  async pick(title: string, path: string): Promise<void> {
    await eventually(() => this.#activeWindow() === title, `the dialog “${title}”`);
    const dialog = await eventually(() => this.#dialog(), `the program of the dialog “${title}”`);
    // The dialog reads its list of files after its window has appeared.
    await untilAtRest(dialog);
    this.#hands('type', '--delay', '5', path);
    await untilAtRest(dialog);
    // Newer dialogs complete what is typed, also once it is complete.
    this.#hands('key', '--delay', '20', 'shift+End', 'Delete', 'Return');
    // Its window may close long before it answers.
    await eventually(() => this.#dialog() !== dialog, `the answer of the dialog “${title}”`);
  }

  /** The process of the dialog on this display. */
  #dialog(): number | undefined {
    const isHere = (pid: number): boolean => {
      try {
        return readFileSync(`/proc/${pid}/environ`, 'utf8').includes(`DISPLAY=${this.env['DISPLAY']}\0`);
      } catch {
        return false; // It has just ended.
      }
    };
    return processesWhere(([command = '']) => /(^|\/)zenity$/.test(command)).find(isHere);
  }

  #activeWindow(): string {
    try {
      return this.#hands('getactivewindow', 'getwindowname');
    } catch {
      return ''; // No window is active while one closes and the next opens.
    }
  }

  #hands(...args: string[]): string {
    const env = { ...process.env, ...this.env };
    return execFileSync('xdotool', args, { encoding: 'utf8', stdio: 'pipe', env }).trim();
  }
}
