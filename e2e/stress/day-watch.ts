import { mkdirSync, readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { eventually } from '../app/application';
import type { LoopNote } from '../programs/watch-main-loop';
import { whenPainted } from './computer';
import type { Computer } from './computer';

const PAGES = ['Workflows', 'History', 'Settings', 'Home'];
/** Time for the application to start its folder watches and to load data for other pages. */
const SETTLED_MS = 4_000;
const ASLEEP_MS = 20_000;

/** Measured values in milliseconds or megabytes, by name. */
export type Costs = Readonly<Record<string, number>>;

/** Measures how much time and memory the application needs in daily use. */
export class DayWatch {
  constructor(
    private readonly notes: string,
    private readonly watchMainLoop: string,
  ) {
    mkdirSync(notes, { recursive: true });
  }

  get env(): NodeJS.ProcessEnv {
    return { NODE_OPTIONS: `--import=${this.watchMainLoop}`, MAIN_LOOP_NOTES: this.notes };
  }

  /** Starts the application, opens each page once, and measures how long window and pages take. */
  async measureStart(computer: Computer): Promise<Costs> {
    const start = Date.now();
    await computer.start();
    const { page } = computer;
    await wait(SETTLED_MS);
    const paintedAt = await page.evaluate(whenPainted);
    const costs: Record<string, number> = { 'to the painted window': paintedAt - start };
    costs['page held up at its start'] = await longestTask(page, 0);
    for (const name of PAGES) {
      const before = await page.evaluate(() => performance.now());
      await page.getByRole('link', { name, exact: true }).click();
      await wait(700);
      costs[`page held up by ${name}`] = await longestTask(page, before);
    }
    const pauses = this.#notesOf(computer).flatMap((note) =>
      'pauseMs' in note && note.at > paintedAt ? [note.pauseMs] : [],
    );
    costs['main process held up since then'] = Math.max(0, ...pauses);
    return costs;
  }

  /** Returns the memory in use after garbage collection. */
  async measureMemory({ application, page }: Computer): Promise<Costs> {
    const heaps = () =>
      this.#notesOf({ application }).flatMap((note) => ('heapMegabytes' in note ? [note.heapMegabytes] : []));
    const known = heaps().length;
    process.kill(application.pid, 'SIGUSR2');
    const main = await eventually(() => heaps()[known], "the main process's answer");
    const browser = await page.context().newCDPSession(page);
    await browser.send('HeapProfiler.collectGarbage');
    const { usedSize } = await browser.send('Runtime.getHeapUsage');
    await browser.detach();
    return { main, page: usedSize / 2 ** 20 };
  }

  /** The longest blocks of the main process in all launches, before and after the window was visible. */
  longestPauses({ paintedAt }: Computer): Record<'before the window' | 'since then', number[]> {
    const pauses = readdirSync(this.notes).flatMap((pid) =>
      read(join(this.notes, pid)).flatMap((note) =>
        'pauseMs' in note && note.pauseMs < ASLEEP_MS
          ? [{ ...note, isSeen: note.at - note.pauseMs > (paintedAt.get(Number(pid)) ?? Infinity) }]
          : [],
      ),
    );
    const longest = (isSeen: boolean): number[] =>
      pauses
        .filter((pause) => pause.isSeen === isSeen)
        .map(({ pauseMs }) => pauseMs)
        .sort((a, b) => b - a)
        .slice(0, 10);
    return { 'before the window': longest(false), 'since then': longest(true) };
  }

  #notesOf({ application }: Pick<Computer, 'application'>): LoopNote[] {
    return read(join(this.notes, String(application.pid)));
  }
}

/** The smallest value of each measurement, since other load on the machine can only increase it. */
export const leastOf = (all: readonly Costs[]): Costs =>
  Object.fromEntries(
    Object.keys(all[0] ?? {}).map((what) => [what, Math.round(Math.min(...all.map((costs) => costs[what] ?? 0)))]),
  );

function read(file: string): LoopNote[] {
  const lines = readFileSync(file, 'utf8').split('\n').slice(0, -1);
  return lines.map((line) => JSON.parse(line) as LoopNote);
}

const longestTask = (page: Page, since: number): Promise<number> =>
  page.evaluate(
    (from) =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          resolve(Math.max(0, ...list.getEntries().map((task) => (task.startTime >= from ? task.duration : 0))));
        }).observe({ type: 'longtask', buffered: true });
        // The observer reports nothing if the page was never blocked.
        setTimeout(() => resolve(0), 200);
      }),
    since,
  );
