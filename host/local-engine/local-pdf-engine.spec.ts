/*
 * Tests the engine with real worker threads and a scripted library in place of the real one. The
 * text of a request's document steers its operation, and the text of the wasm file steers the
 * start. Each test gets a new engine, while the built worker and its folder are shared, so changes
 * to that folder have to be undone. Workers are counted by the engine's log lines and told apart
 * by what they write into their outputs.
 */
import { mkdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { Worker } from 'node:worker_threads';
import type { ResourceLimits } from 'node:worker_threads';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { AnalyticsEventName, analytics } from '../analytics';
import { logger } from '../tools/logger';
import { useTempFolder } from '../testing/temp-folder';
import { LocalEngineError } from './failures';
import { LocalPdfEngine } from './local-pdf-engine';
import type { LocalEngineOptions } from './local-pdf-engine';
import type { LocalOpProgress, LocalOpRequest, LocalOpResult } from './protocol';
import { resolveSdkModulePath, resolveWasmPath } from './runtime-files';
import { buildWorker } from './testing/build-worker';

// Keeps the real limits but makes them small, so that a test reaches them quickly.
vi.mock('../pdf-looks/thread-memory', async (load) => {
  // Only the heap limit changes; the other limits stay as the engine uses them. The script `hoard`
  // depends on it to run out of memory soon.
  const { THREAD_MEMORY } = await load<{ THREAD_MEMORY: ResourceLimits }>();
  return { THREAD_MEMORY: { ...THREAD_MEMORY, maxOldGenerationSizeMb: 128 } };
});

let worker: Awaited<ReturnType<typeof buildWorker>>;
let engine: LocalPdfEngine;
/**
 * Never reset, so request ids and the files named after them stay unique across the tests.
 */
let count = 0;
const file = useTempFolder();

beforeAll(async () => {
  // Built once for all tests, since every engine here can start its threads from the same folder.
  worker = await buildWorker();
});
afterAll(() => worker.remove());
beforeEach(() => {
  vi.spyOn(logger, 'info');
  vi.spyOn(logger, 'warn');
  vi.spyOn(analytics(), 'track').mockResolvedValue();
  // This starts no thread yet. Tests that need other options replace the engine before they use
  // it.
  engine = start();
});
afterEach(async () => {
  await engine.dispose();
  // Some tests write a script into this file to make the start fail, and the next test would
  // inherit it.
  writeFileSync(`${worker.folder}/paxlin_engine.wasm`, '');
  vi.restoreAllMocks();
});

function start(options: LocalEngineOptions = {}): LocalPdfEngine {
  // Stands in for the check of paths: one with `silent` in it never gets an answer, like a drive
  // that hangs, and one with `forbidden` is refused.
  const allows = async (path: unknown): Promise<boolean> => {
    if (String(path).includes('silent')) await new Promise(() => undefined);
    return !String(path).includes('forbidden');
  };
  return new LocalPdfEngine({ allows, covers: allows }, options, {
    isPackaged: true,
    appPath: worker.folder,
    resourcesPath: worker.folder,
  });
}

/** A request with an output folder of its own, for a document whose text tells the scripted library what to do. */
function request(script = '', given: Partial<LocalOpRequest> = {}): LocalOpRequest {
  const requestId = `request-${++count}`;
  mkdirSync(file(requestId));
  writeFileSync(file(`${requestId}.pdf`), script);
  return {
    requestId,
    op: 'rotate',
    inputPaths: [file(`${requestId}.pdf`)],
    outputDir: file(requestId),
    params: { pageIndex: -1, amount: 90 },
    ...given,
  } as LocalOpRequest;
}

/**
 * Two requests ran in the same worker exactly when these texts are equal, which is how the tests
 * notice a replacement.
 */
const threadOf = ({ outputs }: LocalOpResult): string => readFileSync(outputs[0]!.path, 'utf8');
/**
 * A string is used as a pattern too, so it may match anywhere in the message unless it has
 * anchors.
 */
const failure = (code: string, message: string | RegExp): unknown =>
  expect.objectContaining({ name: 'LocalEngineError', code, message: expect.stringMatching(message) });
/**
 * Counts workers started ahead of need as well, and only those since `beforeEach` set the spy.
 */
const spawned = (): number =>
  vi.mocked(logger.info).mock.calls.filter(([text]) => text === 'Local engine worker spawned').length;

describe('a request', () => {
  it('waits its turn and is answered with its own result', async () => {
    const seen: LocalOpProgress[] = [];
    engine.setProgressListener((progress) => seen.push(progress));
    const requests = [request(), request('refuse'), request('empty'), request()];
    const running = Promise.allSettled(requests.map((one) => engine.run(one)));
    // `run` counts a request before it first waits, so all four show up at once. No worker has
    // reported a version yet, hence `available` is false.
    expect(engine.diagnostics()).toMatchObject({ available: false, queueDepth: 4 });
    const [first, refused, empty, last] = await running;
    const { requestId, outputDir } = requests[0]!;
    expect(first).toEqual({
      status: 'fulfilled',
      value: {
        requestId,
        outputs: [{ path: `${outputDir}/${requestId}.pdf`, name: `${requestId}.pdf` }],
        durationMs: expect.any(Number),
      },
    });
    expect(refused).toMatchObject({ reason: failure('LOCAL_OP_FAILED', /^Not today$/) });
    expect(empty).toMatchObject({ reason: failure('LOCAL_OP_FAILED', 'empty document') });
    expect(last).toMatchObject({ status: 'fulfilled' });
    // The last step is 2 of 2. The request with `empty` gets that far and fails afterwards, while
    // the one with `refuse` doesn't.
    const ends = seen.filter((progress) => progress.current === 2).map(({ requestId: id, total }) => [id, total]);
    // Their order depends on whose file opened first.
    expect(ends.sort()).toEqual([requests[0]!, requests[2]!, requests[3]!].map(({ requestId: id }) => [id, 2]).sort());
    expect(spawned()).toBe(1);
    // Four operations are complete although two failed, because the worker answered them all and
    // stayed usable.
    expect(engine.diagnostics()).toEqual({
      available: true,
      sdkVersion: '9.8.7',
      queueDepth: 0,
      opsCompleted: 4,
      crashCount: 0,
      timeoutCount: 0,
      bootFailureCount: 0,
      lastFailure: null,
    });
  });

  // The first two rows fail in `#check`, the others while the files are being opened. With two
  // inputs, a refusal is reported ahead of any other problem, such as a file that doesn't exist.
  it.each<[string, Partial<Record<keyof LocalOpRequest, unknown>>, unknown]>([
    ['an unknown operation', { op: 'ocr' }, failure('LOCAL_UNSUPPORTED', /^Unsupported local op: ocr$/)],
    ['no input', { inputPaths: [] }, failure('LOCAL_OP_FAILED', 'No input files provided')],
    ['a forbidden input', { inputPaths: ['/a', '/forbidden'] }, failure('LOCAL_OP_FAILED', 'Path not allowed')],
    ['a forbidden folder', { outputDir: '/forbidden' }, failure('LOCAL_OP_FAILED', 'Path not allowed')],
    ['an empty output path', { outputPath: '' }, failure('LOCAL_OP_FAILED', 'Path not allowed')],
  ])('with %s is refused before a worker starts', async (_, given, expected) => {
    await expect(engine.run(request('', given as Partial<LocalOpRequest>))).rejects.toEqual(expected);
    expect(spawned()).toBe(0);
    // The log may name the operation, but not the path that was refused.
    expect(JSON.stringify(vi.mocked(logger.warn).mock.calls)).not.toContain('forbidden');
  });

  it('waits for no drive but its own', async () => {
    engine.run(request('', { inputPaths: [file('silent.pdf')] })).catch(() => undefined);
    await engine.run(request());
    // The depth of 1 is the silent request, which still waits for its file and so never reached
    // the queue.
    expect(engine.diagnostics()).toMatchObject({ opsCompleted: 1, queueDepth: 1 });
  });

  it('is refused when the queue is full', async () => {
    // Requests whose files are still being opened count towards the limit, so the third is refused
    // at once.
    engine = start({ maxQueueDepth: 2 });
    const accepted = [engine.run(request()), engine.run(request())];
    await expect(engine.run(request())).rejects.toEqual(failure('LOCAL_BUSY', 'Local engine queue is full'));
    await Promise.all(accepted);
  });

  it('with inputs that are missing or too large lets the next one go to the same worker', async () => {
    engine = start({ maxInputBytesPerFile: 100, maxInputBytesPerOp: 150 });
    const sized = (...sizes: number[]): LocalOpRequest => {
      const one = request();
      const inputPaths = sizes.map((size, index) => `${one.outputDir}-${index}.pdf`);
      inputPaths.forEach((path, index) => {
        writeFileSync(path, '');
        // Stretches the empty file to the wanted size without writing any content.
        truncateSync(path, sizes[index]);
      });
      return { ...one, inputPaths };
    };
    // One file of 101 bytes breaks the limit of 100. Files of 76 and 75 bytes each pass it, but
    // their sum of 151 breaks the limit of 150. A file of exactly 100 bytes is accepted.
    const outcomes = await Promise.allSettled(
      [request('', { inputPaths: [file('gone.pdf')] }), sized(101), sized(76, 75), sized(100), request()].map((one) =>
        engine.run(one),
      ),
    );
    expect(outcomes.map((outcome) => (outcome.status === 'rejected' ? outcome.reason : 'done'))).toEqual([
      failure('LOCAL_OP_FAILED', /^Cannot read input file: ENOENT/),
      failure('LOCAL_UNSUPPORTED', /^Input file too large/),
      failure('LOCAL_UNSUPPORTED', /^Combined input size too large/),
      'done',
      'done',
    ]);
    // The refused requests never reached a worker, so none was used up.
    expect(spawned()).toBe(1);
  });
});

describe('the worker', () => {
  // The number is the code in the log. A trap is caught in the worker and reported as fatal, which
  // the engine logs as 1; `exit` passes on the thread's own code; running out of memory arrives as
  // an `error` event, for which the engine uses -1.
  it.each<[string, number, string]>([
    ['trap', 1, '^unreachable$'],
    ['exit', 7, '^Local engine worker exited unexpectedly$'],
    ['hoard', -1, 'out of memory$'],
  ])('that dies of "%s" fails its own request only', async (script, code, message) => {
    const before = await engine.run(request());
    // May run before or after the request that kills the worker, depending on whose files open
    // first, and has to succeed either way.
    const beside = engine.run(request());
    await expect(engine.run(request(script))).rejects.toEqual(failure('LOCAL_OP_FAILED', message));
    await beside;
    expect(threadOf(await engine.run(request()))).not.toBe(threadOf(before));
    expect(engine.diagnostics()).toMatchObject({
      available: true,
      crashCount: 1,
      lastFailure: { code: 'LOCAL_CRASH', atUtc: expect.stringMatching(/^\d{4}-.*\.\d{3}Z$/) },
    });
    // Exactly once, because the engine has let go of the worker by the time any further event of
    // its end arrives.
    expect(logger.warn).toHaveBeenCalledExactlyOnceWith('Local engine worker exited unexpectedly', { code });
  });

  it('is replaced after an error that nobody caught', async () => {
    // The worker's failure and the answer to the request arrive separately, in either order.
    await Promise.allSettled([engine.run(request('fail later'))]);
    await vi.waitFor(() =>
      expect(engine.diagnostics()).toMatchObject({ crashCount: 1, lastFailure: { message: 'Nobody caught this' } }),
    );
    await engine.run(request());
  });

  it('is stopped when a request takes too long', async () => {
    // The next request has no more time, which has to do on a machine that is busy.
    engine = start({ baseOpTimeoutMs: 60_000, perMbTimeoutMs: 100, maxOpTimeoutMs: 2_000 });
    // Waits for the start first, so that the time measured below is that of the operation alone.
    await engine.status();
    const began = performance.now();
    const late = engine.run(request('hang'));
    const next = engine.run(request());
    await expect(late).rejects.toEqual(failure('LOCAL_TIMEOUT', 'Local operation timed out'));
    // The few bytes of input count as one started MiB: 60,000 + 100 ms, cut to the maximum of
    // 2,000. The bound is slightly lower, to allow for the timer's rounding.
    expect(performance.now() - began).toBeGreaterThan(1_990);
    await next;
    expect(engine.diagnostics()).toMatchObject({
      timeoutCount: 1,
      crashCount: 0,
      opsCompleted: 1,
      lastFailure: { code: 'LOCAL_TIMEOUT' },
    });
  });

  // Either limit is reached by the second operation. The document has 6 bytes, so the total is 6
  // after the first, below 10, and 12 after the second.
  it.each<[string, LocalEngineOptions]>([
    ['operations', { maxOpsPerWorker: 2 }],
    ['bytes', { maxBytesPerWorker: 10 }],
  ])('is replaced after enough %s', async (_, options) => {
    engine = start(options);
    const threads: string[] = [];
    for (let op = 1; op <= 3; op++) threads.push(threadOf(await engine.run(request('6 byte'))));
    expect(threads[1]).toBe(threads[0]);
    expect(threads[2]).not.toBe(threads[0]);
    expect(engine.diagnostics()).toMatchObject({ opsCompleted: 3, crashCount: 0, lastFailure: null });
  });

  it('is replaced by one that has started before', async () => {
    // The successor starts after operation 3, which is 0.6 × 5. Operation 5 uses up the first
    // worker, and operation 6 runs in the successor, so there are two starts in all.
    engine = start({ maxOpsPerWorker: 5 });
    const threads: unknown[] = [];
    for (let op = 1; op <= 6; op++) {
      threads.push(threadOf(await engine.run(request())));
      if (op === 3) await vi.waitFor(() => expect(spawned()).toBe(2));
    }
    expect(new Set(threads.slice(0, 5)).size).toBe(1);
    expect(threads[5]).not.toBe(threads[4]);
    expect(spawned()).toBe(2);
  });
});

describe('cancelling', () => {
  const cancelled = failure('LOCAL_CANCELLED', 'Request cancelled');

  it('takes a queued request out and stops an executing one', async () => {
    await engine.status();
    const executing = request('hang');
    const queued = request();
    const last = request();
    const sent = vi.spyOn(Worker.prototype, 'postMessage');
    const runs = [engine.run(executing)];
    // Once the message is sent, the request is the executing one, and cancelling it has to cost
    // the worker.
    await vi.waitFor(() => expect(sent).toHaveBeenCalled());
    runs.push(engine.run(queued), engine.run(last));
    // Attaches handlers to all three at once, so that no rejection goes unhandled while the test
    // waits for another.
    const outcomes = Promise.allSettled(runs);
    engine.cancel('unknown');
    engine.cancel(queued.requestId);
    await expect(runs[1]).rejects.toEqual(cancelled);
    // Taking out a request that hasn't been sent leaves the worker as it is.
    expect(spawned()).toBe(1);
    engine.cancel(executing.requestId);
    await expect(runs[0]).rejects.toEqual(cancelled);
    await runs[2];
    await outcomes;
    // The second worker was started for the last request, after cancelling the executing one ended
    // the first.
    expect(spawned()).toBe(2);
    expect(engine.diagnostics()).toMatchObject({ crashCount: 0, opsCompleted: 1, lastFailure: null });
  });

  it('leaves a worker alone that is still starting', async () => {
    const one = request('hang');
    const running = engine.run(one);
    // The request's files are still being opened here, so `cancel` only takes it off the arriving
    // ones, and `run` fails once the opening has settled.
    engine.cancel(one.requestId);
    await expect(running).rejects.toEqual(cancelled);
    await engine.run(request());
    expect(spawned()).toBe(1);
  });
});

describe('starting', () => {
  it('happens for a status probe, not before', async () => {
    expect(engine.diagnostics()).toEqual({
      available: false,
      queueDepth: 0,
      opsCompleted: 0,
      crashCount: 0,
      timeoutCount: 0,
      bootFailureCount: 0,
      lastFailure: null,
    });
    expect(spawned()).toBe(0);
    const status = { available: true, sdkVersion: '9.8.7', queueDepth: 0 };
    // Both probes wait for the same start; the second finds a worker under way and doesn't start
    // another.
    expect(await Promise.all([engine.status(), engine.status()])).toEqual([status, status]);
    expect(spawned()).toBe(1);
  });

  it('succeeds with a library that does not know its version', async () => {
    writeFileSync(`${worker.folder}/paxlin_engine.wasm`, 'no version');
    expect(await engine.status()).toMatchObject({ available: true, sdkVersion: 'unknown' });
    await engine.run(request());
  });

  it.each([
    ['hang', 'Local engine boot timed out'],
    ['exit', 'Local engine worker exited during boot (code 4)'],
    ['refuse', 'No memory'],
    ['fail later', 'Nobody caught this'],
    ['incomplete', "The PaxlinEngine instance does not expose the library's raw module in its field sdk"],
  ])('that ends in "%s" ends local work for good', async (script, message) => {
    writeFileSync(`${worker.folder}/paxlin_engine.wasm`, script);
    // Only the hanging start needs a short limit; the others end by themselves.
    engine = start(script === 'hang' ? { bootTimeoutMs: 200 } : {});
    const outcomes = await Promise.allSettled([engine.run(request()), engine.run(request()), engine.status()]);
    const unavailable = { status: 'rejected', reason: new LocalEngineError('LOCAL_UNAVAILABLE', message) };
    // A status probe never fails because of a failed start; it reports that the engine isn't
    // available.
    expect(outcomes).toEqual([
      unavailable,
      unavailable,
      { status: 'fulfilled', value: { available: false, queueDepth: 0 } },
    ]);
    await expect(engine.run(request())).rejects.toEqual(failure('LOCAL_UNAVAILABLE', 'is not available'));
    expect(spawned()).toBe(1);
    // An end before `ready` counts as a failed start and not as a crash, even if the thread
    // exited.
    expect(engine.diagnostics()).toMatchObject({ bootFailureCount: 1, crashCount: 0, lastFailure: { message } });
    expect(analytics().track).toHaveBeenCalledExactlyOnceWith(AnalyticsEventName.LocalEngineUnavailable, {
      boot_failure_count: 1,
    });
  });

  it.each<[string, Partial<{ appPath: string; isPackaged: boolean }>]>([
    ['the library is not installed', { appPath: '/nowhere', isPackaged: false }],
    ['the worker file is missing', { appPath: '/nowhere' }],
  ])('fails when %s', async (_, files) => {
    // The second row keeps `resourcesPath`, so the library's files are still found there and only
    // the worker file, which is looked up in `appPath`, is missing.
    const place = { isPackaged: true, appPath: worker.folder, resourcesPath: worker.folder, ...files };
    engine = new LocalPdfEngine({ allows: async () => true, covers: async () => true }, {}, place);
    await expect(engine.run(request())).rejects.toEqual(failure('LOCAL_UNAVAILABLE', /Cannot find/));
    expect(await engine.status()).toEqual({ available: false, queueDepth: 0 });
  });
});

it('fails everything once disposed, and never starts again', async () => {
  await engine.status();
  // Both may still be opening their files when the engine is disposed. They then fail on their way
  // into the queue, with the same message as requests already in it.
  const outcomes = Promise.allSettled([engine.run(request('hang')), engine.run(request())]);
  await engine.dispose();
  await engine.dispose();
  const disposed = { status: 'rejected', reason: new LocalEngineError('LOCAL_UNAVAILABLE', 'Local engine disposed') };
  expect(await outcomes).toEqual([disposed, disposed]);
  await expect(engine.run(request())).rejects.toEqual(failure('LOCAL_UNAVAILABLE', 'is not available'));
  // The version stays known after disposal, whereas a failed start clears it; `available` is false
  // in both cases.
  expect(await engine.status()).toEqual({ available: false, sdkVersion: '9.8.7', queueDepth: 0 });
  expect(spawned()).toBe(1);
});

// A packaged application has both files directly in its resources folder, and `appPath` plays no
// part. Otherwise they come from the installed package, looked up from `appPath`.
it('finds the runtime files in both layouts', () => {
  const packaged = { isPackaged: true, appPath: '/elsewhere', resourcesPath: '/app/resources' };
  expect([resolveWasmPath(packaged), resolveSdkModulePath(packaged)]).toEqual([
    '/app/resources/paxlin_engine.wasm',
    '/app/resources/paxlin.es.js',
  ]);
  const installed = { isPackaged: false, appPath: worker.folder, resourcesPath: '/not/used' };
  expect(resolveWasmPath(installed)).toMatch(/paxlin\/dist\/paxlin_engine\.wasm$/);
  expect(resolveSdkModulePath(installed)).toMatch(/paxlin\/dist\/paxlin\.es\.js$/);
});
