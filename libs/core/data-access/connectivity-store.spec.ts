/*
 * Checks when the store changes between online and offline, that unchanged values wake no effect,
 * and that the probe slot has one holder.
 */
import { effect } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ConnectivityStore } from './connectivity-store';

describe('ConnectivityStore', () => {
  let store: ConnectivityStore;

  beforeEach(() => (store = TestBed.inject(ConnectivityStore)));

  it('needs two unanswered requests in a row to go offline, and one answer to come back', () => {
    expect(store.isOnline()).toBe(true);
    // The answer in between resets the count: 1, 0, 1, which stays below the limit of 2.
    store.reportUnreachable();
    store.reportReachable();
    store.reportUnreachable();
    expect([store.isOffline(), store.strikes()]).toEqual([false, 1]);

    store.reportUnreachable();
    store.reportUnreachable();
    expect([store.isOffline(), store.strikes()]).toEqual([true, 3]);

    store.reportReachable();
    expect([store.isOnline(), store.strikes()]).toEqual([true, 0]);
  });

  it('tells nobody about a request that changed nothing', () => {
    // The effect's first run raises this to 0, so anything above 0 is a real change.
    let changes = -1;
    TestBed.runInInjectionContext(() =>
      effect(() => {
        store.strikes();
        store.isOffline();
        changes++;
      }),
    );
    TestBed.tick();
    store.reportReachable();
    TestBed.tick();
    expect(changes).toBe(0);
  });

  it('lends its probe slot to one at a time', () => {
    // The second claim fails because the first hasn't been given back.
    expect([store.beginProbe(), store.beginProbe()]).toEqual([true, false]);
    store.endProbe();
    expect(store.beginProbe()).toBe(true);
  });
});
