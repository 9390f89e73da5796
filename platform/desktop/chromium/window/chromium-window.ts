import { constants } from 'node:os';
import { oneAfterAnother } from '@orvend/platform-tools';
import type { AppWindow, WindowOptions, WindowRules } from '../../index';
import type { BrowserExit, BrowserProcess } from '../browser/browser-process';
import type { PageEvents } from './live-page';
import { LivePage } from './live-page';
import { PAGE_ORIGIN, PageFiles, isOwn } from './page-files';

/** How often a minimised window asks to come back before it gives up, and how long it waits for that each time. */
const MOST_RETURNS = 60;
const RETURN_MS = 250;

export interface WindowSetup {
  readonly isOnX: boolean;
  startBrowser(cancelled: AbortSignal): Promise<BrowserProcess>;
  /** Called after the host has been told that the window has closed. */
  ended(): void;
  /** Called when no window could be opened, with a text for the person. */
  failed(problem: string): void;
  /** Asks the person whether to close a window whose page hangs; the signal takes the question back. */
  mayEndHanging(answered: AbortSignal): Promise<boolean>;
}

/** One application window. Its browser starts at once; what is asked of it before that waits, in order. */
export class ChromiumWindow implements AppWindow {
  readonly #files: PageFiles;
  readonly #ended = new AbortController();
  /** The page, which may not have loaded its address yet. */
  #opened: Promise<LivePage> | null = null;
  #page: Promise<LivePage>;
  readonly #inTurn = oneAfterAnother();
  /** The page's address as the host knows it, which the host checks at every request. */
  #address: string;
  /** The last one inside the application's own page, to which `reload` leads back. */
  #ownAddress = `${PAGE_ORIGIN}/`;
  #destroyed = false;
  /** True once nothing can keep the window open. */
  #closing = false;
  #browserEnded = false;
  #minimized = false;
  #focused = false;
  #refusedSize = '';
  #return: NodeJS.Timeout | undefined;

  constructor(
    private readonly options: WindowOptions,
    private readonly rules: WindowRules,
    private readonly setup: WindowSetup,
  ) {
    this.#files = new PageFiles(options);
    this.#address = this.#files.localAddress(this.#ownAddress);
    this.#page = this.#open(this.#ownAddress);
  }

  get address(): string {
    return this.#address;
  }

  get destroyed(): boolean {
    return this.#destroyed;
  }

  get minimized(): boolean {
    return this.#minimized;
  }

  get focused(): boolean {
    return this.#focused && !this.#minimized;
  }

  show(): void {
    const wasHidden = this.#minimized;
    this.#minimized = false;
    this.#comeBack(wasHidden, MOST_RETURNS);
  }

  /** Minimises the window, which can't be hidden completely here: it stays in the task bar. */
  hide(): void {
    this.#minimized = true;
    this.#command((page) => page.setWindowBounds({ windowState: 'minimized' }));
  }

  restore(): void {
    this.show();
  }

  focus(): void {
    this.#command((page) => page.bringToFront());
  }

  close(): void {
    this.#command((page) => page.close());
  }

  reload(): void {
    this.#load(this.#ownAddress);
  }

  loadDocument(html: string): void {
    this.#load(`data:text/html;charset=utf-8,${encodeURIComponent(html)}`);
  }

  async push(kind: string, payload: unknown): Promise<boolean> {
    if (this.#closing || this.#destroyed) return false;
    const page = await this.#page.catch(() => null);
    return (await page?.push(kind, payload)) ?? false;
  }

  /** Closes the window without asking; settles when all processes of its browser have ended. */
  async end(): Promise<void> {
    this.#closing = true;
    this.#ended.abort();
    const page = await this.#opened?.catch(() => null);
    await page?.end();
    this.#closed();
  }

  /** Tries again, since GNOME ignores it while its list of notifications is open, where one may just have been clicked. */
  #comeBack(isHidden: boolean, returns: number): void {
    clearTimeout(this.#return);
    this.#command(async (page) => {
      // The page reports a little late that the person has minimised the window, so the window itself is asked.
      if (!isHidden && (await page.windowBounds()).state !== 'minimized') return;
      // Under X that is enough, and "normal" would make a maximised window smaller that is already on its way back.
      if (!this.setup.isOnX) await page.setWindowBounds({ windowState: 'normal' });
      await page.bringToFront();
      if (returns === 0) return;
      this.#return = setTimeout(() => {
        if (!this.#minimized) this.#comeBack(false, returns - 1);
      }, RETURN_MS);
    });
  }

  #load(address: string): void {
    if (this.#destroyed) return;
    if (this.#browserEnded) this.#page = this.#open(address);
    else this.#command((page) => page.navigate(address));
  }

  /** Shows the address in a new browser. Whoever waits for the page learns of a failure; the person does too. */
  #open(address: string): Promise<LivePage> {
    this.#browserEnded = false;
    const browser = this.setup.startBrowser(this.#ended.signal);
    this.#opened = LivePage.open(browser, this.options, this.#files, this.#events());
    const arrived = this.#opened.then(async (page) => {
      void page.exited.then((exit) => this.#afterBrowser(exit));
      if (this.#minimized) await page.setWindowBounds({ windowState: 'minimized' });
      await page.navigate(address);
      return page;
    });
    arrived.catch((error: unknown) => {
      if (this.#closing) return;
      this.setup.failed(error instanceof Error ? error.message : String(error));
      this.#closed();
    });
    return arrived;
  }

  #events(): PageEvents {
    const { rules } = this;
    return {
      firstPaint: () => rules.firstPaint(),
      loaded: () => rules.loaded(),
      arrived: (address) => {
        this.#address = this.#files.localAddress(address);
        if (isOwn(address)) this.#ownAddress = address;
      },
      focusChanged: (focused) => {
        this.#focused = focused;
      },
      visibilityChanged: (visible) => {
        this.#minimized = !visible;
      },
      resized: () => this.#command((page) => this.#keepMinimumSize(page)),
      mayNavigate: (address) => rules.mayNavigate(address),
      mayClose: () => {
        this.#closing ||= rules.mayClose();
        return this.#closing;
      },
      popupRefused: (address) => rules.popupRefused(address),
      crashed: (reason, exitCode) => rules.pageGone(reason, exitCode),
      closed: () => void this.end(),
      hangs: (answered) => this.#offerToClose(answered),
      // A closing window leaves requests unanswered: their failures mustn't look like failures of the page's work.
      request: (kind, argument) =>
        rules.request(this, kind, argument).finally(() => (this.#closing ? new Promise(() => undefined) : undefined)),
      message: (kind, argument) => rules.message(this, kind, argument),
    };
  }

  /** Asks by itself, since a hanging page can't pass on that the person tries to close its window. */
  async #offerToClose(answered: AbortSignal): Promise<void> {
    // The question also ends when the application quits.
    const settled = AbortSignal.any([answered, this.#ended.signal]);
    if (!(await this.setup.mayEndHanging(settled)) || settled.aborted) return;
    this.#closing ||= this.rules.mayClose();
    if (this.#closing) void this.end();
    // The host keeps the window, so its page is ended, which makes the host load it again.
    else (await this.#page).crash();
  }

  /** Called when the browser has ended. If that was unexpected, the page is lost, and `reload` starts a new browser. */
  #afterBrowser({ code, signal }: BrowserExit): void {
    if (this.#closing) {
      void this.end();
      return;
    }
    this.#browserEnded = true;
    this.#focused = false;
    this.rules.pageGone(signal ? 'killed' : 'crashed', code ?? (signal ? constants.signals[signal] : 0));
  }

  #closed(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.rules.closed();
    this.setup.ended();
  }

  async #keepMinimumSize(page: LivePage): Promise<void> {
    const { width, height, state } = await page.windowBounds();
    const { minWidth, minHeight } = this.options;
    const size = `${width}x${height}`;
    const isTooSmall = state === 'normal' && (width < minWidth || height < minHeight);
    // The same size again, right after it was refused, means that the screen has no room for more.
    const isRepeated = size === this.#refusedSize;
    this.#refusedSize = isTooSmall ? size : '';
    if (!isTooSmall || isRepeated) return;
    await page.setWindowBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }

  #command(action: (page: LivePage) => Promise<void>): void {
    // Commands to a page that has ended meanwhile can fail, since its end is reported separately.
    this.#inTurn(async () => action(await this.#page)).catch(() => undefined);
  }
}
