import { Injectable, inject } from '@angular/core';
import { AuthService, AuthStore } from '@orvend/settings-data-access';
import { NotificationStore } from './notification-store';

/** The sign-in of every place that has no room of its own for an error, or for a way to cancel. */
@Injectable({ providedIn: 'root' })
export class SignInService {
  private readonly auth = inject(AuthStore);
  private readonly authService = inject(AuthService);
  private readonly notifications = inject(NotificationStore);

  private isPending = false;

  isWaiting(): boolean {
    return this.isPending || this.auth.isSigningIn();
  }

  /** Starts only by a press. Repeated presses would open a browser tab each, but that tab may be closed by now. */
  async signIn(): Promise<void> {
    if (this.isWaiting()) {
      this.offerToCancel();
      return;
    }
    this.isPending = true;
    // The status itself arrives as a push.
    const { reason, error } = await this.authService.login();
    this.isPending = false;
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
}
