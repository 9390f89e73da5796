/** What the host expects of a desktop shell. Adapters live beside this file; only `host/main` picks one. */
export interface Desktop {
  readonly appVersion: string;
  readonly packaged: boolean;
  readonly prefersDark: boolean;
  readonly hasTray: boolean; // whether tray icons are shown now; changes are told by "trayChanged"
  readonly secrets: SecretCipher;
  /** Name and version of the browser engine, for support; null when unknown. */
  pageEngine(): Promise<string | null>;
  setName(name: string): void; // call this before dataDir()
  dataDir(): string;
  claimSingleInstance(): Promise<boolean>; // false: another instance has taken over, or the person was told why not
  claimUrlScheme(scheme: string, command: string[], icon: string): void; // the icon is that of the application
  on<K extends keyof DesktopEvents>(event: K, listener: DesktopEvents[K]): void;
  prepareWindow(shape: WindowShape): void; // announces a window, so that slow preparations can begin
  openWindow(options: WindowOptions, rules: WindowRules): AppWindow;
  createTray(options: TrayOptions): Tray; // its icon shows whenever the desktop has a tray
  setDockIcon(file: string): void;
  notify(title: string, body: string, onClick: () => void): boolean;
  pickFiles(over: AppWindow, filters: FileFilter[]): Promise<string[]>;
  pickFolder(over: AppWindow, title?: string, confirm?: string): Promise<string | null>;
  pickSaveTarget(over: AppWindow, startAt: string, filters: FileFilter[]): Promise<string | null>;
  openAddress(address: string): Promise<void>;
  openPath(file: string): Promise<void>;
  reveal(file: string): Promise<void>;
  giveUp(why: string): void; // tells the person why the application can't start, and quits
  quit(): void;
}
export interface DesktopEvents {
  ready(): void;
  activate(): void;
  resume(): void;
  trayChanged(): void;
  allWindowsClosed(): void;
  secondLaunch(args: string[]): void;
  openUrl(url: string): void;
  beforeQuit(): Promise<void> | void; // windows close at once; the process ends when this has settled
}
export interface FileFilter {
  name: string;
  extensions: string[];
}
/** Whether `open` may ask the person: by default once, since whoever closed the question mustn't be pestered. */
export type Asking = 'never' | 'once' | 'again';
export interface SecretCipher {
  open(asking?: Asking): Promise<boolean>; // may wait until a person unlocks the key store; false: try again later
  readonly opened: Promise<void>; // settles when open() has answered true to any caller
  readonly problem: string | null; // why open() last answered false, for the person
  encrypt(text: string): Uint8Array; // encrypt and decrypt throw until open() has answered true
  decrypt(bytes: Uint8Array): string; // synchronous, so that files are written in the order of the calls
}
export interface WindowShape {
  title: string;
  width: number;
  height: number;
}
export interface WindowOptions extends WindowShape {
  icon: string;
  background: string;
  insetButtons: boolean;
  devTools: boolean;
  minWidth: number;
  minHeight: number;
  startPage: string; // local file; its folder is all the page can load
  headers: Record<string, string>; // added to every response
  bridge: string; // source of a function, called with a PageLink before the page's own scripts
}
export interface WindowRules {
  firstPaint(): void;
  loaded(): void;
  closed(): void;
  mayNavigate(address: string): boolean; // own pages appear as file:// addresses
  popupRefused(address: string): void;
  mayClose(): boolean; // false: the window stays, and the host may hide it
  pageGone(reason: string, exitCode: number): void;
  request(from: AppWindow, kind: string, argument: unknown): Promise<unknown>; // not answered while the page closes
  message(from: AppWindow, kind: string, argument: unknown): void;
}
export interface AppWindow {
  readonly address: string;
  readonly destroyed: boolean;
  readonly minimized: boolean;
  readonly focused: boolean;
  show(): void;
  hide(): void;
  restore(): void;
  focus(): void;
  close(): void;
  reload(): void;
  loadDocument(html: string): void; // shows an error page, without bridge
  push(kind: string, payload: unknown): Promise<boolean>; // true once a listener of the page took it
}
export interface PageLink {
  request(kind: string, argument?: unknown): Promise<unknown>; // errors keep `message` and a text `code`
  message(kind: string, argument?: unknown): void;
  onPush(listener: (kind: string, payload: unknown) => boolean): void; // answers whether the page used it
}
export type TrayEntry = 'separator' | { label: string; choose(): void };
export interface TrayOptions {
  icon: string;
  tooltip: string;
  onClick(): void;
  menu: TrayEntry[];
}
export interface Tray {
  setMenu(menu: TrayEntry[]): void;
  destroy(): void;
}
