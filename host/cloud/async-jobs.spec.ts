/*
 * Exercises asynchronous jobs at two levels. The first group sends real requests through an
 * ApiProxy to a test cloud that is given its answers in advance, then compares the result, the
 * number of exchanges, the progress values and the reported failures. The second group calls the
 * polling functions directly under fake timers, so that minutes of waiting pass at once and the
 * time of each poll can be checked. The cloud is shared by the tests of the first group, so its
 * record of requests is emptied and the session and proxy are rebuilt before each one.
 */
import { existsSync, readFileSync } from 'node:fs';
import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { answer, silence } from '../../platform/cloud/testing/answer';
import type { Answer } from '../../platform/cloud/testing/answer';
import { useCloud } from '../../platform/cloud/testing/use-cloud';
import { logger } from '../tools/logger';
import { analytics } from '../analytics';
import { useTempFolder } from '../testing/temp-folder';
import { ApiProxy } from './api-proxy';
import { jobPollIntervalMs, pollJobStatus } from './job-polling';
import { Session } from './testing/session';

const inFolder = useTempFolder();
/**
 * The location is relative and resolves against the submit address: /base/submit with jobs/1 gives
 * /base/jobs/1.
 */
const ACCEPTED = answer(202, { status: 'running' }, { location: 'jobs/1' });
const RESULT = { result: { file: { URL: 'https://files.example/1' } } };
/**
 * The tests serve this document with status 200, so a result must be recognised as an error by its
 * content and come back with ok false.
 */
const PROBLEM = { error: { type: 'JobFailed', title: 'No' } };
const CANCELLED = { status: 0, headers: {}, body: 'Async job cancelled', ok: false };

const services = useCloud();
const exchanges = async () => (await services.cloud.control.requests()).map(({ method, url }) => `${method} ${url}`);
let session: Session;
let proxy: ApiProxy;
let progress: number[];

// Without forgetting earlier requests, the exchange counts would include those of the test before.
// The new progress array matters for the same reason, since run appends to whichever array is
// current.
beforeEach(async () => {
  const { cloud } = services;
  await cloud.control.forgetRequests();
  session = new Session(cloud.apiBaseUrl);
  const allows = async (path: unknown): Promise<boolean> => String(path).startsWith(inFolder());
  const paths = { allows, covers: allows };
  proxy = new ApiProxy(session, paths, { localServices: services.localServices });
  progress = [];
  for (const level of ['warn', 'error'] as const) vi.spyOn(logger, level).mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

/**
 * The overrides are spread last and so win over the defaults. Unless a test passes its own id,
 * each job runs as async-1, which is the id that the cancelling tests stop.
 */
const run = (more: Partial<ApiCallRequest> = {}): Promise<ApiCallResponse> =>
  proxy.callAsync(
    { url: new URL('/base/submit', services.cloud.apiBaseUrl).href, method: 'POST', requestId: 'async-1', ...more },
    (value) => progress.push(value),
  );

type Ending = [what: string, answers: Answer[], end: object, exchanges: number, progress: number[]];
/**
 * Each row lists the cloud's answers in the order of the requests. In the first row these are the
 * submit, a running poll, a completed poll and the result, so 4 exchanges and progress 0.5, then
 * 1. The final 1 appears only where a polled job yields a good result; a failed job, or a submit
 * that is answered at once, adds none.
 */
const ENDINGS: Ending[] = [
  [
    'a snapshot that names the result',
    [
      ACCEPTED,
      answer(200, { status: 'running', progress: 0.5 }),
      answer(200, { status: 'completed', location: '/r' }),
      answer(200, RESULT),
    ],
    { status: 200, body: JSON.stringify(RESULT), ok: true },
    4,
    [0.5, 1],
  ],
  [
    'a redirect with a snapshot',
    [ACCEPTED, answer(302, { status: 'completed' }, { location: '1/result' }), answer(200, RESULT)],
    { body: JSON.stringify(RESULT), ok: true },
    3,
    [1],
  ],
  [
    'a bare redirect to a result',
    [ACCEPTED, answer(303, '', { location: '/r' }), answer(200, RESULT)],
    { body: JSON.stringify(RESULT), ok: true },
    3,
    [1],
  ],
  [
    'a redirect with a stale snapshot to an error',
    [ACCEPTED, answer(302, { status: 'running' }, { location: '/r' }), answer(200, PROBLEM)],
    { status: 200, body: JSON.stringify(PROBLEM), ok: false },
    3,
    [],
  ],
  [
    'a failed snapshot',
    [ACCEPTED, answer(200, { status: 'failed', location: '/r' }), answer(200, PROBLEM)],
    { status: 200, body: JSON.stringify(PROBLEM), ok: false },
    3,
    [],
  ],
  [
    'a failure that has its status',
    [ACCEPTED, answer(500, { status: 'failed', location: '/r' }), answer(200, PROBLEM)],
    { status: 200, body: JSON.stringify(PROBLEM), ok: false },
    3,
    [],
  ],
  [
    'a canceled job without a location',
    [ACCEPTED, answer(200, { status: 'canceled' })],
    { status: 0, body: 'Job failed.' },
    2,
    [],
  ],
  [
    'a completed job without a location',
    [ACCEPTED, answer(200, { status: 'completed' })],
    { status: 0, body: 'Job completed but returned no result location.' },
    2,
    [],
  ],
  [
    'a result elsewhere',
    [ACCEPTED, answer(302, '', { location: 'https://files.example/r' })],
    { status: 0, body: 'Invalid job result URL', ok: false },
    2,
    [],
  ],
  [
    'a result that breaks off',
    [ACCEPTED, answer(302, '', { location: '/r' }), (response) => response.destroy(), answer(200, RESULT)],
    { body: JSON.stringify(RESULT), ok: true },
    4,
    [1],
  ],
  [
    'a status address elsewhere',
    [answer(202, '', { location: 'https://files.example/jobs/1' })],
    { status: 0, body: 'Invalid job status URL', ok: false },
    1,
    [],
  ],
  ['no status address', [answer(202, 'soon')], { status: 202, body: 'soon', ok: true }, 1, []],
  ['an answer at once', [answer(200, RESULT)], { status: 200, ok: true }, 1, []],
  ['a refusal', [answer(422, PROBLEM)], { status: 422, ok: false }, 1, []],
  [
    'the web page of a hotel, where somebody signs in',
    [
      ACCEPTED,
      answer(200, '<!doctype html>', { 'content-type': 'text/html' }),
      answer(302, '', { location: '/r' }),
      answer(200, RESULT),
    ],
    { body: JSON.stringify(RESULT), ok: true },
    4,
    [1],
  ],
  [
    'a state and a result that nobody can read at first',
    [ACCEPTED, answer(200, '{"sta'), answer(302, '', { location: '/r' }), answer(200), answer(200, RESULT)],
    { body: JSON.stringify(RESULT), ok: true },
    5,
    [1],
  ],
  ['a poll that is refused for good', [ACCEPTED, answer(404, 'gone')], { status: 404, body: 'gone' }, 2, []],
  [
    'a token that expires twice on the way',
    [answer(401), ACCEPTED, answer(401), answer(302, '', { location: '/r' }), answer(200, RESULT)],
    { status: 200, ok: true },
    5,
    [1],
  ],
];

describe('an asynchronous job', () => {
  it.each(ENDINGS)('ends well with %s', async (_, answers, end, count, values) => {
    await services.answer(...answers);
    // The original method is bound and kept before it is replaced; otherwise the replacement would
    // call itself without end.
    const renew = session.getAccessToken.bind(session);
    session.getAccessToken = (force) => {
      // A forced renewal prepares a token that differs from the current one, token-1+ after
      // token-1, so a 401 can be followed by an attempt with something new.
      if (force) session.renewed = `${session.token ?? ''}+`;
      return renew(force);
    };
    // The spy must be in place before the job runs. It is restored after each test, so the calls
    // compared below belong to this row alone.
    const track = vi.spyOn(analytics(), 'track');
    const result = await run();
    expect(result).toMatchObject(end);
    expect([(await exchanges()).length, progress]).toEqual([count, values]);
    // Failure is judged by ok, not by status: an error document fetched with 200 is still
    // reported, with http_status 200 and had_http_status true. Only status 0 makes had_http_status
    // false.
    const event = { http_status: result.status, had_http_status: result.status !== 0, operation: 'submit_async' };
    expect(track.mock.calls).toEqual(result.ok ? [] : [['ApiCallFailed', event]]);
  });

  it('asks for a job, then for its state and its result with nothing of the request but the token', async () => {
    await services.answer(ACCEPTED, answer(302, '', { location: '1/result' }), answer(200, RESULT));
    // Three of these settings must not get their way: the prefer value is replaced by
    // respond-async, while the empty Authorization header and skipAuth still leave the submit with
    // the session's token.
    await run({ headers: { prefer: 'wait=5', 'X-Own': 'a', Authorization: '' }, body: 'text', skipAuth: true });
    expect(await exchanges()).toEqual(['POST /base/submit', 'GET /base/jobs/1', 'GET /base/jobs/1/result']);
    // The first request is the submit, which keeps the caller's own header. The poll and the
    // result request must not carry it.
    const [submit, ...others] = (await services.cloud.control.requests()).map(({ headers }) => headers);
    expect(submit).toMatchObject({ prefer: 'respond-async', 'x-own': 'a', authorization: 'Bearer token-1' });
    for (const headers of others) {
      expect(headers).toMatchObject({ accept: 'application/json', authorization: 'Bearer token-1' });
      expect(headers).not.toHaveProperty('x-own');
    }
    expect(logger.error).not.toHaveBeenCalled();
  });

  it('writes the result of a completed job into the file, never an error document', async () => {
    const file = { downloadToFilePath: inFolder('result'), expectBinary: true };
    // The first job is declared failed by its snapshot. The second redirects without any snapshot,
    // so only the content of the result shows that it is an error. Neither may leave a file
    // behind.
    await services.answer(ACCEPTED, answer(302, { status: 'failed' }, { location: '/r' }), answer(200, PROBLEM));
    expect(await run(file)).toMatchObject({ ok: false, body: JSON.stringify(PROBLEM) });
    await services.answer(ACCEPTED, answer(302, '', { location: '/r' }), answer(200, PROBLEM));
    expect(await run(file)).toMatchObject({ ok: false, body: JSON.stringify(PROBLEM) });
    expect(existsSync(file.downloadToFilePath)).toBe(false);

    await services.answer(ACCEPTED, answer(302, { status: 'completed' }, { location: '/r' }), answer(200, 'bytes'));
    // The body is empty because the bytes went into the file.
    expect(await run(file)).toMatchObject({ ok: true, body: '' });
    expect(readFileSync(file.downloadToFilePath, 'utf8')).toBe('bytes');
  });

  // The number is how many requests have reached the cloud when the job is in the named stage.
  // During a wait no request is open, so cancelling has to end the pause between two polls as
  // well.
  it.each<[string, Answer[], number]>([
    ['the submit', [silence], 1],
    ['a poll', [ACCEPTED, silence], 2],
    ['a wait', [ACCEPTED, answer(200, { status: 'running' })], 2],
    ['the result', [ACCEPTED, answer(302, '', { location: '/r' }), silence], 3],
  ])('can be cancelled during %s', async (_, answers, count) => {
    await services.answer(...answers);
    const job = run();
    // Stopping an id that nobody uses must leave the running job alone.
    proxy.cancelAsync('unknown');
    // Cancelling before this count is reached would test an earlier stage than the one named.
    await vi.waitFor(async () => expect(await exchanges()).toHaveLength(count));
    proxy.cancelAsync('async-1');
    expect(await job).toEqual(CANCELLED);
    // The count is unchanged, so the cancelled job has sent nothing more.
    expect(await exchanges()).toHaveLength(count);
  });

  // Both jobs use the same id, and starting the second doesn't end the first, which runs into its
  // own timeout. When the first ends, it must not remove the entry that now belongs to the second,
  // or the second could no longer be cancelled.
  it('leaves its id to a later job that took it over', async () => {
    await services.answer(silence);
    const first = run({ timeoutMs: 200 });
    const second = run();
    expect(await first).toMatchObject({ body: 'Request timed out after 200ms' });
    proxy.cancelAsync('async-1');
    expect(await second).toEqual(CANCELLED);
  });
});

describe('polling', () => {
  const poll = (status: number, body: object | string = ''): ApiCallResponse => ({
    status,
    headers: {},
    body: typeof body === 'string' ? body : JSON.stringify(body),
    ok: status === 200,
  });
  /** Polls a job that gives these answers, the last one repeatedly; answers the result and the times of the polls. */
  const follow = (...answers: ApiCallResponse[]) => {
    const polledAt: number[] = [];
    // A set, because an outage may report the same code on many polls; it keeps the codes in the
    // order in which they first came.
    const told = new Set<string>();
    const start = performance.now();
    const pollFetch = async () => {
      polledAt.push(Math.round(performance.now() - start));
      // The last answer is never removed, so a single answer stands for a condition that lasts.
      // The 500 is reached only when no answers were given.
      return (answers.length > 1 ? answers.shift() : answers[0]) ?? poll(500);
    };
    const job = {
      request: { url: '', method: 'POST' },
      statusUrl: new URL('https://api.example/jobs/1'),
      cancel: new AbortController().signal,
      onProgress: () => undefined,
      onLost: (failure: string) => told.add(failure),
    };
    const end = pollJobStatus(job, { pollFetch, assertUrlAllowed: (url) => new URL(url) });
    // The unfinished promise is handed out so that a test can advance the fake clock first.
    // Awaiting it before that would hang, since no timer would fire.
    return { end, polledAt, told };
  };

  // Vitest runs the returned function after each test, which brings the real clock back.
  beforeEach(() => {
    vi.useFakeTimers();
    return () => vi.useRealTimers();
  });

  it('slows down as the job grows old', () => {
    // The ages sit on both sides of each step: at 2499 ms the interval is still 250 ms, at 2500 ms
    // it is 500 ms.
    const ages = [0, 2499, 2500, 4999, 5000, 9999, 10_000, 19_999, 20_000, 500_000];
    expect(ages.map(jobPollIntervalMs)).toEqual([250, 250, 500, 500, 1000, 1000, 2000, 2000, 2500, 2500]);
  });

  it('outlasts a network that is away for minutes, and a service that restarts', async () => {
    const busy = poll(503);
    const running = poll(200, { status: 'running' });
    const done = poll(200, { status: 'completed', location: '/r' });
    const lost: ApiCallResponse = { ...poll(0), failure: 'no-connection' };
    const unrenewed: ApiCallResponse = { ...poll(401, 'Not signed in'), failure: 'no-answer-in-time' };
    const asleep = Array.from({ length: 100 }, () => lost);
    // At the two-second spacing seen after the first failures, 100 lost polls take about 200
    // seconds, below the 300 after which a lost network ends a job. Together the two outages would
    // exceed that, so the allowance has to start afresh once an answer gets through. The second
    // outage falls on fetching the result.
    const recovered = follow(busy, lost, poll(429), unrenewed, running, ...asleep, done, ...asleep, poll(200, RESULT));
    await vi.advanceTimersByTimeAsync(500_000);
    expect(await recovered.end).toMatchObject({ ok: true });
    // Each of the four failures is followed by a wait of 2000 ms. The running answer at 8000 ms
    // returns to the interval for that age, 1000 ms, hence 9000.
    expect(recovered.polledAt.slice(0, 6)).toEqual([0, 2000, 4000, 6000, 8000, 9000]);
    // The 503 and the 429 carry no failure code, so nothing is told for them.
    expect([...recovered.told]).toEqual(['no-connection', 'no-answer-in-time']);
  });

  it.each<[string, ApiCallResponse, number]>([
    ['a network that stays away', { ...poll(0), failure: 'no-connection' }, 300_000],
    ['a service that keeps failing', poll(503), 60_000],
    ['a service that wants to be left alone', { ...poll(429), headers: { 'retry-after': '60' } }, 300_000],
    ['a full disk', { ...poll(0), failure: 'ENOSPC' }, 0],
  ])('gives up with %s, for the job as for its result', async (_, failure, after) => {
    // The failure comes either from the first poll or from fetching the result of a completed job.
    // The same time is expected for both, because the result is requested at once, without a wait
    // after the completed snapshot.
    for (const answers of [[failure], [poll(200, { status: 'completed', location: '/r' }), failure]]) {
      const job = follow(...answers);
      await vi.advanceTimersByTimeAsync(after);
      // Without the wish for another question, which would read as one for the same work again.
      expect(await job.end).toEqual({ ...failure, headers: {}, ok: false });
      // The last attempt falls exactly on the limit. For the full disk that is 0: it isn't tried
      // again.
      expect(job.polledAt.at(-1)).toBe(after);
    }
  });

  it('gives up when nobody can read what the service says for a minute', async () => {
    const job = follow(poll(200, 'fine'));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await job.end).toMatchObject({ status: 0, body: 'Job status returned a non-JSON response' });
  });

  it('takes the result of a job that ended after its time, while nobody could ask', async () => {
    const lost: ApiCallResponse = { ...poll(0), failure: 'no-connection' };
    // By the intervals above, 25 polls fit into the first 20 seconds and the other 220 follow
    // every 2500 ms, the last at 567,500 ms. The outage thus begins before the ten minutes are
    // over and ends after them.
    const running = Array.from({ length: 245 }, () => poll(200, { status: 'running' }));
    const outage = Array.from({ length: 60 }, () => lost);
    const job = follow(...running, ...outage, poll(200, { status: 'completed', location: '/r' }), poll(200, RESULT));
    await vi.advanceTimersByTimeAsync(900_000);
    expect(job.polledAt.at(-1)).toBeGreaterThan(600_000);
    expect(await job.end).toMatchObject({ ok: true });
  });

  it('gives up after ten minutes', async () => {
    const headers = { date: 'today' };
    const job = follow({ ...poll(200, { status: 'running' }), headers });
    // This is one interval of 2500 ms beyond the limit of 600,000 ms, so a wait that began just
    // before it can finish.
    await vi.advanceTimersByTimeAsync(602_500);
    // The headers come from the last poll, but its status 200 is replaced by 0, as the job itself
    // gave no result.
    expect(await job.end).toMatchObject({ status: 0, headers, body: 'Job timed out after 600000ms', ok: false });
    expect(job.polledAt.at(-1)).toBeGreaterThan(597_000);
  });
});
