/*
 * Runs a job on faked timers to check that asking for it keeps it alive and that silence cancels
 * it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { Jobs, snapshotOf } from './jobs';
import type { WorkControl } from './jobs';

describe('jobs', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  it('go on while somebody asks for them, and end when nobody does', async () => {
    // Settles only through the abort signal, so the job can't end for another reason.
    const work = ({ signal, onProgress }: WorkControl) => {
      onProgress(0.4);
      return new Promise<object>((_, reject) => {
        signal.addEventListener('abort', () => reject(signal.reason as Error));
      });
    };
    const jobs = new Jobs();
    const job = jobs.start('Ada', {}, work);
    // These 100 seconds far outlast the 20-second watch, which each `find` winds up again.
    for (let asked = 0; asked < 10; asked += 1) {
      await vi.advanceTimersByTimeAsync(10_000);
      expect(snapshotOf(jobs.find(job.id, 'Ada'), null)).toEqual({ status: 'running', progress: 0.4 });
    }
    await vi.advanceTimersByTimeAsync(30_000);
    expect(job.ended).toMatchObject({ status: 'canceled', document: { error: { type: 'Canceled' } } });
  });
});
