import { DestroyRef, Injectable, effect, inject, untracked } from '@angular/core';
import { ConnectivityStore } from '@orvend/core-data-access';
import { AuthService, AuthStore } from '@orvend/settings-data-access';

const FIRST_RETRY_MS = 15_000;
const MAX_RETRY_MS = 300_000;

/** While the cloud can't be reached, nothing else makes requests that could prove it is back; so this asks. */
@Injectable({ providedIn: 'root' })
export class ConnectivityWatchService {
  private readonly connectivity = inject(ConnectivityStore);
  private readonly auth = inject(AuthService);
  private readonly session = inject(AuthStore);
  private readonly destroyRef = inject(DestroyRef);

  private timer: ReturnType<typeof setTimeout> | undefined;
  private wait = FIRST_RETRY_MS;
  /** Shared by all who ask at the same moment: an outage ends many requests and runs at once. */
  private answering: Promise<boolean> | undefined;
  private readonly probeIfOffline = () => {
    if (this.connectivity.isOffline()) void this.probeNow();
  };

  constructor() {
    effect(() => {
      const offline = this.connectivity.isOffline();
      untracked(() => (offline ? this.schedule() : this.rest()));
    });
    // Without a session, the cloud couldn't be asked; so it is asked after the sign-in.
    effect(() => {
      if (this.session.isSignedIn()) untracked(() => this.probeIfOffline());
    });
    effect(() => {
      if (this.connectivity.silences() > 0) untracked(() => void this.isAnswering());
    });
    this.destroyRef.onDestroy(() => this.rest());
  }

  /** One lost request says little; after a second one, all automatic runs wait until the cloud is back. */
  isAnswering(): Promise<boolean> {
    const ask = async () => (await this.probeNow()) || (await this.probeNow());
    this.answering ??= ask().finally(() => (this.answering = undefined));
    return this.answering;
  }

  /** The system's report of a network is a hint that asking is worthwhile, never the answer. */
  start(): void {
    window.addEventListener('online', this.probeIfOffline);
    this.destroyRef.onDestroy(() => window.removeEventListener('online', this.probeIfOffline));
  }

  /** Whether the cloud was reached; while another probe is under way, whether it is believed to be reachable. */
  async probeNow(): Promise<boolean> {
    if (!this.connectivity.beginProbe()) return this.connectivity.isOnline();
    try {
      const reached = await this.askTheCloud();
      if (reached) this.connectivity.reportReachable();
      else this.connectivity.reportUnreachable();
      return reached;
    } finally {
      this.connectivity.endProbe();
    }
  }

  /** Whether the cloud answers, even if it refuses the session. An answer of the main process itself doesn't count. */
  private async askTheCloud(): Promise<boolean> {
    try {
      return (await this.auth.verify()).answered;
    } catch {
      return false;
    }
  }

  private schedule(): void {
    this.timer ??= setTimeout(() => void this.retry(), this.wait);
  }

  private async retry(): Promise<void> {
    this.timer = undefined;
    this.wait = Math.min(this.wait * 2, MAX_RETRY_MS);
    await this.probeNow();
    if (this.connectivity.isOffline()) {
      this.schedule();
    }
  }

  private rest(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.wait = FIRST_RETRY_MS;
  }
}
