import { TestBed } from '@angular/core/testing';
import type { ApiCallResponse, LocalCallEnvelope, LocalOpError, RequestFailureCode } from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';
import { ConnectivityStore } from '@orvend/core-data-access';
import { MainProcess } from '../../../bridge/data-access/testing/main-process';
import { MainProcessTransport } from './main-process-transport';

/**
 * The one header is what makes this count as heard from the service; the status plays no part in
 * that.
 */
const ANSWER: ApiCallResponse = { status: 200, headers: { date: 'now' }, body: '', ok: true };
/**
 * Without headers or a failure code it tells nothing about the connection, in either direction.
 */
const NO_ANSWER: ApiCallResponse = { status: 0, headers: {}, body: 'Nothing', ok: false };
const failure = (code: RequestFailureCode, message: string) => Object.assign(new Error(message), { code });
const CALL = { url: 'https://api.example', method: 'POST' };
const ROTATE = {
  requestId: 'r1',
  op: 'rotate',
  inputPaths: ['/a.pdf'],
  outputDir: '/t',
  params: { pageIndex: 0, amount: 90 },
} as const;

/** Answers when the test says so. */
function later<T>() {
  // A promise runs its executor at once, so the real resolver has replaced this placeholder before
  // the return reads it.
  let answer: (value: T) => void = () => undefined;
  const promise = new Promise<T>((resolve) => (answer = resolve));
  return { promise: () => promise, answer };
}

describe('MainProcessTransport', () => {
  let main: MainProcess;
  let transport: MainProcessTransport;
  let connectivity: ConnectivityStore;
  let cancelToken: { cancelled: boolean };

  beforeEach(() => {
    main = new MainProcess();
    cancelToken = { cancelled: false };
    connectivity = TestBed.inject(ConnectivityStore);
    transport = new MainProcessTransport(TestBed.inject(BridgeService), connectivity, cancelToken, () => 'row');
  });

  it('carries bytes whole, and never takes a missing file for an empty one', async () => {
    // All 256 byte values occur, so a detour through text encoding would show.
    const bytes = Uint8Array.from({ length: 40_000 }, (_, i) => i % 256);
    await transport.fileWrite('/a', bytes);
    await transport.fileWrite('/b', 'täxt');
    const [written] = main.sent('file:write-bytes') as { base64: string }[];
    expect(main.sent('file:write-text')).toEqual([{ filePath: '/b', content: 'täxt' }]);

    // What was written is fed back as the answer to the read, so the comparison covers both
    // directions of the conversion.
    main.answer('file:read-bytes', written?.base64 ?? null);
    expect(await transport.fileRead('/a')).toEqual(bytes);
    main.answer('file:read-bytes', '');
    expect(await transport.fileRead('/a')).toEqual(new Uint8Array());
    main.answer('file:read-bytes', null);
    await expect(transport.fileRead('/a')).rejects.toThrow('ENOENT');
  });

  it('passes on only the progress of its own call', async () => {
    const operation = later<LocalCallEnvelope>();
    const job = later<ApiCallResponse>();
    main.answer('local:run', operation.promise);
    main.answer('api:call-async', job.promise);
    const seen: number[] = [];
    // Both calls subscribe to progress before they return their promises, so the pushes below can
    // follow without waiting.
    const running = [
      transport.localExec.call(ROTATE, (progress) => seen.push(progress)),
      transport.apiCallAsync({ ...CALL, requestId: 'j1' }, (progress) => seen.push(progress)),
    ];
    // For r1, 3 of 4 gives 0.75, a total of 0 is dropped, and 9 of 4 is capped at 1. The same
    // three for r2 reach nobody.
    for (const requestId of ['r1', 'r2']) {
      main.push('local:progress', { requestId, current: 3, total: 4 });
      main.push('local:progress', { requestId, current: 1, total: 0 });
      main.push('local:progress', { requestId, current: 9, total: 4 });
    }
    main.push('api:job-progress', { requestId: 'j1', progress: 0.6 });
    main.push('api:job-progress', { requestId: 'j2', progress: 0.7 });
    operation.answer({ ok: true, result: { requestId: 'r1', outputs: [], durationMs: 1 } });
    job.answer(ANSWER);
    await Promise.all(running);
    // Both calls have settled and unsubscribed by now, so this 1 must not show up in the list.
    main.push('api:job-progress', { requestId: 'j1', progress: 1 });
    expect(seen).toEqual([0.75, 1, 0.6]);
  });

  it('cancels what is in flight, and only that', async () => {
    const failure: LocalOpError = { requestId: 'r0', code: 'LOCAL_BUSY', message: 'Busy' };
    main.answer('local:run', { ok: false, error: failure });
    // The rejected call has to leave the in-flight set too; otherwise two local operations would
    // be counted below.
    await expect(transport.localExec.call(ROTATE)).rejects.toEqual(failure);
    main.answer('local:run', later<LocalCallEnvelope>().promise);
    main.answer('api:call-async', later<ApiCallResponse>().promise);
    main.answer('api:call', later<ApiCallResponse>().promise);
    // A cancel request that fails must stay without consequence: cancelInFlight swallows the
    // rejection.
    main.answer('local:cancel', new Error('gone'));
    void transport.localExec.call({ ...ROTATE, requestId: 'r2' });
    void transport.apiCallAsync({ ...CALL, requestId: 'j1' });
    void transport.apiCall(CALL);
    // The plain call is missing from these counts, yet it is cancelled with the rest.
    expect(transport.inFlight).toEqual({ localOperations: 1, cloudJobs: 1 });
    transport.cancelInFlight();
    // A plain call gets a random id inside the transport, so the test can only learn it from what
    // was sent.
    const [{ requestId } = {}] = main.sent('api:call') as { requestId?: string }[];
    expect([main.sent('local:cancel'), main.sent('api:cancel-async')]).toEqual([['r2'], ['j1', requestId]]);
  });

  // Headers are looked at before the failure code, which is why the job that takes too long still
  // clears the strikes, while the slow service without headers leaves them alone.
  it.each<[string, ApiCallResponse | Error, number]>([
    ['any answer', { ...ANSWER, status: 500, ok: false }, 0],
    ['the main process’s own refusal', { status: 401, headers: {}, body: 'Not signed in', ok: false }, 1],
    ['a lost job', { ...NO_ANSWER, failure: 'no-connection' }, 2],
    ['a broken connection', failure('no-connection', 'read ECONNRESET'), 2],
    ['a session that can’t be renewed for now', { ...NO_ANSWER, status: 401, failure: 'not-sent' }, 2],
    ['a slow service', { ...NO_ANSWER, failure: 'no-answer-in-time' }, 1],
    ['a job that takes too long', { ...NO_ANSWER, headers: ANSWER.headers, failure: 'no-answer-in-time' }, 0],
    ['a service that names no result', NO_ANSWER, 1],
    ['a document that can’t be read', failure('unreadable', 'EIO: i/o error, read'), 1],
    ['a full disk', failure('ENOSPC', 'No space left'), 1],
    ['anything else', new Error('Invalid cloud request'), 1],
  ])('after one lost call, %s leaves %s strikes', async (_, answer, strikes) => {
    // Starting from one strike tells three outcomes apart: 0 is a reset, 1 is no change and 2 is
    // one more.
    connectivity.reportUnreachable();
    main.answer('api:call', answer);
    // Rows with an Error reject here, after the transport has reported them.
    await transport.apiCall(CALL).catch(() => undefined);
    expect(connectivity.strikes()).toBe(strikes);
  });

  it('tells of a lost connection while a job waits for it, and of its return', () => {
    main.answer('api:call-async', later<ApiCallResponse>().promise);
    void transport.apiCallAsync({ ...CALL, requestId: 'j1' });
    // Two failures of j1 make two strikes; the one for j2 belongs to another call and doesn't
    // count.
    for (const requestId of ['j1', 'j1', 'j2']) main.push('api:job-progress', { requestId, failure: 'no-connection' });
    expect([connectivity.strikes(), connectivity.isOffline()]).toEqual([2, true]);
    main.push('api:job-progress', { requestId: 'j1', progress: 0.5 });
    expect(connectivity.isOffline()).toBe(false);
  });

  it('doesn’t take a stopped run for a lost connection', async () => {
    // The transport holds this same object, so it sees the change when it comes to report the
    // call.
    cancelToken.cancelled = true;
    main.answer('api:call-async', { status: 0, headers: {}, body: 'Async job cancelled', ok: false });
    await transport.apiCallAsync({ ...CALL, requestId: 'j1' });
    expect(connectivity.strikes()).toBe(0);
  });
});
