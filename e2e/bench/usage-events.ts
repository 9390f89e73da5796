import { fork } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { AnalyticsBatch } from '../../host/analytics/wire-format';
import { startCloud } from '../../platform/cloud';
import { messageOf, withProgram } from '../program';
import type { EventCosts } from '../programs/measure-events';

const EVENTS_PER_MINUTE = 10_000;
const LIMITS = { medianMs: 0.1, coreShare: 0.05 };

/**
 * Measures what usage events cost the main process while the service accepts them: the time of a single call, and the
 * processor time of all. `node e2e/run.mjs bench/usage-events [seconds]`
 */
export async function main(seconds = '60'): Promise<void> {
  const home = await mkdtemp(join(tmpdir(), 'usage-events-'));
  const cloud = await startCloud({ dataFolder: join(home, 'cloud'), staticFolder: 'static' });
  try {
    const env = {
      ...process.env,
      NODE_ENV: 'production',
      NODE_EXTRA_CA_CERTS: join(home, 'cloud/authority.pem'),
      OSTREL_ANALYTICS_URL: cloud.usageEventsUrl,
    };
    // Measured in a separate process, whose processor time is caused by the events alone.
    const measure = (program: string) => messageOf(fork(program, [home, seconds, String(EVENTS_PER_MINUTE)], { env }));
    const { medianMs, slowestMs, coreShare, events } = (await withProgram('measure-events', measure)) as EventCosts;
    const batches = (await cloud.control.usageBatches()) as AnalyticsBatch[];
    const arrived = batches.flatMap((batch) => batch.events).length;
    console.log(
      `An event costs its caller ${medianMs.toFixed(4)} ms in the median, ${slowestMs.toFixed(1)} ms at most`,
    );
    console.log(`${EVENTS_PER_MINUTE} events a minute take ${(coreShare * 100).toFixed(2)} % of one core`);
    console.log(`${arrived} of ${events} arrived`);
    if (medianMs > LIMITS.medianMs || coreShare > LIMITS.coreShare || arrived < events) process.exitCode = 1;
  } finally {
    await cloud.close();
    await rm(home, { recursive: true, force: true });
  }
}
