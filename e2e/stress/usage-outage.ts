import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { parseRecords } from '../../host/analytics/spool-records';
import type { AnalyticsBatch, AnalyticsEvent } from '../../host/analytics/wire-format';
import { startCloud } from '../../platform/cloud';
import type { Cloud } from '../../platform/cloud';
import { freePort } from '../../platform/cloud/testing/free-port';
import { withProgram } from '../program';

/** Below the 1000 events that the spool file can hold. Beyond that, dropping the oldest is correct. */
const MAX_EVENTS = 900;
const MAX_LIFE_MS = 400;
/** Delivery usually takes a second or two, but much longer on a busy machine. */
const DELIVERY_LIMIT_MS = 300_000;
const BATCH_SIZE = 5;
/** Events that each launch stores before it can be ended, so that even the shortest launch is tested. */
export const EVENTS_AT_START = 4 * BATCH_SIZE;

/** Starts a process that sends this many usage events, like a launch of the application. */
type Launch = (events: number) => ChildProcess;

/**
 * Sends usage events from processes that are killed or quit, first without a service that accepts them, and then with a
 * slow one. Every event in the spool file must arrive unchanged, and the file must be gone in the end.
 */
export async function surviveOutage(launches: number): Promise<{ spooled: number; arrived: number }> {
  const home = await mkdtemp(join(tmpdir(), 'usage-outage-'));
  const spoolFile = join(home, 'analytics-spool');
  const spooled = new Map<string, AnalyticsEvent>();
  const noteSpooled = (): void => {
    for (const event of eventsIn(spoolFile)) spooled.set(event.eventId, event);
  };
  let cloud: Cloud | undefined;
  try {
    return await withProgram('raise-events', async (program) => {
      const options = { dataFolder: join(home, 'cloud'), staticFolder: 'static', servicesPort: await freePort() };
      cloud = await startCloud(options);
      const { usageEventsUrl } = cloud;
      await cloud.close();
      cloud = undefined;

      const launch: Launch = (events) => startLaunch(program, home, usageEventsUrl, events);
      const live = (turn: number) =>
        raiseUntil(turn % 2 === 0 ? 'SIGKILL' : 'SIGTERM', launch(Math.floor(MAX_EVENTS / launches)));
      for (let turn = 0; turn < launches / 2; turn++) {
        const raised = await live(turn);
        const before = spooled.size;
        noteSpooled();
        if (raised !== null && spooled.size - before !== raised) throw new Error('A quit lost events');
      }

      cloud = await startCloud(options);
      await cloud.control.misbehave('usage-events.batch', { kind: 'answer', status: 503 }, { times: 1 });
      await deliverAll(launch, spoolFile);

      await cloud.control.misbehave('usage-events.batch', { kind: 'delay', ms: 50 });
      for (let turn = 0; turn < launches / 2; turn++) {
        await live(turn);
        noteSpooled();
      }
      await cloud.control.behave();
      await deliverAll(launch, spoolFile);

      const batches = (await cloud.control.usageBatches()) as AnalyticsBatch[];
      const arrived = new Map(batches.flatMap(({ events }) => events.map((event) => [event.eventId, event])));
      for (const [id, event] of spooled) {
        if (!isDeepStrictEqual(arrived.get(id), event)) throw new Error(`Lost or changed: ${JSON.stringify(event)}`);
      }
      expectNoGaps([...arrived.values()]);
      return { spooled: spooled.size, arrived: arrived.size };
    });
  } finally {
    await cloud?.close();
    await rm(home, { recursive: true, force: true });
  }
}

/** Each launch numbers its events and stores them in order, so a missing number was lost. */
function expectNoGaps(events: AnalyticsEvent[]): void {
  const launches = new Map<string, number[]>();
  for (const { sessionId, eventContext = '' } of events) {
    const { step_index: number } = JSON.parse(eventContext) as { step_index: number };
    launches.set(sessionId, [...(launches.get(sessionId) ?? []), number]);
  }
  for (const [sessionId, numbers] of launches) {
    if (Math.max(...numbers) !== numbers.length) throw new Error(`Launch ${sessionId} lost events: ${numbers.join()}`);
  }
}

const eventsIn = (spoolFile: string): AnalyticsEvent[] =>
  existsSync(spoolFile) ? parseRecords(readFileSync(spoolFile, 'utf8')).map(({ event }) => event) : [];

function startLaunch(program: string, home: string, url: string, events: number): ChildProcess {
  return spawn(process.execPath, [program, home, String(events), String(EVENTS_AT_START)], {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: {
      ...process.env,
      NODE_ENV: 'production',
      NODE_EXTRA_CA_CERTS: join(home, 'cloud/authority.pem'),
      OSTREL_ANALYTICS_URL: url,
      OSTREL_ANALYTICS_BATCH_SIZE: String(BATCH_SIZE),
      OSTREL_ANALYTICS_FLUSH_MS: '30',
    },
  });
}

/** Returns the number of events sent, or null if the process was killed. */
function raiseUntil(signal: 'SIGKILL' | 'SIGTERM', child: ChildProcess): Promise<number | null> {
  return new Promise((resolve, reject) => {
    let output = '';
    child.stdout?.setEncoding('utf8');
    child.stdout?.once('data', () => setTimeout(() => child.kill(signal), Math.random() * MAX_LIFE_MS));
    child.stdout?.on('data', (text: string) => (output += text));
    child.once('error', reject);
    child.once('close', (code, endedBy) => {
      if (endedBy === 'SIGKILL') resolve(null);
      else if (code === 0) resolve(Number(output.replace('up', '')));
      else reject(new Error(`The application ended by itself with code ${code}`));
    });
  });
}

async function deliverAll(launch: Launch, spoolFile: string): Promise<void> {
  const child = launch(0);
  const ended = new Promise((resolve) => child.once('close', resolve));
  try {
    const deadline = Date.now() + DELIVERY_LIMIT_MS;
    // The spool file is replaced in a single step, so it is missing only when it is empty.
    while (existsSync(spoolFile)) {
      if (Date.now() > deadline) throw new Error('The spool was not emptied in time');
      await wait(50);
    }
  } finally {
    child.kill('SIGKILL');
    await ended;
  }
}

/** `node e2e/run.mjs stress/usage-outage [launches]` */
export async function main(launches = '40'): Promise<void> {
  const { spooled, arrived } = await surviveOutage(Number(launches));
  console.log(`${spooled} events stood in the spool at the end of a launch; all of them are among ${arrived} arrived`);
}
