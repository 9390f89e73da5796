import { homedir } from 'node:os';
import { join } from 'node:path';
import type {
  AppWindow,
  Desktop,
  DesktopEvents,
  FileFilter,
  SecretCipher,
  Tray,
  TrayOptions,
  WindowOptions,
  WindowRules,
  WindowShape,
} from '../index';
import type { FlagOptions } from './browser/browser-flags';
import { isOnX, windowFlags } from './browser/browser-flags';
import { BrowserSupply, waylandName } from './browser/browser-supply';
import { findChromium, run, runDialog } from './system/commands';
import { checkRights, folderProblem } from './system/folder-problem';
import { openKeyRing } from './system/key-ring';
import type { KeyPlace } from './system/key-store';
import { KeyStoreCipher, systemKeyPlace } from './system/key-store';
import { Notifications } from './system/notifications';
import { SystemOpener } from './system/open-with-system';
import { Pickers } from './system/pickers';
import { QuitMenu } from './system/quit-menu';
import { SessionBus } from './system/session-bus';
import { SingleInstance } from './system/single-instance';
import { watchSleep } from './system/sleep-watch';
import { createTray, followTray } from './system/tray';
import { claimUrlScheme } from './system/url-scheme';
import type { WindowSetup } from './window/chromium-window';
import { ChromiumWindow } from './window/chromium-window';

export interface DesktopOptions {
  /** The product's name as people read it; also names its data folder, desktop entry and key-store entry. */
  name: string;
  version: string;
  /**
   * Must be false for tests that set `ORVEND_HEADLESS=1`, to need no display, or `ORVEND_DEBUGGING_PORT=1`, to open a
   * port whose number is in the data folder's file `browser/DevToolsActivePort`.
   */
  packaged: boolean;
  /** Called for failures that no caller waits for, such as that of a notification. */
  warn?: (message: string, data?: Record<string, unknown>) => void;
}

/** Connects the parts in this folder, which don't know each other. */
export class LinuxDesktop implements Desktop {
  readonly secrets: SecretCipher;
  readonly #listeners: { [K in keyof DesktopEvents]: DesktopEvents[K][] } = {
    ready: [],
    activate: [],
    resume: [],
    trayChanged: [],
    allWindowsClosed: [],
    secondLaunch: [],
    openUrl: [],
    beforeQuit: [],
  };
  readonly #bus = new SessionBus();
  readonly #notifications = new Notifications(this.#bus);
  readonly #quitMenu = new QuitMenu(this.#bus, () => this.quit());
  readonly #pickers = new Pickers();
  readonly #opener = new SystemOpener(this.#bus, () => join(this.dataDir(), 'web-browser'));
  readonly #browsers = new BrowserSupply(
    () => this.#busReached(),
    () => join(this.dataDir(), 'browser'),
    () => this.#id,
    () => windowFlags(this.#id, this.#testOptions()),
  );
  readonly #windows = new Set<ChromiumWindow>();
  readonly #warn: NonNullable<DesktopOptions['warn']>;
  #name: string;
  #icon = '';
  #instance: SingleInstance | null = null;
  /** Arguments of other launches that came before the host listened. */
  #launches: string[][] = [];
  #quitting = false;
  #starting = false;
  #hasTray = false;
  #prefersDark = false;
  #reached: Promise<void> | null = null;
  #markShown: () => void = () => undefined;
  readonly #shown = new Promise<void>((resolve) => {
    this.#markShown = resolve;
  });

  constructor(private readonly options: DesktopOptions) {
    this.#name = options.name;
    this.#warn = options.warn ?? ((message, data) => console.warn(message, data ?? ''));
    this.secrets = new KeyStoreCipher((mayAsk) => this.#keyPlace(mayAsk), this.#trouble('The key store did not open'));
  }

  get appVersion(): string {
    return this.options.version;
  }

  get packaged(): boolean {
    return this.options.packaged;
  }

  get prefersDark(): boolean {
    return this.#prefersDark;
  }

  get hasTray(): boolean {
    return this.#hasTray;
  }

  async pageEngine(): Promise<string | null> {
    const chromium = await findChromium();
    const answer = chromium && (await run(chromium, ['--version']).catch(() => null));
    return (answer && answer.output.trim()) || null;
  }

  setName(name: string): void {
    this.#name = name;
  }

  dataDir(): string {
    return join(process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config'), this.#name);
  }

  async claimSingleInstance(): Promise<boolean> {
    this.#instance = new SingleInstance(join(this.dataDir(), 'instances'), (args) => {
      this.#launches.push(args);
      this.#passLaunches();
    });
    try {
      await checkRights(this.dataDir());
      if (!(await this.#instance.claim(process.argv.slice(1)))) return false;
    } catch (error) {
      this.#showProblem('could not start', folderProblem(error, this.dataDir()));
      return false;
    }
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit());
    return true;
  }

  claimUrlScheme(scheme: string, command: string[], icon: string): void {
    const claim = { scheme, command, icon, id: this.#id, name: this.#name, windowName: waylandName(this.#id) };
    claimUrlScheme(claim).catch(this.#trouble('No link scheme'));
  }

  on<K extends keyof DesktopEvents>(event: K, listener: DesktopEvents[K]): void {
    this.#listeners[event].push(listener);
    if (event === 'ready' && !this.#starting) {
      this.#starting = true;
      void this.#becomeReady();
    }
    // Waits a turn, so that listeners that are registered together all get the arguments.
    if (event === 'secondLaunch') setImmediate(() => this.#passLaunches());
  }

  prepareWindow(shape: WindowShape): void {
    this.#browsers.prepare(shape);
  }

  openWindow(options: WindowOptions, rules: WindowRules): AppWindow {
    this.#icon = options.icon;
    const underX = isOnX(this.#testOptions());
    const firstPaint = (): void => {
      rules.firstPaint();
      this.#markShown();
      if (underX) this.#quitMenu.showFor(this.#id).catch(this.#trouble('GNOME can’t quit the application'));
    };
    const setup: WindowSetup = {
      isOnX: underX,
      startBrowser: (cancelled) => this.#browsers.take(options, cancelled),
      ended: () => {
        this.#windows.delete(window);
        if (this.#windows.size === 0 && !this.#quitting) this.#emit('allWindowsClosed');
      },
      failed: (problem) => {
        this.#showProblem('could not open its window', problem);
        // All work happens in the page, so without a window this process is of no use even in the background.
        this.quit();
      },
      mayEndHanging: (answered) => this.#askToClose(answered),
    };
    const window = new ChromiumWindow(options, { ...rules, firstPaint }, setup);
    this.#windows.add(window);
    return window;
  }

  createTray(options: TrayOptions): Tray {
    return createTray(this.#bus, this.#id, options, this.#trouble('The tray icon was not shown'));
  }

  setDockIcon(): void {
    // Linux has no dock; the window has its own icon.
  }

  notify(title: string, body: string, onClick: () => void): boolean {
    if (!this.#notifications.supported) return false;
    const notice = { title, body, icon: this.#icon, application: this.#name, entry: this.#id };
    this.#notifications.show(notice, onClick).catch(this.#trouble('A notification was not shown'));
    return true;
  }

  pickFiles(_over: AppWindow, filters: FileFilter[]): Promise<string[]> {
    return this.#pickers.files(filters);
  }

  /** The dialog's button keeps its own label, which `zenity` can't change. */
  pickFolder(_over: AppWindow, title?: string): Promise<string | null> {
    return this.#pickers.folder(title);
  }

  pickSaveTarget(_over: AppWindow, startAt: string, filters: FileFilter[]): Promise<string | null> {
    return this.#pickers.saveTarget(startAt, filters);
  }

  openAddress(address: string): Promise<void> {
    return this.#opener.address(address);
  }

  openPath(file: string): Promise<void> {
    return this.#opener.path(file);
  }

  reveal(file: string): Promise<void> {
    return this.#opener.reveal(file);
  }

  giveUp(why: string): void {
    this.#showProblem('could not start', why);
    this.quit();
  }

  quit(): void {
    if (this.#quitting) return;
    this.#quitting = true;
    this.#instance?.stopAccepting();
    const unfinished: (Promise<void> | void)[] = [];
    try {
      for (const listener of this.#listeners.beforeQuit) unfinished.push(listener());
    } finally {
      void this.#end(unfinished);
    }
  }

  /** Ends all processes that this one has started, and then this process. */
  async #end(unfinished: readonly (Promise<void> | void)[]): Promise<never> {
    this.#pickers.close();
    this.#opener.end();
    const windows = [...this.#windows].map((window) => window.end());
    await Promise.allSettled([...windows, this.#browsers.end(), ...unfinished]);
    this.#bus.disconnect();
    process.exit();
  }

  /** The library only uses a key ring that is open, and blocks this process for two seconds when there is no service. */
  async #keyPlace(mayAsk: boolean): Promise<KeyPlace | null> {
    if (!(await openKeyRing(this.#bus, false))) {
      if (!mayAsk) return null;
      // The window takes the focus when it opens, and a password that somebody types just then.
      await this.#shown;
      await openKeyRing(this.#bus, true);
    }
    return systemKeyPlace(this.options.name);
  }

  /** The name by which the desktop connects the application's menu entry, tray icon and windows. */
  get #id(): string {
    return this.#name.toLowerCase().replace(/[^a-z\d]+/g, '-');
  }

  #passLaunches(): void {
    if (this.#listeners.secondLaunch.length === 0) return;
    for (const args of this.#launches.splice(0)) {
      for (const listener of this.#listeners.secondLaunch) listener(args);
    }
  }

  #emit(event: 'ready' | 'resume' | 'trayChanged' | 'allWindowsClosed'): void {
    for (const listener of this.#listeners[event]) listener();
  }

  /** Connects to the desktop's services first, which say whether the window shall be dark. */
  async #becomeReady(): Promise<void> {
    this.#bus.connect().catch(this.#trouble('The desktop services are out of reach'));
    // Whatever else needs a slow bus waits for it by itself.
    await this.#busReached();
    this.#prefersDark = await this.#bus.prefersDark();
    watchSleep(() => this.#emit('resume'));
    followTray(this.#bus, (isShown) => {
      this.#hasTray = isShown;
      this.#emit('trayChanged');
    });
    this.#emit('ready');
  }

  #busReached(): Promise<void> {
    return (this.#reached ??= this.#bus.connectSoon());
  }

  #testOptions(): FlagOptions {
    const isSet = (name: string): boolean => !this.options.packaged && process.env[name] === '1';
    return { headless: isSet('ORVEND_HEADLESS'), debuggingPort: isSet('ORVEND_DEBUGGING_PORT') };
  }

  /** Shows a dialog, since nobody would find the message in the log when no window opens. */
  #showProblem(what: string, why: string): void {
    process.exitCode = 1;
    const problem = `${this.#name} ${what}. ${why}`;
    console.error(problem);
    // Without a display, the person can only read the output above.
    runDialog(['--error', '--no-markup', `--title=${this.#name}`, `--text=${problem}`]).catch(() => undefined);
  }

  async #askToClose(answered: AbortSignal): Promise<boolean> {
    const text = `${this.#name} isn't responding. You can wait, or close its window.`;
    const buttons = ['--ok-label=Close', '--cancel-label=Wait'];
    const question = ['--question', '--no-markup', `--title=${this.#name}`, `--text=${text}`, ...buttons];
    // Without an answer, the application keeps waiting for the page.
    return runDialog(question, answered).then(
      ({ code }) => code === 0,
      () => false,
    );
  }

  #trouble(message: string): (error: unknown) => void {
    return (error) => this.#warn(message, { error: error instanceof Error ? error.message : String(error) });
  }
}
