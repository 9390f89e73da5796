/*
 * Shows a tray icon whose menu opens the window, pauses or resumes folder watching, and quits. The
 * menu is a snapshot: each pause notice from the watcher builds it again and hands it to the tray.
 * Between `create` and `destroy` one tray is held, and outside that time refreshing does nothing.
 */
import { join } from 'node:path';
import type { Desktop, Tray, TrayEntry } from '@orvend/platform-desktop';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';

interface FolderWatching {
  isPaused(): boolean;
  pauseAll(): void;
  resumeAll(): void;
  onPauseChanged(listener: () => void): void;
}

/** Keeps the application reachable while its window is hidden. */
export class TrayManager {
  readonly #icon: string;
  #tray: Tray | null = null;

  constructor(
    private readonly desktop: Pick<Desktop, 'createTray' | 'quit'>,
    private readonly windows: { showMainWindow(): void },
    private readonly watcher: FolderWatching,
    codeFolder: string,
    private readonly platform: NodeJS.Platform = process.platform,
  ) {
    this.#icon = join(codeFolder, 'assets/icon.png');
    // The page can resume watching too, and the menu has to show that.
    watcher.onPauseChanged(() => this.refreshMenu());
  }

  isActive(): boolean {
    return this.#tray !== null;
  }

  /**
   * Does nothing while there is a tray. A failure is logged and leaves `#tray` null, so the
   * application goes on and a later call can try again.
   */
  create(): void {
    if (this.#tray) return;
    try {
      this.#tray = this.desktop.createTray({
        icon: this.#icon,
        tooltip: 'Ostrel Orvend',
        menu: this.#menu(),
        onClick: () => {
          // On macOS a click opens the tray's menu instead.
          if (this.platform !== 'darwin') this.windows.showMainWindow();
        },
      });
      logger.info('Tray created');
    } catch (error) {
      logger.error('Failed to create tray', { error: redactedMessage(error) });
    }
  }

  destroy(): void {
    this.#tray?.destroy();
    this.#tray = null;
  }

  /**
   * Does nothing without a tray, because the watcher's notices, subscribed to in the constructor,
   * may come before `create` or after `destroy`.
   */
  refreshMenu(): void {
    this.#tray?.setMenu(this.#menu());
  }

  #menu(): TrayEntry[] {
    return [
      { label: 'Open Ostrel Orvend', choose: () => this.windows.showMainWindow() },
      'separator',
      {
        label: this.watcher.isPaused() ? 'Resume folder watching' : 'Pause folder watching',
        // Asks the watcher again at the click, so the choice follows its present state and not the
        // one the label was built from.
        choose: () => {
          if (this.watcher.isPaused()) this.watcher.resumeAll();
          else this.watcher.pauseAll();
        },
      },
      'separator',
      { label: 'Quit Ostrel Orvend', choose: () => this.desktop.quit() },
    ];
  }
}
