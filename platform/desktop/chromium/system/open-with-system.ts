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
    // The system's browser refuses to start as root, but Chromium can be started with flags that allow it.
    else if (isRoot()) await this.#openInOwnBrowser(address);
    else await launch('xdg-open', [address]);
  }

  async path(file: string): Promise<void> {
    await stat(file);
    try {
      await launch('xdg-open', [file]);
    } catch (error) {
      // In a container, where the user is usually root, Chromium may be the only program that shows files.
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
      // This desktop has no file manager with that function.
      await this.path(dirname(file));
    }
  }

  /** Ends the browsers that were started only for this application; the person's own browser stays open. */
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
