import { computed, inject } from '@angular/core';
import { patchState, signalStore, withComputed, withMethods, withState } from '@ngrx/signals';
import { INITIAL_AUTH_STATUS } from '@orvend/core-utils';
import type { AuthStatus } from '@orvend/core-utils';
import { AuthService } from './auth.service';

/** Whether the current session was seen to reach the API. */
export type VerifyState = 'unverified' | 'verifying' | 'ok' | 'failed';

interface AuthStoreState {
  readonly status: AuthStatus;
  readonly sessionActive: boolean;
  readonly verify: VerifyState;
  readonly verifyError: string | null;
}

const INITIAL_STATE: AuthStoreState = {
  status: INITIAL_AUTH_STATUS,
  sessionActive: false,
  verify: 'unverified',
  verifyError: null,
};

/** The state of the sign-in, as the main process reports it. */
export const AuthStore = signalStore(
  { providedIn: 'root' },
  withState(INITIAL_STATE),
  withComputed(({ status, sessionActive }) => ({
    isSignedIn: computed(() => sessionActive()),
    /** Somebody has to sign in. A session that is being decided or waits for the network isn't over. */
    isSignedOut: computed(() => {
      const { state, reason } = status();
      return status() !== INITIAL_AUTH_STATUS && state === 'signedOut' && reason !== 'offline';
    }),
    isBusy: computed(() => status().state === 'signingIn' || status().state === 'refreshing'),
    isSigningIn: computed(() => status().state === 'signingIn'),
    user: computed(() => status().user),
    authError: computed(() => status().error),
    displayName: computed(() => status().user?.name || status().user?.email || 'Signed in'),
  })),
  withMethods((store) => ({
    setStatus(status: AuthStatus): void {
      // A refresh goes on with the session that there was, if any.
      const sessionActive = status.state === 'refreshing' ? store.sessionActive() : status.state === 'signedIn';
      const sameSession = sessionActive === store.sessionActive();
      patchState(store, { status, sessionActive }, sameSession ? {} : { verify: 'unverified', verifyError: null });
    },

    setVerifying: () => patchState(store, { verify: 'verifying', verifyError: null }),

    setVerifyResult(success: boolean, verifyError: string | null = null): void {
      patchState(store, { verify: success ? 'ok' : 'failed', verifyError });
    },
  })),
  withMethods((store, service = inject(AuthService)) => {
    let lastCheck = 0;
    const check = async (describe: (error: unknown) => string): Promise<void> => {
      const number = ++lastCheck;
      const failed = (error: unknown) => ({ success: false, error: describe(error) });
      const { success, error } = await service.verify().catch(failed);
      // A slow answer may be about the session before.
      if (number === lastCheck) store.setVerifyResult(success, error);
    };
    return {
      /**
       * Checks once for each session that it reaches the API, whoever hears of the session first. `describe` words a
       * request that could not be made.
       */
      async verifyNewSession(describe: (error: unknown) => string = () => 'Connection check failed.'): Promise<void> {
        if (store.status().state !== 'signedIn' || store.verify() !== 'unverified') return;
        store.setVerifying();
        await check(describe);
      },

      /** The API may be within reach since a check failed. Until that is known, the failure stands. */
      async verifyAgain(describe: (error: unknown) => string): Promise<void> {
        if (store.isSignedIn() && store.verify() === 'failed') await check(describe);
      },
    };
  }),
);

export type AuthStore = InstanceType<typeof AuthStore>;
