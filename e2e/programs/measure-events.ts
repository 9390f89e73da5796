// Sends usage events at regular intervals and measures the time that this takes.
import { setTimeout as wait } from 'node:timers/promises';
import { analytics, configureAnalytics } from '../../host/analytics';

export interface EventCosts {
  medianMs: number;
  slowestMs: number;
  /**
   * Processor time of the whole process divided by elapsed time: 0.01 is a hundredth of one core.
   */
  coreShare: number;
  events: number;
}

const [dataFolder = '', seconds, eventsPerMinute] = process.argv.slice(2);
configureAnalytics({ dataFolder, version: '1.0.0', packaged: true });
const principal = { userId: '1234567890123456789', accountId: '42', apiClient: 'x'.repeat(32) };
analytics().setPrincipal({ ...principal, subjectKind: 'user' });
const step = { run_id: 'c0edabd3-6191-4506-8932-d09d3f4190e1', workflow_id: 'w-1', step_type: 'merge-pdfs' };
const times: number[] = [];
const start = performance.now();
const before = process.cpuUsage();
for (let elapsed = 0; elapsed < Number(seconds) * 1000; elapsed = performance.now() - start) {
  // The number of events due by now: at 600 per minute, 10 after one second. Counting from the
  // start lets the inner loop catch up when a wait takes longer than 20 ms.
  const due = (elapsed / 60_000) * Number(eventsPerMinute);
  while (times.length < due) {
    const called = performance.now();
    // Not awaited, so only the synchronous part of the call is timed.
    void analytics().track('RunStep', { ...step, step_index: 1, file_index: times.length, duration_ms: 812 }, 2);
    times.push(performance.now() - called);
  }
  await wait(20);
}
/**
 * Both are read before the flush, so its cost isn't counted.
 */
const { user, system } = process.cpuUsage(before);
const elapsed = performance.now() - start;
await analytics().flush();
times.sort((a, b) => a - b);
const costs: EventCosts = {
  medianMs: times[times.length >> 1] ?? NaN,
  slowestMs: times.at(-1) ?? NaN,
  coreShare: (user + system) / 1000 / elapsed,
  events: times.length,
};
process.send?.(costs, () => process.exit(0));
