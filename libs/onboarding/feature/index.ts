export { OnboardingWizardComponent } from './onboarding-wizard.component';
