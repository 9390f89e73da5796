import { Injectable, computed, inject, signal } from '@angular/core';
import { ConnectivityStore } from '@orvend/core-data-access';
import { folderName } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import { topBannerView } from '@orvend/shared-ui';
import type { TopBannerFacts, TopBannerId } from '@orvend/shared-ui';
import { isAttemptEntry } from '../automatic-runs/attempt-entry';
import { AutomaticRunGate } from '../automatic-runs/automatic-run-gate.service';
import { RunAttemptService } from '../automatic-runs/run-attempt.service';
import { ConnectivityWatchService } from './connectivity-watch.service';

/** Gathers the facts for the one banner above every page, and carries out its buttons. */
@Injectable({ providedIn: 'root' })
export class TopBannerService {
  private readonly settings = inject(SettingsStore);
  private readonly auth = inject(AuthStore);
  private readonly connectivity = inject(ConnectivityStore);
  private readonly connectivityWatch = inject(ConnectivityWatchService);
  private readonly history = inject(HistoryStore);
  private readonly attempts = inject(RunAttemptService);
  private readonly gate = inject(AutomaticRunGate);

  private readonly dismissed = signal<TopBannerId | undefined>(undefined);

  /** Setup has a sign-in of its own. */
  private readonly signedOut = computed(() => this.auth.isSignedOut() && this.settings.settings().onboardingCompleted);

  /** The files that wait for an answer whether they are to run: one workflow after another. */
  private readonly arrivedRow = computed(() =>
    this.history
      .waitingAttempts()
      .filter(isAttemptEntry)
      .find(({ attempt }) => ['not-now', 'may-have-run'].includes(attempt.reason)),
  );

  private readonly current = computed(() => {
    const row = this.arrivedRow();
    const facts: TopBannerFacts = {
      signedOut: this.signedOut(),
      keyStoreLocked: this.auth.status().reason === 'locked',
      offline: this.connectivity.isOffline(),
      allPaused: this.gate.allPaused(),
      waitingFiles: this.attempts.waitingFileCount(),
    };
    if (!row) return topBannerView(facts);
    const { attempt, workflowName } = row;
    const arrived = {
      fileCount: attempt.waitingCount,
      folderName: folderName(attempt.sourceFolder),
      workflowName,
      mayHaveRun: attempt.reason === 'may-have-run',
    };
    return topBannerView({ ...facts, arrived });
  });

  readonly banner = computed(() => {
    const banner = this.current();
    return banner?.id === this.dismissed() ? undefined : banner;
  });

  start(): void {
    this.gate.followPause();
    this.connectivityWatch.start();
  }

  /** Hides the banner for as long as the window lives. */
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
        return this.attempts.settleAll();
      case 'resume-all':
        return this.gate.resumeAll();
      case 'run-them':
        return this.runArrived();
      case 'not-now':
        // The files wait on in History.
        this.dismiss();
    }
  }

  private async runArrived(): Promise<void> {
    const row = this.arrivedRow();
    if (row) await this.attempts.runNow(row.id);
  }
}
