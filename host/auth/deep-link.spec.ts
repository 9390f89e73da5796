/*
 * Checks how a link of the private scheme travels from the router to a waiting sign-in. Each test
 * gets its own router and a receiver built on it, so links go in through `dispatch` and come out
 * of the promise of `waitForCallback`. The receiver has to be started and then armed before a link
 * counts. Time is faked, so time limits pass without real waiting.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { errorMessage } from '../tools/error-message';
import { DeepLinkCallbackReceiver } from './deep-link-callback-receiver';
import { DeepLinkRouter, findDeepLinkArg } from './deep-link-router';
import { DEEP_LINK_SCHEME, REDIRECT_URI } from './sign-in-config';

/**
 * One slash, so the URL has no host and its path is `/callback`, which the receiver compares.
 */
const LINK = `${DEEP_LINK_SCHEME}:/callback`;

let router: DeepLinkRouter;
let receiver: DeepLinkCallbackReceiver;

beforeEach(() => {
  vi.useFakeTimers();
  router = new DeepLinkRouter();
  receiver = new DeepLinkCallbackReceiver(router);
});
afterEach(() => void vi.useRealTimers());

describe('links of the private scheme', () => {
  it('go to the first handler that takes them', () => {
    const handlers = [vi.fn(() => false), vi.fn(() => true), vi.fn(() => true)];
    const removers = handlers.map((handler) => router.register(handler));
    expect(router.dispatch(`${LINK}?code=1`)).toBe(true);
    expect(handlers.map((handler) => handler.mock.calls.length)).toEqual([1, 1, 0]);
    // Two have another scheme and two don't parse, so no handler is asked; the final counts
    // confirm it.
    for (const foreign of ['https://ostrel.example/callback?code=1', 'other.scheme:/callback?code=1', 'no link', '']) {
      expect(router.dispatch(foreign)).toBe(false);
    }
    removers[1]?.();
    removers[2]?.();
    expect(router.dispatch(`${LINK}?code=1`)).toBe(false);
    expect(handlers.map((handler) => handler.mock.calls.length)).toEqual([2, 1, 0]);
  });

  it('are found among launch arguments', () => {
    expect(findDeepLinkArg(['/opt/orvend', '--flag', `${LINK}?code=1`])).toBe(`${LINK}?code=1`);
    // A link counts only at the very start of an argument.
    expect(findDeepLinkArg(['/opt/orvend', `--url=${LINK}`])).toBeUndefined();
  });
});

describe('waiting for the browser', () => {
  it.each(['?code=a%2Bb%25&state=s', '?error=access_denied&state=s'])('hands over %s once', async (query) => {
    expect(await receiver.start()).toEqual({ redirectUri: REDIRECT_URI });
    // Started but not armed: the handler is registered, yet it refuses the link.
    expect(router.dispatch(LINK + query)).toBe(false);
    const callback = receiver.waitForCallback(1000);
    // `%20` decodes to a blank, which is trimmed away and counts as no code.
    for (const useless of ['', '?code=', '?code=%20&state=s', '?state=s']) {
      expect(router.dispatch(LINK + useless)).toBe(false);
    }
    expect(router.dispatch(`${DEEP_LINK_SCHEME}:/other${query}`)).toBe(false);
    // With two slashes `callback` becomes the host and the path is empty.
    expect(router.dispatch(`${DEEP_LINK_SCHEME}://callback${query}`)).toBe(false);
    expect(router.dispatch(LINK + query)).toBe(true);
    expect(router.dispatch(LINK + query)).toBe(false);
    // The query comes back with its escapes untouched: `a%2Bb%25` isn't decoded.
    expect(await callback).toBe(REDIRECT_URI + query);
  });

  it('passes over links without the sign-in’s own state', async () => {
    await receiver.start();
    const callback = receiver.waitForCallback(1000, 'own');
    // The state is compared exactly, case included, and errors need it too. None of these ends the
    // wait, so the right link still gets through afterwards.
    for (const foreign of [
      '?code=1',
      '?error=access_denied',
      '?code=1&state=',
      '?error=x&state=other',
      '?code=1&state=Own',
    ]) {
      expect(router.dispatch(LINK + foreign)).toBe(false);
    }
    expect(router.dispatch(`${LINK}?error=access_denied&state=own`)).toBe(true);
    expect(await callback).toBe(`${REDIRECT_URI}?error=access_denied&state=own`);
  });

  it('ends with the time limit or with a stop', async () => {
    await receiver.start();
    // The handler is attached before the clock moves, so the rejection at 1000 ms doesn't go
    // unhandled.
    const outcome = receiver.waitForCallback(1000).catch(errorMessage);
    await vi.advanceTimersByTimeAsync(999);
    expect(vi.getTimerCount()).toBe(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(await outcome).toBe('Sign-in timed out. Please try again.');

    // Starting again works because the time-out has also unregistered the receiver.
    await receiver.start();
    const stopped = receiver.waitForCallback(1000).catch(errorMessage);
    receiver.stop();
    // A second stop finds nothing left to settle or unregister.
    receiver.stop();
    expect(await stopped).toBe('Sign-in was cancelled.');
    expect(vi.getTimerCount()).toBe(0);
    expect(router.dispatch(`${LINK}?code=1`)).toBe(false);
  });

  it('refuses calls out of order', async () => {
    await expect(receiver.waitForCallback(1)).rejects.toThrow('Callback receiver is not running');
    await receiver.start();
    await expect(receiver.start()).rejects.toThrow('Login is already in progress');
    const armed = receiver.waitForCallback(1000);
    // The refused call leaves the first wait intact, and the next link completes it.
    await expect(receiver.waitForCallback(1)).rejects.toThrow('Already waiting for a callback');
    router.dispatch(`${LINK}?code=1`);
    await armed;
  });
});
