// Raises usage events while nobody takes them, in processes that are killed or quit, then while a slow ingress does.
// Whatever stood in the spool after any of them must arrive, as it was written there, and the spool must be gone.
// node e2e/usage-outage.mjs [launches]
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { bundleHost } from './host-bundle.mjs';

const thisFile = fileURLToPath(import.meta.url);
const root = fileURLToPath(new URL('..', import.meta.url));
/** The spool keeps a thousand; beyond that, losing the oldest is right. */
const MAX_EVENTS = 900;
const MAX_LIFE_MS = 400;
/** It takes a second or two; the machine may be busy. */
const DELIVERY_LIMIT_MS = 60_000;
const BATCH_SIZE = 5;
/** What a launch has on disk before anything may end it, so that even the shortest one counts. */
export const EVENTS_AT_START = 4 * BATCH_SIZE;

/** @typedef {{ eventId: string, sessionId: string, eventContext: string }} RaisedEvent */

/**
 * @param {number} launches half of them without an ingress
 * @returns {Promise<{ spooled: number, arrived: number }>}
 */
export async function surviveOutage(launches) {
  // Beside the packages, so that the bundles find them.
  await mkdir(join(root, 'node_modules/.cache'), { recursive: true });
  const home = await mkdtemp(join(root, 'node_modules/.cache/usage-outage-'));
  const spoolFile = join(home, 'analytics-spool');
  /** @type {Map<string, object>} */
  const spooled = new Map();
  const noteSpooled = () => {
    for (const { event } of linesOf(spoolFile)) spooled.set(event.eventId, event);
  };
  /** @type {any} */
  let cloud;
  try {
    await bundleHost(['analytics'], join(home, 'host.mjs'));
    await bundleHost(['../platform/cloud'], join(home, 'cloud.mjs'));
    const { startCloud } = await import(pathToFileURL(join(home, 'cloud.mjs')).href);
    const options = { dataFolder: join(home, 'cloud'), staticFolder: join(root, 'static') };
    cloud = await startCloud(options);
    const { usageEventsUrl } = cloud;
    await cloud.close();
    cloud = undefined;

    const live = (/** @type {number} */ launch) =>
      raiseUntil(launch % 2 === 0 ? 'SIGKILL' : 'SIGTERM', home, usageEventsUrl, Math.floor(MAX_EVENTS / launches));
    for (let launch = 0; launch < launches / 2; launch++) {
      const raised = await live(launch);
      const before = spooled.size;
      noteSpooled();
      if (raised !== null && spooled.size - before !== raised) throw new Error('A quit lost events');
    }

    cloud = await startCloud({ ...options, servicesPort: Number(new URL(usageEventsUrl).port) });
    await cloud.control.misbehave('usage-events.batch', { kind: 'answer', status: 503 }, { times: 1 });
    await deliverAll(home, usageEventsUrl, spoolFile);

    await cloud.control.misbehave('usage-events.batch', { kind: 'delay', ms: 50 });
    for (let launch = 0; launch < launches / 2; launch++) {
      await live(launch);
      noteSpooled();
    }
    await cloud.control.behave();
    await deliverAll(home, usageEventsUrl, spoolFile);

    /** @type {{ events: RaisedEvent[] }[]} */
    const batches = await cloud.control.usageBatches();
    const arrived = new Map(batches.flatMap(({ events }) => events.map((event) => [event.eventId, event])));
    for (const [id, event] of spooled) {
      if (!isDeepStrictEqual(arrived.get(id), event)) throw new Error(`Lost or changed: ${JSON.stringify(event)}`);
    }
    expectNoGaps([...arrived.values()]);
    return { spooled: spooled.size, arrived: arrived.size };
  } finally {
    await cloud?.close();
    await rm(home, { recursive: true, force: true });
  }
}

/**
 * A launch counts its events and spools them in order: one that is missing before the last was lost on the way.
 * @param {RaisedEvent[]} events
 */
function expectNoGaps(events) {
  /** @type {Map<string, number[]>} */
  const launches = new Map();
  for (const { sessionId, eventContext } of events) {
    launches.set(sessionId, [...(launches.get(sessionId) ?? []), JSON.parse(eventContext).step_index]);
  }
  for (const [sessionId, numbers] of launches) {
    if (Math.max(...numbers) !== numbers.length) throw new Error(`Launch ${sessionId} lost events: ${numbers.join()}`);
  }
}

/**
 * @param {string} file
 * @returns {{ event: { eventId: string } }[]} every whole line
 */
function linesOf(file) {
  if (!existsSync(file)) return [];
  const lines = readFileSync(file, 'utf8').split('\n');
  return lines.slice(0, -1).flatMap((line) => {
    try {
      return [JSON.parse(line)];
    } catch {
      return []; // half a line of a killed process
    }
  });
}

/**
 * @param {string} home
 * @param {string} url
 * @param {string[]} args
 */
function launch(home, url, ...args) {
  return spawn(process.execPath, [thisFile, '--launch', home, ...args], {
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

/**
 * @param {'SIGKILL' | 'SIGTERM'} signal
 * @param {string} home
 * @param {string} url
 * @param {number} maxEvents
 * @returns {Promise<number | null>} events raised, when the process quit in order
 */
function raiseUntil(signal, home, url, maxEvents) {
  return new Promise((resolve, reject) => {
    const child = launch(home, url, String(maxEvents));
    let output = '';
    child.stdout.setEncoding('utf8');
    child.stdout.once('data', () => setTimeout(() => child.kill(signal), Math.random() * MAX_LIFE_MS));
    child.stdout.on('data', (text) => (output += text));
    child.once('error', reject);
    child.once('close', (code, endedBy) => {
      if (endedBy === 'SIGKILL') resolve(null);
      else if (code === 0) resolve(Number(output.replace('up', '')));
      else reject(new Error(`The application ended by itself with code ${code}`));
    });
  });
}

/**
 * @param {string} home
 * @param {string} url
 * @param {string} spoolFile
 */
async function deliverAll(home, url, spoolFile) {
  const child = launch(home, url, '0');
  const ended = new Promise((resolve) => child.once('close', resolve));
  try {
    const deadline = Date.now() + DELIVERY_LIMIT_MS;
    // A rewrite never takes the file away, so a missing one is an empty spool.
    while (existsSync(spoolFile)) {
      if (Date.now() > deadline) throw new Error('The spool was not emptied in time');
      await wait(50);
    }
  } finally {
    child.kill('SIGKILL');
    await ended;
  }
}

/**
 * One launch of the application, as far as usage events see it.
 * @param {string} home
 * @param {number} maxEvents
 */
async function runLaunch(home, maxEvents) {
  const { analytics, configureAnalytics, drainAnalyticsSpool, flushAnalyticsToDisk } = await import(
    pathToFileURL(join(home, 'host.mjs')).href
  );
  configureAnalytics({ dataFolder: home, version: '1.0.0', packaged: true });
  let raised = 0;
  const raise = () => {
    if (raised >= maxEvents) return;
    raised++;
    void analytics().track('RunStep', { step_index: raised, note: 'Größe' }, 1);
  };
  process.once('SIGTERM', () => {
    flushAnalyticsToDisk();
    process.stdout.write(String(raised), () => process.exit(0));
  });
  for (let event = 0; event < EVENTS_AT_START; event++) raise();
  drainAnalyticsSpool();
  process.stdout.write('up');
  setInterval(raise, 2);
}

if (process.argv[1] === thisFile) {
  const [first, home, maxEvents] = process.argv.slice(2);
  if (first === '--launch') await runLaunch(String(home), Number(maxEvents));
  else {
    const { spooled, arrived } = await surviveOutage(Number(first ?? 40));
    console.log(
      `${spooled} events stood in the spool at the end of a launch; all of them are among ${arrived} arrived`,
    );
  }
}
