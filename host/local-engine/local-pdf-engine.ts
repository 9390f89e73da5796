import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { endThread, newEndSigns } from '@orvend/platform-tools';
import type { EndSigns } from '@orvend/platform-tools';
import { AnalyticsEventName, analytics } from '../analytics';
import { errorMessage } from '../tools/error-message';
import type { Paths } from '../files/held-files';
import { logger } from '../tools/logger';
import { redact } from '../secrets/redact';
import { THREAD_MEMORY } from '../pdf-looks/thread-memory';
import { LocalEngineError } from './failures';
import type { LocalEngineDiagnostics, LocalEngineFailure, LocalEngineStatus } from './health';
import { holdRequest } from './input-files';
import type { HeldRequest } from './input-files';
import { isLocalOpName } from './protocol';
import type { LocalOpProgress, LocalOpRequest, LocalOpResult } from './protocol';
import { resolveSdkModulePath, resolveWasmPath } from './runtime-files';
import type { SdkPathContext } from './runtime-files';
import type { EngineToWorkerMessage, LocalWorkerData, WorkerToEngineMessage } from './worker-messages';

const MIB = 1024 * 1024;
/** After this share of a worker's operations the next worker starts, so that it is ready when it is needed. */
const SUCCESSOR_FROM = 0.6;

const DEFAULT_OPTIONS = {
  bootTimeoutMs: 15_000,
  baseOpTimeoutMs: 30_000,
  /** For each started MiB of input. */
  perMbTimeoutMs: 1_000,
  maxOpTimeoutMs: 180_000,
  /** Queued and executing requests together. */
  maxQueueDepth: 64,
  /** A worker is replaced after this much work, since the library's memory never shrinks. */
  maxOpsPerWorker: 200,
  maxBytesPerWorker: 1024 * MIB,
  /** The page has copies of these two limits, to send larger files to the cloud at once. */
  maxInputBytesPerFile: 150 * MIB,
  maxInputBytesPerOp: 250 * MIB,
};
export type LocalEngineOptions = Partial<typeof DEFAULT_OPTIONS>;

interface QueuedRequest {
  readonly request: LocalOpRequest;
  readonly held: HeldRequest;
  readonly resolve: (result: LocalOpResult) => void;
  readonly reject: (error: LocalEngineError) => void;
}

interface ExecutingRequest extends QueuedRequest {
  readonly watchdog: NodeJS.Timeout;
}

/** A thread and how much work it has done. */
interface EngineWorker {
  readonly thread: Worker;
  readonly endSigns: EndSigns;
  readonly bootTimer: NodeJS.Timeout;
  ready: boolean;
  ops: number;
  bytes: number;
}

type ProgressListener = (progress: LocalOpProgress) => void;

/**
 * Runs PDF operations one at a time, in a worker that is started when first needed. The library can be neither
 * interrupted nor reset, so a time-out, a cancel or a crash costs the worker, and the next request gets a fresh one.
 */
export class LocalPdfEngine {
  readonly #options: typeof DEFAULT_OPTIONS;
  /** Requests whose files are still being checked. */
  readonly #arriving = new Set<LocalOpRequest>();
  readonly #queue: QueuedRequest[] = [];
  #executing: ExecutingRequest | null = null;
  /** The worker in use; messages of any other worker are ignored. */
  #worker: EngineWorker | null = null;
  #successor: EngineWorker | null = null;
  readonly #bootWaiters: (() => void)[] = [];
  #bootFailed = false;
  #disposed = false;
  #sdkVersion: string | null = null;
  #progressListener: ProgressListener | null = null;
  /** Threads that were told to end. Until they have, they may still read and write. */
  readonly #ending = new Set<Promise<unknown>>();
  readonly #counters = { opsCompleted: 0, crashCount: 0, timeoutCount: 0, bootFailureCount: 0 };
  #lastFailure: LocalEngineFailure | null = null;

  constructor(
    private readonly guard: Paths,
    options: LocalEngineOptions = {},
    private readonly files: SdkPathContext = {
      isPackaged: false,
      appPath: dirname(fileURLToPath(import.meta.url)),
      resourcesPath: '',
    },
  ) {
    this.#options = { ...DEFAULT_OPTIONS, ...options };
  }

  /** Fails with a `LocalEngineError`, and only with that. */
  async run(request: LocalOpRequest): Promise<LocalOpResult> {
    this.#check(request);
    this.#arriving.add(request);
    // A drive that doesn't answer holds up the requests for its own files alone.
    const opening = holdRequest(request, this.guard, this.#options);
    const held = await opening.finally(() => {
      if (this.#arriving.delete(request)) return;
      opening.then(this.#letGo, () => undefined);
      throw cancellation();
    });
    return this.#queued(request, held).finally(() => void this.#letGo(held));
  }

  readonly #letGo = async (held: HeldRequest): Promise<void> => {
    await Promise.all(this.#ending);
    held.close();
  };

  #queued(request: LocalOpRequest, held: HeldRequest): Promise<LocalOpResult> {
    return new Promise((resolve, reject) => {
      if (!this.#isUsable()) {
        const message = this.#disposed ? 'Local engine disposed' : 'Local engine is not available';
        throw new LocalEngineError('LOCAL_UNAVAILABLE', message);
      }
      this.#queue.push({ request, held, resolve, reject });
      this.#pump();
    });
  }

  cancel(requestId: string): void {
    const cancelled = cancellation();
    for (const request of this.#arriving) if (request.requestId === requestId) this.#arriving.delete(request);
    const place = this.#queue.findIndex(({ request }) => request.requestId === requestId);
    if (place >= 0) {
      this.#queue.splice(place, 1)[0]?.reject(cancelled);
    } else if (this.#executing?.request.requestId === requestId) {
      const stopped = this.#takeExecuting();
      this.#discardWorker();
      stopped?.reject(cancelled);
      this.#pump();
    }
  }

  /** Starts a worker if none runs, and waits until it has started or failed to. */
  async status(): Promise<LocalEngineStatus> {
    if (this.#isUsable() && !this.#worker?.ready) {
      const settled = new Promise<void>((resolve) => this.#bootWaiters.push(resolve));
      if (!this.#worker) this.#startWorker();
      await settled;
    }
    return this.#currentStatus();
  }

  diagnostics(): LocalEngineDiagnostics {
    return { ...this.#currentStatus(), ...this.#counters, lastFailure: this.#lastFailure };
  }

  setProgressListener(listener: ProgressListener | null): void {
    this.#progressListener = listener;
  }

  /** Doesn't wait for the thread to end. */
  dispose(): Promise<void> {
    if (!this.#disposed) {
      this.#disposed = true;
      this.#discardWorker();
      this.#discardSuccessor();
      this.#failAll('Local engine disposed');
    }
    return Promise.resolve();
  }

  #check({ op, inputPaths }: LocalOpRequest): void {
    if (!this.#isUsable()) throw new LocalEngineError('LOCAL_UNAVAILABLE', 'Local engine is not available');
    if (!isLocalOpName(op)) throw new LocalEngineError('LOCAL_UNSUPPORTED', `Unsupported local op: ${String(op)}`);
    if (inputPaths.length === 0) throw new LocalEngineError('LOCAL_OP_FAILED', 'No input files provided');
    if (this.#queueDepth() >= this.#options.maxQueueDepth) {
      throw new LocalEngineError('LOCAL_BUSY', 'Local engine queue is full');
    }
  }

  /**
   * Hands the next request to the worker, without a pause between taking it from the queue and sending it, so that
   * `cancel` always finds a request either in the queue or as the running one.
   */
  #pump(): void {
    while (this.#isUsable() && !this.#executing && this.#queue.length > 0) {
      if (!this.#worker) this.#startWorker();
      if (!this.#worker?.ready) return;
      const next = this.#queue.shift();
      if (next) this.#dispatch(next, this.#worker.thread);
    }
  }

  #dispatch(next: QueuedRequest, thread: Worker): void {
    const { baseOpTimeoutMs, perMbTimeoutMs, maxOpTimeoutMs } = this.#options;
    const limit = Math.min(baseOpTimeoutMs + perMbTimeoutMs * Math.ceil(next.held.inputBytes / MIB), maxOpTimeoutMs);
    this.#executing = { ...next, watchdog: setTimeout(() => this.#onOpTimeout(), limit).unref() };
    const message = { type: 'op', request: next.request, places: next.held.places } satisfies EngineToWorkerMessage;
    thread.postMessage(message);
  }

  #startWorker(): void {
    try {
      this.#worker = this.#successor ?? this.#newWorker();
    } catch (error) {
      this.#failBoot(errorMessage(error));
      return;
    }
    this.#successor = null;
    if (!this.#worker.ready) return;
    clearTimeout(this.#worker.bootTimer);
    this.#releaseBootWaiters();
  }

  #startSuccessor(): void {
    try {
      this.#successor ??= this.#newWorker();
    } catch {
      // The next worker is then started when it is needed, which reports the failure.
    }
  }

  #newWorker(): EngineWorker {
    const endSigns = newEndSigns();
    const workerData: LocalWorkerData = {
      wasmPath: resolveWasmPath(this.files),
      sdkModulePath: resolveSdkModulePath(this.files),
      endSigns,
    };
    const thread = new Worker(join(this.files.appPath, 'local-engine.worker.js'), {
      workerData,
      resourceLimits: THREAD_MEMORY,
    });
    const bootTimer = setTimeout(() => {
      if (worker === this.#worker) this.#failBoot('Local engine boot timed out');
      // A next worker that wasn't needed in this time is ended, since it only holds memory.
      else this.#discardSuccessor();
    }, this.#options.bootTimeoutMs);
    const worker: EngineWorker = { thread, endSigns, bootTimer: bootTimer.unref(), ready: false, ops: 0, bytes: 0 };
    thread.on('message', (message: WorkerToEngineMessage) => {
      if (message.type === 'ready') worker.ready = true;
      if (worker === this.#worker) this.#onWorkerMessage(worker, message);
    });
    const onEnd = (code: number, message?: string): void => {
      if (worker === this.#worker) this.#onWorkerExit(worker, code, message);
      else if (worker === this.#successor) this.#discardSuccessor();
    };
    thread.on('error', (error) => onEnd(-1, errorMessage(error)));
    thread.on('exit', (code) => onEnd(code));
    logger.info('Local engine worker spawned');
    return worker;
  }

  #onWorkerMessage(worker: EngineWorker, message: WorkerToEngineMessage): void {
    switch (message.type) {
      case 'ready':
        clearTimeout(worker.bootTimer);
        this.#sdkVersion = message.sdkVersion;
        logger.info('Local engine ready', { sdkVersion: message.sdkVersion });
        this.#releaseBootWaiters();
        this.#pump();
        return;
      case 'boot-error':
        this.#failBoot(message.message);
        return;
      case 'progress':
        if (this.#isExecuting(message.progress.requestId)) this.#progressListener?.(message.progress);
        return;
      case 'result':
        if (!this.#isExecuting(message.result.requestId)) return;
        this.#completeOp(worker)?.resolve(message.result);
        this.#pump();
        return;
      case 'error': {
        const { requestId, code, message: text, ...details } = message.error;
        if (!this.#isExecuting(requestId)) return;
        const failed = this.#completeOp(worker);
        if (message.fatal) this.#onCrash(1, text);
        failed?.reject(new LocalEngineError(code, text, details));
        this.#pump();
      }
    }
  }

  #completeOp(worker: EngineWorker): ExecutingRequest | null {
    const completed = this.#takeExecuting();
    this.#counters.opsCompleted++;
    worker.ops++;
    worker.bytes += completed?.held.inputBytes ?? 0;
    const { ops, bytes } = worker;
    if (ops >= this.#options.maxOpsPerWorker || bytes >= this.#options.maxBytesPerWorker) {
      logger.info('Local engine worker recycled', { ops, bytes });
      this.#discardWorker();
    } else if (ops === Math.ceil(SUCCESSOR_FROM * this.#options.maxOpsPerWorker)) {
      this.#startSuccessor();
    }
    return completed;
  }

  #onOpTimeout(): void {
    const message = 'Local operation timed out';
    const late = this.#takeExecuting();
    this.#discardWorker();
    this.#counters.timeoutCount++;
    this.#recordFailure('LOCAL_TIMEOUT', message);
    logger.warn('Local engine op timed out', { op: late?.request.op });
    late?.reject(new LocalEngineError('LOCAL_TIMEOUT', message));
    this.#pump();
  }

  #onWorkerExit(worker: EngineWorker, code: number, message?: string): void {
    if (!worker.ready) {
      this.#failBoot(message ?? `Local engine worker exited during boot (code ${code})`);
      return;
    }
    const interrupted = this.#takeExecuting();
    this.#onCrash(code, message ?? `Local engine worker exited unexpectedly (code ${code})`);
    interrupted?.reject(new LocalEngineError('LOCAL_OP_FAILED', message ?? 'Local engine worker exited unexpectedly'));
    this.#pump();
  }

  #onCrash(code: number, message: string): void {
    this.#discardWorker();
    this.#counters.crashCount++;
    this.#recordFailure('LOCAL_CRASH', message);
    logger.warn('Local engine worker exited unexpectedly', { code });
  }

  /** A worker that can't start once would fail again, so the engine stays off until the application restarts. */
  #failBoot(message: string): void {
    this.#bootFailed = true;
    this.#sdkVersion = null;
    this.#discardWorker();
    this.#counters.bootFailureCount++;
    this.#recordFailure('LOCAL_UNAVAILABLE', message);
    logger.warn('Local engine unavailable', { reason: redact(message) });
    void analytics().track(AnalyticsEventName.LocalEngineUnavailable, {
      boot_failure_count: this.#counters.bootFailureCount,
    });
    this.#failAll(message);
  }

  #discardWorker(): void {
    if (this.#worker) this.#end(this.#worker);
    this.#worker = null;
  }

  #end({ thread, endSigns, bootTimer }: EngineWorker): void {
    clearTimeout(bootTimer);
    // Ending fails only for a thread that has already ended.
    const ending = endThread(thread, endSigns).catch(() => undefined);
    this.#ending.add(ending);
    void ending.then(() => this.#ending.delete(ending));
  }

  #discardSuccessor(): void {
    if (this.#successor) this.#end(this.#successor);
    this.#successor = null;
  }

  #failAll(message: string): void {
    const executing = this.#takeExecuting();
    for (const { reject } of [...(executing ? [executing] : []), ...this.#queue.splice(0)]) {
      reject(new LocalEngineError('LOCAL_UNAVAILABLE', message));
    }
    this.#releaseBootWaiters();
  }

  #releaseBootWaiters(): void {
    for (const release of this.#bootWaiters.splice(0)) release();
  }

  #isExecuting(requestId: string): boolean {
    return this.#executing?.request.requestId === requestId;
  }

  #takeExecuting(): ExecutingRequest | null {
    const executing = this.#executing;
    if (executing) clearTimeout(executing.watchdog);
    this.#executing = null;
    return executing;
  }

  #recordFailure(code: LocalEngineFailure['code'], message: string): void {
    // Redacted, since the message is part of the diagnostics that people send to others.
    this.#lastFailure = { code, message: redact(message), atUtc: new Date().toISOString() };
  }

  #isUsable(): boolean {
    return !this.#disposed && !this.#bootFailed;
  }

  #queueDepth(): number {
    return this.#arriving.size + this.#queue.length + (this.#executing ? 1 : 0);
  }

  #currentStatus(): LocalEngineStatus {
    const version = this.#sdkVersion;
    return {
      available: this.#isUsable() && version !== null,
      ...(version !== null && { sdkVersion: version }),
      queueDepth: this.#queueDepth(),
    };
  }
}

const cancellation = (): LocalEngineError => new LocalEngineError('LOCAL_CANCELLED', 'Request cancelled');
