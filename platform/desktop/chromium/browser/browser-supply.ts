import type { WindowShape } from '../../index';
import { BrowserProcess } from './browser-process';

/** Starts a browser for each window; `prepare` starts the first one before its window is opened. */
export class BrowserSupply {
  #ahead: { readonly browser: Promise<BrowserProcess>; readonly giveUp: AbortController } | null = null;

  constructor(
    /** Settles when a browser can be started. */
    private readonly ready: () => Promise<void>,
    /** Folder that no other browser uses. */
    private readonly profile: () => string,
    private readonly name: () => string,
    private readonly flags: () => string[],
  ) {}

  prepare(shape: WindowShape): void {
    const giveUp = new AbortController();
    const ahead = { browser: this.#start(shape, giveUp.signal), giveUp };
    this.#ahead = ahead;
    const forget = (): void => {
      if (this.#ahead === ahead) this.#ahead = null;
    };
    // The window then starts a browser of its own, and tells the person if that fails too.
    ahead.browser.then(({ exited }) => exited).then(forget, forget);
  }

  take(shape: WindowShape, cancelled: AbortSignal): Promise<BrowserProcess> {
    const ahead = this.#ahead;
    if (!ahead) return this.#start(shape, cancelled);
    this.#ahead = null;
    cancelled.addEventListener('abort', () => ahead.giveUp.abort());
    return ahead.browser;
  }

  /** Ends a browser whose window never came. */
  async end(): Promise<void> {
    const ahead = this.#ahead;
    ahead?.giveUp.abort();
    await ahead?.browser.then(
      (browser) => browser.end(),
      () => undefined,
    );
  }

  async #start({ title, width, height }: WindowShape, cancelled: AbortSignal): Promise<BrowserProcess> {
    await this.ready();
    const flags = [...this.flags(), `--window-size=${width},${height}`, `--app=${emptyPage(this.name(), title)}`];
    return BrowserProcess.start({ profile: this.profile(), flags, cancelled });
  }
}

/**
 * A data address, since Chromium would open a normal browser window for others. The page replaces the title later. On
 * Wayland, Chromium names the window after what stands before the question mark, here an empty element.
 */
const emptyPage = (name: string, title: string): string => `data:text/html,<${name}?><title>${title}</title>`;

/** By this name the desktop finds the entry that belongs to the window on Wayland, where flags can't set another. */
export const waylandName = (name: string): string => `chrome-_text_html,_${name}-Default`;
