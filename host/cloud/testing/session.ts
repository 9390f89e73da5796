import type { TokenProvider } from '../../auth';

/** A sign-in whose tokens the tests choose. */
export class Session implements TokenProvider {
  token: string | null = 'token-1';
  /** The token that a forced refresh answers. */
  renewed: string | null = 'token-2';
  refreshes = 0;
  invalidated = 0;

  constructor(public base: string) {}

  getAccessToken(forceRefresh = false): Promise<string | null> {
    if (forceRefresh) {
      this.refreshes += 1;
      this.token = this.renewed;
    }
    return Promise.resolve(this.token);
  }

  isSignedOut(): boolean {
    return this.token === null;
  }

  apiBaseUrl(): string {
    return this.base;
  }

  invalidateAccessToken(): void {
    this.invalidated += 1;
  }
}
