import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { AppWindow, Desktop, WindowRules, WindowShape } from '@orvend/platform-desktop';
import { AnalyticsEventName, analytics } from '../analytics';
import { bridgeScript } from './bridge-script';
import { logger } from '../tools/logger';
import { openExternalSafely } from './open-external';
import { redact } from '../secrets/redact';
import { sinceLaunchMs } from '../tools/uptime';

export const RELOAD_WINDOW_MS = 60_000;
export const MAX_RELOADS_IN_WINDOW = 3;

/** The page may load and connect to nothing outside the application; this process makes all requests to servers. */
export const CONTENT_SECURITY_POLICY =
  "default-src 'self'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; " +
  "font-src 'self' data:; connect-src 'self'; object-src 'none'; base-uri 'self'; frame-ancestors 'none';";

const DEFAULT_BACKGROUND = '#ffffff';
const SHAPE: WindowShape = { title: 'Ostrel Orvend Wizard', width: 1440, height: 900 };

const FATAL_PAGE = `<!doctype html>
<html lang="en">
  <head><meta charset="utf-8"><title>Ostrel Orvend Wizard</title></head>
  <body style="max-width: 36rem; margin: 20vh auto; padding: 0 2rem; font: 1rem/1.6 system-ui, sans-serif; color: #1f2340">
    <h1 style="font-size: 1.5rem">The application repeatedly failed to load</h1>
    <p>Ostrel Orvend Wizard kept crashing while starting up, so automatic recovery has stopped. Please quit and reopen the app. If the problem persists, contact support with the application log.</p>
  </body>
</html>`;

/** Handles the page's requests and messages. */
export type PageTraffic = Pick<WindowRules, 'request' | 'message'>;

export interface WindowManagerOptions {
  platform: NodeJS.Platform;
  development: boolean;
  now(): number;
}

/** Owns the one main window: what it may show, what closing it means, and what happens when its page dies. */
export class WindowManager {
  readonly #desktop: Pick<Desktop, 'prepareWindow' | 'openWindow' | 'openAddress'>;
  readonly #startPage: string;
  readonly #icon: string;
  readonly #options: WindowManagerOptions;
  #window: AppWindow | null = null;
  #traffic: PageTraffic | null = null;
  #hideOnClose: (() => boolean) | null = null;
  #quitting = false;
  #pagesLost = 0;
  /** Wall-clock times of the reloads after crashes, oldest first; they outlive a window. */
  #reloads: number[] = [];

  constructor(
    desktop: Pick<Desktop, 'prepareWindow' | 'openWindow' | 'openAddress'>,
    codeFolder: string,
    options: Partial<WindowManagerOptions> = {},
  ) {
    this.#desktop = desktop;
    this.#startPage = join(codeFolder, '../apps/orvend-wizard/browser/index.html');
    this.#icon = join(codeFolder, 'assets/icon.png');
    this.#options = {
      platform: process.platform,
      development: process.env.NODE_ENV === 'development',
      now: Date.now,
      ...options,
    };
  }

  /** Where the built page lies. */
  get pageFolder(): string {
    return dirname(this.#startPage);
  }

  /** Must be called before the first window is created; later windows use the same handlers. */
  setTraffic(traffic: PageTraffic): void {
    this.#traffic = traffic;
  }

  setHideOnClose(predicate: () => boolean): void {
    this.#hideOnClose = predicate;
  }

  /** Called at quit: from then on, closing the window really closes it. */
  markQuitting(): void {
    this.#quitting = true;
  }

  /** Called early at launch, since the settings must be read before the page can open. */
  prepareMainWindow(): void {
    this.#desktop.prepareWindow(SHAPE);
  }

  /** Always creates a new window, so callers must first check `getMainWindow`. */
  createMainWindow({ backgroundColor = DEFAULT_BACKGROUND }: { backgroundColor?: string } = {}): AppWindow {
    const window: AppWindow = this.#desktop.openWindow(
      {
        ...SHAPE,
        icon: this.#icon,
        background: backgroundColor,
        insetButtons: this.#options.platform === 'darwin',
        devTools: this.#options.development,
        minWidth: 1024,
        minHeight: 680,
        startPage: this.#startPage,
        headers: { 'Content-Security-Policy': CONTENT_SECURITY_POLICY },
        bridge: bridgeScript(this.#options.platform),
      },
      this.#rules(() => window),
    );
    this.#window = window;
    return window;
  }

  hasWindows(): boolean {
    return this.#window !== null;
  }

  getMainWindow(): AppWindow | null {
    return this.#window;
  }

  /** Counts the pages that crashed or were closed, which tells callers whether the page that asked is still there. */
  get pagesLost(): number {
    return this.#pagesLost;
  }

  /** Puts the window in front of the person, making one when there is none. */
  showMainWindow(): void {
    const window = this.#window;
    if (!window || window.destroyed) {
      this.createMainWindow();
      return;
    }
    if (window.minimized) window.restore();
    window.show();
    window.focus();
  }

  /** Whether an address is that of the application's page; false for every other local file. */
  isOwnPage(address: string): boolean {
    if (!URL.canParse(address)) return false;
    const { protocol, host, pathname } = new URL(address);
    return protocol === 'file:' && host === '' && pathname === pathToFileURL(this.#startPage).pathname;
  }

  #rules(window: () => AppWindow): WindowRules {
    const once = (action: () => void): (() => void) => {
      let done = false;
      return () => {
        if (!done) action();
        done = true;
      };
    };
    return {
      firstPaint: once(() => {
        logger.info('Window ready-to-show', { sinceLaunchMs: sinceLaunchMs() });
        window().show();
      }),
      loaded: once(() => logger.info('Renderer did-finish-load', { sinceLaunchMs: sinceLaunchMs() })),
      closed: () => {
        this.#pagesLost++;
        if (this.#window === window()) this.#window = null;
      },
      mayNavigate: (address) => {
        if (this.isOwnPage(address)) return true;
        logger.warn('Blocked navigation', { url: redact(address) });
        return false;
      },
      popupRefused: (address) => void openExternalSafely(this.#desktop, address),
      mayClose: () => {
        if (this.#quitting || !this.#hideOnClose?.()) return true;
        window().hide();
        logger.info('Window hidden — running in background (tray mode)');
        return false;
      },
      pageGone: (reason, exitCode) => this.#recover(reason, exitCode),
      request: (from, kind, argument) =>
        this.#traffic?.request(from, kind, argument) ?? Promise.reject(new Error('The application is starting')),
      message: (from, kind, argument) => this.#traffic?.message(from, kind, argument),
    };
  }

  #recover(reason: string, exitCode: number): void {
    this.#pagesLost++;
    logger.error('Renderer process gone', { reason, exitCode });
    void analytics().track(AnalyticsEventName.RendererCrashed, { reason, exit_code: exitCode });
    const window = this.#window;
    if (reason === 'clean-exit' || !window || window.destroyed) return;
    const now = this.#options.now();
    if (shouldReload(this.#reloads, now)) {
      this.#reloads.push(now);
      window.reload();
      return;
    }
    logger.error('Renderer crashed repeatedly — showing error page instead of reloading');
    window.loadDocument(FATAL_PAGE);
  }
}

export function shouldReload(reloads: readonly number[], now: number): boolean {
  return reloads.filter((time) => now - time < RELOAD_WINDOW_MS).length < MAX_RELOADS_IN_WINDOW;
}
