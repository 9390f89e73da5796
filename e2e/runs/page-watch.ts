import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';
import type { RunHandle } from '../../apps/orvend-wizard/src/testing/run-handle';

type WatchedWindow = Window & { orvendRuns?: RunHandle; longestWaitMs?: number };

export interface PageCosts {
  /** The longest time for which the page couldn't react to a click. */
  readonly longestWaitMs: number;
  /** The page's processor time per document for the first step; `secondStepMs` is that for the second. */
  readonly firstStepMs: number;
  readonly secondStepMs: number;
}

/** Measures the load that a run puts on the page. */
export class PageWatch {
  constructor(private readonly page: Page) {}

  /** Measures a run over this many documents. Its first two steps must be the same, and a third one has to follow. */
  async during(workflowId: string, documents: number, run: () => Promise<void>): Promise<PageCosts> {
    const browser = await this.page.context().newCDPSession(this.page);
    // Counts processor time, which doesn't depend on other load on the machine.
    await browser.send('Performance.enable', { timeDomain: 'threadTicks' });
    await this.page.evaluate(() => {
      const watched = window as WatchedWindow;
      watched.longestWaitMs = 0;
      let last = performance.now();
      setInterval(() => {
        const now = performance.now();
        watched.longestWaitMs = Math.max(watched.longestWaitMs ?? 0, now - last - 10);
        last = now;
      }, 10);
    });
    const running = run();
    const marks: { ms: number; steps: number }[] = [];
    for (const stepsEach of [0.2, 0.8, 1.2, 1.8]) {
      marks.push(await this.#workUntil(browser, workflowId, stepsEach * documents));
    }
    await running;
    const cost = (from: number, to: number) => {
      const before = marks[from]!;
      const after = marks[to]!;
      return (after.ms - before.ms) / (after.steps - before.steps);
    };
    const longestWaitMs = await this.page.evaluate(() => (window as WatchedWindow).longestWaitMs ?? 0);
    return { longestWaitMs, firstStepMs: cost(0, 1), secondStepMs: cost(2, 3) };
  }

  /** Waits until the run has completed this many steps, and returns the page's processor time so far. */
  async #workUntil(browser: CDPSession, workflowId: string, wanted: number): Promise<{ ms: number; steps: number }> {
    for (;;) {
      const steps = await this.page.evaluate((id) => (window as WatchedWindow).orvendRuns!.stepsDone(id), workflowId);
      if (steps >= wanted) {
        const { metrics } = await browser.send('Performance.getMetrics');
        return { ms: 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0), steps };
      }
      await wait(20);
    }
  }
}
