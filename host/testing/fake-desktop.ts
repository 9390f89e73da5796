/*
 * Plays the desktop shell in memory: requests are noted as texts in `calls`, and answers come from
 * fields that a test sets beforehand. The code under test registers its listeners with `on`, and
 * the test then acts as the person through `emit`. Opened windows are kept in `windows`, each with
 * a record of its own, and closing one goes through the rules it was opened with.
 */
import { pathToFileURL } from 'node:url';
import type {
  AppWindow,
  Desktop,
  DesktopEvents,
  Tray,
  TrayOptions,
  WindowOptions,
  WindowRules,
} from '@orvend/platform-desktop';
import { FakeKeyStore } from './fake-key-store';

/** A desktop shell without a screen: it writes down what it is asked for, and tests play the person. */
export class FakeDesktop implements Desktop {
  readonly appVersion = '4.2.0';
  readonly packaged: boolean = false;
  readonly prefersDark: boolean = false;
  hasTray = true;
  /**
   * Available but not yet open: encrypting and decrypting throw until `open` has been called.
   */
  readonly secrets = new FakeKeyStore();
  /** Every call that changes something, in order. */
  readonly calls: string[] = [];
  readonly windows: FakeWindow[] = [];
  readonly openedAddresses: string[] = [];
  /** The tray on screen, if there is one. */
  tray: TrayOptions | null = null;
  /**
   * Makes `createTray` throw before it notes anything, so `calls` and `tray` stay as they were.
   */
  trayFails = false;
  firstInstance = true;
  saveTarget: string | null = null;
  readonly #listeners: { [K in keyof DesktopEvents]?: DesktopEvents[K] } = {};

  constructor(private readonly dataFolder: string) {}

  pageEngine = (): Promise<string> => Promise.resolve('Fake 1.0');

  /** Calls a listener and answers its result. */
  emit<K extends keyof DesktopEvents>(event: K, ...given: Parameters<DesktopEvents[K]>): unknown {
    // Without a listener the answer is undefined.
    const listener = this.#listeners[event] as ((...given: unknown[]) => unknown) | undefined;
    return listener?.(...given);
  }

  on<K extends keyof DesktopEvents>(event: K, listener: DesktopEvents[K]): void {
    // One listener for each event; a second one replaces the first.
    this.#listeners[event] = listener as never;
  }

  setName = (name: string): void => void this.calls.push(`setName ${name}`);
  dataDir = (): string => this.dataFolder;
  claimSingleInstance = (): Promise<boolean> => Promise.resolve(this.firstInstance);
  /**
   * Scheme and command are joined by spaces: 'a' with ['b', 'c'] gives 'claimUrlScheme a b c'.
   */
  claimUrlScheme = (scheme: string, command: string[]): void =>
    void this.calls.push(`claimUrlScheme ${[scheme, ...command].join(' ')}`);
  setDockIcon = (): void => void this.calls.push('setDockIcon');
  giveUp = (why: string): void => void this.calls.push(`giveUp ${why}`);
  /**
   * Only noted: no window closes and no event follows.
   */
  quit = (): void => void this.calls.push('quit');

  prepareWindow = (): void => void this.calls.push('prepareWindow');

  openWindow(options: WindowOptions, rules: WindowRules): FakeWindow {
    this.calls.push('openWindow');
    const window = new FakeWindow(options, rules);
    this.windows.push(window);
    return window;
  }

  createTray(options: TrayOptions): Tray {
    if (this.trayFails) throw new Error('No tray on this desktop');
    this.calls.push('createTray');
    this.tray = options;
    return {
      setMenu: (menu) => {
        // Makes a new object from the first options, so a `tray` that a test took earlier keeps
        // its old menu. It isn't noted in `calls`.
        this.tray = { ...options, menu };
      },
      destroy: () => {
        this.calls.push('destroyTray');
        this.tray = null;
      },
    };
  }

  notify = (): boolean => true;
  pickFiles = (): Promise<string[]> => Promise.resolve([]);
  pickFolder = (): Promise<string | null> => Promise.resolve(null);
  pickSaveTarget = (): Promise<string | null> => Promise.resolve(this.saveTarget);
  openAddress = (address: string): Promise<void> => {
    // Kept apart from `calls`, so the order between the two can't be told.
    this.openedAddresses.push(address);
    return Promise.resolve();
  };
  openPath = (): Promise<void> => Promise.resolve();
  reveal = (): Promise<void> => Promise.resolve();
}

export class FakeWindow implements AppWindow {
  address: string;
  destroyed = false;
  /**
   * No method here changes `minimized` or `focused`, not even `restore` or `focus`; a test sets
   * them.
   */
  minimized = false;
  focused = false;
  readonly calls: string[] = [];
  readonly pushes: [kind: string, payload: unknown][] = [];

  constructor(
    readonly options: WindowOptions,
    readonly rules: WindowRules,
  ) {
    // As a file URL the path is encoded, so a space in it becomes %20.
    this.address = `${pathToFileURL(options.startPage).href}#/home`;
  }

  show = (): void => void this.calls.push('show');
  hide = (): void => void this.calls.push('hide');
  restore = (): void => void this.calls.push('restore');
  focus = (): void => void this.calls.push('focus');
  reload = (): void => void this.calls.push('reload');
  loadDocument = (html: string): void => void this.calls.push(`loadDocument ${html}`);

  /** Closes the window as a click on its close button does. */
  close(): void {
    // A refusal leaves the window as it is, and `closed` isn't called.
    if (!this.rules.mayClose()) return;
    // Set before `closed` runs, so its listener already finds the window destroyed.
    this.destroyed = true;
    this.rules.closed();
  }

  push(kind: string, payload: unknown): Promise<boolean> {
    // Keeps the payload itself, not a copy, so later changes to it show here.
    this.pushes.push([kind, payload]);
    return Promise.resolve(true);
  }
}
