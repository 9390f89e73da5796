import { logger } from './tools/logger';
import { redactedMessage } from './secrets/redact';

export interface VersionResetDeps {
  currentVersion: string;
  settingsStore: {
    get(key: 'lastAppVersion'): unknown;
    set(key: 'lastAppVersion' | 'onboardingCompleted', value: unknown): Promise<void>;
  };
  authManager: { forgetStoredSession(): Promise<void> };
}

/** Another version starts with a fresh sign-in and the setup wizard; everything else that was stored stays. */
export async function applyVersionReset({
  currentVersion,
  settingsStore,
  authManager,
}: VersionResetDeps): Promise<boolean> {
  const lastVersion = settingsStore.get('lastAppVersion');
  if (lastVersion === currentVersion) return false;
  logger.info('App version changed — starting a fresh session', { from: lastVersion || '(none)', to: currentVersion });
  try {
    await authManager.forgetStoredSession();
    await settingsStore.set('onboardingCompleted', false);
    // Saved last, so that after a failure the next launch tries everything again.
    await settingsStore.set('lastAppVersion', currentVersion);
    return true;
  } catch (error) {
    logger.error('Version-change reset failed — will retry next launch', { error: redactedMessage(error) });
    return false;
  }
}
