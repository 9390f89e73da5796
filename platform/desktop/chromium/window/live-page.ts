import { setTimeout as delay } from 'node:timers/promises';
import type { BrowserExit, BrowserProcess } from '../browser/browser-process';
import type { Fields } from '../browser/fields';
import type { ProtocolSession } from '../browser/protocol-pipe';
import type { WindowOptions } from '../../index';
import type { PageFiles } from './page-files';
import { PAGE_ORIGIN, isOwn } from './page-files';
import { watchForHangs } from './hang-watch';
import type { PageCalls } from './page-link';
import { DocumentLink, readMessage } from './page-link';
import { connectPage, guardPage } from './page-scripts';

const GUARD_WORLD = 'orvend-guard';
const CALL = { name: '__orvendCall' };
const GUARD_CALL = { name: '__orvendGuard', executionContextName: GUARD_WORLD };
const RECEIVER = '__orvendReceive';
/** The time in which a closing page can save something. That takes milliseconds, and a hanging page gets no more. */
const FAREWELL_MS = 1_000;
/** A question whether to leave belongs to a navigation if it comes this soon after; it usually takes milliseconds. */
const DEPARTURE_MS = 1_000;

/** Events of a page for the window that shows it. */
export interface PageEvents extends PageCalls {
  firstPaint(): void;
  loaded(): void;
  arrived(address: string): void;
  focusChanged(focused: boolean): void;
  visibilityChanged(visible: boolean): void;
  resized(): void;
  mayNavigate(address: string): boolean;
  mayClose(): boolean;
  popupRefused(address: string): void;
  crashed(reason: string, exitCode: number): void;
  /** Called when the page has not answered for long; the signal tells when it does after all. */
  hangs(answered: AbortSignal): Promise<void>;
  closed(): void;
}

/** The application's page in a browser of its own. Everything that it loads comes from `files`. */
export class LivePage {
  /** Aborted when the page has ended. */
  readonly #gone = new AbortController();
  #link: DocumentLink | null = null;
  #showsOwnPage = false;
  /** True while a navigation that the main process started is under way. */
  #navigating = false;
  /** The page's last navigation. A question whether to leave that follows at once is about this, not about closing. */
  #departure = { address: '', time: -Infinity };

  private constructor(
    private readonly browser: BrowserProcess,
    private readonly session: ProtocolSession,
    /** The id of the page, and also of its main frame. */
    private readonly target: string,
    private readonly files: PageFiles,
    private readonly events: PageEvents,
  ) {}

  static async open(
    starting: Promise<BrowserProcess>,
    options: WindowOptions,
    files: PageFiles,
    events: PageEvents,
  ): Promise<LivePage> {
    const browser = await starting;
    return browser.starting(LivePage.#attach(browser, options, files, events));
  }

  static async #attach(
    browser: BrowserProcess,
    options: WindowOptions,
    files: PageFiles,
    events: PageEvents,
  ): Promise<LivePage> {
    const target = await firstPage(browser.pipe);
    const attached = await browser.pipe.send('Target.attachToTarget', { targetId: target, flatten: true });
    const session = browser.pipe.session(attached.text('sessionId'));
    const page = new LivePage(browser, session, target, files, events);
    await page.#prepare(options);
    return page;
  }

  get exited(): Promise<BrowserExit> {
    return this.browser.exited;
  }

  /** Opens an address without asking the page whether it may be left. */
  async navigate(address: string): Promise<void> {
    this.#navigating = true;
    try {
      await this.session.send('Page.navigate', { url: address });
    } finally {
      this.#navigating = false;
    }
  }

  async windowBounds(): Promise<{ width: number; height: number; state: string }> {
    const window = await this.browser.pipe.send('Browser.getWindowForTarget', { targetId: this.target });
    const bounds = window.fields('bounds');
    return {
      width: bounds.number('width') ?? 0,
      height: bounds.number('height') ?? 0,
      state: bounds.text('windowState'),
    };
  }

  async setWindowBounds(bounds: { width: number; height: number } | { windowState: string }): Promise<void> {
    const window = await this.browser.pipe.send('Browser.getWindowForTarget', { targetId: this.target });
    await this.browser.pipe.send('Browser.setWindowBounds', { windowId: window.number('windowId'), bounds });
  }

  async bringToFront(): Promise<void> {
    await this.session.send('Page.bringToFront');
  }

  /** Closes the page as a person does who closes the window: the page is asked first. */
  async close(): Promise<void> {
    await this.session.send('Page.close');
  }

  async push(kind: string, payload: unknown): Promise<boolean> {
    return (await this.#link?.push(kind, payload)) ?? false;
  }

  /** Ends the page's process even if it hangs; the end is reported like that of any crash. */
  crash(): void {
    this.session.send('Page.crash').catch(ignoreGone);
  }

  async end(): Promise<void> {
    // Closes the page first, so that it can save something; a browser that is ended doesn't ask it.
    if (this.#link) {
      this.close().catch(ignoreGone);
      await delay(FAREWELL_MS, undefined, { ref: false, signal: this.#gone.signal }).catch(ignoreGone);
    }
    await this.browser.end();
  }

  async #prepare({ background, bridge, devTools }: WindowOptions): Promise<void> {
    const { pipe } = this.browser;
    this.#followBrowser();
    this.#followDocuments();
    this.#followNavigations();
    const connect = `(${connectPage.toString()})(${JSON.stringify({ origin: PAGE_ORIGIN, call: CALL.name, receiver: RECEIVER })}, ${bridge})`;
    const guard = `(${guardPage.toString()})(${JSON.stringify(GUARD_CALL.name)})`;
    // Sent without waiting for each answer, since the browser handles commands in order.
    await Promise.all([
      pipe.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      pipe.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      this.session.send('Page.enable'),
      this.session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      this.session.send('Runtime.enable'),
      this.session.send('Runtime.addBinding', CALL),
      this.session.send('Runtime.addBinding', GUARD_CALL),
      this.session.send('Page.addScriptToEvaluateOnNewDocument', { source: connect }),
      this.session.send('Page.addScriptToEvaluateOnNewDocument', { source: guard, worldName: GUARD_WORLD }),
      this.session.send('Emulation.setDefaultBackgroundColorOverride', { color: toColor(background) }),
    ]);
    // With developer tools, a person may pause the page on purpose, so hangs aren't watched.
    if (devTools) await pipe.send('Target.openDevTools', { targetId: this.target });
    else void this.#watchForHangs();
  }

  #watchForHangs(): Promise<void> {
    const askPage = (): Promise<unknown> => this.session.send('Runtime.evaluate', { expression: '0' });
    return watchForHangs(askPage, (answered) => this.events.hangs(answered), this.#gone.signal);
  }

  #followBrowser(): void {
    const { pipe } = this.browser;
    void this.exited.then(() => this.#gone.abort());
    pipe.on('Fetch.requestPaused', (event) => void this.#serve(event).catch(ignoreGone));
    pipe.on('Target.targetCreated', (event) => this.#refuseWindow(event.fields('targetInfo')));
    pipe.on('Target.targetDestroyed', (event) => {
      if (event.text('targetId') !== this.target) return;
      this.#gone.abort();
      this.events.closed();
    });
    pipe.on('Target.targetCrashed', (event) => {
      if (event.text('targetId') !== this.target) return;
      this.#link = null;
      this.events.crashed(crashReason(event.text('status')), event.number('errorCode') ?? 0);
    });
  }

  /** Connects each new document to the main process. Messages of other frames and script worlds are ignored. */
  #followDocuments(): void {
    const { session } = this;
    let context: number | null = null;
    /** The parts of an unfinished message. */
    let parts = '';
    session.on('Runtime.executionContextCreated', (event) => {
      const created = event.fields('context');
      const facts = created.fields('auxData');
      if (facts.text('frameId') !== this.target || !facts.flag('isDefault')) return;
      context = created.text('origin') === PAGE_ORIGIN ? created.number('id') : null;
      this.#link = null;
      parts = '';
      // Simulates a person's action, since Chromium closes a page without asking it when there was none.
      session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(ignoreGone);
    });
    session.on('Runtime.bindingCalled', (event) => {
      const payload = event.text('payload');
      if (event.text('name') === GUARD_CALL.name) this.#hearGuard(readMessage(payload));
      if (event.text('name') !== CALL.name || context === null || event.number('executionContextId') !== context)
        return;
      parts += payload.slice(1);
      if (payload.startsWith('+')) return;
      const message = readMessage(parts);
      parts = '';
      this.#hearPage(message, context);
    });
    session.on('Page.lifecycleEvent', (event) => {
      if (event.text('frameId') !== this.target || !this.#showsOwnPage) return;
      if (event.text('name') === 'firstPaint') this.events.firstPaint();
      if (event.text('name') !== 'load') return;
      this.events.loaded();
      // Makes "back" useless, since it would lead to the empty page with which the browser started.
      session.send('Page.resetNavigationHistory').catch(ignoreGone);
    });
    session.on('Page.frameResized', () => this.events.resized());
  }

  #followNavigations(): void {
    const { session } = this;
    session.on('Page.windowOpen', (event) => this.#refusePopup(event.text('url')));
    // The first event comes when the page navigates, the second when the person's keys or the browser's menus do.
    for (const departure of ['Page.frameRequestedNavigation', 'Page.frameStartedNavigating']) {
      session.on(departure, (event) => {
        if (event.text('frameId') !== this.target || event.text('navigationType').endsWith('ameDocument')) return;
        this.#departure = { address: event.text('url'), time: performance.now() };
      });
    }
    session.on('Page.frameNavigated', (event) => {
      const frame = event.fields('frame');
      if (frame.text('id') !== this.target) return;
      this.#departure.time = -Infinity;
      this.#showsOwnPage = isOwn(frame.text('url'));
      this.events.arrived(frame.text('url') + frame.text('urlFragment'));
    });
    session.on('Page.navigatedWithinDocument', (event) => {
      if (event.text('frameId') === this.target) this.events.arrived(event.text('url'));
    });
    session.on('Page.javascriptDialogOpening', (event) => {
      if (event.text('type') !== 'beforeunload') return;
      // At once: after some 0.4 s the browser's own question would show.
      session.send('Page.handleJavaScriptDialog', { accept: this.#mayLeave() }).catch(ignoreGone);
    });
  }

  #mayLeave(): boolean {
    if (this.#navigating) return true;
    const { address, time } = this.#departure;
    this.#departure.time = -Infinity;
    return performance.now() - time < DEPARTURE_MS ? this.#mayNavigate(address) : this.events.mayClose();
  }

  #mayNavigate(address: string): boolean {
    // The host hears of every attempt, but only the page's own folder can be loaded.
    return this.events.mayNavigate(this.files.localAddress(address)) && isOwn(address);
  }

  #refusePopup(address: string): void {
    this.events.popupRefused(this.files.localAddress(address));
  }

  async #serve(event: Fields): Promise<void> {
    const address = event.fields('request').text('url');
    const requestId = event.text('requestId');
    const isDocument = event.text('resourceType') === 'Document';
    const leaves = isDocument && event.text('frameId') === this.target && !this.#navigating;
    if (leaves ? !this.#mayNavigate(address) : !isOwn(address)) {
      // Any other reason would replace the page by an error page.
      await this.browser.pipe.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const { status, headers, body } = await this.files.answer(address, isDocument);
    await this.browser.pipe.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: body.toString('base64'),
    });
  }

  /** Closes other windows of the browser. The page's guard prevents them, but one may get past it. */
  #refuseWindow(created: Fields): void {
    const isOther = created.text('type') === 'page' && created.text('targetId') !== this.target;
    if (!isOther || created.text('url').startsWith('devtools:')) return;
    this.browser.pipe.send('Target.closeTarget', { targetId: created.text('targetId') }).catch(ignoreGone);
  }

  #hearPage(message: Fields, context: number): void {
    if (message.text('type') === 'popup') this.#refusePopup(message.text('address'));
    else if (message.text('type') === 'start')
      this.#link = new DocumentLink(this.session, context, RECEIVER, this.events);
    else this.#link?.handle(message);
  }

  #hearGuard(message: Fields): void {
    if (message.text('type') === 'popup') this.#refusePopup(message.text('address'));
    if (message.text('type') === 'close') this.close().catch(ignoreGone);
    if (message.text('type') === 'focus') this.events.focusChanged(message.flag('focused'));
    if (message.text('type') === 'visibility') this.events.visibilityChanged(message.flag('visible'));
  }
}

/** Ignores failures of commands to a page or browser that has ended meanwhile, since that is reported separately. */
const ignoreGone = (): void => undefined;

function firstPage(pipe: ProtocolSession): Promise<string> {
  return new Promise((resolve, reject) => {
    pipe.on('Target.targetCreated', (event) => {
      const created = event.fields('targetInfo');
      if (created.text('type') === 'page') resolve(created.text('targetId'));
    });
    pipe.send('Target.setDiscoverTargets', { discover: true }).catch(reject);
  });
}

function toColor(background: string): Record<string, number> {
  const [r = 255, g = 255, b = 255] = (background.match(/[\da-f]{2}/gi) ?? []).map((part) => parseInt(part, 16));
  return { r, g, b, a: 1 };
}

/** The reasons in the host's words, which differ from Chromium's in three cases. */
function crashReason(status: string): string {
  const names: Record<string, string> = {
    normal: 'clean-exit',
    abnormal: 'abnormal-exit',
    'failed to launch': 'launch-failed',
  };
  return names[status] ?? status;
}
