/*
 * Drives `AuthManager` through whole sign-ins, restarts, refreshes and sign-outs against the
 * identity provider that `useCloud` runs. `launch` builds a manager on the shared data folder and
 * secret store, so launching again in one test plays a restart of the application. The manager
 * opens an address through `openPage`, which stands for the browser, and the redirect comes back
 * to it through `deepLinkRouter`. Tests swap `openPage` to play a refusal or a page that is left
 * open, and use `services.cloud.control` to make the provider fail or to ask what it received.
 */
import { generateKeyPairSync } from 'node:crypto';
import { cpSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { signInAsPerson } from '../../platform/cloud';
import type { Misbehaviour } from '../../platform/cloud';
import { claimsOf } from '../../platform/cloud/identity/accounts';
import { useCloud } from '../../platform/cloud/testing/use-cloud';
import { logger } from '../tools/logger';
import { SecretStore } from '../secrets/secret-store';
import { SettingsStore } from '../settings-store';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { AuthManager } from './auth-manager';
import type { AuthStatus } from '@orvend/bridge-contract';
import { deepLinkRouter } from './deep-link-router';
import { OpenIdModule } from './oidc-module';
import { CLIENT_ID, DEEP_LINK_SCHEME, REDIRECT_URI } from './sign-in-config';

/**
 * Must be the key under which the manager stores its refresh token. With another key the checks
 * that nothing is stored would pass without proving anything.
 */
const TOKEN_KEY = 'dkynr-falkfbd-wvzug';
const PERSON = { email: 'ada@example.com', name: 'Ada Moss' };
/**
 * The expected ids are computed from the person instead of being written out, so the whole user
 * can be compared with `toEqual`.
 */
const { ostrel_user_id: userId, ostrel_account_id: accountId } = claimsOf({ id: '', ...PERSON });
const ADA = { userId, accountId, ...PERSON };
const SIGNED_IN = { state: 'signedIn', user: ADA, error: null, reason: null };
const SIGNED_OUT = { state: 'signedOut', user: null, error: null, reason: null };

const inFolder = useTempFolder();
const cipher = new FakeKeyStore();
const services = useCloud({ clientId: CLIENT_ID, redirectPage: REDIRECT_URI });
/**
 * Shared by the sign-ins of one test, so a later sign-in can pass without the form, as in a
 * browser that still knows the person.
 */
let browserCookies: Map<string, string>;
let folder: string;
let secrets: SecretStore;
let running: AuthManager[];
let openPage: (address: string) => Promise<void>;

beforeEach(() => {
  folder = inFolder();
  logger.open(folder);
  secrets = new SecretStore(folder, cipher);
  running = [];
  browserCookies = new Map();
  // The default browser: the person signs in and the redirect goes straight back to the
  // application. Tests that replace it keep the old function when they need it again.
  openPage = async (address) => {
    returnToApplication(await signInAsPerson(address, PERSON, browserCookies));
  };
});

afterEach(() => {
  // Some tests dispose a manager themselves, so `dispose` has to bear a second call here.
  for (const manager of running) manager.dispose();
});

/** Opens the private link, as the redirect page does. */
const returnToApplication = (redirect: string) =>
  deepLinkRouter.dispatch(`${DEEP_LINK_SCHEME}:/callback${new URL(redirect).search}`);

/** A browser that comes back with this error. */
const refuseWith = (error: string) => async (address: string) => {
  const { issuer } = services.cloud;
  // The state has to come from the opened address, since it ties the answer to the sign-in that is
  // waiting for it.
  const state = new URL(address).searchParams.get('state') ?? '';
  returnToApplication(`${REDIRECT_URI}?${new URLSearchParams({ error, state, iss: issuer }).toString()}`);
};

/** How often a person had to fill in the sign-in page. */
const signIns = async (): Promise<number> => {
  const requests = await services.cloud.control.requests('other');
  // Only sent forms count. Loading the page is a GET, and a sign-in that passes on cookies alone
  // sends no form.
  return requests.filter(({ method, url }) => method === 'POST' && url.startsWith('/sign-in/')).length;
};

/** Starts the application's sign-in on the same data folder, as another launch does. */
async function launch(): Promise<AuthManager> {
  const settings = new SettingsStore(folder, cipher);
  await settings.init();
  // Leaves a known plain text in the folder, by which the search of the disk shows that it really
  // reads the files.
  await settings.set('theme', 'dark');
  const manager = new AuthManager(secrets, settings, {
    // Looks up `openPage` at the moment of the call, so a test can exchange the browser after the
    // launch.
    openExternal: (address) => openPage(address),
    oidcModule: new OpenIdModule(services.cloud.issuer, undefined, services.cloud.issuer),
  });
  running.push(manager);
  return manager;
}

async function signedIn(): Promise<AuthManager> {
  const manager = await launch();
  expect(await manager.login()).toEqual(SIGNED_IN);
  return manager;
}

const OUT_OF_ORDER: Misbehaviour = { kind: 'answer', status: 503 };

/**
 * An empty text stands for nothing stored, which spares the callers a null check.
 */
const storedToken = async (): Promise<string> => (await secrets.get(TOKEN_KEY)) ?? '';

describe('signing in at a real identity provider', () => {
  it('signs in, survives restarts, and leaves no token readable on disk', async () => {
    const first = await launch();
    const seen: AuthStatus[] = [];
    let onDiskWhenPublished = false;
    first.onStatusChange((status) => {
      seen.push(status);
      // Looks at the disk inside the listener, at the very moment of the news. The token must be
      // written before the state is published, or an application closed right then would lose the
      // session it has just announced.
      if (status.state === 'signedIn') onDiskWhenPublished = readdirSync(join(folder, 'secure-store')).length === 1;
    });
    expect(await first.login()).toEqual(SIGNED_IN);
    expect(onDiskWhenPublished).toBe(true);
    const tokens = [await first.getAccessToken(), await storedToken()];
    first.dispose();

    const second = await launch();
    await second.initialize();
    expect(second.getStatus()).toEqual(SIGNED_IN);
    tokens.push(await second.getAccessToken(), await storedToken());
    // Two access tokens and two refresh tokens, all different: restoring the session has renewed
    // both, so the one stored before the restart is used up.
    expect(new Set(tokens).size).toBe(4);
    // A single 503 makes the next refresh fail, which puts a line about tokens into the log for
    // the search below.
    await services.cloud.control.misbehave('identity.token', OUT_OF_ORDER, { times: 1 });
    await second.getAccessToken(true);

    // Without the flush the newest log lines might not be in the file yet, and a token in them
    // would go unnoticed.
    await logger.flush();
    const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
    // Latin-1 turns each byte into one character, so binary files can be searched as text without
    // losing anything.
    const onDisk = files.map((entry) => readFileSync(join(entry.parentPath, entry.name), 'latin1')).join('\n');
    expect(onDisk).toContain('Token refresh failed (transient)');
    expect(onDisk).toContain('"theme": "dark"');
    for (const token of tokens) {
      expect(onDisk).not.toContain(token);
      expect(JSON.stringify(seen)).not.toContain(token);
    }
  });

  it('asks again who signs in after a sign-out, and only then', async () => {
    const manager = await signedIn();
    const before = await signIns();
    await manager.login();
    // The cookies of the first sign-in are still there, so the provider lets the person through
    // without the form.
    expect(await signIns()).toBe(before);

    const token = await storedToken();
    expect(await manager.logout()).toEqual(SIGNED_OUT);
    // Signing out has to reach the provider too; deleting the stored token alone would leave it
    // usable.
    expect(await services.cloud.control.acceptsRefreshToken(token)).toBe(false);
    expect(await secrets.has(TOKEN_KEY)).toBe(false);
    expect(await manager.getAccessToken()).toBeNull();

    expect(await manager.login()).toEqual(SIGNED_IN);
    // The browser still has its cookies, yet the form appears once more after the sign-out. The
    // sign-in after that passes without it again, so the count stays at `before + 1`.
    expect(await signIns()).toBe(before + 1);
    await manager.login();
    expect(await signIns()).toBe(before + 1);
  });

  it('ends with the reason when the person declines, and can be tried again', async () => {
    const manager = await signedIn();
    const token = await storedToken();
    await manager.logout();
    const finishInBrowser = openPage;
    openPage = refuseWith('access_denied');
    const failed = { ...SIGNED_OUT, reason: 'signin-failed' };
    expect(await manager.login()).toEqual({ ...failed, error: 'Sign-in was declined.' });
    openPage = refuseWith('temporarily_unavailable');
    const error = 'Sign-in failed (temporarily_unavailable). Please try again.';
    expect(await manager.login()).toEqual({ ...failed, error });
    openPage = finishInBrowser;
    expect(await manager.login()).toEqual(SIGNED_IN);
    expect(await storedToken()).not.toBe(token);
  });

  it('works though the clock of this computer is hours ahead', async () => {
    // Only the date is faked. Timers stay real, because the network and the time limits depend on
    // them.
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const now = Date.now();
    // Taken before the spy is set; the mock would otherwise call itself without end.
    const { fetch } = globalThis;
    const send = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
      vi.setSystemTime(now);
      const answer = await fetch(...request);
      // The date is right while a request is under way and 14 hours ahead once its answer is
      // handled, so a plain comparison with the times in the ID token would take it for expired.
      vi.setSystemTime(now + 14 * 3_600_000);
      return answer;
    });
    onTestFinished(() => send.mockRestore());
    await signedIn();
  });

  it.each([
    ['ECONNREFUSED', 'your connection'],
    ['CERT_HAS_EXPIRED', "this computer's date"],
  ])('that fails with %s blames %s', async (code, suspect) => {
    // Node's `fetch` reports a lost connection as a `TypeError` whose cause carries the code, and
    // the message to the person depends on that code.
    const cause = Object.assign(new Error(), { code });
    const send = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('fetch failed', { cause }));
    onTestFinished(() => send.mockRestore());
    const error = `The sign-in service could not be reached. Check ${suspect}.`;
    expect(await (await launch()).login()).toMatchObject({ error });

    // Gives the next launch a session to restore. The spy is still in place, so the refresh fails
    // in the same way as the sign-in did.
    await secrets.set(TOKEN_KEY, 'stored');
    const next = await launch();
    await next.initialize();
    const restoring = `Could not restore your session — check ${suspect}. Retrying shortly.`;
    expect(next.getStatus()).toMatchObject({ error: restoring, reason: 'offline' });
  });

  it('refuses an ID token that the provider has not signed', async () => {
    const { issuer, control } = services.cloud;
    const published = (await (await fetch(`${issuer}/jwks`)).json()) as { keys: object[] };
    // Another key, which has signed nothing, under the name of the key in use.
    const other = generateKeyPairSync('rsa', { modulusLength: 2048 }).publicKey.export({ format: 'jwk' });
    // The order of the spreads matters: the key's name survives from the published one, while
    // modulus and exponent come from the other. The key is therefore found, and it is the
    // signature that fails.
    const body = { keys: [{ ...published.keys[0], ...other }] };
    const headers = { 'content-type': 'application/json' };
    await control.misbehave('identity.keys', { kind: 'answer', status: 200, headers, body });
    const manager = await launch();
    expect(await manager.login()).toMatchObject({ state: 'signedOut', user: null, reason: 'signin-failed' });
    expect(await secrets.has(TOKEN_KEY)).toBe(false);
    expect(await manager.getAccessToken()).toBeNull();
  });

  it('shares one refresh among all callers', async () => {
    const manager = await signedIn();
    // The sign-in has itself asked for tokens, and that request must not be counted below.
    await services.cloud.control.forgetRequests();
    // Refresh tokens rotate, so a second request with the same one would count as reuse and end
    // the session for all eight callers.
    const tokens = await Promise.all(Array.from({ length: 8 }, () => manager.getAccessToken(true)));
    expect(new Set(tokens).size).toBe(1);
    expect(tokens[0]).toEqual(expect.any(String));
    expect(await services.cloud.control.requests('identity.token')).toHaveLength(1);
  });

  it('ends the session when a refresh token is used twice', async () => {
    const manager = await signedIn();
    // Keeps the store as it was before the refresh and puts it back afterwards, so the next launch
    // presents a refresh token that has already been exchanged.
    cpSync(join(folder, 'secure-store'), join(folder, 'copy'), { recursive: true });
    await manager.getAccessToken(true);
    cpSync(join(folder, 'copy'), join(folder, 'secure-store'), { recursive: true });

    const restarted = await launch();
    await restarted.initialize();
    const error = 'Your session expired. Please sign in again.';
    expect(restarted.getStatus()).toEqual({ ...SIGNED_OUT, error, reason: 'expired' });
    expect(await secrets.has(TOKEN_KEY)).toBe(false);
  });

  it('waits for the network and then restores the session', async () => {
    (await signedIn()).dispose();
    const token = await storedToken();
    await services.cloud.control.misbehave('all', { kind: 'hang-up' });
    const manager = await launch();
    await manager.initialize();
    const offline = 'Could not restore your session — check your connection. Retrying shortly.';
    expect(manager.getStatus()).toEqual({ ...SIGNED_OUT, error: offline, reason: 'offline' });
    // Being offline says nothing about the session, so the stored token has to stay for the next
    // attempt.
    expect(await storedToken()).toBe(token);

    await services.cloud.control.behave();
    expect(await manager.getAccessToken()).toEqual(expect.any(String));
    expect(manager.getStatus()).toEqual(SIGNED_IN);
  });

  const challenge = { 'www-authenticate': 'Basic realm="x"' };
  // The session ends only on an OAuth error in JSON that condemns the token or the client. Pages
  // of proxies and hotels, redirects, cut JSON, throttling, outages and hang-ups leave it alone,
  // even with status 401. Status 0 in the table stands for a hang-up.
  it.each([
    ['expired', 400, {}, '{"error":"invalid_grant"}'],
    ['expired', 401, challenge, '{"error":"invalid_client"}'],
    ['kept', 401, challenge, '<h1>Proxy</h1>'],
    ['kept', 403, {}, '<h1>Hotel</h1>'],
    ['kept', 302, { location: 'https://hotel.test/' }, ''],
    ['kept', 200, {}, '<h1>Welcome</h1>'],
    ['kept', 200, {}, '{"access_token":'],
    ['kept', 429, {}, '{"error":"slow_down"}'],
    ['kept', 503, {}, ''],
    ['kept', 0, {}, 'cut'],
  ])('the session is %s when a refresh is answered with %i %j %s', async (outcome, status, headers, body) => {
    const manager = await signedIn();
    // The pages are labelled as JSON as well, so the content type alone can not tell them from a
    // real answer.
    const type = { 'content-type': 'application/json' };
    const answer = { kind: 'answer', status, headers: { ...type, ...headers }, body } as const;
    await services.cloud.control.misbehave('identity.token', status === 0 ? { kind: 'hang-up' } : answer);
    expect(await manager.getAccessToken(true)).toBeNull();
    await services.cloud.control.behave();
    expect(manager.getStatus().reason).toBe(outcome === 'expired' ? 'expired' : null);
    // A second forced refresh shows whether the refresh token was really kept, since the status
    // alone could hide its loss.
    expect((await manager.getAccessToken(true)) !== null).toBe(outcome === 'kept');
  });

  // In each case the provider has issued a new token, and the disk still holds the used-up one.
  it.each([
    ['can not be written', () => void vi.spyOn(secrets, 'set').mockRejectedValueOnce(new Error('Disk full'))],
    [
      'comes with an ID token that can not be checked',
      () => services.cloud.control.misbehave('identity.keys', OUT_OF_ORDER, { times: 1 }),
    ],
  ])('keeps a renewed refresh token that %s', async (_what, breakSomething) => {
    (await signedIn()).dispose();
    const spent = await storedToken();
    const manager = await launch();
    await breakSomething();
    await manager.initialize();
    expect(manager.getStatus()).toMatchObject({ state: 'signedOut', reason: 'offline' });
    expect(await storedToken()).toBe(spent);

    // Works only with the renewed token held in memory, as the spent one on disk would be refused.
    expect(await manager.getAccessToken(true)).toEqual(expect.any(String));
    expect(manager.getStatus()).toEqual(SIGNED_IN);
    // Another launch knows only the disk, so its success proves that the renewed token was written
    // after all.
    const restarted = await launch();
    await restarted.initialize();
    expect(restarted.getStatus()).toEqual(SIGNED_IN);
  });

  it('revokes a renewed refresh token that was never written', async () => {
    const manager = await signedIn();
    const write = vi.spyOn(secrets, 'set').mockRejectedValue(new Error('Disk full'));
    expect(await manager.getAccessToken(true)).toBeNull();
    expect(manager.getStatus()).toEqual(SIGNED_IN);
    // The second argument of the last failed write is the renewed refresh token, which exists
    // nowhere on disk.
    const unwritten = write.mock.lastCall?.[1] ?? '';
    expect(await services.cloud.control.acceptsRefreshToken(unwritten)).toBe(true);
    await manager.logout();
    expect(await services.cloud.control.acceptsRefreshToken(unwritten)).toBe(false);
    expect(await manager.getAccessToken()).toBeNull();
  });

  it('lets the newer of two sign-ins win, and a cancel end both', async () => {
    const manager = await launch();
    const finishInBrowser = openPage;
    const opened = new Promise<void>((resolve) => {
      // This page is opened and never answered, so the first sign-in is still waiting when the
      // second begins.
      openPage = async () => resolve();
    });
    const first = manager.login();
    await opened;
    openPage = finishInBrowser;
    const second = manager.login();
    expect(await second).toEqual(SIGNED_IN);
    // Awaited after the second has finished, it still reports `signingIn`: it ended with the
    // status of the moment when the newer one replaced it.
    expect(await first).toMatchObject({ state: 'signingIn', error: null });

    openPage = () => Promise.resolve();
    const third = manager.login();
    manager.cancelLogin();
    // Cancelling also gives up the session that the second sign-in had brought, hence signed out
    // and not back to signed in.
    expect(await third).toEqual(SIGNED_OUT);
    // The stored token may be deleted only after the sign-in has already returned, so the check
    // has to wait for it.
    await vi.waitFor(async () => expect(await secrets.has(TOKEN_KEY)).toBe(false));
  });
});
