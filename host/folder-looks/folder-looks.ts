import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import * as z from 'zod';
import { logger } from '../tools/logger';
import type { DiskPlace } from './disk';
import { looksFromHere } from './looks';
import type { Entry, FileCounts, Looks } from './looks';
import { ALIVE_EVERY_MS, THREADS } from './messages';
import type { Question } from './messages';
import { entryAt, isFreeOfLinks, isNear } from './near-files';
import type { Place } from './place';

const TIMES = {
  /** A helper process that is silent for this long despite open questions is stuck; a busy machine starts it slowly. */
  stuckAfterMs: 10 * ALIVE_EVERY_MS,
  /** A helper process without open questions ends after this time, to free its memory. */
  idleMs: 60_000,
};

const PLACE = z.object({ own: z.string(), target: z.string(), isLedByOthers: z.boolean() });
const ENTRY = z.object({
  kind: z.enum(['file', 'folder', 'other']),
  size: z.number(),
  identity: z.string(),
  changedMs: z.number(),
});
const DISK = z.object({ folder: z.string(), start: z.string() });
const COUNTS = z.object({ supported: z.number(), unsupported: z.number() });
const ANSWER = z.object({
  id: z.number(),
  part: z.array(z.string()).optional(),
  found: z.unknown().optional(),
  problem: z.string().optional(),
  code: z.string().optional(),
});

interface Found {
  /** A long list arrives in parts, which are collected here. */
  readonly list: string[];
  readonly found?: unknown;
}

interface Waiting extends Found {
  readonly question: Question;
  /** True when the question was asked before, of a helper process that was lost. */
  readonly isSecondTry: boolean;
  resolve(found: Found): void;
  reject(error: Error): void;
}

/**
 * Looks at the disk from a process of its own, started when first needed. A call to a network drive that hangs can't be
 * taken back; in this process it would hold one of the few threads that all file work shares.
 */
export class FolderLooks implements Looks {
  #helper: ChildProcess | null = null;
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #limit: NodeJS.Timeout | undefined;

  /** The bundled script lies beside the main process's code. */
  constructor(
    private readonly script = fileURLToPath(new URL('./folder-looks.worker.js', import.meta.url)),
    private readonly times = TIMES,
  ) {}

  place = async (path: string): Promise<Place> =>
    isNear(path) && isFreeOfLinks(path)
      ? { own: path, target: path, isLedByOthers: false }
      : this.#ask(PLACE, 'place', path);
  entry = async (path: string): Promise<Entry | null> =>
    isNear(path) ? entryAt(path) : this.#ask(ENTRY.nullable(), 'entry', path);
  disk = (folder: string): Promise<DiskPlace> => this.#ask(DISK, 'disk', folder);
  documents = (folder: string): Promise<string[]> => this.#askForList('documents', folder);
  countFiles = (folder: string): Promise<FileCounts> => this.#ask(COUNTS, 'countFiles', folder);
  tree = (folder: string): Promise<string[]> =>
    isNear(folder) ? looksFromHere.tree(folder) : this.#askForList('tree', folder);
  canList = (folder: string): Promise<boolean> => this.#ask(z.boolean(), 'canList', folder);
  canRead = (file: string): Promise<boolean> => this.#ask(z.boolean(), 'canRead', file);
  fileStates = (folder: string, names: readonly string[]): Promise<string[]> =>
    this.#askForList('fileStates', folder, names);
  pausedFiles = (folder: string, names: readonly string[]): Promise<string[]> =>
    this.#askForList('pausedFiles', folder, names);

  /** Called at quit, so that the helper process doesn't outlive this one. */
  close(): void {
    const left = this.#endHelper();
    for (const waiting of left) this.#giveUp(waiting);
  }

  async #ask<T>(form: z.ZodType<T>, look: keyof Looks, path: string): Promise<T> {
    return form.parse((await this.#send(look, path, [])).found);
  }

  async #askForList(look: keyof Looks, path: string, names: readonly string[] = []): Promise<string[]> {
    return (await this.#send(look, path, names)).list;
  }

  #send(look: keyof Looks, path: string, names: readonly string[]): Promise<Found> {
    const question: Question = { id: ++this.#lastId, look, path, names };
    return new Promise((resolve, reject) => {
      this.#put({ question, isSecondTry: false, list: [], resolve, reject });
    });
  }

  #put(waiting: Waiting): void {
    this.#waiting.set(waiting.question.id, waiting);
    this.#helper ??= this.#startHelper();
    this.#helper.send(waiting.question);
    if (this.#waiting.size === 1) this.#limitSilence();
  }

  #startHelper(): ChildProcess {
    const helper = spawn(process.execPath, [this.script], {
      env: { ...process.env, UV_THREADPOOL_SIZE: String(THREADS) },
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      windowsHide: true,
    });
    helper.on('message', (message) => {
      if (helper === this.#helper) this.#hear(message);
    });
    const lose = (): void => {
      if (helper === this.#helper) this.#loseHelper();
    };
    helper.on('error', lose);
    helper.on('exit', lose);
    helper.unref();
    return helper;
  }

  #hear(message: unknown): void {
    const { data: answer } = ANSWER.safeParse(message);
    const waiting = answer && this.#waiting.get(answer.id);
    if (waiting && answer.part) {
      waiting.list.push(...answer.part);
    } else if (waiting) {
      this.#waiting.delete(answer.id);
      if (answer.problem === undefined) waiting.resolve({ list: waiting.list, found: answer.found });
      else waiting.reject(Object.assign(new Error(answer.problem), { code: answer.code }));
    }
    this.#limitSilence();
  }

  /** Restarts the time limit at each message of the helper process. */
  #limitSilence(): void {
    clearTimeout(this.#limit);
    const hasQuestions = this.#waiting.size > 0;
    // The helper process keeps this one alive only while questions are open.
    if (hasQuestions) this.#helper?.channel?.ref();
    else this.#helper?.channel?.unref();
    this.#limit = setTimeout(() => this.#loseHelper(), hasQuestions ? this.times.stuckAfterMs : this.times.idleMs);
    this.#limit.unref();
  }

  /** A silent drive can cost the helper process, which may hold questions about other drives: all are asked again. */
  #loseHelper(): void {
    const left = this.#endHelper();
    if (left.length > 0) logger.warn('The process that looks at folders was lost', { questions: left.length });
    // Asks the newest questions first: the oldest are probably those about the silent drive, and could block it again.
    for (const waiting of left.reverse()) {
      if (waiting.isSecondTry) this.#giveUp(waiting);
      else this.#put({ ...waiting, isSecondTry: true, list: [] });
    }
  }

  #giveUp({ reject }: Waiting): void {
    reject(new Error('The folder could not be looked at'));
  }

  /** Ends the helper process and answers its open questions; the next question starts a new one. */
  #endHelper(): Waiting[] {
    clearTimeout(this.#limit);
    // A process that waits for a silent drive ends at no other signal.
    this.#helper?.kill('SIGKILL');
    this.#helper = null;
    const left = [...this.#waiting.values()];
    this.#waiting.clear();
    return left;
  }
}
