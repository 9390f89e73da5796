/** What the cloud services use of the sign-in; no call ever opens a browser. */
export interface TokenProvider {
  /** The access token, renewed when it is missing, expired or `forceRefresh` is set; null when none can be had. */
  getAccessToken(forceRefresh?: boolean): Promise<string | null>;
  /** Whether only the person can bring the session back. */
  isSignedOut(): boolean;
  /** The configured API base address; empty when there is none. */
  apiBaseUrl(): string;
  /** Drops the access token held in memory, so that the next demand renews it. */
  invalidateAccessToken(): void;
}
