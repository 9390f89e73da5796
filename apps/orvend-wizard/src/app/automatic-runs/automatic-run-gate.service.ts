import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { ConnectivityStore } from '@orvend/core-data-access';
import type { RunAttemptReasonId } from '@orvend/core-utils';
import { AuthStore } from '@orvend/settings-data-access';

/** What keeps automatic runs from starting, whatever their workflow. */
@Injectable({ providedIn: 'root' })
export class AutomaticRunGate {
  private readonly bridge = inject(BridgeService);
  private readonly auth = inject(AuthStore);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly destroyRef = inject(DestroyRef);
  private readonly paused = signal(false);

  /** The person has paused all watching, from the tray. */
  readonly allPaused = this.paused.asReadonly();

  /** What holds automatic runs back, but none that somebody asks for. */
  readonly hold = computed((): RunAttemptReasonId | undefined => (this.allPaused() ? 'switched-off' : undefined));

  /**
   * Why no run reaches the cloud, whoever asks for it. Signing in comes first: without a session nobody can tell about
   * the connection.
   */
  readonly outOfReach = computed(() => {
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
