// Measures what usage events cost the main process while the ingress takes them: the caller of one event, and the
// process as a whole at ten thousand events a minute.
// node e2e/bench/usage-events.mjs [seconds]
import { spawn } from 'node:child_process';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { bundleHost } from '../host-bundle.mjs';

const thisFile = fileURLToPath(import.meta.url);
const root = fileURLToPath(new URL('../..', import.meta.url));
const EVENTS_PER_MINUTE = 10_000;
const LIMITS = { medianMs: 0.1, coreShare: 0.05 };

/** @typedef {{ medianMs: number, slowestMs: number, coreShare: number, events: number }} Costs */

/**
 * @param {number} seconds
 * @returns {Promise<Costs & { arrived: number }>}
 */
export async function measureUsageEvents(seconds) {
  // Beside the packages, so that the bundles find them.
  await mkdir(join(root, 'node_modules/.cache'), { recursive: true });
  const home = await mkdtemp(join(root, 'node_modules/.cache/usage-events-'));
  /** @type {any} */
  let cloud;
  try {
    await bundleHost(['analytics'], join(home, 'host.mjs'));
    await bundleHost(['../platform/cloud'], join(home, 'cloud.mjs'));
    const { startCloud } = await import(pathToFileURL(join(home, 'cloud.mjs')).href);
    cloud = await startCloud({ dataFolder: join(home, 'cloud'), staticFolder: join(root, 'static') });
    const costs = await raiseElsewhere(home, cloud.usageEventsUrl, seconds);
    /** @type {{ events: object[] }[]} */
    const batches = await cloud.control.usageBatches();
    return { ...costs, arrived: batches.flatMap(({ events }) => events).length };
  } finally {
    await cloud?.close();
    await rm(home, { recursive: true, force: true });
  }
}

/**
 * In a process of its own, whose processor time is that of the events alone.
 * @param {string} home
 * @param {string} url
 * @param {number} seconds
 * @returns {Promise<Costs>}
 */
function raiseElsewhere(home, url, seconds) {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, [thisFile, '--raise', home, String(seconds)], {
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      env: {
        ...process.env,
        NODE_ENV: 'production',
        NODE_EXTRA_CA_CERTS: join(home, 'cloud/authority.pem'),
        OSTREL_ANALYTICS_URL: url,
      },
    });
    child.once('message', (costs) => resolve(/** @type {Costs} */ (costs)));
    child.once('error', reject);
    child.once('exit', (code) => reject(new Error(`The measured process ended with code ${code}`)));
  });
}

/** @param {string} home @param {number} seconds */
async function raise(home, seconds) {
  const { analytics, configureAnalytics } = await import(pathToFileURL(join(home, 'host.mjs')).href);
  configureAnalytics({ dataFolder: home, version: '1.0.0', packaged: true });
  const principal = { userId: '1234567890123456789', accountId: '42', apiClient: 'x'.repeat(32), subjectKind: 'user' };
  analytics().setPrincipal(principal);
  const step = { run_id: 'c0edabd3-6191-4506-8932-d09d3f4190e1', workflow_id: 'w-1', step_type: 'merge-pdfs' };
  /** @type {number[]} */
  const times = [];
  const start = performance.now();
  const before = process.cpuUsage();
  for (let elapsed = 0; elapsed < seconds * 1000; elapsed = performance.now() - start) {
    const due = (elapsed / 60_000) * EVENTS_PER_MINUTE;
    while (times.length < due) {
      const called = performance.now();
      void analytics().track('RunStep', { ...step, step_index: 1, file_index: times.length, duration_ms: 812 }, 2);
      times.push(performance.now() - called);
    }
    await wait(20);
  }
  const { user, system } = process.cpuUsage(before);
  const elapsed = performance.now() - start;
  await analytics().flush();
  times.sort((a, b) => a - b);
  const costs = {
    medianMs: times[times.length >> 1],
    slowestMs: times.at(-1),
    coreShare: (user + system) / 1000 / elapsed,
    events: times.length,
  };
  process.send?.(costs, () => process.exit(0));
}

if (process.argv[1] === thisFile) {
  const [first, home, seconds] = process.argv.slice(2);
  if (first === '--raise') await raise(String(home), Number(seconds));
  else {
    const { medianMs, slowestMs, coreShare, events, arrived } = await measureUsageEvents(Number(first ?? 60));
    console.log(
      `An event costs its caller ${medianMs.toFixed(4)} ms in the median, ${slowestMs.toFixed(1)} ms at most`,
    );
    console.log(`${EVENTS_PER_MINUTE} events a minute take ${(coreShare * 100).toFixed(2)} % of one core`);
    console.log(`${arrived} of ${events} arrived`);
    if (medianMs > LIMITS.medianMs || coreShare > LIMITS.coreShare || arrived < events) process.exitCode = 1;
  }
}
