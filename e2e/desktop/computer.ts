import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

export type Release = '12' | '13';
export type DesktopKind = 'xfce' | 'gnome';

const PATIENCE_S = 600;

/** A Debian computer with a desktop and a person, made and operated by the program `machine`. */
export class Computer {
  private constructor(
    private readonly program: string,
    private readonly pictures: string,
  ) {}

  /** Makes the computer, which takes minutes, unless it is in the folder already; then turns it on. */
  static async start(maker: string, folder: string, kind: DesktopKind, release: Release, pictures: string) {
    run(maker, 'build', folder, kind, release);
    mkdirSync(pictures, { recursive: true });
    const computer = new Computer(join(folder, 'machine'), pictures);
    for (let attempt = 1; ; attempt++) {
      computer.do('start');
      await wait(2_000);
      // While others start too, one may come up without its network.
      if (computer.asks('as-root', 'getent hosts deb.debian.org')) return computer;
      computer.do('stop');
      if (attempt === 3) throw new Error('The computer has no network');
    }
  }

  /** Tries again, since a busy host shows the login screen too late. */
  login(...how: readonly string[]): void {
    if (!this.asks('login', ...how) && !this.asks('login', ...how)) this.do('login', ...how);
  }

  /** Runs a verb of `machine` and returns what it prints. */
  do(...verb: readonly string[]): string {
    return run(this.program, ...verb);
  }

  asks(...verb: readonly string[]): boolean {
    try {
      this.do(...verb);
      return true;
    } catch {
      return false;
    }
  }

  /** Waits for a command of the person's to succeed. */
  async until(question: string): Promise<void> {
    const end = Date.now() + PATIENCE_S * 1_000;
    while (!this.asks('as-user', question)) {
      if (Date.now() > end) throw new Error(`Waited in vain for: ${question}`);
      await wait(500);
    }
  }

  /** Waits for a window, and a moment longer, since it takes keys only then. */
  async window(title: string): Promise<void> {
    await this.until(`xdotool search --onlyvisible --name "${title}"`);
    await wait(2_000);
  }

  async chooseFolder(dialog: string, path: string): Promise<void> {
    const isOpen = (): boolean => this.asks('as-user', `xdotool search --onlyvisible --name "${dialog}"`);
    await this.window(dialog);
    // It may not take keys yet when it shows, and GNOME's newer one only goes to the folder at first.
    while (isOpen()) {
      this.type(path);
      await wait(2_000);
      if (isOpen()) this.do('key', 'Return');
      await wait(2_000);
    }
  }

  /** Presses something on the application's page with the mouse. */
  press(name: string, kind = 'button'): void {
    this.do('click', ...this.#find(kind, name));
  }

  see(text: string): void {
    this.#find('text', text);
  }

  type(...texts: string[]): void {
    texts.forEach((text, index) => {
      if (index > 0) this.do('key', 'Tab');
      this.do('type', text);
    });
    this.do('key', 'Return');
  }

  shot(stage: string): void {
    this.do('shot', join(this.pictures, `${stage}.png`));
  }

  #find(kind: string, name: string): string[] {
    return this.do('as-user', `cd ostrel-orvend && node e2e/desktop/where.mjs ${kind} '${name}'`).trim().split(' ');
  }
}

const run = (program: string, ...args: readonly string[]): string =>
  execFileSync(program, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'], maxBuffer: 64 * 1024 * 1024 });
