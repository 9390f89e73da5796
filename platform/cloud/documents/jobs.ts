import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { JobBehaviour } from '../control/cloud-control';
import { Problem } from '../http';
import { notFound } from './errors';

const LIFETIME_MS = 30 * 60 * 1000;

export interface Job {
  id: string;
  owner: string;
  startedAt: number;
  behaviour: JobBehaviour;
  /** Set when the job has ended: the document behind its result address. */
  ended?: { status: 'completed' | 'failed' | 'canceled'; document: object };
}

/** Work that goes on after its request was answered. */
export class Jobs {
  readonly #jobs = new Map<string, Job>();

  start(owner: string, behaviour: JobBehaviour, work: () => Promise<object>): Job {
    const job: Job = { id: randomUUID(), owner, startedAt: Date.now(), behaviour };
    this.#jobs.set(job.id, job);
    void this.#run(job, work);
    return job;
  }

  /** A job is there for the person who started it only. */
  find(id: string, owner: string): Job {
    const job = this.#jobs.get(id);
    if (job?.owner !== owner) throw notFound();
    return job;
  }

  async #run(job: Job, work: () => Promise<object>): Promise<void> {
    const { takesMs = 0, outcome } = job.behaviour;
    const pause = wait(takesMs, undefined, { ref: false });
    if (outcome) {
      await pause;
      const title = outcome === 'failed' ? 'The job failed' : 'The job was canceled';
      job.ended = { status: outcome, document: { error: { type: 'JobFailed', title, detail: `${title}.` } } };
    } else {
      // Never rejects: a failure is this job's result.
      const ended = await work().then(
        (result) => ({ status: 'completed' as const, document: result }),
        (error: unknown) => ({ status: 'failed' as const, document: { error: errorDocument(error) } }),
      );
      await pause;
      job.ended = ended;
    }
    setTimeout(() => this.#jobs.delete(job.id), LIFETIME_MS).unref();
  }
}

export function snapshotOf(job: Job, resultLocation: string | null): object {
  if (job.ended) return { status: job.ended.status, progress: 1, ...(resultLocation && { location: resultLocation }) };
  const { takesMs } = job.behaviour;
  // How far the library is with a document it doesn't tell.
  return { status: 'running', ...(takesMs && { progress: Math.min(0.99, (Date.now() - job.startedAt) / takesMs) }) };
}

function errorDocument(error: unknown): object {
  if (error instanceof Problem) return error.body;
  console.error('cloud:', error);
  return { type: 'InternalError', title: 'The service failed on this document.' };
}
