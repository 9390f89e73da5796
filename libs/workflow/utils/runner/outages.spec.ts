/*
 * Simulates outages on a fake clock and checks how long calls are repeated before they succeed or
 * give up. The helper during makes one call and returns its ending, the seconds it took and the
 * number of requests. The tests share one Outages object between calls on purpose, since what an
 * earlier call went through decides how patient the next one is. Their order within a test
 * therefore matters.
 */
import type { ApiCallResponse, RequestFailureCode } from '@orvend/bridge-contract';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Outages } from './outages';
import { StopSignal } from './stop-signal';

const answer = (status: number): ApiCallResponse => ({ status, headers: {}, body: '', ok: status === 200 });
/**
 * The code is also the message, so an expected "not-sent" names the failure that came through.
 */
const lost = (failure: RequestFailureCode) => Object.assign(new Error(failure), { code: failure });

let isStopped: boolean;
let outages: Outages;
/** Calls until the network is back, or never, and answers how it ended, when, and after how many requests. */
async function during(kind: 'send' | 'fetch', outageMs: number, failure: Error | ApiCallResponse) {
  const start = performance.now();
  let requests = 0;
  const request = () => {
    requests++;
    // An outage of 0 succeeds at the first request, whatever failure is given; Infinity never
    // ends.
    if (performance.now() - start >= outageMs) return Promise.resolve(answer(200));
    return failure instanceof Error ? Promise.reject(failure) : Promise.resolve(failure);
  };
  // Both endings are handled before the clock moves, so a rejection on the way is not left
  // unhandled.
  const end = outages[kind](request).then(
    ({ status }) => status,
    (error: unknown) => (error as Error).message,
  );
  const took = end.then(() => performance.now() - start);
  // Longer than the longest wait expected here, 305 seconds, so the call has ended by then.
  await vi.advanceTimersByTimeAsync(400_000);
  return [await end, Math.round((await took) / 1000), requests];
}

beforeEach(() => {
  vi.useFakeTimers();
  isStopped = false;
  outages = new Outages(new StopSignal(() => isStopped));
  return () => vi.useRealTimers();
});

describe('a run that has reached the cloud', () => {
  // One answer from the service raises the patience for sending from 20 seconds to 300.
  beforeEach(() => outages.send(() => Promise.resolve(answer(200))));

  it.each<['send' | 'fetch', Error | ApiCallResponse]>([
    ['send', lost('not-sent')],
    ['send', { ...answer(401), failure: 'not-sent' }],
    ['fetch', lost('no-connection')],
    ['fetch', { ...answer(0), failure: 'no-answer-in-time' }],
  ])('outlasts some minutes without a network: %s, %o', async (kind, failure) => {
    // Pauses grow from 1 to 2, 4 and 8 seconds and then stay at 10, so requests go out at 0, 1, 3,
    // 7, 15, 25 and so on. The one at 235 still fails and the one at 245 succeeds, as the 28th.
    expect(await during(kind, 240_000, failure)).toEqual([200, 245, 28]);
  });

  it('never sends again what may have been done', async () => {
    for (const failure of [
      lost('no-connection'),
      { ...answer(0), failure: 'no-answer-in-time' as const },
      answer(503),
    ]) {
      expect(await during('send', 10_000, failure)).toEqual([expect.anything(), 0, 1]);
    }
  });

  it('asks again when a service with too much to do wants it, unless that is far away', async () => {
    const busy = (seconds: string) => ({ ...answer(429), headers: { 'retry-after': seconds } });
    for (const kind of ['send', 'fetch'] as const)
      expect(await during(kind, 100_000, busy('30'))).toEqual([200, 120, 5]);
    // A fetch accepts the wait of 120 seconds that a send refuses below, because its result
    // already exists.
    expect(await during('fetch', 100_000, busy('120'))).toEqual([200, 120, 2]);
    for (const seconds of ['120', '86400']) {
      expect(await during('send', 100_000, busy(seconds))).toEqual([429, 0, 1]);
    }
    // Requests at 0, 30 and so on up to 300 make 11. The wait was in vain, so the next call gives
    // up after one request.
    expect(await during('send', Infinity, busy('30'))).toEqual([429, 300, 11]);
    expect(await during('send', Infinity, busy('30'))).toEqual([429, 0, 1]);
  });

  it('waits in vain only once, and again after the network was back', async () => {
    const away = lost('not-sent');
    expect(await during('send', Infinity, away)).toEqual(['not-sent', 305, 34]);
    expect(await during('send', Infinity, away)).toEqual(['not-sent', 0, 1]);
    // A single answer restores the full patience, which the last call needs to get through.
    expect(await during('send', 0, away)).toEqual([200, 0, 1]);
    expect(await during('send', 10_000, away)).toEqual([200, 15, 5]);
  });

  it('fetches from a service that restarts, but not what is gone', async () => {
    expect(await during('fetch', 50_000, answer(503))).toEqual([200, 55, 9]);
    // A service gets 60 seconds. The request at 55 is still within them, and the one at 65 is the
    // last.
    expect(await during('fetch', Infinity, answer(503))).toEqual([503, 65, 10]);
    expect(await during('fetch', 50_000, answer(404))).toEqual([404, 0, 1]);
    const empty = { ...answer(200), ok: false };
    expect(await during('fetch', 5_000, empty)).toEqual([200, 7, 4]);
    expect(await during('fetch', Infinity, empty)).toEqual([200, 65, 10]);
    // A step may make nothing of any document, and there may be hundreds.
    expect(await during('fetch', Infinity, empty)).toEqual([200, 0, 1]);
    expect(await during('send', 0, empty)).toEqual([200, 0, 1]);
  });

  it('has nothing more done, and paid for, when no result can be fetched', async () => {
    await during('fetch', Infinity, lost('no-connection'));
    expect(await during('send', 0, answer(500))).toEqual([200, 0, 1]);
    await during('fetch', Infinity, lost('no-connection'));
    // After two results in a row that were waited for in vain, the second one's failure is
    // returned and no request is made. After one, sending still went on.
    expect(await during('send', 0, answer(500))).toEqual(['no-connection', 0, 0]);
    // Another document's result was still on its way.
    await during('fetch', 0, answer(500));
    expect(await during('send', 0, answer(500))).toEqual([200, 0, 1]);
  });

  it('stops at once', async () => {
    setTimeout(() => (isStopped = true), 9_000);
    // The requests went out at 0, 1, 3 and 7 seconds; the stop at 9 cuts short the pause that
    // would have lasted until 15.
    expect(await during('send', Infinity, lost('not-sent'))).toEqual(['Cancelled', 9, 4]);
  });
});

it('tells soon whoever starts a run without a network, but not who has only just opened the lid', async () => {
  expect(await during('send', 10_000, lost('not-sent'))).toEqual([200, 15, 5]);
  outages = new Outages(new StopSignal(() => false));
  // Nothing has been reached yet, so the patience is 20 seconds: the request at 15 is followed by
  // a last one at 25.
  expect(await during('send', Infinity, lost('not-sent'))).toEqual(['not-sent', 25, 6]);
  expect(await during('send', Infinity, lost('not-sent'))).toEqual(['not-sent', 0, 1]);
});
