/*
 * Checks how environment variables decide whether events are sent, to which environment and
 * address, and how numbers are read from them. Each test stubs its variables first, and they are
 * restored after it.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { DEPLOYMENT } from '../tools/deployment';
import { isAnalyticsDisabled, positiveIntFromEnv, resolveAnalyticsUrl, resolveEnvironment } from './settings';

afterEach(() => void vi.unstubAllEnvs());
const setEnvironment = (variables: Record<string, string | undefined>) => {
  // The test runner sets NODE_ENV itself, which would switch events off in every case. It is
  // removed first, and a case that names it puts its own value back.
  for (const [name, value] of Object.entries({ NODE_ENV: undefined, ...variables })) vi.stubEnv(name, value);
};

describe('the launch environment', () => {
  // Forcing overrides the test environment, but not an explicit "1" for disabled.
  it.each([
    [{}, false],
    [{ OSTREL_ANALYTICS_DISABLED: '0' }, false],
    [{ OSTREL_ANALYTICS_DISABLED: '1', OSTREL_ANALYTICS_FORCE: '1' }, true],
    [{ NODE_ENV: 'test' }, true],
    [{ NODE_ENV: 'test', OSTREL_ANALYTICS_FORCE: '1' }, false],
  ])('%j switches usage events off: %s', (variables, disabled) => {
    setEnvironment(variables);
    expect(isAnalyticsDisabled()).toBe(disabled);
  });

  // An explicit name wins over NODE_ENV and packaging; an unknown one such as "staging" counts as
  // not set.
  it.each([
    [{}, 'prod', 'dev'],
    [{ NODE_ENV: 'production' }, 'prod', 'dev'],
    [{ NODE_ENV: 'development' }, 'dev', 'dev'],
    [{ OSTREL_ANALYTICS_ENV: ' dev ' }, 'dev', 'dev'],
    [{ OSTREL_ANALYTICS_ENV: 'prod', NODE_ENV: 'development' }, 'prod', 'prod'],
    [{ OSTREL_ANALYTICS_ENV: 'staging' }, 'prod', 'dev'],
  ])('%j sends a packaged build to %s, any other to %s', (variables, packaged, unpackaged) => {
    setEnvironment(variables);
    expect([resolveEnvironment(true), resolveEnvironment(false)]).toEqual([packaged, unpackaged]);
  });

  it('may name another ingress', () => {
    // A blank address counts as none, so the deployment's own is used.
    setEnvironment({ OSTREL_ANALYTICS_URL: ' ' });
    expect(resolveAnalyticsUrl('prod')).toBe(DEPLOYMENT.usageEvents.prod);
    setEnvironment({ OSTREL_ANALYTICS_URL: ' http://localhost/v1/events ' });
    expect(resolveAnalyticsUrl('dev')).toBe('http://localhost/v1/events');
  });

  // The whole text must be digits, apart from spaces around it. "1e3" and "12abc" therefore give
  // the fallback of 99, not 1000 or 12, while 0 is taken as it is.
  it.each<[string | undefined, number]>([
    ['250', 250],
    [' 42 ', 42],
    ['007', 7],
    ['0', 0],
    ...[undefined, '', ' ', 'abc', '1.5', '-1', '1e3', '12abc', '1 2', 'Infinity'].map(
      (text): [string | undefined, number] => [text, 99],
    ),
  ])('reads the number "%s" as %i', (text, expected) => {
    setEnvironment({ OSTREL_ANALYTICS_FLUSH_MS: text });
    expect(positiveIntFromEnv('OSTREL_ANALYTICS_FLUSH_MS', 99)).toBe(expected);
  });
});
