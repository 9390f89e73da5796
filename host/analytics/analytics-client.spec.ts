/*
 * Checks when the analytics client sends, keeps or drops events, using an event spool in a
 * temporary folder, a fake clock and a scripted sender. A test queues outcomes in the shared
 * answers, raises events or puts records straight into the spool, and then compares what was
 * handed to the sender with what still waits on disk. Spool, batches and answers are renewed
 * before each test. Clients built within one test share the spool, so a second client can play the
 * next launch.
 */
import { existsSync } from 'node:fs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { useTempFolder } from '../testing/temp-folder';
import { AnalyticsClient } from './analytics-client';
import type { AnalyticsClientDeps } from './analytics-client';
import { EventSpool } from './event-spool';
import { record, source } from './testing/records';
import type { AnalyticsBatch } from './wire-format';

const inFolder = useTempFolder();
let spool: EventSpool;
/**
 * Holds attempts, not successes: a batch that is refused and sent again appears twice.
 */
let batches: AnalyticsBatch[];
/** The outcomes of sending the next batches; later batches are accepted. */
let answers: (number | Error | Promise<number>)[];

const clientWith = (given: Partial<AnalyticsClientDeps> = {}) =>
  new AnalyticsClient({
    enabled: true,
    source: source(),
    sessionId: 'this-launch',
    spool,
    // A fixed value makes the pauses between attempts predictable: 750, 1,500 and 3,000 ms in the
    // test of growing distance.
    random: () => 0.5,
    // The batch is noted before its outcome is taken, so failed attempts count as well. An Error
    // becomes a rejected send, and a promise among the answers keeps the request open until the
    // test settles it.
    send: async (batch) => {
      batches.push(batch);
      const answer = answers.shift() ?? 202;
      if (answer instanceof Error) throw answer;
      return answer;
    },
    ...given,
  });
/**
 * One string for each batch, its events joined by spaces: [['a', 'b'], ['c']] reads as ['a b',
 * 'c']. Events without a context show their id.
 */
const sent = () => batches.map(({ events }) => events.map((event) => event.eventContext ?? event.eventId).join(' '));
/**
 * Gives undefined, not an empty list, when the spool can't be read.
 */
const waiting = () => spool.readAll()?.map(({ event }) => event.eventContext ?? event.eventId);

beforeEach(() => {
  vi.useFakeTimers();
  spool = new EventSpool(inFolder('spool'));
  batches = [];
  answers = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Raised events are left unawaited where the test itself decides when the buffer is flushed.
describe('raising events', () => {
  it('stamps each with its moment and the person of that moment', async () => {
    const client = clientWith();
    const principal = { userId: '1', apiClient: 'c', subjectKind: 'user' } as const;
    vi.setSystemTime('2026-07-29T10:20:30.004Z');
    void client.track('ToastShown', { kind: 'info', gone: undefined, sticky: false });
    client.setPrincipal(principal);
    vi.setSystemTime('2026-07-29T10:20:31Z');
    void client.track('Run', 'plain', 3);
    client.setPrincipal(null);
    void client.track('Run', { gone: undefined });
    void client.track('Run', '');
    await client.flush();
    // The pattern accepts any id of the right form, even the same one four times; the set at the
    // end of the test proves that they differ.
    const stamp = { eventId: expect.stringMatching(/^[\da-f-]{36}$/), sessionId: 'this-launch' };
    const later = { ...stamp, eventName: 'Run', eventTime: '2026-07-29T10:20:31.000Z' };
    // The strict comparison tells a missing key from an undefined one: a context that is empty, or
    // has only undefined values, must leave no eventContext at all, and without a person there
    // must be no principal key.
    expect(batches).toStrictEqual([
      {
        source: source(),
        events: [
          {
            ...stamp,
            eventName: 'ToastShown',
            eventState: 2,
            eventTime: '2026-07-29T10:20:30.004Z',
            eventContext: '{"kind":"info","sticky":false}',
          },
          { ...later, eventState: 3, eventContext: 'plain', principal },
          { ...later, eventState: 2 },
          { ...later, eventState: 2 },
        ],
      },
    ]);
    expect(new Set(batches[0]?.events.map(({ eventId }) => eventId)).size).toBe(4);
  });

  // The second event doesn't restart the clock: 'a' comes at 0 and 'b' at 6,000 ms, nothing has
  // left or reached the disk at 9,999, and both go at 10,000. Later 'e' fills the buffer of three,
  // which sends at once and clears the timer that 'c' had started.
  it('sends when the buffer is full, or ten seconds after its first event', async () => {
    const client = clientWith({ maxBatchSize: 3 });
    void client.track('Run', 'a');
    await vi.advanceTimersByTimeAsync(6_000);
    void client.track('Run', 'b');
    await vi.advanceTimersByTimeAsync(3_999);
    expect([sent(), existsSync(inFolder('spool'))]).toEqual([[], false]);
    await vi.advanceTimersByTimeAsync(1);
    expect(sent()).toEqual(['a b']);
    for (const context of ['c', 'd', 'e']) await client.track('Run', context);
    expect([sent(), waiting(), vi.getTimerCount()]).toEqual([['a b', 'c d e'], [], 0]);
  });

  it('writes once at the quit and sends nothing; the next launch delivers', async () => {
    const client = clientWith();
    void client.track('ApplicationQuit', 'quit');
    client.flushToDiskSync();
    // The first call has emptied the buffer, so the second must not write the event again.
    client.flushToDiskSync();
    expect([waiting(), sent(), vi.getTimerCount()]).toEqual([['quit'], [], 0]);
    await clientWith({ sessionId: 'the-next' }).flush();
    expect([waiting(), sent()]).toEqual([[], ['quit']]);
    expect(batches[0]?.events[0]?.sessionId).toBe('this-launch');
  });

  it('records nothing when switched off, yet delivers what was left', async () => {
    spool.append([record('left')]);
    // With a batch size of 1, a recorded event would be sent at once, so the empty result shows
    // that none was recorded.
    const client = clientWith({ enabled: false, maxBatchSize: 1 });
    await client.track('Run');
    expect([sent(), vi.getTimerCount()]).toEqual([[], 0]);
    await client.flush();
    expect([sent(), waiting()]).toEqual([['left'], []]);
  });

  it('tells the launch about itself', async () => {
    const client = clientWith();
    void client.appLaunched(742);
    await client.flush();
    // The context is a JSON string, so the order of the keys matters here.
    expect(batches[0]?.events[0]?.eventContext).toMatch(
      /^{"since_launch_ms":742,"cold_start":true,"platform":"\w+","arch":"\w+","os_release":"[^"]+"}$/,
    );
    expect(client.session).toEqual({ sessionId: 'this-launch', installedAt: 0x019e12345678 });
  });
});

describe('delivery', () => {
  // Any 2xx removes the events, and so does a 4xx that a repetition wouldn't change. 408, 429, the
  // other statuses listed and a failed connection keep them for another attempt.
  it.each([
    [[200, 299], 'sent', []],
    [[400, 401, 404, 413], 'refused', []],
    [[408, 429, 500, 503, 302, 100, 0, new Error('getaddrinfo ENOTFOUND')], 'kept', ['a', 'b']],
  ])('answers %j leave the events %s', async (statuses, _, left) => {
    for (const status of statuses) {
      spool.replaceAll([record('a'), record('b')]);
      answers = [status];
      await clientWith().flush();
      // The status stands on both sides only so that a failure shows which one it was.
      expect([status, waiting()]).toEqual([status, left]);
    }
  });

  it('stops at the first failure and tries again at growing distance, until a pass succeeds', async () => {
    const client = clientWith({ maxBatchSize: 1 });
    spool.append([record('a'), record('b')]);
    // The first two answers go to the two flushes and the error to the retry after 750 ms. After
    // another 1,500 ms 'a' is accepted but 'b' gets the 429, so that pass still counts as failed
    // and the next pause is 3,000 ms.
    answers = [503, 503, new Error('offline'), 202, 429];
    await client.flush();
    // Flushes during the pause neither add a timer nor lengthen the pause.
    await client.flush();
    expect([sent(), vi.getTimerCount()]).toEqual([['a', 'a'], 1]);
    await vi.advanceTimersByTimeAsync(750);
    expect(sent()).toHaveLength(3);
    await vi.advanceTimersByTimeAsync(1_499);
    expect(sent()).toHaveLength(3);
    await vi.advanceTimersByTimeAsync(1);
    expect([sent().slice(3), waiting()]).toEqual([['a', 'b'], ['b']]);
    await vi.advanceTimersByTimeAsync(3_000);
    expect([waiting(), vi.getTimerCount()]).toEqual([[], 0]);
    // The pass before this succeeded, so the pause starts again at 750 ms.
    answers = [503];
    await client.track('Run', 'c');
    await vi.advanceTimersByTimeAsync(750);
    expect(waiting()).toEqual([]);
  });

  it('never waits longer than five minutes, nor less than half of that', async () => {
    // More refusals than there are attempts in the time that passes, since the default 202 would
    // empty the spool.
    answers = Array.from({ length: 40 }, () => 503);
    spool.append([record('a')]);
    // Random 0 gives the shortest pause, half of the full one. At the limit of five minutes that
    // is 150,000 ms, so a window of that length holds exactly one attempt.
    await clientWith({ random: () => 0, spoolTtlMs: Infinity }).flush();
    await vi.advanceTimersByTimeAsync(30 * 60_000);
    const before = sent().length;
    await vi.advanceTimersByTimeAsync(150_000);
    expect(sent().length - before).toBe(1);
  });

  it('sends what was raised meanwhile, in order and without a second delivery beside it', async () => {
    let answer: (status: number) => void = () => undefined;
    answers = [new Promise((resolve) => (answer = resolve))];
    const client = clientWith({ maxBatchSize: 1, flushIntervalMs: 0 });
    const first = client.track('ApplicationLaunched', 'a');
    // Both calls resolve while the request for 'a' is still open: they only add to the spool, and
    // the running delivery picks their events up.
    await Promise.all([client.track('Run', 'b'), client.track('Run', 'c')]);
    expect([sent(), waiting()]).toEqual([['a'], ['a', 'b', 'c']]);
    answer(202);
    await first;
    expect([sent(), waiting(), vi.getTimerCount()]).toEqual([['a', 'b', 'c'], [], 0]);
  });

  it('ends, however fast new events come', async () => {
    const client = clientWith({
      maxBatchSize: 1,
      // Each request leaves a new event behind, so the spool never runs empty and only a limit
      // within the delivery can end it, here after five batches.
      send: async (batch) => {
        batches.push(batch);
        spool.append([record(`next ${batches.length}`)]);
        return 202;
      },
    });
    await client.track('Run');
    expect(batches).toHaveLength(5);
  });

  it('keeps versions apart and drops what is old, too much or from elsewhere', async () => {
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    spool.append([
      record('old', {}, { eventTime: '2020-01-01T00:00:00.000Z' }),
      record('elsewhere', { environmentName: 'prod' }),
      record('too-many'),
      record('a', { productVersion: '0.1.8' }),
      record('b'),
    ]);
    answers = [202, 503];
    // Of the five records, 'old' has expired and 'elsewhere' belongs to another environment, which
    // the warning doesn't count. Three remain for two places, so the earliest, 'too-many', goes.
    // The last two differ in product version and can't share a batch.
    await clientWith({ maxSpoolEvents: 2 }).flush();
    expect(batches.map((batch) => [batch.source.productVersion, batch.events[0]?.eventId])).toEqual([
      ['0.1.8', 'a'],
      ['0.1.9', 'b'],
    ]);
    expect(waiting()).toEqual(['b']);
    expect(warn).toHaveBeenCalledExactlyOnceWith('Dropped spooled analytics events', { expired: 1, overflow: 1 });
  });

  it('leaves a spool alone that it cannot read', async () => {
    spool.append([record('a')]);
    const records = spool.readAll();
    // The spool can be read before the batch is sent, but not afterwards.
    vi.spyOn(spool, 'readAll').mockReturnValueOnce(null).mockReturnValueOnce(records).mockReturnValueOnce(null);
    const client = clientWith();
    await client.flush();
    expect(sent()).toEqual([]);
    await client.flush();
    // With the spool unreadable after the request, 'a' stays on disk although it was accepted: an
    // event may be sent twice rather than the file be overwritten blindly.
    expect([sent(), waiting()]).toEqual([['a'], ['a']]);
  });
});
