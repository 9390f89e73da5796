/*
 * Runs the application's own providers in a test, between a simulated main process and a runner
 * whose events the test sends by hand. Opening a window starts the page; after that, arriving
 * files or a start by hand put requests into `runs`, and the finishing methods send events into
 * such a run's subject and complete it. The settings object that is passed in outlives the window,
 * so a second window opened with it begins with what the first one wrote. Methods that send
 * something to the page settle before they resolve, so that history rows, attempts and toasts can
 * be read right afterwards.
 */
import { TestBed } from '@angular/core/testing';
import type { RunFolderCheck } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type {
  PersistedStep,
  RunCompletedEvent,
  RunEvent,
  RunHistoryEntry,
  RunReasonId,
  WatchFolderConfig,
} from '@orvend/core-utils';
import { DEFAULT_APP_SETTINGS, getBlockByMethod, getFileName } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import type { WatchTriggeredEvent } from '@orvend/settings-data-access';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { RUNNER_FACTORY, WorkflowRunService } from '@orvend/workflow-data-access';
import type { RunRequest } from '@orvend/workflow-utils';
import { fromPersistedSteps, isKnownStep } from '@orvend/workflow-utils';
import { Subject } from 'rxjs';
import type { Answers } from '../../../../../../libs/bridge/data-access/testing/main-process';
import { MainProcess, SIGNED_IN } from '../../../../../../libs/bridge/data-access/testing/main-process';
import { appConfig } from '../../app.config';
import { StartUpService } from '../../start-up.service';

export const FLATTEN: PersistedStep = { blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} };
export const FOLDERS_ARE_THERE: RunFolderCheck = {
  source: { exists: true, supported: 3, unsupported: 0 },
  destExists: true,
  destReadable: true,
  sameFolder: false,
};

/**
 * `more` is spread last and wins over the defaults, but `stepCount` follows `steps` alone: a
 * `document` given through `more` leaves the count as it was.
 */
export const workflow = (
  id: string,
  more: Partial<SavedWorkflowEntry> = {},
  steps: readonly PersistedStep[] = [FLATTEN],
): SavedWorkflowEntry => ({
  id,
  name: `Flow ${id}`,
  stepCount: steps.length,
  lastSavedAt: '2026-01-01T00:00:00.000Z',
  mode: 'auto',
  watchEnabled: true,
  document: { id, name: id, description: '', steps, schemaVersion: 3, createdAt: '', updatedAt: '' },
  ...more,
});

/**
 * The watch takes the workflow's id as its own, which is also the `configId` that `arrived` sends.
 * "Old name" differs from the "Flow a" of `workflow('a')`, so a test can tell whether a name came
 * from the watch or from the workflow.
 */
export const watchOf = (workflowId: string, more: Partial<WatchFolderConfig> = {}): WatchFolderConfig => ({
  id: workflowId,
  watchPath: `/in-${workflowId}`,
  workflowId,
  workflowName: 'Old name',
  destPath: `/out-${workflowId}`,
  enabled: true,
  debounceMs: 3000,
  createdAt: '',
  ...more,
});

export const arrived = (workflowId: string, ...files: string[]): WatchTriggeredEvent => ({
  configId: workflowId,
  watchPath: `/in-${workflowId}`,
  workflowId,
  workflowName: 'Old name',
  destPath: `/out-${workflowId}`,
  files,
});

export interface TestRun {
  readonly request: RunRequest;
  /**
   * Stays silent until a test sends something. A plain subject replays nothing, so events sent
   * before the page subscribes are lost.
   */
  readonly events: Subject<RunEvent>;
}

/** The page after its start, between a main process that remembers and a runner that ends when it is told to. */
export class TestWindow {
  /** In the order of their start. */
  readonly runs: TestRun[] = [];

  private constructor(
    readonly main: MainProcess,
    /** What stands in the settings file; a later window finds it there. */
    readonly stored: Record<string, unknown>,
  ) {}

  /**
   * `answers` are spread last and can replace any default reply. A read by key gives just what is
   * in `stored`, without falling back to the default settings. Writes are cloned, so later changes
   * to the page's objects don't leak into `stored`.
   */
  static async open(stored: Record<string, unknown>, answers: Answers = {}): Promise<TestWindow> {
    const main = new MainProcess({
      'settings:get': (key) => (key ? stored[key] : { ...DEFAULT_APP_SETTINGS, onboardingCompleted: true, ...stored }),
      'settings:set': (changes) => void Object.assign(stored, structuredClone(changes)),
      'auth:status': SIGNED_IN,
      'auth:verify-connection': { success: true, answered: true, error: null },
      'watch:is-paused': false,
      'watch:catch-up': [],
      'folder:check-run': FOLDERS_ARE_THERE,
      ...answers,
    });
    // Has to exist before the start-up below, because a run that begins during it is already
    // pushed into `runs`.
    const window = new TestWindow(main, stored);
    const run = (request: RunRequest) => {
      const events = new Subject<RunEvent>();
      window.runs.push({ request, events });
      return events;
    };
    TestBed.resetTestingModule();
    // The runner comes after the application's providers, since the last provider of a token wins.
    TestBed.configureTestingModule({
      providers: [...appConfig.providers, { provide: RUNNER_FACTORY, useValue: () => ({ run }) }],
    });
    await TestBed.inject(StartUpService).run();
    await window.settle();
    return window;
  }

  /** Whatever the page still does reaches nobody. */
  async kill(): Promise<void> {
    // Comes before settling, so that work still pending runs out against this new main process and
    // not against the one that writes to `stored`.
    new MainProcess();
    await this.settle();
    TestBed.resetTestingModule();
  }

  /** Lets everything happen that waits for nothing but its turn. */
  async settle(): Promise<void> {
    // One turn isn't enough: an effect may start a promise whose result triggers the next effect.
    // Each turn flushes effects and then lets promises resolve. Timers with a real delay, such as
    // the one-minute retry of the catch-up, aren't waited for.
    for (let turn = 0; turn < 4; turn++) {
      TestBed.tick();
      await new Promise((resolve) => setTimeout(resolve));
    }
  }

  async arrive(workflowId: string, ...files: string[]): Promise<void> {
    this.main.push('watch:triggered', arrived(workflowId, ...files));
    await this.settle();
  }

  /** Somebody presses "Run workflow"; nothing happens while the workflow has a run. */
  async runByHand(workflowId: string, sourceFiles: readonly string[], rows?: readonly number[]): Promise<void> {
    const runs = TestBed.inject(WorkflowRunService);
    // A refused start adds nothing to `runs`, so a test can't count on a new last entry there.
    if (!runs.reserveStart(workflowId)) return;
    // The steps are those of `FLATTEN`, whatever the saved workflow holds. Without `rows` there is
    // no `dataRows`, whereas an empty list still makes one.
    runs.start({
      workflowId,
      workflowName: `Flow ${workflowId}`,
      steps: fromPersistedSteps([FLATTEN], getBlockByMethod).filter(isKnownStep),
      sourceFiles,
      sourceFolder: `/in-${workflowId}`,
      destFolder: `/out-${workflowId}`,
      baseUrl: '',
      creditsEstimate: 0,
      startedAt: new Date().toISOString(),
      trigger: 'toolbar',
      dataRows: rows && { rows, file: '' },
    });
    await this.settle();
  }

  /** The run's only step has saved the files of these indices. */
  async doStep({ events, request }: TestRun, from: number, to: number): Promise<void> {
    const step = { stepIndex: 0, stepName: 'Flatten PDF', blockId: 'flatten-pdf', outputBytes: null, isSaved: true };
    // `to` is exclusive: 0 and 2 cover the files 0 and 1. No `fileCompleted` follows, so the run
    // stays open and can still be finished or cut off.
    for (let fileIndex = from; fileIndex < to; fileIndex++) {
      const about = { timestampUtc: new Date().toISOString(), fileIndex };
      events.next({ ...about, type: 'fileStarted', fileName: getFileName(request.sourceFiles[fileIndex] ?? '') });
      events.next({ ...about, ...step, type: 'stepCompleted' });
    }
    await this.settle();
  }

  /** With a result for every file but those that failed, and why they did. */
  async finish(
    { events, request }: TestRun,
    failures: { readonly [file: string]: RunReasonId } = {},
    outcome: Partial<RunCompletedEvent> = {},
  ): Promise<void> {
    const timestampUtc = new Date().toISOString();
    request.sourceFiles.forEach((file, fileIndex) => {
      const about = { timestampUtc, fileIndex, fileName: getFileName(file) };
      // The keys of `failures` are full paths as in `sourceFiles`, not bare file names.
      const reasonId = failures[file];
      if (reasonId) {
        const step = { stepIndex: 0, stepName: 'Flatten PDF', blockId: 'flatten-pdf' };
        events.next({ ...about, ...step, type: 'stepFailed', failureKind: 'unknown', error: '', reasonId });
      }
      events.next({ ...about, type: 'fileCompleted', success: !reasonId, outputPaths: reasonId ? [] : [file] });
    });
    // Counts the keys, even one that matches no file: three files and one failure give 2 succeeded
    // and 1 failed. `outcome` can override these counts below.
    const failedFiles = Object.keys(failures).length;
    const succeededFiles = request.sourceFiles.length - failedFiles;
    events.next({ type: 'runCompleted', timestampUtc, succeededFiles, failedFiles, cancelled: false, ...outcome });
    events.complete();
    await this.settle();
  }

  /** A run that merges its files, without those that failed. */
  async finishMerge({ events, request }: TestRun, failures: { readonly [file: string]: RunReasonId }): Promise<void> {
    const { sourceFiles } = request;
    const timestampUtc = new Date().toISOString();
    const step = { stepIndex: 0, stepName: 'Merge PDFs', blockId: 'merge-pdfs' };
    for (const [file, reasonId] of Object.entries(failures)) {
      const about = { timestampUtc, fileIndex: sourceFiles.indexOf(file), fileName: getFileName(file) };
      events.next({ ...about, ...step, type: 'stepFailed', failureKind: 'unknown', error: '', reasonId });
      events.next({ ...about, type: 'fileCompleted', success: false, outputPaths: [] });
    }
    // The result takes the index after the last input, so with three inputs it is 3 and collides
    // with none of them. The counts below are still about inputs: one failure of three gives 2
    // succeeded, though one file comes out.
    const merged = { fileIndex: sourceFiles.length, fileName: 'merged.pdf', outputPaths: ['/out-a/merged.pdf'] };
    events.next({ ...merged, timestampUtc, type: 'fileCompleted', success: true });
    const failedFiles = Object.keys(failures).length;
    const succeededFiles = sourceFiles.length - failedFiles;
    events.next({ type: 'runCompleted', timestampUtc, succeededFiles, failedFiles, cancelled: false });
    events.complete();
    await this.settle();
  }

  /** A run over a data file: the first of its rows have a result, and the cloud didn't answer for the others. */
  async finishRows({ events, request }: TestRun, rowCount: number, saved: number): Promise<void> {
    // Rows named by the request win over `rowCount`, which matters just for a run over the whole
    // data file.
    const rows = request.dataRows ?? Array.from({ length: rowCount }, (_, row) => row);
    const timestampUtc = new Date().toISOString();
    const step = { stepIndex: 0, stepName: 'Flatten PDF', blockId: 'flatten-pdf' };
    // Indices start at 1 and follow the place in the list, while names follow the row: rows 4 and
    // 7 become index 1 with "4.pdf" and index 2 with "7.pdf".
    const files = rows.map((row, place) => ({ timestampUtc, fileIndex: place + 1, fileName: `${row}.pdf` }));
    for (const about of files) events.next({ ...about, type: 'fileStarted' });
    for (const [place, about] of files.entries()) {
      // Compares the place, not the row number: with rows 4 and 7 and `saved` 1, row 4 succeeds
      // and row 7 fails.
      const success = place < saved;
      const failure = { failureKind: 'unknown', error: '', reasonId: 'ostrel-failed' } as const;
      if (!success) events.next({ ...about, ...step, ...failure, type: 'stepFailed' });
      events.next({ ...about, type: 'fileCompleted', success, outputPaths: success ? [about.fileName] : [] });
    }
    const counts = { succeededFiles: saved, failedFiles: rows.length - saved, cancelled: false };
    events.next({ ...counts, type: 'runCompleted', timestampUtc });
    events.complete();
    await this.settle();
  }

  /** The files of each run, in the order of their start. */
  get ran(): (readonly string[])[] {
    return this.runs.map(({ request }) => request.sourceFiles);
  }

  get rows(): readonly RunHistoryEntry[] {
    return TestBed.inject(HistoryStore).entries();
  }

  /** Status, reason and files of each row that stands for files instead of a run. */
  get attempts(): unknown[] {
    return this.rows.flatMap(({ attempt }) =>
      attempt ? [[attempt.status, attempt.reason, attempt.waitingFiles]] : [],
    );
  }

  get toasts(): string[] {
    return TestBed.inject(NotificationStore)
      .notifications()
      .map(({ message }) => message);
  }
}
