import { suspectOf } from '../tools/error-message';
import { logger } from '../tools/logger';
import { redact, redactedMessage } from '../secrets/redact';
import type { AuthErrorReason, AuthState, AuthStatus, AuthUser } from '@orvend/bridge-contract';
import { DeepLinkCallbackReceiver } from './deep-link-callback-receiver';
import { userFromClaims } from './identity-claims';
import type { OidcConfig, OidcModule, TokenResponse } from './oidc-module';
import { OpenIdModule } from './oidc-module';
import { isDefinitiveGrantFailure, loginErrorMessage } from './provider-error';
import type { SecretFiles } from './refresh-token-store';
import { RefreshTokenStore } from './refresh-token-store';
import { LOGIN_TIMEOUT_MS, REAUTH_PROMPT, REFRESH_BUFFER_MS } from './sign-in-config';
import type { TokenProvider } from './token-provider';

const TRANSIENT_RETRY_MS = 30_000;
const PROACTIVE_REFRESH_FLOOR_MS = 30_000;
const ERASE_RETRY_MS = 30_000;
const DEFAULT_LIFETIME_S = 3600;
/** Node.js fires a timer with a longer delay at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

const couldNotRestore = (error: unknown): string =>
  `Could not restore your session — check ${suspectOf(error)}. Retrying shortly.`;
const EXPIRED = 'Your session expired. Please sign in again.';
const KEY_STORE_LOCKED = 'Could not restore your session — your key store is locked. Unlock it to stay signed in.';

type CallbackReceiver = Pick<DeepLinkCallbackReceiver, 'start' | 'waitForCallback' | 'stop'>;

export interface AuthManagerDeps {
  /** Opens the sign-in page in the system's browser. */
  openExternal: (address: string) => Promise<void>;
  oidcModule?: OidcModule;
  /** Makes a fresh receiver for each sign-in. */
  receiverFactory?: () => CallbackReceiver;
  loginTimeoutMs?: number;
}

type StatusListener = (status: AuthStatus) => void;

/**
 * The person's sign-in: through the browser, kept alive by a stored refresh token, ended by a sign-out.
 *
 * Other operations can run during each `await`. A sign-in, cancel or sign-out takes the next number of `#sessionOp`.
 * After an `await`, an operation goes on only if its number is still the current one; otherwise it publishes nothing.
 */
export class AuthManager implements TokenProvider {
  #state: AuthState = 'signedOut';
  #user: AuthUser | null = null;
  #error: string | null = null;
  #reason: AuthErrorReason | null = null;

  readonly #refreshTokens: RefreshTokenStore;
  readonly #oidcModule: OidcModule;
  #oidcConfig: Promise<OidcConfig> | null = null;
  #accessToken: { token: string; expiresAt: number } | null = null;
  #inFlightRefresh: Promise<string | null> | null = null;
  #inFlightSignOut: Promise<AuthStatus> | null = null;
  #refreshTimer: NodeJS.Timeout | null = null;
  #retryTimer: NodeJS.Timeout | null = null;
  /** Set while a sign-in is under way; only then can one be cancelled. */
  #activeReceiver: CallbackReceiver | null = null;
  /** Makes the next sign-in ask for the password: the browser's session outlives a sign-out and would skip that. */
  #reauthNextLogin = false;
  readonly #listeners = new Set<StatusListener>();
  #disposed = false;
  #sessionOp = 0;
  /** The operation that is deleting the stored session; while it is the current one, no refresh may start. */
  #erasingOp: number | null = null;

  constructor(
    private readonly secrets: SecretFiles,
    private readonly settings: { get(key: 'apiBaseUrl'): string },
    private readonly deps: AuthManagerDeps,
  ) {
    this.#refreshTokens = new RefreshTokenStore(secrets);
    this.#oidcModule = deps.oidcModule ?? new OpenIdModule();
  }

  getStatus(): AuthStatus {
    return { state: this.#state, user: this.#user && { ...this.#user }, error: this.#error, reason: this.#reason };
  }

  /** The returned function removes the listener again. */
  onStatusChange(listener: StatusListener): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  apiBaseUrl(): string {
    return this.settings.get('apiBaseUrl').trim();
  }

  isSignedOut(): boolean {
    return (this.#state === 'signedOut' && this.#reason !== 'offline') || this.#state === 'signingIn';
  }

  invalidateAccessToken(): void {
    this.#accessToken = null;
  }

  /** Renews the stored session at start-up, if there is one; if the key store is locked, as soon as it is unlocked. */
  async initialize(): Promise<void> {
    if (!(await this.#refreshTokens.isStored())) return;
    const op = this.#sessionOp;
    const isAwaited = (): boolean => this.#sessionOp === op && !this.#disposed;
    if (!(await this.secrets.isOpen())) {
      if (isAwaited()) this.#setStatus('signedOut', null, KEY_STORE_LOCKED, 'offline');
      // Whoever has closed the question has to be told why nothing runs, and how to go on.
      if (!(await this.secrets.answered()) && isAwaited()) {
        this.#setStatus('signedOut', null, KEY_STORE_LOCKED, 'locked');
      }
      await this.secrets.opened();
    }
    if (!isAwaited()) return;
    const token = await this.getAccessToken(true);
    if (token === null && this.#error === KEY_STORE_LOCKED) this.#setStatus('signedOut', null);
  }

  /** Signs in through the system's browser and answers the status at the end of the attempt. */
  async login(): Promise<AuthStatus> {
    this.cancelLogin();
    this.#clearTimers();
    const op = ++this.#sessionOp;
    this.#setStatus('signingIn', this.#user);
    const receiver = this.deps.receiverFactory?.() ?? new DeepLinkCallbackReceiver();
    this.#activeReceiver = receiver;
    try {
      await this.#signInThroughBrowser(op, receiver);
    } catch (error) {
      await this.#endFailedSignIn(op, error);
    } finally {
      receiver.stop();
      if (this.#activeReceiver === receiver) this.#activeReceiver = null;
    }
    return this.getStatus();
  }

  /** Does nothing when no sign-in is pending. */
  cancelLogin(): void {
    if (!this.#activeReceiver) return;
    const op = ++this.#sessionOp;
    this.#activeReceiver.stop();
    this.#activeReceiver = null;
    this.#clearInMemorySession();
    // Called before the status is published: it blocks refreshes, and a listener may ask for a token at once.
    void this.#discardStoredSession(op);
    this.#setStatus('signedOut', null);
  }

  logout(): Promise<AuthStatus> {
    const signOut = this.#signOut().finally(() => {
      if (this.#inFlightSignOut === signOut) this.#inFlightSignOut = null;
    });
    this.#inFlightSignOut = signOut;
    return signOut;
  }

  async #signOut(): Promise<AuthStatus> {
    this.cancelLogin();
    this.#reauthNextLogin = true;
    const op = ++this.#sessionOp;
    this.#clearTimers();
    const tokens = await this.#eraseStoredSession(() => this.#sessionOp === op);
    if (this.#sessionOp === op) {
      this.#setStatus('signedOut', null);
      await this.#revoke(tokens);
    }
    return this.getStatus();
  }

  /** Called when a new version starts for the first time; fails when the stored token can't be deleted. */
  async forgetStoredSession(): Promise<void> {
    const op = ++this.#sessionOp;
    this.#erasingOp = op;
    this.#clearInMemorySession();
    const gone = await this.#refreshTokens.erase(() => this.#sessionOp === op);
    this.#endErasing(op);
    if (!gone) throw new Error('Stored session could not be deleted');
  }

  /** For the quit: ends everything that is pending and leaves the stored session as it is. */
  dispose(): void {
    this.#disposed = true;
    this.cancelLogin();
    this.#clearTimers();
    this.#listeners.clear();
  }

  /** Settles when no renewal or sign-out is under way; until then the token on disk may be used up or about to go. */
  async settled(): Promise<void> {
    await Promise.allSettled([this.#inFlightRefresh, this.#inFlightSignOut]);
  }

  /** Callers that come while a refresh is under way share it: two at once would spend the same refresh token. */
  async getAccessToken(forceRefresh = false): Promise<string | null> {
    const token = this.#unexpiredToken();
    if (!forceRefresh && token !== null) return token;
    this.#inFlightRefresh ??= this.#refreshOnce().finally(() => {
      this.#inFlightRefresh = null;
    });
    return this.#inFlightRefresh;
  }

  #unexpiredToken(): string | null {
    return this.#accessToken && this.#accessToken.expiresAt > Date.now() ? this.#accessToken.token : null;
  }

  #setStatus(
    state: AuthState,
    user: AuthUser | null,
    error: string | null = null,
    reason: AuthErrorReason | null = null,
  ): void {
    this.#state = state;
    this.#user = user;
    this.#error = error;
    this.#reason = error === null ? null : reason;
    const status = this.getStatus();
    for (const listener of [...this.#listeners]) listener(status);
  }

  /** Discovered once; a failed discovery is forgotten, so that the next caller tries again. */
  #getOidcConfig(): Promise<OidcConfig> {
    this.#oidcConfig ??= this.#oidcModule.discovery().catch((error: unknown) => {
      this.#oidcConfig = null;
      throw error;
    });
    return this.#oidcConfig;
  }

  async #signInThroughBrowser(op: number, receiver: CallbackReceiver): Promise<void> {
    const isCurrent = (): boolean => this.#sessionOp === op;
    const provider = await this.#getOidcConfig();
    if (!isCurrent()) return;
    const { redirectUri } = await receiver.start();
    if (!isCurrent()) return;
    const prompt = this.#reauthNextLogin ? REAUTH_PROMPT : undefined;
    const request = await provider.authorizationRequest(redirectUri, prompt);
    if (!isCurrent()) return;

    // Some systems report the browser as opened only when it closes, so the answer may come first.
    const callback = receiver.waitForCallback(this.deps.loginTimeoutMs ?? LOGIN_TIMEOUT_MS, request.state);
    const callbackUrl = await Promise.race([callback, this.deps.openExternal(request.url).then(() => callback)]);
    if (!isCurrent()) return;

    const response = await request.exchange(callbackUrl);
    // Without a refresh token of its own, this session would later be renewed as the one from before, of anybody.
    if (!response.refreshToken) await this.#discardStoredSession(op);
    if (!(await this.#storeTokens(response, isCurrent)) || !isCurrent()) return;
    this.#reauthNextLogin = false;
    this.#setStatus('signedIn', this.#user);
  }

  async #endFailedSignIn(op: number, error: unknown): Promise<void> {
    if (this.#sessionOp !== op) return;
    // Otherwise a session would come back by itself, maybe somebody else's, though the status says signed out.
    await this.#discardStoredSession(op);
    if (this.#sessionOp !== op) return;
    logger.warn('Sign-in failed', { error: redactedMessage(error) });
    this.#setStatus('signedOut', null, redact(loginErrorMessage(error)), 'signin-failed');
  }

  async #refreshOnce(): Promise<string | null> {
    const op = this.#sessionOp;
    const isCurrent = (): boolean => this.#sessionOp === op;
    const isAwaited = (): boolean => isCurrent() && !this.#disposed;
    if (this.#state === 'signingIn' || this.#erasingOp === op) return null;
    const wasSignedIn = this.#state === 'signedIn';
    const refreshToken = await this.#refreshTokens.read();
    if (refreshToken === null) {
      const isOver = wasSignedIn && this.#unexpiredToken() === null && !(await this.#refreshTokens.isStored());
      if (isOver && isAwaited()) this.#endExpiredSession();
      return null;
    }
    if (!isAwaited()) return null;
    this.#setStatus('refreshing', this.#user);
    try {
      // A renewed token that couldn't be stored before is stored now; the refresh works without that too.
      await this.#refreshTokens.save(isCurrent).catch(() => false);
      const provider = await this.#getOidcConfig();
      // A grant sent while quitting could spend the stored token and leave no time to store the new one.
      if (!isAwaited()) return null;
      const response = await provider.refreshTokenGrant(refreshToken, (renewed) => {
        if (isCurrent()) this.#refreshTokens.hold(renewed);
      });
      if (!(await this.#storeTokens(response, isCurrent)) || !isCurrent()) return null;
      this.#setStatus('signedIn', this.#user);
      return response.accessToken;
    } catch (error) {
      if (isAwaited()) await this.#endFailedRefresh(error, isCurrent, wasSignedIn);
      return null;
    }
  }

  async #endFailedRefresh(error: unknown, isCurrent: () => boolean, wasSignedIn: boolean): Promise<void> {
    if (isDefinitiveGrantFailure(error)) {
      logger.warn('Refresh grant rejected; clearing session');
      await this.#eraseStoredSession(isCurrent);
      if (isCurrent()) this.#endExpiredSession();
      return;
    }
    logger.warn('Token refresh failed (transient)', { error: redactedMessage(error) });
    this.#scheduleRetry();
    if (wasSignedIn) this.#setStatus('signedIn', this.#user);
    else this.#setStatus('signedOut', null, couldNotRestore(error), 'offline');
  }

  #endExpiredSession(): void {
    this.#clearInMemorySession();
    this.#setStatus('signedOut', null, EXPIRED, 'expired');
  }

  /**
   * Takes over the tokens of a sign-in or refresh and stores the refresh token. Answers false when a newer operation
   * has begun; the tokens are then dropped and revoked.
   */
  async #storeTokens(response: TokenResponse, isCurrent: () => boolean): Promise<boolean> {
    const lifetime = response.expiresIn ?? DEFAULT_LIFETIME_S;
    const accessToken = { token: response.accessToken, expiresAt: Date.now() + lifetime * 1000 };
    if (isCurrent()) {
      this.#accessToken = accessToken;
      if (response.refreshToken) this.#refreshTokens.hold(response.refreshToken);
    }
    if (!isCurrent() || !(await this.#refreshTokens.save(isCurrent))) {
      if (this.#accessToken === accessToken) this.#clearInMemorySession();
      if (response.refreshToken) await this.#revoke([response.refreshToken]);
      return false;
    }
    if (response.claims) this.#user = userFromClaims(response.claims);
    this.#scheduleProactiveRefresh(lifetime);
    return true;
  }

  /**
   * A sign-in that failed or was cancelled ends the session from before too: its token would bring that session back
   * while the status says signed out. A quit leaves it as it was.
   */
  async #discardStoredSession(op: number): Promise<void> {
    const isCurrent = (): boolean => this.#sessionOp === op && !this.#disposed;
    const tokens = await this.#eraseStoredSession(isCurrent);
    if (isCurrent()) await this.#revoke(tokens);
  }

  /** Deletes the stored token and answers the tokens to revoke. No refresh starts until the file is really gone. */
  async #eraseStoredSession(isCurrent: () => boolean): Promise<string[]> {
    const op = this.#sessionOp;
    this.#erasingOp = op;
    const tokens = await this.#refreshTokens.readAll();
    if (await this.#refreshTokens.erase(isCurrent)) this.#endErasing(op);
    else void this.#eraseUntilGone(op, isCurrent);
    if (isCurrent()) this.#clearInMemorySession();
    return tokens;
  }

  async #eraseUntilGone(op: number, isCurrent: () => boolean): Promise<void> {
    logger.warn('Stored session could not be deleted; trying again every 30 seconds');
    do {
      await new Promise((resolve) => setTimeout(resolve, ERASE_RETRY_MS).unref());
    } while (!this.#disposed && !(await this.#refreshTokens.erase(isCurrent)));
    this.#endErasing(op);
  }

  #endErasing(op: number): void {
    if (this.#erasingOp === op) this.#erasingOp = null;
  }

  async #revoke(refreshTokens: string[]): Promise<void> {
    for (const token of refreshTokens) {
      try {
        const provider = await this.#getOidcConfig();
        await provider.tokenRevocation(token);
      } catch (error) {
        logger.warn('Refresh-token revocation failed (ignored)', { error: redactedMessage(error) });
      }
    }
  }

  #clearInMemorySession(): void {
    this.#clearTimers();
    this.#accessToken = null;
    this.#user = null;
  }

  #clearTimers(): void {
    if (this.#refreshTimer) clearTimeout(this.#refreshTimer);
    if (this.#retryTimer) clearTimeout(this.#retryTimer);
    this.#refreshTimer = null;
    this.#retryTimer = null;
  }

  #scheduleProactiveRefresh(lifetimeSeconds: number): void {
    this.#clearTimers();
    if (this.#disposed) return;
    const delay = Math.max(lifetimeSeconds * 1000 - REFRESH_BUFFER_MS, PROACTIVE_REFRESH_FLOOR_MS);
    this.#refreshTimer = setTimeout(() => void this.getAccessToken(true), Math.min(delay, LONGEST_TIMER_MS)).unref();
  }

  #scheduleRetry(): void {
    if (this.#retryTimer || this.#disposed) return;
    this.#retryTimer = setTimeout(() => {
      this.#retryTimer = null;
      void this.getAccessToken(true);
    }, TRANSIENT_RETRY_MS).unref();
  }
}
