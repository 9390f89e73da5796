import type { ChildProcess } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { isRoot, rootFlags } from '../browser/browser-flags';
import { prepareProfile } from '../browser/browser-profile';
import { findChromium, launch, signalGroup } from './commands';
import type { SessionBus } from './session-bus';

/** Opens things with the programs that the person chose for them. */
export class SystemOpener {
  readonly #ownBrowsers: ChildProcess[] = [];

  constructor(
    private readonly bus: SessionBus,
    private readonly ownBrowserProfile: () => string,
  ) {}

  async address(address: string): Promise<void> {
    const chosen = process.env['BROWSER']?.split(':')[0];
    if (chosen) await launch(chosen, [address]);
    // As root the system's browser refuses to start.
    else if (isRoot()) await this.#openInOwnBrowser(address);
    else await launch('xdg-open', [address]);
  }

  async path(file: string): Promise<void> {
    await stat(file);
    try {
      await launch('xdg-open', [file]);
    } catch (error) {
      // A container has no other viewer, and there one is usually root.
      if (!isRoot()) throw error;
      await this.#openInOwnBrowser(pathToFileURL(file).href);
    }
  }

  /** Shows the file in its folder, selected where a file manager can do that. */
  async reveal(file: string): Promise<void> {
    const service = 'org.freedesktop.FileManager1';
    try {
      await this.bus.call({
        destination: service,
        path: '/org/freedesktop/FileManager1',
        interface: service,
        member: 'ShowItems',
        signature: 'ass',
        body: [[pathToFileURL(file).href], ''],
      });
    } catch {
      // No file manager offers this.
      await this.path(dirname(file));
    }
  }

  /** The person's own browser stays open; one that was started only for this application goes with it. */
  end(): void {
    for (const { pid, exitCode, signalCode } of this.#ownBrowsers) {
      if (pid && exitCode === null && signalCode === null) signalGroup(pid, 'SIGTERM');
    }
  }

  async #openInOwnBrowser(address: string): Promise<void> {
    const chromium = await findChromium();
    if (!chromium) throw new Error('No browser is installed');
    const profile = this.ownBrowserProfile();
    await prepareProfile(profile);
    const flags = [...rootFlags(), '--no-first-run', '--no-default-browser-check', '--password-store=basic'];
    this.#ownBrowsers.push(await launch(chromium, [...flags, `--user-data-dir=${profile}`, address]));
  }
}
