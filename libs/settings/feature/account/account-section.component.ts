import { ChangeDetectionStrategy, Component, computed, effect, inject, signal, untracked } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import { AuthService, AuthStore, readableError } from '@orvend/settings-data-access';
import { FormRowComponent, SectionComponent, SpinnerComponent, StatusBadgeComponent } from '@orvend/shared-ui';
import { accountInitials } from './account-initials';

type AccountState = 'signed-in' | 'signing-in' | 'restoring' | 'signed-out';

interface AccountAction {
  readonly label: string;
  readonly run: () => void;
  /** The main action, which is shown as a filled button. */
  readonly leads?: boolean;
}

interface AccountRow {
  readonly label: string;
  readonly hint: string;
  readonly action?: AccountAction;
}

/** Shows who is signed in, with buttons to sign in and out. */
@Component({
  selector: 'orvend-account-section',
  templateUrl: './account-section.component.html',
  styleUrl: './account-section.component.scss',
  imports: [FormRowComponent, SectionComponent, SpinnerComponent, StatusBadgeComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AccountSectionComponent {
  private readonly service = inject(AuthService);
  private readonly analytics = inject(AnalyticsService);
  protected readonly auth = inject(AuthStore);

  /** The sign-in that this page started; another one may be under way as well. */
  private readonly signingIn = signal(false);
  private signingOut = false;

  protected readonly state = computed((): AccountState => {
    if (this.auth.isSignedIn()) return 'signed-in';
    if (this.auth.isSigningIn() || this.signingIn()) return 'signing-in';
    return this.auth.isBusy() ? 'restoring' : 'signed-out';
  });

  protected readonly row = computed((): AccountRow => {
    switch (this.state()) {
      case 'signed-in': {
        const email = this.auth.user()?.email;
        const maker = 'Signed in with Ostrel';
        return {
          label: this.auth.displayName(),
          hint: email ? `${email} · ${maker}` : maker,
          action: { label: 'Sign out', run: () => void this.onSignOut() },
        };
      }
      case 'signing-in':
        return {
          label: 'Signing in…',
          hint: 'Finish signing in in your browser.',
          action: { label: 'Cancel', run: () => this.onCancelSignIn() },
        };
      case 'restoring':
        return { label: 'Restoring your session…', hint: '' };
      case 'signed-out':
        return {
          label: 'You are not signed in',
          hint: 'Sign in with Ostrel to run workflows that use the Ostrel cloud and the assistant.',
          action: { label: 'Sign in', run: () => void this.onSignIn(), leads: true },
        };
    }
  });

  protected readonly initials = computed(() => accountInitials(this.auth.user()));

  constructor() {
    void this.auth.verifyAgain(readableError);
    effect(() => {
      const error = this.auth.authError();
      untracked(() => error && this.reportSignInError());
    });
  }

  /**
   * All states share one button, which keeps the keyboard's place. So the second half of a double click would press what
   * the first press brought.
   */
  protected onPress(action: AccountAction, { detail }: MouseEvent): void {
    if (detail <= 1) action.run();
  }

  protected async onSignIn(): Promise<void> {
    this.signingIn.set(true);
    this.auth.setStatus(await this.service.login());
    this.signingIn.set(false);
    await this.auth.verifyNewSession(readableError);
  }

  protected onCancelSignIn(): void {
    void this.service.cancelLogin();
  }

  protected async onSignOut(): Promise<void> {
    // The answer of an older request could arrive last and show the account as signed in again.
    if (this.signingOut) return;
    this.signingOut = true;
    try {
      this.auth.setStatus(await this.service.logout());
    } finally {
      this.signingOut = false;
    }
  }

  /** The reason only: the text may say more than usage events should know. */
  private reportSignInError(): void {
    this.analytics.track(AnalyticsEventName.ErrorStateShown, {
      surface: 'auth_error_inline',
      error_code: this.auth.status().reason ?? 'unknown',
    });
  }
}
