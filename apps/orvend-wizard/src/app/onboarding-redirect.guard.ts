import { inject } from '@angular/core';
import { RedirectCommand, Router } from '@angular/router';
import type { CanActivateFn } from '@angular/router';
import { SettingsStore } from '@orvend/settings-data-access';

/** Keeps a first-time user in setup. */
export const onboardingRedirectGuard: CanActivateFn = async () => {
  const settings = inject(SettingsStore);
  const router = inject(Router);

  // The first navigation doesn't wait for the window's own loading, which reports a failure.
  await settings.ensureLoaded();
  // Setup tells by `info` that the person was sent there.
  return (
    settings.settings().onboardingCompleted ||
    new RedirectCommand(router.createUrlTree(['/onboarding']), { info: 'guard_redirect' })
  );
};
