import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { JobBehaviour } from '../../control/cloud-control';
import { Problem } from '../../http';
import { canceled, notFound } from '../errors';

const LIFETIME_MS = 30 * 60 * 1000;
/** A job is stopped when nobody has asked about it for so long: the application asks every three seconds. */
const UNWATCHED_MS = 20_000;

/** What the work of a request is told, and tells. */
export interface WorkControl {
  signal: AbortSignal;
  onProgress(fraction: number): void;
}

export interface Job {
  id: string;
  owner: string;
  startedAt: number;
  behaviour: JobBehaviour;
  /** From 0 to 1, where the work tells it. */
  progress?: number;
  /** Runs out when nobody asks for the job. */
  watch: NodeJS.Timeout;
  /** Set when the job has ended: the document behind its result address. */
  ended?: { status: 'completed' | 'failed' | 'canceled'; document: object };
}

/** Work that goes on after its request was answered. */
export class Jobs {
  readonly #jobs = new Map<string, Job>();

  start(owner: string, behaviour: JobBehaviour, work: (control: WorkControl) => Promise<object>): Job {
    const stop = new AbortController();
    const watch = setTimeout(
      () => stop.abort(canceled('Nobody has asked for the job any more.')),
      UNWATCHED_MS,
    ).unref();
    const job: Job = { id: randomUUID(), owner, startedAt: Date.now(), behaviour, watch };
    this.#jobs.set(job.id, job);
    void this.#run(job, work, stop.signal);
    return job;
  }

  /** A job is there for the person who started it only. */
  find(id: string, owner: string): Job {
    const job = this.#jobs.get(id);
    if (job?.owner !== owner) throw notFound();
    if (!job.ended) job.watch.refresh();
    return job;
  }

  async #run(job: Job, work: (control: WorkControl) => Promise<object>, signal: AbortSignal): Promise<void> {
    const { takesMs = 0, outcome } = job.behaviour;
    const pause = wait(takesMs, undefined, { ref: false });
    if (outcome) {
      await pause;
      const title = outcome === 'failed' ? 'The job failed' : 'The job was canceled';
      job.ended = { status: outcome, document: { error: { type: 'JobFailed', title, detail: `${title}.` } } };
    } else {
      // Never rejects: a failure is this job's result.
      const ended = await work({ signal, onProgress: (fraction) => (job.progress = fraction) }).then(
        (result) => ({ status: 'completed' as const, document: result }),
        (error: unknown) => ({
          status: signal.aborted ? ('canceled' as const) : ('failed' as const),
          document: { error: errorDocument(error) },
        }),
      );
      await pause;
      job.ended = ended;
    }
    clearTimeout(job.watch);
    setTimeout(() => this.#jobs.delete(job.id), LIFETIME_MS).unref();
  }
}

export function snapshotOf(job: Job, resultLocation: string | null): object {
  if (job.ended) return { status: job.ended.status, progress: 1, ...(resultLocation && { location: resultLocation }) };
  const { takesMs } = job.behaviour;
  const progress = takesMs ? Math.min(0.99, (Date.now() - job.startedAt) / takesMs) : job.progress;
  return { status: 'running', ...(progress !== undefined && { progress }) };
}

function errorDocument(error: unknown): object {
  if (error instanceof Problem) return error.body;
  console.error('cloud:', error);
  return { type: 'InternalError', title: 'The service failed on this document.' };
}
