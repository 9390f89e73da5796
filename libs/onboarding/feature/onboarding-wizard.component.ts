import { ChangeDetectionStrategy, Component, ElementRef, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import { SettingsService, SettingsStore } from '@orvend/settings-data-access';
import { StepIndicatorComponent } from '@orvend/shared-ui';
import { faCircleCheckOutline, faHandshakeOutline, faIdCardOutline } from '@orvend/shared-utils';
import { DoneStepComponent } from './steps/done-step.component';
import { SignInStepComponent } from './steps/sign-in-step.component';
import { WelcomeStepComponent } from './steps/welcome-step.component';

/** Positions in the step indicator, which the main process knows as well. */
const Step = { WELCOME: 0, SIGN_IN: 1, DONE: 2 } as const;

/** First-run setup. It stores nothing until it is finished; until then every other page leads back here. */
@Component({
  selector: 'orvend-onboarding-wizard',
  templateUrl: './onboarding-wizard.component.html',
  styleUrl: './onboarding-wizard.component.scss',
  imports: [DoneStepComponent, SignInStepComponent, StepIndicatorComponent, WelcomeStepComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OnboardingWizardComponent {
  private readonly analytics = inject(AnalyticsService);
  private readonly bridge = inject(BridgeService);
  private readonly settings = inject(SettingsStore);
  private readonly settingsService = inject(SettingsService);
  private readonly router = inject(Router);

  protected readonly Step = Step;
  protected readonly steps = [
    { label: 'Welcome', icon: faHandshakeOutline },
    { label: 'Sign in', icon: faIdCardOutline },
    { label: 'Done', icon: faCircleCheckOutline },
  ];
  protected readonly currentStep = signal<number>(Step.WELCOME);

  private readonly startedAt = Date.now();
  private backCount = 0;

  constructor() {
    // The guard names itself in `info` when it sent the person here.
    const sentHere = this.router.currentNavigation()?.extras.info === 'guard_redirect';
    this.analytics.track(AnalyticsEventName.Onboarding, { entry: sentHere ? 'guard_redirect' : 'direct' }, 'requested');
    this.show(Step.WELCOME);
    ignoreRepeatedClicks(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }

  protected onWelcomeNext(): void {
    this.show(Step.SIGN_IN);
  }

  protected onSignedIn(): void {
    this.show(Step.DONE);
  }

  protected onSignInBack(): void {
    this.backCount++;
    this.show(Step.WELCOME);
  }

  protected async onFinish(): Promise<void> {
    // Ahead of the save: a finish that can't be stored is still no setup that was abandoned.
    this.analytics.track(
      AnalyticsEventName.Onboarding,
      { total_duration_ms: Date.now() - this.startedAt, back_count: this.backCount },
      'succeeded',
    );
    await this.settingsService.save({ onboardingCompleted: true });
    // Ahead of the navigation, whose guard reads it.
    this.settings.setOnboardingCompleted(true);
    await this.router.navigate(['/home']);
  }

  /** The main process reports the last step of a setup that was abandoned. */
  private show(step: number): void {
    this.currentStep.set(step);
    this.bridge.send('onboarding:step', step);
  }
}

/** A double click is one press: the last button would finish the setup, and report it, twice. */
function ignoreRepeatedClicks(element: HTMLElement): void {
  const ignore = (event: MouseEvent) => {
    if (event.detail > 1) event.stopPropagation();
  };
  element.addEventListener('click', ignore, { capture: true });
}
