import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { mkdir, realpath, rm } from 'node:fs/promises';
import { cpus, totalmem } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { invalidRequest, refusal } from '../errors';
import { reasonOf } from '../full-disk';
import { INVALID_REQUEST, METHOD_ANSWER } from './messages';
import type { MethodRequest } from './messages';
import type { MethodResult } from '../method';
import { REGION, regionOf } from '../conversion/region';
import { READINGS } from '../recognition/known-readings';
import type { OutputFile } from '../upload';
import { RequestQueue } from './request-queue';
import { protectionMissing } from './protection-missing';
import { endAllIn, wallFor, wallStands } from './wall';

const GIB = 1024 ** 3;
const CORES = cpus().length;
/** For each process of a request. */
const MAX_MEMORY = Math.floor(Math.min(4 * GIB, totalmem() / 3));
/** A small upload may unfold into any size. */
const MAX_FILE_BYTES = 2 * GIB;

export interface MethodRun {
  /** Ends the work and everything that it has started. */
  signal: AbortSignal;
  onProgress(fraction: number): void;
}

/**
 * Runs each request in a process of its own. Their libraries are large and documents are hostile: with the process all
 * of it is gone, whatever it was doing.
 */
export class MethodRunner {
  readonly #queue = new RequestQueue(Math.max(1, Math.floor(CORES / 2)));
  readonly #closing = new AbortController();
  readonly #running = new Set<Promise<MethodResult>>();

  /** `entry` is the built `method-process.ts`; in `readings` requests find what earlier ones have read in scans. */
  constructor(
    private readonly entry = fileURLToPath(new URL('./method-process.js', import.meta.url)),
    private readonly readings?: string,
  ) {}

  async run(request: MethodRequest, run: MethodRun): Promise<MethodResult> {
    const signal = AbortSignal.any([run.signal, this.#closing.signal]);
    const running = this.#queue.run(signal, () => this.#work(request, { ...run, signal }));
    this.#running.add(running);
    return running.finally(() => this.#running.delete(running));
  }

  async close(): Promise<void> {
    this.#closing.abort(refusal(503, 'Closing', 'The service is closing', 'The service is closing.'));
    await Promise.allSettled(this.#running);
  }

  async #work(request: MethodRequest, run: MethodRun): Promise<MethodResult> {
    const temporary = join(request.folder, 'temporary');
    try {
      await mkdir(temporary);
      const child = await this.#start(request, temporary);
      const result = await outcomeOf(child, request, run).finally(() => endAllIn(child));
      return 'files' in result ? { ...result, files: await ownFiles(result.files, request.folder) } : result;
    } catch (error) {
      throw await reasonOf(error, request.folder);
    } finally {
      await rm(temporary, { recursive: true, force: true });
    }
  }

  async #start({ folder, limitMs }: MethodRequest, temporary: string): Promise<ChildProcess> {
    const folders = this.readings ? [folder, this.readings] : [folder];
    if (this.readings) await mkdir(this.readings, { recursive: true, mode: 0o700 });
    const start = wallFor(this.entry, temporary, folders);
    const child = spawn('prlimit', [...limits(limitMs), ...start, process.execPath, this.entry], {
      detached: true,
      // Nothing else of this process's environment, which may hold secrets.
      env: {
        ...{ PATH: process.env['PATH'], LANG: 'C.UTF-8', HOME: '/tmp' },
        ...(this.readings && { [READINGS]: this.readings }),
        [REGION]: regionOf(process.env),
      },
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    });
    // Not inherited: it may be a file, which could then be read and changed.
    child.stderr?.on('data', (text: Buffer) => process.stderr.write(text));
    return child;
  }
}

/** The results, if that is what they are: whatever took over the process could name any file, or link to it. */
function ownFiles(files: readonly OutputFile[], folder: string): Promise<OutputFile[]> {
  return Promise.all(
    files.map(async ({ path, name }) => {
      const real = await realpath(path);
      if (dirname(real) !== (await realpath(folder))) throw new Error(`“${real}” is no result.`);
      return { path: real, name };
    }),
  );
}

/** Limits that the operating system enforces, even on a process that hangs. */
function limits(limitMs: number): string[] {
  const seconds = Math.ceil(limitMs / 1000) * CORES;
  return [`--data=${MAX_MEMORY}`, `--fsize=${MAX_FILE_BYTES}`, `--cpu=${seconds}`, '--core=0'];
}

/** How it ended, whichever comes first: an answer, the process's end, the limit or a stop. */
async function outcomeOf(child: ChildProcess, request: MethodRequest, run: MethodRun): Promise<MethodResult> {
  const { signal, onProgress } = run;
  const { limitMs } = request;
  let timer: NodeJS.Timeout | undefined;
  const stopped = new AbortController();
  try {
    return await new Promise((resolve, reject) => {
      timer = setTimeout(() => {
        const detail = `The document took longer than ${Math.round(limitMs / 1000)} seconds. Split it into smaller ones.`;
        reject(failure('TimeLimit', detail));
      }, limitMs);
      const stop = (): void => reject(signal.reason as Error);
      if (signal.aborted) stop();
      signal.addEventListener('abort', stop, { signal: stopped.signal });
      child.once('error', reject);
      child.once('close', () => {
        if (!stopped.signal.aborted) void whyItBrokeOff().then(reject);
      });
      child.on('message', (message) => {
        const answer = METHOD_ANSWER.safeParse(message);
        if (!answer.success) reject(answer.error);
        else if ('progress' in answer.data) onProgress(answer.data.progress);
        else if ('result' in answer.data) resolve(answer.data.result);
        else reject(problemOf(answer.data.problem));
      });
      // Whoever can't be told has ended, which is heard above.
      child.send(request, () => undefined);
    });
  } finally {
    clearTimeout(timer);
    stopped.abort();
  }
}

async function whyItBrokeOff(): Promise<Error> {
  if (!(await wallStands())) return problemOf(await protectionMissing());
  const detail = 'The work on the document broke off: it is damaged, or needs more memory than one request gets.';
  return failure('DocumentFailed', detail);
}

const problemOf = ({ type, detail }: { type: string; detail: string }): Error =>
  type === INVALID_REQUEST ? invalidRequest(detail) : failure(type, detail);

const failure = (type: string, detail: string): Error =>
  refusal(422, type, 'The document could not be processed', detail);
