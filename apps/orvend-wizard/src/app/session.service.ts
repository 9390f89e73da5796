import { DestroyRef, Injectable, inject } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { SignInService } from '@orvend/core-data-access';
import { AnalyticsEventName, INITIAL_AUTH_STATUS } from '@orvend/core-utils';
import type { AuthStatus } from '@orvend/core-utils';
import { AuthService, AuthStore } from '@orvend/settings-data-access';

/** Mirrors the main process's sign-in, counts lost sessions, and holds the frame's one way to sign in again. */
@Injectable({ providedIn: 'root' })
export class SessionService {
  private readonly auth = inject(AuthStore);
  private readonly authService = inject(AuthService);
  private readonly analytics = inject(AnalyticsService);
  private readonly signIns = inject(SignInService);
  private readonly destroyRef = inject(DestroyRef);

  /** The current loss is counted; both the first pull and a push may report it. */
  private lossCounted = false;
  private promptShownAt: number | undefined;

  follow(): void {
    this.destroyRef.onDestroy(this.authService.subscribe((status) => this.onPushedStatus(status)));
  }

  /** Asks for the status: a session that was found dead at launch was reported before anyone listened. */
  async pull(): Promise<void> {
    try {
      const status = await this.authService.status();
      this.auth.setStatus(status);
      void this.auth.verifyNewSession();
      this.noteLoss(status);
    } catch {
      this.auth.setStatus({ ...INITIAL_AUTH_STATUS });
    }
  }

  signIn(): Promise<void> {
    if (!this.signIns.isWaiting()) {
      this.analytics.track(AnalyticsEventName.ReauthPromptClicked, {
        seconds_shown: this.promptShownAt && Math.round((Date.now() - this.promptShownAt) / 1000),
      });
    }
    return this.signIns.signIn();
  }

  private onPushedStatus(status: AuthStatus): void {
    const isNewSession = status.state === 'signedIn' && !this.auth.isSignedIn();
    this.auth.setStatus(status);
    if (isNewSession) {
      this.lossCounted = false;
      void this.auth.verifyNewSession();
    } else {
      this.noteLoss(status);
    }
  }

  private noteLoss({ reason }: AuthStatus): void {
    if (reason !== 'expired' || this.lossCounted) return;
    this.lossCounted = true;
    this.promptShownAt = Date.now();
    this.analytics.track(AnalyticsEventName.ReauthPromptShown);
  }
}
