/*
 * Tests when the cloud is asked whether it can be reached, and what its answers do to the
 * connectivity state. The real stores and service run against a scripted main process, and probes
 * are counted by the requests it received. Time is faked and effects run at a tick, so a test has
 * to move both forward itself.
 */
import { TestBed } from '@angular/core/testing';
import { ConnectivityStore } from '@orvend/core-data-access';
import { AuthStore } from '@orvend/settings-data-access';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { MainProcess, SIGNED_IN, SIGNED_OUT } from '../../../../../libs/bridge/data-access/testing/main-process';
import { ConnectivityWatchService } from './connectivity-watch.service';

describe('ConnectivityWatchService', () => {
  let main: MainProcess;
  let connectivity: ConnectivityStore;
  let watch: ConnectivityWatchService;

  const probes = () => main.sent('auth:verify-connection').length;
  // A single unreachable report isn't enough to count as offline, hence two; the tick then runs
  // the effect that schedules the first retry.
  const goOffline = () => {
    connectivity.reportUnreachable();
    connectivity.reportUnreachable();
    TestBed.tick();
  };

  beforeEach(() => {
    vi.useFakeTimers();
    // Unless a test sets another answer, every probe fails and so counts as not reached.
    main = new MainProcess({ 'auth:verify-connection': new Error('ENOTFOUND') });
    connectivity = TestBed.inject(ConnectivityStore);
    watch = TestBed.inject(ConnectivityWatchService);
    TestBed.tick();
  });
  afterEach(() => vi.useRealTimers());

  it('asks ever more rarely while nothing answers, and starts afresh with the next outage', async () => {
    goOffline();
    // The wait doubles from 15 s up to the cap: twice 240 would be 480, so it stays at 300. Each
    // round checks that nothing is sent one millisecond early.
    for (const seconds of [15, 30, 60, 120, 240, 300, 300]) {
      const before = probes();
      await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
      expect(probes()).toBe(before);
      await vi.advanceTimersByTimeAsync(1);
      expect(probes()).toBe(before + 1);
    }
    connectivity.reportReachable();
    TestBed.tick();
    // Coming back online clears the pending retry and resets the wait, so the next outage starts
    // at 15 s again.
    expect(vi.getTimerCount()).toBe(0);
    goOffline();
    const before = probes();
    await vi.advanceTimersByTimeAsync(15_000);
    expect(probes()).toBe(before + 1);
  });

  // Both answers have success false; only the answered flag decides whether the state turns
  // online.
  it.each([
    ['a refusal of the cloud as an answer', true, 'not authorized'],
    ['nothing that the main process says by itself', false, 'Request timed out after 30000ms'],
  ])('takes %s', async (_, answered, error) => {
    goOffline();
    main.answer('auth:verify-connection', { success: false, answered, error });
    expect([await watch.probeNow(), connectivity.isOnline()]).toEqual([answered, answered]);
  });

  it('asks at once after a sign-in, and only while offline', () => {
    const signIn = () => {
      // Signing out first makes the signed-in signal change; without that the effect wouldn't run
      // a second time.
      for (const status of [SIGNED_OUT, SIGNED_IN]) {
        TestBed.inject(AuthStore).setStatus(status);
        TestBed.tick();
      }
    };
    signIn();
    expect(probes()).toBe(0);
    goOffline();
    signIn();
    // No time has passed, so this probe can't come from the retry timer.
    expect(probes()).toBe(1);
  });

  it('asks twice after a request without an answer, before it calls that a lost connection', async () => {
    connectivity.reportSilence();
    TestBed.tick();
    expect([probes(), connectivity.isOffline()]).toEqual([1, false]);
    // Moving the clock by zero lets pending promises settle, so the first probe fails and the
    // second is sent and fails too.
    await vi.advanceTimersByTimeAsync(0);
    expect([probes(), connectivity.isOffline()]).toEqual([2, true]);
  });

  it('asks once for two who want to know', async () => {
    goOffline();
    // The second call finds a probe under way and returns the current state, which is offline,
    // without sending anything.
    expect(await Promise.all([watch.probeNow(), watch.probeNow()])).toEqual([false, false]);
    expect(probes()).toBe(1);
  });

  it("follows up the system's report of a network only while offline", () => {
    watch.start();
    // Adding the same listener function twice registers it once, so the event below leads to one
    // probe rather than two.
    watch.start();
    window.dispatchEvent(new Event('online'));
    expect(probes()).toBe(0);
    goOffline();
    window.dispatchEvent(new Event('online'));
    expect(probes()).toBe(1);
  });
});
