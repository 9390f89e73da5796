/*
 * Checks how the store carries a session through changes of status, and how it keeps connection
 * checks to one per session. The first tests set statuses directly; the later ones let a replaced
 * main process answer, fail or hold back the verify request.
 */
import { TestBed } from '@angular/core/testing';
import type { VerifyResult } from '@orvend/bridge-contract';
import type { AuthState } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { MainProcess, SIGNED_IN, SIGNED_OUT } from '../../bridge/data-access/testing/main-process';
import { AuthStore } from './auth-store';

describe('AuthStore', () => {
  // A refresh keeps whatever session there was: none in the first case, a verified one in the
  // second. Signing in anew or out ends it and resets the verification.
  it.each<{ states: AuthState[]; signedIn: boolean; verify: string }>([
    { states: ['refreshing'], signedIn: false, verify: 'unverified' },
    { states: ['signedIn', 'refreshing'], signedIn: true, verify: 'ok' },
    { states: ['signedIn', 'refreshing', 'signedIn'], signedIn: true, verify: 'ok' },
    { states: ['signedIn', 'signingIn'], signedIn: false, verify: 'unverified' },
    { states: ['signedIn', 'signedOut'], signedIn: false, verify: 'unverified' },
  ])('after $states: signed in $signedIn, connection $verify', ({ states, signedIn, verify }) => {
    const store = TestBed.inject(AuthStore);
    for (const state of states) {
      // The status has no user here; that alone must not end the session.
      store.setStatus({ ...SIGNED_OUT, state });
      // Marks the session as verified, so that a later reset to "unverified" shows.
      if (state === 'signedIn') {
        store.setVerifyResult(true);
      }
    }
    expect([store.isSignedIn(), store.verify()]).toEqual([signedIn, verify]);
  });

  // An empty name counts as missing, so the email is next, then the fixed words.
  it.each([
    [{ userId: '7', name: 'Mara', email: 'mara@example.com' }, 'Mara'],
    [{ userId: '7', name: '', email: 'mara@example.com' }, 'mara@example.com'],
    [{ userId: '7' }, 'Signed in'],
    [null, 'Signed in'],
  ])('calls %j "%s"', (user, name) => {
    const store = TestBed.inject(AuthStore);
    store.setStatus({ ...SIGNED_IN, user });
    expect(store.displayName()).toBe(name);
  });

  it('checks a new session once, whoever hears of it', async () => {
    const main = new MainProcess({
      'auth:verify-connection': { success: false, answered: true, error: 'not authorized' },
    });
    const store = TestBed.inject(AuthStore);
    // Nobody is signed in yet, so this one sends nothing and doesn't use up the check.
    await store.verifyNewSession();
    store.setStatus(SIGNED_IN);
    // The first call sets "verifying" before it waits, and the second then finds the check already
    // under way.
    await Promise.all([store.verifyNewSession(), store.verifyNewSession()]);
    expect(main.sent('auth:verify-connection')).toHaveLength(1);
    expect([store.verify(), store.verifyError()]).toEqual(['failed', 'not authorized']);
  });

  it('takes no answer about the session before for one about this', async () => {
    // One resolver for each request, in the order of sending, so the test can answer them in
    // reverse.
    const answers: ((result: VerifyResult) => void)[] = [];
    new MainProcess({ 'auth:verify-connection': () => new Promise((resolve) => answers.push(resolve)) });
    const store = TestBed.inject(AuthStore);
    store.setStatus(SIGNED_IN);
    const first = store.verifyNewSession();
    // Signing out resets the verification; without it the second check would not be sent.
    store.setStatus(SIGNED_OUT);
    store.setStatus(SIGNED_IN);
    const second = store.verifyNewSession();
    answers[1]?.({ success: true, answered: true, error: null });
    // The late refusal belongs to check 1 while the latest is 2, so it is dropped and "ok" stands.
    answers[0]?.({ success: false, answered: true, error: 'not authorized' });
    await Promise.all([first, second]);
    expect([store.verify(), store.verifyError()]).toEqual(['ok', null]);
  });

  // The rejected request becomes a failed result in the default wording; the raw error text
  // doesn't reach the store.
  it('words a request that could not be made', async () => {
    new MainProcess({ 'auth:verify-connection': new Error('ENOTFOUND') });
    const store = TestBed.inject(AuthStore);
    store.setStatus(SIGNED_IN);
    await store.verifyNewSession();
    expect([store.verify(), store.verifyError()]).toEqual(['failed', 'Connection check failed.']);
  });
});
