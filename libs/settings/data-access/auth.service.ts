import { Injectable, inject } from '@angular/core';
import type { AuthStatus, VerifyResult } from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';
import { INITIAL_AUTH_STATUS } from '@orvend/core-utils';

const NO_ANSWER: AuthStatus = {
  ...INITIAL_AUTH_STATUS,
  error: 'Sign-in failed. Please try again.',
  reason: 'signin-failed',
};

/** Asks the main process, which holds the session; no token ever comes here. */
@Injectable({ providedIn: 'root' })
export class AuthService {
  private readonly bridge = inject(BridgeService);

  status(): Promise<AuthStatus> {
    return this.bridge.invoke('auth:status');
  }

  /** Opens the system's browser. Never fails: a failed sign-in is a status with an error. */
  login(): Promise<AuthStatus> {
    return this.bridge.invoke('auth:login').catch(() => NO_ANSWER);
  }

  cancelLogin(): Promise<void> {
    return this.bridge.invoke('auth:cancel-login');
  }

  logout(): Promise<AuthStatus> {
    return this.bridge.invoke('auth:logout');
  }

  /** Fails only when the request could not be made at all. */
  verify(): Promise<VerifyResult> {
    return this.bridge.invoke('auth:verify-connection');
  }

  /** Returns the function that ends the subscription. */
  subscribe(listener: (status: AuthStatus) => void): () => void {
    return this.bridge.on('auth:status-changed', listener);
  }
}
