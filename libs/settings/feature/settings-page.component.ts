/*
 * Shows the application-wide settings and writes each change back one key at a time. A handler
 * puts the new value into the store first, then one shared step persists that key and turns the
 * outcome into a banner view. On construction the class also asks the bridge two independent
 * questions, whether the engine is available and whether there is a tray, and the page doesn't
 * wait for either. Failed saves and an unavailable engine are both reported to analytics.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import { AnalyticsEventName, DARK_MODE_ENABLED, normalizeExecutionMode } from '@orvend/core-utils';
import type { ExecutionMode, ThemePreference } from '@orvend/core-utils';
import { SettingsStore } from '@orvend/settings-data-access';
import type { PreferenceKey } from '@orvend/settings-data-access';
import {
  AppBannerComponent,
  FormRowComponent,
  PageComponent,
  SectionComponent,
  SwitchComponent,
} from '@orvend/shared-ui';
import type { AppBannerView } from '@orvend/shared-ui';
import { AccountSectionComponent } from './account/account-section.component';
import { AppearanceSectionComponent } from './appearance-section.component';
import { HelpSectionComponent } from './help-section.component';
import { ProcessingSectionComponent } from './processing-section.component';

const IN_TRAY =
  'Automatic workflows only run while Ostrel Orvend is open or in the menu bar. ' +
  'Closing the window keeps it in the menu bar.';
const MINIMIZED =
  'Automatic workflows only run while Ostrel Orvend is open or minimized. Closing the window minimizes it, since ' +
  'this desktop has no tray. To quit, right-click its icon and choose Quit or Close.';

/** What applies to the whole application; folders and steps belong to each workflow. */
@Component({
  selector: 'orvend-settings-page',
  templateUrl: './settings-page.component.html',
  imports: [
    AccountSectionComponent,
    AppBannerComponent,
    AppearanceSectionComponent,
    FormRowComponent,
    HelpSectionComponent,
    PageComponent,
    ProcessingSectionComponent,
    SectionComponent,
    SwitchComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsPageComponent {
  private readonly store = inject(SettingsStore);
  private readonly bridge = inject(BridgeService);
  private readonly analytics = inject(AnalyticsService);

  protected readonly showProcessingSection: boolean = false;
  protected readonly showAppearanceSection = DARK_MODE_ENABLED;

  protected readonly settings = this.store.settings;
  /**
   * Goes through the normalizer, so the page and the check in onExecutionModeChange work with the
   * same value even when the stored one differs.
   */
  protected readonly executionMode = computed(() => normalizeExecutionMode(this.settings().executionMode));
  /** Unknown while the engine is being asked, which starts it. */
  protected readonly engineAvailable = signal<boolean | undefined>(undefined);

  /** Kept until a save succeeds. The store clears its own error when a save starts, which would make the page jump. */
  protected readonly saveError = signal<AppBannerView | undefined>(undefined);

  /**
   * Starts as true, so the tray wording stands until the bridge answers, and stays if that call
   * fails.
   */
  private readonly hasTray = signal(true);
  protected readonly backgroundHint = computed(() => (this.hasTray() ? IN_TRAY : MINIMIZED));

  constructor() {
    // Not awaited, since a constructor can't be; a rejected status call is caught inside.
    void this.askEngine();
    // The bridge's "on" returns the function that ends the subscription, and handing it to
    // onDestroy keeps the listener from outliving the page.
    inject(DestroyRef).onDestroy(this.bridge.on('app:tray-changed', (hasTray) => this.hasTray.set(hasTray)));
    // Outside the desktop application there is nothing to stay in.
    this.bridge.invoke('app:has-tray').then(
      (hasTray) => this.hasTray.set(hasTray),
      () => undefined,
    );
  }

  protected onBackgroundModeChange(value: boolean): Promise<void> {
    // The store must hold the value before the save, which is given only the key.
    this.store.setBackgroundMode(value);
    return this.save('backgroundMode');
  }

  protected onNotifyOnAutomaticRunsChange(value: boolean): Promise<void> {
    this.store.setNotifyOnAutomaticRuns(value);
    return this.save('notifyOnAutomaticRuns');
  }

  protected async onThemeChange(value: ThemePreference): Promise<void> {
    if (value !== this.settings().theme) {
      this.store.setTheme(value);
      await this.save('theme');
    }
  }

  protected async onExecutionModeChange(value: ExecutionMode): Promise<void> {
    // Compared after normalizing: picking the mode already in effect neither changes the store nor
    // saves.
    if (value !== this.executionMode()) {
      this.store.setExecutionMode(value);
      await this.save('executionMode');
    }
  }

  private async save(key: PreferenceKey): Promise<void> {
    const saved = await this.store.persistSettings(key);
    // The keys saved here share this one view, so a successful save also clears the error that
    // another key left.
    this.saveError.set(saved ? undefined : { tone: 'warning', title: this.store.saveError() ?? '' });
    if (!saved) {
      this.analytics.track(AnalyticsEventName.ErrorStateShown, {
        surface: 'settings_save_error',
        error_code: this.store.saveErrorName() ?? undefined,
      });
    }
  }

  private async askEngine(): Promise<void> {
    // Stays false when the call throws, so a failed question and a plain no end the same way.
    let available = false;
    try {
      available = (await this.bridge.localStatus()).available;
    } catch {
      // An engine that can't be asked can't run anything either.
    }
    this.engineAvailable.set(available);
    if (!available) {
      this.analytics.track(AnalyticsEventName.ErrorStateShown, {
        surface: 'local_engine_unavailable',
        execution_mode: this.executionMode(),
      });
    }
  }
}
