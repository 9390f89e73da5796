/*
 * Moves the clock apart from fake timers to test watchSleep.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { watchSleep } from './sleep-watch';

afterEach(() => vi.useRealTimers());

it('notices a sleep by the clock, and none while the machine is only busy', () => {
  vi.useFakeTimers();
  const onResume = vi.fn();
  watchSleep(onResume);
  vi.advanceTimersByTime(60_000);
  vi.setSystemTime(Date.now() + 10_000);
  // This tick sees 10 + 5 = 15 seconds, within the limit of 20.
  vi.advanceTimersByTime(5_000);
  expect(onResume).not.toHaveBeenCalled();
  vi.setSystemTime(Date.now() + 3_600_000);
  // Two ticks pass, but only the first sees the jump.
  vi.advanceTimersByTime(10_000);
  expect(onResume).toHaveBeenCalledTimes(1);
});
