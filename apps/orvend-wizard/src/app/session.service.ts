import { DestroyRef, Injectable, inject } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import type { AuthStatus } from '@orvend/core-utils';
import { AuthService, AuthStore } from '@orvend/settings-data-access';

/** Mirrors the main process's sign-in, counts lost sessions, and holds the frame's one way to sign in again. */
@Injectable({ providedIn: 'root' })
export class SessionService {
  private readonly auth = inject(AuthStore);
  private readonly authService = inject(AuthService);
  private readonly analytics = inject(AnalyticsService);
  private readonly notifications = inject(NotificationStore);
  private readonly destroyRef = inject(DestroyRef);

  /** The current loss is counted; both the first pull and a push may report it. */
  private lossCounted = false;
  private promptShownAt: number | undefined;
  private signInPending = false;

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
      // Without an answer the window stays signed out.
    }
  }

  /** Starts only by a press. Repeated presses would open a browser tab each, but that tab may be closed by now. */
  async signIn(): Promise<void> {
    if (this.signInPending || this.auth.isSigningIn()) {
      this.offerToCancel();
      return;
    }
    this.signInPending = true;
    this.analytics.track(AnalyticsEventName.ReauthPromptClicked, {
      seconds_shown: this.promptShownAt && Math.round((Date.now() - this.promptShownAt) / 1000),
    });
    // The status itself arrives as a push, but the banner that started this has no place for an error.
    const { reason, error } = await this.authService.login();
    this.signInPending = false;
    if (reason === 'signin-failed' && error) this.notifications.notify('error', error);
  }

  private offerToCancel(): void {
    const cancel = () => {
      void this.authService.cancelLogin();
      this.notifications.dismiss(toast);
    };
    const toast: string = this.notifications.notify('info', 'Finish signing in in your browser.', {
      action: { label: 'Cancel', run: cancel },
    });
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
