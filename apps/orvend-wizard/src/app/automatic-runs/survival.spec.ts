import { TestBed } from '@angular/core/testing';
import { ConnectivityStore } from '@orvend/core-data-access';
import { AuthStore } from '@orvend/settings-data-access';
import type { SavedWorkflowChanges } from '@orvend/shared-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SIGNED_IN, SIGNED_OUT } from '../../../../../libs/bridge/data-access/testing/main-process';
import type { TestRun } from './testing/test-window';
import { FOLDERS_ARE_THERE, TestWindow, arrived, watchOf, workflow } from './testing/test-window';

/** A folder, its watcher, and whoever uses the application: one life after another over the same settings file. */
class Days {
  readonly files: string[] = [];
  readonly done = new Map<string, number>();
  /** Files whose results the application had no time to note before it was cut off. */
  readonly unnoted: string[] = [];
  private readonly stored = { savedWorkflows: [workflow('a')], watchFolders: [watchOf('a')], runHistory: [] };
  /** What the watcher has noted of the files that a page took. */
  private readonly seen = new Set<string>();
  private offered = new Set<string>();
  private leftToCatchup = new Set<string>();
  private paused = false;
  private status = SIGNED_IN;
  private readonly finished = new Set<TestRun>();
  /** How many files of a run have results, and of how many that has been noted. */
  private readonly saved = new Map<TestRun, { count: number; noted: number }>();
  private window!: TestWindow;
  private isSilent = false;
  private readonly unanswered: ((folders: typeof FOLDERS_ARE_THERE) => void)[] = [];

  async launch(): Promise<void> {
    this.paused = false;
    this.offered = new Set(this.seen);
    this.leftToCatchup = new Set(this.files.filter((file) => !this.seen.has(file)));
    this.window = await TestWindow.open(this.stored, {
      'auth:status': this.status,
      'folder:check-run': () =>
        this.isSilent ? new Promise((resolve) => this.unanswered.push(resolve)) : FOLDERS_ARE_THERE,
      'watch:catch-up': () => {
        this.leftToCatchup.clear();
        const files = this.takeNew();
        return files.length > 0 ? [arrived('a', ...files)] : [];
      },
    });
    expect(this.window.ran.flat().filter(isOfPerson)).toEqual([]);
  }

  /** In another folder, of which the watcher knows nothing. */
  async runByHand(): Promise<void> {
    if (TestBed.inject(WorkflowRunService).isLive('hand')) return;
    const files = Array.from({ length: 5 }, (_, i) => `/in-hand/${this.files.length + i}.pdf`);
    for (const file of files) {
      this.files.push(file);
      this.seen.add(file);
      this.offered.add(file);
    }
    await this.window.runByHand('hand', files);
  }

  /** Whatever in the watched folder has no result yet, just as files may be on their way to the page. */
  async runTheRest(): Promise<void> {
    if (TestBed.inject(WorkflowRunService).isLive('a') || this.status !== SIGNED_IN) return;
    const files = this.files.filter((file) => !isOfPerson(file) && !this.done.has(file));
    if (files.length === 0) return;
    for (const file of files) {
      this.seen.add(file);
      this.offered.add(file);
      this.leftToCatchup.delete(file);
    }
    await this.window.runByHand('a', files);
  }

  /** Until it answers, no automatic run can start. */
  async silence(isSilent: boolean): Promise<void> {
    this.isSilent = isSilent;
    if (!isSilent) for (const answer of this.unanswered.splice(0)) answer(FOLDERS_ARE_THERE);
    await this.window.settle();
    this.note();
  }

  /** Every run gets some of its results into their folder. */
  async save(): Promise<void> {
    for (const run of this.atWork()) {
      const { count, noted } = this.savedOf(run);
      const { sourceFiles } = run.request;
      const now = Math.min(count + 2, sourceFiles.length);
      this.saved.set(run, { count: now, noted });
      for (const file of sourceFiles.slice(count, now)) this.countResult(file);
      await this.window.doStep(run, count, now);
    }
    this.note();
  }

  async passSeconds(): Promise<void> {
    vi.advanceTimersByTime(5_000);
    this.noteSaved(this.atWork());
    await this.window.settle();
  }

  /** Somebody presses "Stop"; the run takes a moment to end. */
  async stop(): Promise<void> {
    TestBed.inject(WorkflowRunService).cancel('a');
    this.noteSaved(this.atWork().filter(({ request }) => !request.sourceFiles.some(isOfPerson)));
    await this.window.settle();
  }

  async drop(count: number): Promise<void> {
    this.dropUnnoted(count);
    await this.window.settle();
    this.note();
  }

  async sign(status: typeof SIGNED_IN): Promise<void> {
    this.status = status;
    TestBed.inject(AuthStore).setStatus(status);
    await this.window.settle();
    this.note();
  }

  async connect(online: boolean): Promise<void> {
    const connectivity = TestBed.inject(ConnectivityStore);
    if (online) connectivity.reportReachable();
    else [1, 2].forEach(() => connectivity.reportUnreachable());
    await this.window.settle();
  }

  /** Files that are on their way to the page at that moment still come there. */
  async edit(changes: SavedWorkflowChanges): Promise<void> {
    TestBed.inject(WorkflowManagerService).changeEntry('a', changes);
    await this.drop(1);
  }

  async pause(paused: boolean): Promise<void> {
    this.paused = paused;
    this.window.main.push('watch:pause-changed', paused);
    await this.drop(0);
  }

  /** Ends a run with results for at most so many of its files; false when none is at work. */
  async finish(most = Infinity): Promise<boolean> {
    const [run] = this.atWork();
    if (!run) return false;
    this.finished.add(run);
    const { sourceFiles } = run.request;
    const { count } = this.savedOf(run);
    const end = Math.max(most, count);
    for (const file of sourceFiles.slice(count, end)) this.countResult(file);
    await this.window.finish(run, Object.fromEntries(sourceFiles.slice(end).map((file) => [file, 'ostrel-failed'])));
    // The watcher notes what it has offered after a moment, which no run outpaces.
    this.note();
    return true;
  }

  /** Starts the application again; it ended before the watcher had noted files whose results the page had saved. */
  async restart(arriving: number): Promise<void> {
    this.dropUnnoted(arriving);
    await this.window.kill();
    // A page that is gone hears no answer.
    this.unanswered.length = 0;
    for (const run of this.atWork()) {
      const { count, noted } = this.savedOf(run);
      this.unnoted.push(...run.request.sourceFiles.slice(noted, count));
    }
    await this.launch();
  }

  /** Files that wait, and files that History offers to run again. */
  inRows(): string[] {
    return this.window.rows.flatMap(({ attempt, unfinishedFiles, sourceFolder }) => [
      ...(attempt?.waitingFiles ?? []),
      ...(unfinishedFiles?.fileNames.map((name) => `${sourceFolder}/${name}`) ?? []),
    ]);
  }

  /** The number of results of all runs together, as History tells it. */
  toldResults(): number {
    return this.window.rows.reduce((sum, { succeeded }) => sum + succeeded, 0);
  }

  private atWork(): TestRun[] {
    return this.window.runs.filter((run) => !this.finished.has(run));
  }

  private noteSaved(runs: readonly TestRun[]): void {
    for (const run of runs) this.saved.set(run, { ...this.savedOf(run), noted: this.savedOf(run).count });
  }

  private savedOf(run: TestRun) {
    return this.saved.get(run) ?? { count: 0, noted: 0 };
  }

  private countResult(file: string): void {
    this.done.set(file, (this.done.get(file) ?? 0) + 1);
  }

  private dropUnnoted(count: number): void {
    for (let i = 0; i < count; i++) this.files.push(`/in-a/${this.files.length}.pdf`);
    const files = this.paused ? [] : this.takeNew();
    if (files.length > 0) this.window.main.push('watch:triggered', arrived('a', ...files));
  }

  private takeNew(): string[] {
    const files = this.files.filter((file) => !this.offered.has(file) && !this.leftToCatchup.has(file));
    for (const file of files) this.offered.add(file);
    return files;
  }

  private note(): void {
    for (const file of this.offered) this.seen.add(file);
  }
}

const isOfPerson = (file: string) => file.startsWith('/in-hand/');

const EVENTS = {
  'a file arrives': (days: Days) => days.drop(1),
  'many files arrive': (days: Days) => days.drop(30),
  'signed out': (days: Days) => days.sign(SIGNED_OUT),
  'signed in': (days: Days) => days.sign(SIGNED_IN),
  offline: (days: Days) => days.connect(false),
  online: (days: Days) => days.connect(true),
  paused: (days: Days) => days.pause(true),
  resumed: (days: Days) => days.pause(false),
  'a run by hand': (days: Days) => days.runByHand(),
  'the rest is run by hand': (days: Days) => days.runTheRest(),
  'the drive is silent': (days: Days) => days.silence(true),
  'the drive answers': (days: Days) => days.silence(false),
  'results are saved': (days: Days) => days.save(),
  'a run ends': (days: Days) => days.finish(),
  'a run loses the connection': async (days: Days) => {
    await days.connect(false);
    await days.finish(1);
  },
  'a run is stopped': (days: Days) => days.stop(),
  edited: (days: Days) => days.edit({ destFolder: `/out-${days.files.length}` }),
  'switched off': (days: Days) => days.edit({ watchEnabled: false }),
  'switched on': (days: Days) => days.edit({ watchEnabled: true }),
  killed: (days: Days) => days.restart(0),
  'killed while results are saved': async (days: Days) => {
    await days.save();
    await days.passSeconds();
    await days.save();
    await days.restart(0);
  },
  'killed as files arrive': (days: Days) => days.restart(2),
};

beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] }));
afterEach(() => vi.useRealTimers());

it('ends every file as a result or in a row, twice only just before a cut', async () => {
  const events = fc.array(fc.constantFrom(...(Object.keys(EVENTS) as (keyof typeof EVENTS)[])), { maxLength: 40 });
  const live = async (names: readonly (keyof typeof EVENTS)[]) => {
    const days = new Days();
    await days.launch();
    for (const name of names) await EVENTS[name](days);
    await days.silence(false);
    await days.pause(false);
    await days.connect(true);
    await days.sign(SIGNED_IN);
    await days.edit({ watchEnabled: true });
    while (await days.finish());
    const inRows = new Set(days.inRows());
    expect(days.files.filter((file) => !days.done.has(file) && !inRows.has(file))).toEqual([]);
    const repeated = days.files.filter((file) => (days.done.get(file) ?? 0) > 1);
    expect(repeated.filter((file) => !days.unnoted.includes(file))).toEqual([]);
    const results = [...days.done.values()].reduce((sum, count) => sum + count, 0);
    expect(days.toldResults()).toBe(results - days.unnoted.length);
  };
  await fc.assert(fc.asyncProperty(events, live), { numRuns: 40 });
});
