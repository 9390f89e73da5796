/*
 * Passes addresses to `openExternalSafely` with a fake `openAddress` and checks which ones reach
 * it and what is logged. Refused addresses and a failing browser both end in a warning, never in a
 * rejected promise.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { openExternalSafely } from './open-external';

const warn = vi.spyOn(logger, 'warn').mockReturnValue();
const openAddress = vi.fn<(address: string) => Promise<void>>(async () => undefined);
beforeEach(() => vi.clearAllMocks());

describe('openExternalSafely', () => {
  it('opens https addresses', async () => {
    await openExternalSafely({ openAddress }, 'https://ostrel.example/help');
    expect(openAddress).toHaveBeenCalledExactlyOnceWith('https://ostrel.example/help');
  });

  it.each([
    'http://ostrel.example',
    'HTTPS://ostrel.example',
    'file:///etc/passwd',
    'javascript:alert(1)',
    '',
    42,
    null,
  ])('refuses %j with a warning that does not repeat it', async (address) => {
    await openExternalSafely({ openAddress }, address);
    expect(openAddress).not.toHaveBeenCalled();
    // Compares whole calls, so a further argument holding the address would fail the test.
    expect(warn.mock.calls).toEqual([['openExternalSafely blocked non-https url']]);
  });

  it('opens the plain http address of the local identity provider, in a local build alone', async () => {
    const services = { identityOrigin: 'http://127.0.0.1:47380' };
    await openExternalSafely({ openAddress }, 'http://127.0.0.1:47380/authorize?a=1', services);
    // Begins with the allowed origin, but a dot follows where the check wants a slash.
    await openExternalSafely({ openAddress }, 'http://127.0.0.1:47380.evil.example/', services);
    // An explicit null stands for no local services; leaving the argument out would bring in the
    // default `LOCAL_SERVICES`.
    await openExternalSafely({ openAddress }, 'http://127.0.0.1:47380/authorize?a=1', null);
    expect(openAddress).toHaveBeenCalledTimes(1);
  });

  it('logs a browser that does not open, and never fails', async () => {
    openAddress.mockRejectedValueOnce(new Error('no browser'));
    await openExternalSafely({ openAddress }, 'https://ostrel.example');
    expect(warn).toHaveBeenCalledExactlyOnceWith('openExternalSafely failed', { error: 'no browser' });
  });
});
