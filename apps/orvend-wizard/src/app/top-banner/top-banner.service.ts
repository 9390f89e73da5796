import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { ConnectivityStore } from '@orvend/core-data-access';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import { topBannerView } from '@orvend/shared-ui';
import type { TopBannerId } from '@orvend/shared-ui';
import { ConnectivityWatchService } from './connectivity-watch.service';

/** Gathers the facts for the one banner above every page, and carries out its buttons. */
@Injectable({ providedIn: 'root' })
export class TopBannerService {
  private readonly bridge = inject(BridgeService);
  private readonly settings = inject(SettingsStore);
  private readonly auth = inject(AuthStore);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly connectivityWatch = inject(ConnectivityWatchService);
  private readonly destroyRef = inject(DestroyRef);

  private readonly authKnown = signal(false);
  private readonly allPaused = signal(false);
  private readonly dismissed = signal<TopBannerId | undefined>(undefined);

  /** A session that is being decided or waits for the network isn't over, and setup has a sign-in of its own. */
  private readonly signedOut = computed(
    () =>
      this.authKnown() &&
      !this.auth.isSignedIn() &&
      !this.auth.isBusy() &&
      this.auth.status().reason !== 'offline' &&
      this.settings.settings().onboardingCompleted,
  );

  private readonly current = computed(() =>
    topBannerView({
      signedOut: this.signedOut(),
      offline: this.connectivity.isOffline(),
      allPaused: this.allPaused(),
      // Only automatic runs let files wait, and nothing starts those yet.
      waitingFiles: 0,
    }),
  );

  readonly banner = computed(() => {
    const banner = this.current();
    return banner?.id === this.dismissed() ? undefined : banner;
  });

  start(): void {
    void this.readPaused();
    this.destroyRef.onDestroy(
      this.bridge.on('watch:pause-changed', (paused: unknown) => this.allPaused.set(paused === true)),
    );
    this.connectivityWatch.start();
  }

  /** Until the sign-in was asked for once, its mirror reads "signed out" because it is empty. */
  markAuthKnown(): void {
    this.authKnown.set(true);
  }

  /** For as long as the window lives. */
  dismiss(): void {
    this.dismissed.update((id) => this.banner()?.id ?? id);
  }

  /** `signIn` is the window's one way to sign in, which ignores repeated presses. */
  async act(action: string, signIn: () => void): Promise<void> {
    switch (action) {
      case 'sign-in':
        signIn();
        return;
      case 'try-again':
        await this.connectivityWatch.probeNow();
        return;
      case 'resume-all':
        return this.resumeAll();
    }
  }

  private async readPaused(): Promise<void> {
    try {
      this.allPaused.set((await this.bridge.invoke<unknown>('watch:is-paused')) === true);
    } catch {
      // The push tells of the next change.
    }
  }

  private async resumeAll(): Promise<void> {
    try {
      await this.bridge.invoke('watch:resume-all');
    } catch {
      // Resuming clears the pause before anything that can fail.
    }
    this.allPaused.set(false);
  }
}
