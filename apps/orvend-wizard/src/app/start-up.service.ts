/*
 * Runs the start-up as one chain of awaited steps, most of which other services carry out.
 * Settings are loaded first, then the workflow index, the history and a flag for the watch-folder
 * triggers together. Only after these do the triggers, the run notifications and the banner start,
 * with the session last. Trouble with the settings or the flag is absorbed here and doesn't break
 * the chain.
 */
import { Injectable, inject } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import { HistoryStore } from '@orvend/history-data-access';
import { SettingsService, SettingsStore } from '@orvend/settings-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { RunNotificationService } from './automatic-runs/run-notification.service';
import { WatchFolderTriggerService } from './automatic-runs/watch-folder-trigger.service';
import { SessionService } from './session.service';
import { TopBannerService } from './top-banner/top-banner.service';

const SETTINGS_LOAD_FAILED = "Your settings couldn't be read, so Ostrel Orvend started with the defaults.";

/** Brings up everything that lives as long as the window. Each step relies on those before it. */
@Injectable({ providedIn: 'root' })
export class StartUpService {
  private readonly bridge = inject(BridgeService);
  private readonly notifications = inject(NotificationStore);
  private readonly settings = inject(SettingsStore);
  private readonly settingsService = inject(SettingsService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly history = inject(HistoryStore);
  private readonly session = inject(SessionService);
  private readonly watchTriggers = inject(WatchFolderTriggerService);
  private readonly runNotifications = inject(RunNotificationService);
  private readonly topBanner = inject(TopBannerService);

  async run(): Promise<void> {
    // Not awaited, so a slow answer delays nothing; the method catches its own failures, so no
    // rejection goes unhandled.
    void this.showLoadWarning();
    await this.loadSettings();
    // A rejection by the index or the history ends the run here, and nothing below starts; the
    // flag's request can't cause that.
    const [mayBeOutdated] = await Promise.all([
      this.mayBeOutdated(),
      this.workflows.loadIndex(),
      this.history.loadHistory(),
    ]);
    this.watchTriggers.start(mayBeOutdated);
    this.runNotifications.start();
    this.topBanner.start();
    // Subscribed before the pull, so a status pushed while the pull is under way isn't missed.
    this.session.follow();
    await this.session.pull();
  }

  /**
   * Only a literal true counts; any other answer, or a failed request, becomes false.
   */
  private mayBeOutdated(): Promise<boolean> {
    return this.bridge.invoke('settings:get', 'mayBeOutdated').then(
      (answer) => answer === true,
      () => false,
    );
  }

  private async showLoadWarning(): Promise<void> {
    try {
      const warning = await this.bridge.invoke('settings:get', 'loadWarning');
      if (typeof warning === 'string' && warning) {
        this.notifications.notify('warning', warning, { sticky: true });
      }
    } catch {
      // A main process that can't be asked has nothing to warn about.
    }
  }

  /**
   * Doesn't rethrow, so the start-up goes on after a failure. The loading flag is cleared on every
   * way out.
   */
  private async loadSettings(): Promise<void> {
    this.settings.setLoading(true);
    try {
      const stored = await this.settingsService.load();
      if (stored) {
        this.settings.loadSettings(stored);
      }
    } catch (error) {
      this.logLoadFailure(error);
      this.notifications.notify('error', SETTINGS_LOAD_FAILED, { sticky: true });
    } finally {
      this.settings.setLoading(false);
    }
  }

  private logLoadFailure(error: unknown): void {
    const data = error instanceof Error ? { data: { error: error.message } } : {};
    this.bridge.invoke('log:line', { level: 'error', message: 'Failed to load settings', ...data }).catch(() => {
      // The person is told either way.
    });
  }
}
