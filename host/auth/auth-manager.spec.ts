/*
 * Drives one real `AuthManager` per test against an in-memory provider and secret store, under a
 * fake clock. The fakes number their tokens and record what they were asked, so a test can tell
 * which refresh token was spent, stored or revoked. Slow operations pass through a shared gate: a
 * test closes it, starts the manager's work, lets it run up to the gate, brings in a rival call
 * such as a sign-out, and then opens it. That order matters, because the manager drops work whose
 * session number is out of date. Results are read from the returned values, the stored secret and
 * the list of published statuses.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { AuthStatus } from '@orvend/bridge-contract';
import { ReadableError } from '../tools/error-message';
import { AuthManager } from './auth-manager';
import { deepLinkRouter } from './deep-link-router';
import type { AuthorizationRequest, OidcConfig, TokenResponse } from './oidc-module';
import { ProviderError } from './provider-error';
import { DEEP_LINK_SCHEME, LOGIN_TIMEOUT_MS } from './sign-in-config';

/**
 * Compared with `toEqual`, so a leftover user, error or reason fails the test as well as a wrong
 * state.
 */
const SIGNED_OUT = { state: 'signedOut', user: null, error: null, reason: null };

type Operation = 'get' | 'set' | 'delete' | 'discovery' | 'grant' | 'revocation';
/**
 * Shared by both fakes and keyed by operation, so a second hold on the same operation replaces the
 * first.
 */
const held = new Map<Operation, Promise<void>>();

/** Holds up the next call of an operation until the returned function is called. */
function holdNext(operation: Operation): () => void {
  // The promise executor runs at once, so `release` is already the resolver when it is returned;
  // the empty function only gives the variable a first value.
  let release = (): void => undefined;
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  held.set(operation, released);
  return release;
}

async function passage(operation: Operation): Promise<void> {
  const released = held.get(operation);
  // Taken out before the wait, so just one call is held. A later call of the same operation, made
  // while the first still waits, passes straight through.
  held.delete(operation);
  await released;
}

/** Answers every grant with the next numbered tokens, and writes down what it was asked. */
class ScriptedProvider implements OidcConfig {
  readonly grants: string[] = [];
  readonly revoked: string[] = [];
  /**
   * In seconds, as `expiresIn` is. Set it before the sign-in or renewal that should use it.
   */
  lifetime = 3600;
  #count = 0;

  /**
   * Sign-ins and renewals share the counter: after a sign-in with "refresh-1", the first renewal
   * gives "refresh-2". A rejected mock does not come here and uses up no number.
   */
  tokens = (): TokenResponse => {
    this.#count += 1;
    const claims = { ostrel_user_id: '7' };
    return {
      accessToken: `access-${this.#count}`,
      refreshToken: `refresh-${this.#count}`,
      expiresIn: this.lifetime,
      claims,
    };
  };
  /**
   * Answers the provider itself, which therefore stands for both the module and the discovered
   * configuration.
   */
  discovery = vi.fn(async (): Promise<OidcConfig> => {
    await passage('discovery');
    return this;
  });
  exchange = vi.fn(async () => this.tokens());
  authorizationRequest = async (): Promise<AuthorizationRequest> => ({
    url: 'https://login.test',
    state: 's',
    exchange: this.exchange,
  });
  /**
   * Kept apart from `refreshTokenGrant`, so a test can make the answer fail while the token that
   * was sent is still recorded.
   */
  grant = vi.fn(async () => {
    await passage('grant');
    return this.tokens();
  });
  refreshTokenGrant = (token: string): Promise<TokenResponse> => {
    this.grants.push(token);
    return this.grant();
  };
  tokenRevocation = async (token: string): Promise<void> => {
    await passage('revocation');
    this.revoked.push(token);
  };
}

/**
 * One slot stands for the disk, whatever the key. A held write or deletion changes `stored` only
 * once it is released, so a test can act while the old value is still there.
 */
class Secrets {
  stored: string | null = null;
  get = vi.fn(async () => {
    await passage('get');
    return this.stored;
  });
  has = async (): Promise<boolean> => this.stored !== null;
  /**
   * By default the key store is open, so `initialize` goes on to the refresh without asking or
   * waiting.
   */
  isOpen = vi.fn(async () => true);
  answered = vi.fn(async () => true);
  opened = vi.fn(async () => undefined);
  set = vi.fn(async (_key: string, value: string) => {
    await passage('set');
    this.stored = value;
  });
  /**
   * Separate from the `delete` mock, so that a test can put the working deletion back after making
   * it do nothing.
   */
  remove = async (): Promise<void> => {
    await passage('delete');
    this.stored = null;
  };
  delete = vi.fn(this.remove);
}

let provider: ScriptedProvider;
let secrets: Secrets;
let manager: AuthManager;
let published: AuthStatus[];
/**
 * Read through an arrow function at each call, so a test can change the browser's behaviour after
 * the manager is built.
 */
let openExternal: (address: string) => Promise<void>;

/**
 * Lets pending promise steps run without moving the clock, so the manager gets as far as its next
 * held operation or timer.
 */
const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(0);
const pass = (seconds: number): Promise<unknown> => vi.advanceTimersByTimeAsync(seconds * 1000);
/**
 * The `state=s` matches the state of the scripted authorization request. The callback is sent
 * before the opener resolves, which the manager allows for by waiting for it before it opens the
 * browser.
 */
const answerInBrowser = async (): Promise<void> =>
  void deepLinkRouter.dispatch(`${DEEP_LINK_SCHEME}:/callback?code=c&state=s`);
const leaveBrowserOpen = (): Promise<void> => Promise.resolve();

beforeEach(() => {
  // Has to come before the manager does any work: token expiry is reckoned from `Date.now()`, and
  // renewals and retries are timers.
  vi.useFakeTimers();
  held.clear();
  provider = new ScriptedProvider();
  secrets = new Secrets();
  published = [];
  openExternal = answerInBrowser;
  manager = new AuthManager(
    secrets,
    { get: () => '  https://api.test/base ' },
    {
      oidcModule: provider,
      openExternal: (address) => openExternal(address),
    },
  );
  manager.onStatusChange((status) => published.push(status));
});

afterEach(() => {
  // Disposed while the fake clock is still installed, so the manager's timers are cleared by the
  // same clock that made them.
  manager.dispose();
  vi.useRealTimers();
});

/** Signs in and gets "access-1" and "refresh-1". */
async function signIn(): Promise<void> {
  await manager.login();
  expect(manager.getStatus().state).toBe('signedIn');
  // Drops "signingIn" and "signedIn", so that tests count only the statuses that follow.
  published.length = 0;
}

/** Starts another sign-in, which then waits for the browser. */
async function startSignIn(): Promise<{ attempt: Promise<AuthStatus> }> {
  openExternal = leaveBrowserOpen;
  const attempt = manager.login();
  await settle();
  // Wrapped in an object because an async function that returned the promise itself would wait for
  // it, and this attempt doesn't end on its own.
  return { attempt };
}

describe('renewing the access token', () => {
  // A 60 s token falls under the floor of 30 s between renewals, so it is renewed at 30, 60 and 90
  // s. Sixty days are 5,184,000,000 ms, more than the 2,147,483,647 ms a timer can take; without
  // the cap the timer would fire at once and renew over and over.
  it.each([
    { lifetime: 600, quietUntil: 299, grantsAt: { 301: 1 } },
    { lifetime: 60, quietUntil: 29, grantsAt: { 31: 1, 61: 2, 91: 3 } },
    { lifetime: 60 * 24 * 3600, quietUntil: 24 * 3600, grantsAt: {} },
  ])('renews a token of $lifetime s in time, never in a tight loop', async ({ lifetime, quietUntil, grantsAt }) => {
    provider.lifetime = lifetime;
    await signIn();
    await pass(quietUntil);
    expect(provider.grants).toHaveLength(0);
    let now = quietUntil;
    for (const [second, grants] of Object.entries(grantsAt)) {
      // The table holds absolute seconds, while `pass` takes a step: from 29, the marks 31, 61 and
      // 91 give steps of 2, 30 and 30.
      await pass(Number(second) - now);
      now = Number(second);
      expect(provider.grants).toHaveLength(grants);
    }
  });

  it('serves from memory until the token expires or is dropped', async () => {
    await signIn();
    secrets.get.mockClear();
    expect(await manager.getAccessToken()).toBe('access-1');
    expect(secrets.get).not.toHaveBeenCalled();
    // Drops only the access token in memory. The refresh token stays, so the next call spends
    // "refresh-1" for a new pair.
    manager.invalidateAccessToken();
    expect(await manager.getAccessToken()).toBe('access-2');
    expect(provider.grants).toEqual(['refresh-1']);
    expect(secrets.stored).toBe('refresh-2');
    expect(manager.apiBaseUrl()).toBe('https://api.test/base');
  });

  // A definitive refusal deletes the stored token. After the other failures the token may still be
  // good, so the session stays signed in and the same token is tried again.
  it.each([
    [new ProviderError('invalid_grant', 400), 'expired'],
    [new ProviderError('invalid_grant', 403), 'expired'],
    [new ProviderError('slow_down', 429), 'retried'],
    [new ProviderError('timeout', 408), 'retried'],
    [new ProviderError('server_error', 500), 'retried'],
    [new TypeError('fetch failed'), 'retried'],
  ])('after %s the session is %s', async (failure, outcome) => {
    await signIn();
    provider.grant.mockRejectedValueOnce(failure);
    expect(await manager.getAccessToken(true)).toBeNull();
    if (outcome === 'expired') {
      expect(manager.getStatus()).toMatchObject({ state: 'signedOut', user: null, reason: 'expired' });
      expect(secrets.stored).toBeNull();
      return;
    }
    expect(manager.getStatus()).toMatchObject({ state: 'signedIn', user: { userId: '7' }, reason: null });
    // The retry is due 30 s after the failure: at 29 s there is still only the failed grant, at 31
    // s a second one. Both send "refresh-1", since the failure brought no successor.
    await pass(29);
    expect(provider.grants).toHaveLength(1);
    await pass(2);
    expect(provider.grants).toEqual(['refresh-1', 'refresh-1']);
    expect(secrets.stored).toBe('refresh-2');
  });

  it('writes a token that could not be written again, with or without a network', async () => {
    await signIn();
    secrets.set.mockRejectedValueOnce(new Error('Disk full'));
    expect(await manager.getAccessToken(true)).toBeNull();
    expect(secrets.stored).toBe('refresh-1');
    // The grant had succeeded before the write failed, so "access-2" is served from memory
    // although the disk still holds the spent "refresh-1".
    expect(await manager.getAccessToken()).toBe('access-2');
    provider.grant.mockRejectedValueOnce(new TypeError('fetch failed'));
    // The retry at 30 s saves the held "refresh-2" before it sends the grant, so the disk is put
    // right even though that grant fails.
    await pass(31);
    expect(provider.grants).toEqual(['refresh-1', 'refresh-2']);
    expect(secrets.stored).toBe('refresh-2');
  });

  it('restores a session that was locked up as soon as somebody has unlocked the key store', async () => {
    secrets.stored = 'refresh-0';
    let unlock = (): void => undefined;
    secrets.isOpen.mockResolvedValueOnce(false);
    let refuse = (): void => undefined;
    secrets.answered.mockReturnValueOnce(new Promise((resolve) => (refuse = () => resolve(false))));
    secrets.opened.mockReturnValueOnce(new Promise((resolve) => (unlock = () => resolve(undefined))));
    const restored = manager.initialize();
    // Ten minutes without an answer add no status: the wait ends with the person's answer or the
    // unlocking, not with a timer.
    await pass(600);
    expect(published).toMatchObject([{ state: 'signedOut', reason: 'offline' }]);
    refuse();
    await pass(1);
    expect(published.slice(1)).toMatchObject([{ state: 'signedOut', reason: 'locked' }]);
    expect(secrets.stored).toBe('refresh-0');
    unlock();
    await restored;
    expect(manager.getStatus()).toMatchObject({ state: 'signedIn', error: null });
  });

  it('ends a session that has no refresh token when its access token expires, and never goes on as somebody else', async () => {
    await signIn();
    // Calling `tokens` here uses up number 2, so this sign-in gets "access-2" and no refresh
    // token. The manager must then delete and revoke "refresh-1", or the next renewal would bring
    // back the earlier session.
    provider.exchange.mockResolvedValueOnce({ ...provider.tokens(), refreshToken: undefined });
    await signIn();
    expect([secrets.stored, provider.revoked]).toEqual([null, ['refresh-1']]);
    // The renewal timer has already run by now. It found no refresh token and left the session
    // alone, because "access-2" is valid until exactly 3600 s.
    await pass(3599);
    expect(await manager.getAccessToken()).toBe('access-2');
    await pass(1);
    expect(await manager.getAccessToken()).toBeNull();
    expect(manager.getStatus()).toMatchObject({ state: 'signedOut', user: null, reason: 'expired' });
    expect(provider.grants).toEqual([]);
  });

  it('publishes nothing at start-up when nothing is stored', async () => {
    await manager.initialize();
    expect(published).toEqual([]);
    expect(provider.discovery).not.toHaveBeenCalled();
  });
});

describe('a refresh that something else overtakes', () => {
  it('revokes the renewed token when a sign-out came first', async () => {
    await signIn();
    const answer = holdNext('grant');
    const token = manager.getAccessToken(true);
    // Lets the refresh reach the held grant. Without this the sign-out would overtake it at the
    // read, and no grant would be sent.
    await settle();
    await manager.logout();
    answer();
    expect(await token).toBeNull();
    // The sign-out revokes the token it found; the overtaken refresh then revokes the one its late
    // answer brought, which nobody else knows of.
    expect(provider.revoked).toEqual(['refresh-1', 'refresh-2']);
    expect(secrets.stored).toBeNull();
    expect(manager.getStatus()).toEqual(SIGNED_OUT);
  });

  it.each(['get', 'set'] as const)('leaves no token behind when the sign-out lands during "%s"', async (operation) => {
    await signIn();
    const proceed = holdNext(operation);
    const token = manager.getAccessToken(true);
    await settle();
    const signedOut = manager.logout();
    await settle();
    proceed();
    expect(await token).toBeNull();
    expect(await signedOut).toEqual(SIGNED_OUT);
    expect(secrets.stored).toBeNull();
    // Overtaken while reading, the refresh stops before the grant. Overtaken while writing, it has
    // already spent "refresh-1", and the successor has to be thrown away.
    expect(provider.grants).toHaveLength(operation === 'get' ? 0 : 1);
    expect(published.at(-1)).toEqual(SIGNED_OUT);
    expect(await manager.getAccessToken()).toBeNull();
  });

  it.each(['grant', 'set'] as const)(
    'still stores the renewed token when the application quits during "%s"',
    async (moment) => {
      await signIn();
      const proceed = holdNext(moment);
      const token = manager.getAccessToken(true);
      await settle();
      // With no sign-in pending, a quit takes no new session number, so the running renewal still
      // counts as current and may store its token. Dropping it would leave the spent "refresh-1"
      // on disk.
      manager.dispose();
      // Asked for before the release, because `settled` waits only for work in flight at the
      // moment of the call.
      const settled = manager.settled();
      proceed();
      await settled;
      expect(secrets.stored).toBe('refresh-2');
      expect(await token).toBe('access-2');
      expect(provider.revoked).toEqual([]);
      expect(published.map((status) => status.state)).toEqual(['refreshing']);
      // Twice the token's lifetime passes without another grant, since a disposed manager
      // schedules no renewal.
      await pass(7200);
      expect(provider.grants).toHaveLength(1);
    },
  );

  it('spends no refresh token when the application quits before the grant is sent', async () => {
    secrets.stored = 'refresh-0';
    const discovered = holdNext('discovery');
    const token = manager.getAccessToken();
    await settle();
    // The manager checks for a quit once more between discovery and grant, so "refresh-0" stays
    // unspent for the next start.
    manager.dispose();
    discovered();
    expect(await token).toBeNull();
    expect(provider.grants).toEqual([]);
  });

  it('goes on when a cancel finds no sign-in pending', async () => {
    await signIn();
    const answer = holdNext('grant');
    const token = manager.getAccessToken(true);
    await settle();
    // Returns before taking a session number, as there is no receiver; a new number would make the
    // running refresh throw its token away.
    manager.cancelLogin();
    answer();
    expect(await token).toBe('access-2');
    expect(manager.getStatus().state).toBe('signedIn');
  });
});

describe('signing out', () => {
  it.each(['delete', 'get'] as const)('lets no refresh start while its "%s" takes long', async (operation) => {
    await signIn();
    const proceed = holdNext(operation);
    const signedOut = manager.logout();
    await settle();
    // Answers null at once instead of waiting, because the sign-out has marked its own number as
    // erasing. No "refreshing" status is published either.
    expect(await manager.getAccessToken(true)).toBeNull();
    proceed();
    expect(await signedOut).toEqual(SIGNED_OUT);
    expect(provider.grants).toEqual([]);
    expect(published).toEqual([SIGNED_OUT]);
    expect(secrets.stored).toBeNull();
  });

  it('keeps a session from coming back while its file can not be deleted', async () => {
    await signIn();
    // The deletion reports success but leaves the token in place, so the manager has to notice
    // that itself.
    secrets.delete.mockResolvedValue(undefined);
    expect(await manager.logout()).toEqual(SIGNED_OUT);
    // One attempt at the sign-out and retries at 30 and 60 s make three. The fourth, at 90 s,
    // works and ends the loop.
    await pass(65);
    expect(secrets.delete).toHaveBeenCalledTimes(3);
    expect(await manager.getAccessToken()).toBeNull();
    expect(provider.grants).toEqual([]);

    secrets.delete.mockImplementation(secrets.remove);
    await pass(30);
    expect(secrets.stored).toBeNull();
    await pass(300);
    expect(secrets.delete).toHaveBeenCalledTimes(4);
  });

  it('stops deleting when a newer sign-in has begun', async () => {
    await signIn();
    secrets.delete.mockResolvedValueOnce(undefined);
    await manager.logout();
    await signIn();
    // Long enough for the old retry loop to wake. Its session number is out of date, so it must
    // leave "refresh-2" alone, and its erasing mark doesn't block the newer session's refresh.
    await pass(120);
    expect(secrets.stored).toBe('refresh-2');
    expect(await manager.getAccessToken(true)).toBe('access-3');
  });

  it('is not held up by a sign-in that starts during its revocation', async () => {
    await signIn();
    const revoke = holdNext('revocation');
    const signedOut = manager.logout();
    await settle();
    await startSignIn();
    revoke();
    await signedOut;
    expect(secrets.stored).toBeNull();
    // The sign-out published its status before it began to revoke, so it doesn't overwrite that of
    // the newer sign-in.
    expect(manager.getStatus().state).toBe('signingIn');
  });

  it('forgets the stored session without a word, and says when it is still there', async () => {
    secrets.stored = 'refresh-0';
    secrets.delete.mockResolvedValueOnce(undefined);
    await expect(manager.forgetStoredSession()).rejects.toThrow('Stored session could not be deleted');
    await manager.forgetStoredSession();
    expect(secrets.stored).toBeNull();
    expect(await manager.getAccessToken()).toBeNull();
    expect([published, provider.revoked, provider.grants]).toEqual([[], [], []]);
  });
});

describe('a sign-in that does not finish', () => {
  it('opens no browser when it is cancelled during discovery', async () => {
    const opened = vi.fn(leaveBrowserOpen);
    openExternal = opened;
    const discovered = holdNext('discovery');
    const attempt = manager.login();
    // No `settle` is needed: `login` registers its receiver before its first wait, so it can be
    // cancelled as soon as it has been called.
    manager.cancelLogin();
    discovered();
    expect(await attempt).toEqual(SIGNED_OUT);
    expect(opened).not.toHaveBeenCalled();
  });

  it('times out, also while the opener has not returned', async () => {
    // The wait for the callback runs against the opener, so its timeout counts even if the opener
    // never resolves.
    openExternal = () => new Promise(() => undefined);
    const attempt = manager.login();
    await pass(LOGIN_TIMEOUT_MS / 1000);
    const error = 'Sign-in timed out. Please try again.';
    expect(await attempt).toEqual({ ...SIGNED_OUT, error, reason: 'signin-failed' });
  });

  it('ends with words for people, never with those of a library, and discovers again', async () => {
    provider.discovery.mockRejectedValueOnce(new ReadableError('No network'));
    expect((await manager.login()).error).toBe('No network');
    provider.exchange.mockRejectedValueOnce(new Error('unexpected response content-type'));
    expect((await manager.login()).error).toBe('Sign-in failed. Please try again.');
    // The exchange has succeeded by then, so "refresh-1" exists at the provider and has to be
    // revoked although it was never stored.
    secrets.set.mockRejectedValueOnce(new ReadableError('Encryption is not available on this system'));
    expect((await manager.login()).error).toBe('Encryption is not available on this system');
    expect(provider.revoked).toEqual(['refresh-1']);
    expect(await manager.getAccessToken()).toBeNull();
    await signIn();
    // The failed discovery, one more for the clean-up or the next attempt, and none after that.
    expect(provider.discovery).toHaveBeenCalledTimes(2);
  });

  it.each(['cancelled', 'failed'])('ends the session from before when it is %s', async (end) => {
    await signIn();
    if (end === 'cancelled') {
      const { attempt } = await startSignIn();
      manager.cancelLogin();
      expect(await attempt).toEqual(SIGNED_OUT);
      // A cancel doesn't wait for its clean-up, so the attempt can end before the old token is
      // revoked. A failed sign-in waits for it.
      await settle();
    } else {
      provider.exchange.mockRejectedValueOnce(new ProviderError('invalid_grant', 400));
      expect((await manager.login()).error).toBe('Sign-in timed out (invalid_grant). Please try again.');
    }
    expect(secrets.stored).toBeNull();
    expect(provider.revoked).toEqual(['refresh-1']);
    expect(await manager.getAccessToken()).toBeNull();
  });

  it('starts no refresh meanwhile, and leaves the session from before alone when the application quits', async () => {
    await signIn();
    const { attempt } = await startSignIn();
    expect(await manager.getAccessToken()).toBe('access-1');
    expect(await manager.getAccessToken(true)).toBeNull();
    expect(provider.grants).toEqual([]);
    // The manager is marked as disposed before the pending sign-in is cancelled, which turns the
    // clean-up off and keeps "refresh-1" for the next start.
    manager.dispose();
    await attempt;
    await settle();
    expect(secrets.stored).toBe('refresh-1');
    expect(provider.revoked).toEqual([]);
  });

  it.each(['cancelLogin', 'dispose'] as const)(
    'undoes the exchange when "%s" comes while its token is written',
    async (end) => {
      const write = holdNext('set');
      const attempt = manager.login();
      await settle();
      manager[end]();
      write();
      expect(await attempt).toEqual(SIGNED_OUT);
      await settle();
      expect(secrets.stored).toBeNull();
      // After a cancel, both the clean-up and the overtaken exchange may revoke this token, so the
      // number of times is left open.
      expect(provider.revoked).toContain('refresh-1');
      // A quit publishes "signedOut" too, because the listeners are removed only after the pending
      // sign-in has been cancelled.
      expect(published.map((status) => status.state)).toEqual(['signingIn', 'signedOut']);
    },
  );

  it.each(['get', 'delete'] as const)(
    'never costs a newer sign-in its token when its clean-up is slow at "%s"',
    async (operation) => {
      await signIn();
      for (const end of ['cancelled', 'failed']) {
        const proceed = holdNext(operation);
        if (end === 'failed') provider.exchange.mockRejectedValueOnce(new Error('Broken'));
        // The failing attempt needs an answer from the browser to get as far as the exchange; the
        // cancelled one must still be waiting for it.
        openExternal = end === 'failed' ? answerInBrowser : leaveBrowserOpen;
        const old = manager.login();
        await settle();
        if (end === 'cancelled') manager.cancelLogin();
        await settle();
        openExternal = answerInBrowser;
        // Starts while the old clean-up is held. In the failed round the old attempt still has its
        // receiver, so this call cancels it first and sets off a second clean-up.
        const newer = manager.login();
        await settle();
        proceed();
        await Promise.all([old, newer]);
        await settle();
        expect(manager.getStatus().state).toBe('signedIn');
        expect(secrets.stored).toMatch(/^refresh-/);
        // The exact number depends on the path taken, so the rule is checked instead: the token on
        // disk is not one that was revoked.
        expect(provider.revoked).not.toContain(secrets.stored);
        // A forced renewal shows that no erasing mark is left to block refreshes, and gives the
        // second round a live session to start from.
        expect(await manager.getAccessToken(true)).toMatch(/^access-/);
      }
    },
  );
});
