import { Injectable, inject } from '@angular/core';
import type { AuthStatus, VerifyResult } from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';

/** Asks the main process, which holds the session; no token ever comes here. */
@Injectable({ providedIn: 'root' })
export class AuthService {
  private readonly bridge = inject(BridgeService);

  status(): Promise<AuthStatus> {
    return this.bridge.invoke('auth:status');
  }

  /** Opens the system's browser. A failed sign-in is an answer too: a status with an error. */
  login(): Promise<AuthStatus> {
    return this.bridge.invoke('auth:login');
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
