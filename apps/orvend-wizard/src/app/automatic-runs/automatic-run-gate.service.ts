import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { ConnectivityStore } from '@orvend/core-data-access';
import { AuthStore } from '@orvend/settings-data-access';

/** What holds every automatic run back, whatever its workflow. */
@Injectable({ providedIn: 'root' })
export class AutomaticRunGate {
  private readonly bridge = inject(BridgeService);
  private readonly auth = inject(AuthStore);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly destroyRef = inject(DestroyRef);
  private readonly paused = signal(false);

  /** The person has paused all watching, from the tray. */
  readonly allPaused = this.paused.asReadonly();

  /** Signing in comes first: without a session nobody can tell about the connection. */
  readonly cause = computed(() => {
    if (this.auth.isSignedIn()) return this.connectivity.isOffline() ? 'offline' : undefined;
    const { state, reason } = this.auth.status();
    // A session that waits for the network, or asks for its renewal right now, isn't over.
    return reason === 'offline' || state === 'refreshing' ? 'offline' : 'signed-out';
  });

  followPause(): void {
    this.destroyRef.onDestroy(this.bridge.on('watch:pause-changed', (paused) => this.paused.set(paused)));
    this.bridge.invoke('watch:is-paused').then(
      (paused) => this.paused.set(paused),
      () => {
        // Without an answer, watching counts as not paused until the main process reports a change.
      },
    );
  }

  async resumeAll(): Promise<void> {
    try {
      await this.bridge.invoke('watch:resume-all');
    } catch {
      // Even if this fails, the main process has ended the pause before.
    }
    this.paused.set(false);
  }
}
