import { join } from 'node:path';
import type { Desktop } from '@orvend/platform-desktop';
import {
  AnalyticsEventName,
  analytics,
  forwardAuthTransition,
  reportOnboardingAbandoned,
  reportableSettingKeys,
  toAnalyticsPrincipal,
} from './analytics';
import { AuthManager } from './auth';
import { ApiProxy, LlmClient, OstrelProvider } from './cloud';
import { Drives } from './files/drives';
import { FolderLooks } from './folder-looks';
import { FolderWatcherService } from './folder-watcher';
import { IpcHandler } from './requests';
import { LocalPdfEngine } from './local-engine';
import { openExternalSafely } from './window/open-external';
import { PathGuard } from './files/path-guard';
import { markCutOffByQuit } from './runs/runs-at-quit';
import { SecretStore } from './secrets/secret-store';
import { SettingsStore } from './settings-store';
import { TrayManager } from './window/tray-manager';
import { cleanOldLogs } from './old-logs';
import { applyVersionReset } from './version-reset';
import { WindowManager } from './window/window-manager';

/** The page has a flag of the same name, but the first window's colour is needed before there is a page. */
export const DARK_MODE_ENABLED: boolean = false;

/** Builds every service once and owns the order in which they start and stop. */
export class OrvendApp {
  readonly #secrets: SecretStore;
  readonly #settings: SettingsStore;
  readonly #looks = new FolderLooks();
  readonly #drives: Drives;
  readonly #guard: PathGuard;
  readonly #auth: AuthManager;
  readonly #api: ApiProxy;
  readonly #llm: LlmClient;
  readonly #windows: WindowManager;
  readonly #watcher: FolderWatcherService;
  readonly #tray: TrayManager;
  readonly #engine: LocalPdfEngine;
  readonly #ipc: IpcHandler;
  /** False until the start has ended, even with an error; before that, only the start may create a window. */
  #started = false;
  #calledWhileStarting = false;

  constructor(
    private readonly desktop: Desktop,
    private readonly codeFolder: string,
    private readonly platform: NodeJS.Platform = process.platform,
  ) {
    const dataFolder = desktop.dataDir();
    this.#secrets = new SecretStore(dataFolder, desktop.secrets);
    this.#settings = new SettingsStore(dataFolder, desktop.secrets);
    this.#drives = new Drives(dataFolder, this.#looks);
    this.#guard = new PathGuard(this.#settings, dataFolder, this.#looks);
    this.#auth = new AuthManager(this.#secrets, this.#settings, {
      openExternal: (address) => openExternalSafely(desktop, address),
    });
    this.#api = new ApiProxy(this.#auth, this.#guard);
    this.#llm = new LlmClient(
      new OstrelProvider(desktop.appVersion, this.#auth, { allowOverrides: !desktop.packaged }),
    );
    this.#windows = new WindowManager(desktop, codeFolder, { platform });
    this.#watcher = new FolderWatcherService(this.#settings, this.#windows, this.#guard, this.#drives.looks);
    this.#tray = new TrayManager(desktop, this.#windows, this.#watcher, codeFolder, platform);
    this.#engine = new LocalPdfEngine(this.#guard);
    this.#ipc = new IpcHandler(
      this.#settings,
      this.#api,
      this.#auth,
      this.#llm,
      this.#windows,
      this.#guard,
      this.#drives,
      this.#watcher,
      this.#engine,
      desktop,
    );
  }

  async onReady(): Promise<void> {
    if (this.platform === 'darwin' && !this.desktop.packaged) {
      this.desktop.setDockIcon(join(this.codeFolder, 'assets/icon.png'));
    }
    this.#windows.prepareMainWindow();
    // Without them nothing starts, and so nothing is written at the end.
    await this.#settings.init();
    try {
      await this.#start();
    } finally {
      this.#started = true;
      if (this.#calledWhileStarting) this.focusMainWindow();
    }
  }

  shouldQuitOnAllWindowsClosed(): boolean {
    return this.platform !== 'darwin' && !(this.#backgroundMode() && this.desktop.hasTray);
  }

  /** Ends all services at once. The process may wait for the promise, so that a token being renewed is still stored. */
  onBeforeQuit(): Promise<void> {
    // Before the start has ended, nobody has seen the setup, and the settings may not be loaded.
    if (this.#started) this.#trackOnboardingAbandoned();
    this.#windows.markQuitting();
    this.#tray.destroy();
    this.#auth.dispose();
    void this.#engine.dispose();
    this.#looks.close();
    return this.#auth.settled();
  }

  /** For the quit: finishes a settings write that is still queued or under way. */
  flushSettings(): void {
    // Marks the runs at each call, since the page may have saved its own list of runs in between.
    if (this.#started) this.#excuseRuns();
    this.#settings.flushSync();
  }

  /** macOS alone tells the application when it is activated. */
  onActivate(): void {
    const window = this.#windows.getMainWindow();
    if (!window) {
      this.focusMainWindow();
      return;
    }
    window.show();
    window.focus();
  }

  focusMainWindow(): void {
    if (this.#started) this.#windows.showMainWindow();
    else this.#calledWhileStarting = true;
  }

  /** Others rely on this order: settings, then handlers, then the window, then the watches that push to it. */
  async #start(): Promise<void> {
    this.#trackSettingsLoadOutcome();
    await applyVersionReset({
      currentVersion: this.desktop.appVersion,
      settingsStore: this.#settings,
      authManager: this.#auth,
    });
    this.#ipc.registerHandlers();
    this.#followSignInWithAnalytics();

    void this.#auth.initialize();
    // Earlier versions stored these secrets, and no screen can delete them.
    void this.#secrets.deleteByPrefix('profile-secret-');
    void this.#secrets.delete('assistant-api-key');
    void cleanOldLogs(this.#settings, this.desktop.dataDir());

    this.#windows.setHideOnClose(() => this.#backgroundMode() && !this.#closesForGood());
    if (this.#backgroundMode()) this.#tray.create();
    this.#settings.onDidChange((keys) => {
      this.#trackSettingChanged(keys);
      if (keys.includes('backgroundMode')) this.#followBackgroundMode();
    });

    this.#windows.createMainWindow({ backgroundColor: this.#windowBackgroundColor() });
    this.#watcher.startAll(this.#settings.mayBeOutdated);
    this.desktop.on('resume', () => this.#watcher.rescanAll());
  }

  #trackSettingsLoadOutcome(): void {
    const outcome = this.#settings.loadOutcome;
    if (outcome.kind !== 'reset_to_defaults') return;
    void analytics().track(AnalyticsEventName.SettingsResetToDefaults, { quarantine_ok: outcome.quarantineOk });
  }

  /** Called before the stored sign-in is restored, so that restoring it counts as well. */
  #followSignInWithAnalytics(): void {
    let previous = this.#auth.getStatus();
    analytics().setPrincipal(toAnalyticsPrincipal(previous));
    this.#auth.onStatusChange((status) => {
      forwardAuthTransition(previous, status, analytics());
      previous = status;
    });
  }

  #trackSettingChanged(keys: readonly string[]): void {
    for (const key of reportableSettingKeys(keys)) {
      void analytics().track(AnalyticsEventName.SettingChanged, { key });
    }
  }

  #trackOnboardingAbandoned(): void {
    reportOnboardingAbandoned(
      this.#settings.get('onboardingCompleted'),
      this.#ipc.lastOnboardingStepIndex,
      analytics(),
    );
  }

  #excuseRuns(): void {
    const rows = this.#settings.get('runHistory');
    const marked = markCutOffByQuit(rows);
    // The flush that follows writes the settings and logs a failure, so there is nothing to do about one here.
    if (marked !== rows) this.#settings.set('runHistory', marked).catch(() => undefined);
  }

  #followBackgroundMode(): void {
    if (this.#backgroundMode()) this.#tray.create();
    else this.#tray.destroy();
  }

  #backgroundMode(): boolean {
    return this.#settings.get('backgroundMode');
  }

  /** Without a tray, nothing else lets a person quit: who closes the window that is already minimised wants the end. */
  #closesForGood(): boolean {
    return !this.desktop.hasTray && this.#windows.getMainWindow()?.minimized === true;
  }

  #windowBackgroundColor(): string {
    const theme = this.#settings.get('theme');
    const dark = theme === 'dark' || (theme === 'system' && this.desktop.prefersDark);
    return DARK_MODE_ENABLED && dark ? '#17182b' : '#ffffff';
  }
}
