/*
 * Runs one sign-in from button press to result. The service's answer goes into the shared
 * AuthStore, where an error can be read as well, while `signingIn` covers just the wait in this
 * component. Moving on or back is left to the parent through the outputs.
 */
import { ChangeDetectionStrategy, Component, inject, output, signal } from '@angular/core';
import { AuthService, AuthStore } from '@orvend/settings-data-access';
import { IconComponent, SpinnerComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faCircleCheck, faCircleXmark, faIdCardOutline } from '@orvend/shared-utils';
import { FocusWhenShownDirective } from '../focus-when-shown.directive';

/** Signing in happens in the browser; this step waits for how it ends. */
@Component({
  selector: 'orvend-sign-in-step',
  templateUrl: './sign-in-step.component.html',
  styleUrls: ['./step.scss', './sign-in-step.component.scss'],
  imports: [FaToSvgIconPipe, FocusWhenShownDirective, IconComponent, SpinnerComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SignInStepComponent {
  readonly next = output();
  readonly back = output();

  private readonly service = inject(AuthService);
  protected readonly auth = inject(AuthStore);
  protected readonly icon = faIdCardOutline;
  protected readonly signedInIcon = faCircleCheck;
  protected readonly failedIcon = faCircleXmark;

  /** Whether the sign-in that was started here is still in progress. */
  protected readonly signingIn = signal(false);

  protected async signIn(): Promise<void> {
    this.signingIn.set(true);
    this.auth.setStatus(await this.service.login());
    this.signingIn.set(false);
    // Not awaited, so the step doesn't wait for the connection check. After a failed or cancelled
    // login it returns without a request.
    void this.auth.verifyNewSession();
  }

  /**
   * Leaves `signingIn` alone: it turns false once the pending login() in signIn() is answered.
   */
  protected cancel(): void {
    void this.service.cancelLogin();
  }
}
