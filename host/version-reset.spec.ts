/*
 * Runs `applyVersionReset` with a fake settings store and a fake session that write every finished
 * step into one shared list. The list shows the order across both of them and the point where a
 * failure cut it off, while the logger spies show what was reported.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { logger } from './tools/logger';
import { applyVersionReset } from './version-reset';

const info = vi.spyOn(logger, 'info').mockReturnValue();
const error = vi.spyOn(logger, 'error').mockReturnValue();
beforeEach(() => vi.clearAllMocks());

/**
 * Starts a reset to 2.0.0 and returns without waiting, so `done` must be awaited before `steps` is
 * read. The step named by `failing` throws before it is added, so the list holds finished steps
 * alone.
 */
function reset(lastAppVersion: string, failing?: string): { done: Promise<boolean>; steps: string[] } {
  const steps: string[] = [];
  const step = async (name: string): Promise<void> => {
    if (name === failing) throw new Error('disk full, token=abc');
    steps.push(name);
  };
  const done = applyVersionReset({
    currentVersion: '2.0.0',
    settingsStore: { get: () => lastAppVersion, set: (key, value) => step(`${key} ${String(value)}`) },
    authManager: { forgetStoredSession: () => step('forget') },
  });
  return { done, steps };
}

describe('applyVersionReset', () => {
  it('leaves everything alone while the version stays', async () => {
    const { done, steps } = reset('2.0.0');
    expect(await done).toBe(false);
    expect(steps).toEqual([]);
    expect(info).not.toHaveBeenCalled();
  });

  // Versions are compared for equality only, so going back from 3.0.0 to 2.0.0 resets just as an
  // update does.
  it.each([
    ['', '(none)'],
    ['1.0.0', '1.0.0'],
    ['3.0.0', '3.0.0'],
  ])('resets after version "%s", and stamps the new one last', async (lastVersion, from) => {
    const { done, steps } = reset(lastVersion);
    expect(await done).toBe(true);
    expect(steps).toEqual(['forget', 'onboardingCompleted false', 'lastAppVersion 2.0.0']);
    expect(info).toHaveBeenCalledExactlyOnceWith('App version changed — starting a fresh session', {
      from,
      to: '2.0.0',
    });
  });

  // The second value lists what was finished before the failure; the version stamp is in none of
  // the rows.
  it.each([
    ['forget', []],
    ['onboardingCompleted false', ['forget']],
    ['lastAppVersion 2.0.0', ['forget', 'onboardingCompleted false']],
  ])('leaves the old version in place when "%s" fails, so that all of it runs again', async (failing, before) => {
    const { done, steps } = reset('1.0.0', failing);
    expect(await done).toBe(false);
    expect(steps).toEqual(before);
    expect(error).toHaveBeenCalledExactlyOnceWith('Version-change reset failed — will retry next launch', {
      error: 'disk full, token=[REDACTED]',
    });
  });
});
