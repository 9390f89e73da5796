/*
 * Drives the run service with a runner whose events are an RxJS Subject, so that a test decides
 * which event arrives when and whether the stream completes or fails. The outcome is read from the
 * store's status and the badge, from the listeners for recorded and finished runs, and from the
 * messages that reached the main process. A run is reserved, started, fed with events and ended by
 * `runCompleted`; the completion of its stream is a separate, later moment. The workflow is free
 * at the first of these, but its next runner begins after the second.
 */
import { TestBed } from '@angular/core/testing';
import type { RunCompletedEvent, RunEvent } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { SettingsStore } from '@orvend/settings-data-access';
import { WORKFLOW_STORAGE, WorkflowRunStatusService } from '@orvend/shared-utils';
import type { RunRequest } from '@orvend/workflow-utils';
import { Subject } from 'rxjs';
import { MainProcess } from '../../../bridge/data-access/testing/main-process';
import { WorkflowStore } from '../workflow-store';
import type { WorkflowRunSnapshot } from './run-snapshot';
import { RUNNER_FACTORY, WorkflowRunService } from './workflow-run.service';

/**
 * The conditional type applies `Omit` to each member of the union by itself. A plain
 * `Omit<RunEvent, …>` would keep just the fields that all events share, and the literals below
 * would lose their own.
 */
type Untimed<Event> = Event extends RunEvent ? Omit<Event, 'timestampUtc'> : never;

/**
 * Expected times and durations count from here: with the clock set to T0 + 5000, a run that
 * started at T0 has a `durationMs` of 5000.
 */
const T0 = Date.parse('2026-08-01T10:00:00.000Z');
const step = { stepIndex: 0, stepName: 'Rotate pages', blockId: 'rotate-pdf' };
const started = (fileIndex: number): Untimed<RunEvent> => ({ type: 'stepStarted', ...step, fileIndex });
/**
 * Counts as a cloud step unless told otherwise. One local and one cloud completion in the same run
 * make its mode "mixed".
 */
const completed = (fileIndex: number, executedLocally = false): Untimed<RunEvent> => ({
  type: 'stepCompleted',
  ...step,
  fileIndex,
  outputBytes: null,
  executedLocally,
});
/**
 * Sends the run's last event but leaves the stream open. A test that needs the cleaning up to be
 * over must also call `events.complete()`.
 */
const ended = (succeededFiles: number, more: Partial<RunCompletedEvent> = {}): Untimed<RunEvent> => ({
  type: 'runCompleted',
  succeededFiles,
  failedFiles: 0,
  cancelled: false,
  ...more,
});

describe('WorkflowRunService', () => {
  const finished = vi.fn();
  const recorded = vi.fn();
  let main: MainProcess;
  let service: WorkflowRunService;
  let store: WorkflowStore;
  let badges: WorkflowRunStatusService;
  /** The runs in the order of their start. */
  let runs: { readonly request: RunRequest; readonly events: Subject<RunEvent> }[];

  beforeEach(() => {
    // Just the date is faked and stands still until a test moves it, so durations are exact while
    // promises and timers go on as usual.
    vi.useFakeTimers({ now: T0, toFake: ['Date'] });
    // The two mocks are created once for the whole suite; without this, calls from an earlier test
    // would be counted in the next.
    vi.clearAllMocks();
    main = new MainProcess();
    runs = [];
    // A Subject doesn't replay, so events reach the service only after it has subscribed. It does
    // that in the same call that asks for the run, which is why tests can emit right after
    // `start()`.
    const run = (request: RunRequest) => {
      const events = new Subject<RunEvent>();
      runs.push({ request, events });
      return events;
    };
    TestBed.configureTestingModule({
      providers: [
        { provide: RUNNER_FACTORY, useValue: () => ({ run }) },
        { provide: WORKFLOW_STORAGE, useValue: {} },
      ],
    });
    service = TestBed.inject(WorkflowRunService);
    store = TestBed.inject(WorkflowStore);
    badges = TestBed.inject(WorkflowRunStatusService);
    // Both listeners note whether the workflow is live at the moment of the call. A run is
    // recorded before it is let go, which gives true, and the finished listeners are called after
    // it has left the map, which gives false.
    service.onRunRecorded((entry) => recorded(entry, service.isLive('w')));
    service.onRunFinished((id) => finished(id, service.isLive(id)));
  });

  afterEach(() => vi.useRealTimers());

  // One step and two files, so the file indexes 0 and 1 are source files and 2 lies beyond them.
  // The folder depends on the workflow, so that two runs don't share one by accident.
  const snapshot = (workflowId: string, more: Partial<WorkflowRunSnapshot> = {}): WorkflowRunSnapshot => ({
    workflowId,
    workflowName: `Flow ${workflowId}`,
    steps: [{ id: 's', block: getBlockById('rotate-pdf'), parameterValues: {} }],
    sourceFiles: ['/in/a.pdf', '/in/b.pdf'],
    sourceFolder: '/in',
    destFolder: `/out-${workflowId}`,
    baseUrl: 'https://api.example',
    creditsEstimate: 2,
    startedAt: new Date(T0).toISOString(),
    trigger: 'toolbar',
    ...more,
  });
  // Reserves first, because the service ignores a start without a reservation. The returned run is
  // the last one that reached the runner; while a former run still cleans up, that would be the
  // former one.
  const start = (workflowId = 'w', more: Partial<WorkflowRunSnapshot> = {}) => {
    service.reserveStart(workflowId);
    service.start(snapshot(workflowId, more));
    return runs.at(-1)!;
  };
  // The time is read when the event is sent, so the clock has to be moved before the call.
  const emit = (events: Subject<RunEvent>, ...sent: Untimed<RunEvent>[]) =>
    sent.forEach((event) => events.next({ ...event, timestampUtc: new Date().toISOString() }));
  // The two can differ: a plain reservation is "starting" in the store and has no badge, and
  // "completedWithIssues" has the badge phase "completed".
  const statusOf = (workflowId = 'w') => [store.runs().get(workflowId)?.status, badges.badgeFor(workflowId)?.phase];
  /** The usage events of a name; what they all carry is checked on the way. */
  const usage = (name: string) =>
    (main.sent('analytics:event') as { name: string; state?: string; properties: Record<string, unknown> }[])
      .filter((event) => event.name === name)
      .map(({ state, properties }) => {
        const { run_id: runId, workflow_id: workflowId, ...others } = properties;
        // Fixed to workflow "w", so this helper can't be used for events of another workflow's
        // run.
        expect([runId, workflowId]).toEqual([expect.stringMatching(/^[\da-f-]{36}$/), 'w']);
        return { state, ...others };
      });

  describe('a reservation', () => {
    it('belongs to one caller, and each workflow has its own', () => {
      expect([service.reserveStart('w'), service.reserveStart('w'), service.reserveStart('x')]).toEqual([
        true,
        false,
        true,
      ]);
      expect([service.isLive('w'), statusOf()]).toEqual([true, ['starting', undefined]]);
    });

    it.each([false, true])('frees its workflow when it is given up (stopped before: %s)', (stopped) => {
      service.reserveStart('w');
      // Without an `onStop`, this Stop marks the reservation as cancelling and gives it a badge,
      // which the release then has to take away again.
      if (stopped) service.cancel('w');
      service.releaseReservation('w');
      expect([statusOf(), finished.mock.calls]).toEqual([[undefined, undefined], [['w', false]]]);
      expect(service.reserveStart('w')).toBe(true);
    });

    it('says why it failed', () => {
      service.reserveStart('w');
      service.failReservation('w', 'No folder');
      expect([statusOf(), finished.mock.calls]).toEqual([['failed', 'failed'], [['w', false]]]);
      expect([...(store.runs().get('w')?.events ?? [])]).toMatchObject([{ type: 'runLog', message: 'No folder' }]);
    });

    it.each([
      ['releaseReservation', undefined],
      ['failReservation', 'failed'],
    ] as const)('leaves the run before it on %s, without its badge if that was seen', (giveUp, phase) => {
      const { events } = start();
      emit(events, ended(2));
      events.complete();
      // The person has seen the badge, so it is gone. A release must not bring it back along with
      // the old summary, whereas a failure has news and sets a badge of its own.
      badges.acknowledge('w');
      const { summary } = store.runs().get('w')!;
      service.reserveStart('w');
      // While the reservation stands, the former run is out of the store; the service keeps it in
      // `before` to put it back.
      expect(store.runs().get('w')?.summary).toBeUndefined();
      service[giveUp]('w', 'No folder');
      expect([store.runs().get('w')?.summary, badges.badgeFor('w')?.phase]).toEqual([summary, phase]);
    });

    it('is given up by its caller when somebody stops it', () => {
      const onStop = vi.fn();
      service.reserveStart('w', onStop);
      service.cancel('w');
      // With an `onStop`, the service only notifies the caller and leaves store and badge alone,
      // since it is the caller who gives the reservation up.
      expect([onStop.mock.calls.length, statusOf()]).toEqual([1, ['starting', undefined]]);
      expect(usage('RunStopped')).toEqual([
        { state: undefined, files_done: 0, steps_done: 0, local_ops_aborted: 0, cloud_jobs_aborted: 0 },
      ]);
      // A caller that starts all the same gets a stopped run. Now that there is a snapshot, a
      // further Stop goes to the run and no longer to `onStop`.
      service.start(snapshot('w'));
      service.cancel('w');
      expect([onStop.mock.calls.length, statusOf()]).toEqual([1, ['cancelling', 'cancelling']]);
    });

    it('can’t be given up once the run has started, nor started twice or without it', () => {
      service.start(snapshot('w'));
      expect(runs).toEqual([]);
      start();
      // From here on the run has a snapshot, and these three calls return at once. Otherwise a
      // late failure could free the workflow under a running runner.
      service.releaseReservation('w');
      service.failReservation('w', 'late');
      service.start(snapshot('w'));
      expect([runs.length, statusOf()]).toEqual([1, ['running', 'running']]);
    });
  });

  it('hands the runner what was asked for, with the mode of that moment', () => {
    const { request } = start('w', { concurrency: 3, namingTemplate: '{{Name}}' });
    expect(request).toMatchObject({
      steps: snapshot('w').steps,
      sourceFiles: ['/in/a.pdf', '/in/b.pdf'],
      destDir: '/out-w',
      accessToken: '',
      concurrency: 3,
      namingTemplate: '{{Name}}',
      executionMode: 'hybrid',
    });
    // The mode is read when the runner begins, so the request of "w" keeps "hybrid" and the run of
    // "x" gets "local".
    TestBed.inject(SettingsStore).setExecutionMode('local');
    expect([request.executionMode, start('x').request.executionMode]).toEqual(['hybrid', 'local']);
  });

  it('keeps runs of several workflows apart', () => {
    const w = start('w');
    const x = start('x');
    expect([service.destFolderInUseBy('/out-w', 'x'), service.destFolderInUseBy('/out-w', 'w')]).toEqual([
      'Flow w',
      undefined,
    ]);
    emit(w.events, started(0), ended(2));
    w.events.complete();
    expect([statusOf('w'), service.isLive('w'), service.isLive('x')]).toEqual([
      ['completed', 'completed'],
      false,
      true,
    ]);
    // The step event of "w" has left the steps of "x" idle.
    expect([statusOf('x'), store.runs().get('x')?.stepRunStates]).toEqual([
      ['running', 'running'],
      [{ status: 'idle' }],
    ]);
    emit(x.events, ended(1, { skippedFiles: 1 }));
    expect(statusOf('x')).toEqual(['completedWithIssues', 'completed']);
  });

  it('stops a run without letting go of it', () => {
    const { request, events } = start();
    emit(events, started(0), completed(0, true), started(1));
    vi.setSystemTime(T0 + 2000);
    service.cancel('w');
    // A stopped run still takes events until its last one, and they don't turn its status back to
    // running.
    emit(events, completed(1));
    service.cancel('w');
    expect([request.cancelToken?.cancelled, statusOf(), service.reserveStart('w')]).toEqual([
      true,
      ['cancelling', 'cancelling'],
      false,
    ]);
    emit(events, ended(1, { cancelled: true }));
    events.complete();
    expect([statusOf(), finished.mock.calls]).toEqual([['cancelled', 'cancelled'], [['w', false]]]);
    // Reported at the first Stop alone: 2000 ms after the start, with one step completed. The
    // completion that came after it isn't counted, and the second Stop adds no event.
    expect(usage('RunStopped')).toEqual([
      { state: undefined, elapsed_ms: 2000, files_done: 0, steps_done: 1, local_ops_aborted: 0, cloud_jobs_aborted: 0 },
    ]);
  });

  it('takes the next run as soon as one has ended, and begins it when that one has cleaned up', async () => {
    const { events } = start();
    service.cancel('w');
    emit(events, ended(1, { cancelled: true }));
    // `runCompleted` has freed the workflow although the stream is still open.
    expect([service.isLive('w'), service.reserveStart('w')]).toEqual([false, true]);
    service.start(snapshot('w'));
    expect([runs.length, statusOf()]).toEqual([1, ['running', 'running']]);
    events.complete();
    // The waiting run begins in a promise callback after the stream's end, so the microtask queue
    // needs its turn before the runners are counted.
    await Promise.resolve();
    await Promise.resolve();
    expect([runs.length, statusOf()]).toEqual([2, ['running', 'running']]);
  });

  it('starts a run stopped, when the Stop came first', () => {
    service.reserveStart('w');
    service.cancel('w');
    service.start(snapshot('w'));
    // The run is still handed to the runner, with its token already cancelled, so that it can end
    // with a last event like others.
    expect([runs[0]?.request.cancelToken?.cancelled, statusOf()]).toEqual([true, ['cancelling', 'cancelling']]);
  });

  it('frees the workflow of a run that dies, and says what happened', () => {
    const { events } = start();
    emit(events, started(0));
    events.error(new Error("Error invoking remote method 'temp:create': Error: ENOSPC: disk full"));
    expect([statusOf(), finished.mock.calls]).toEqual([['failed', 'failed'], [['w', false]]]);
    // The prefix that Electron puts before errors from the main process is cut off, which leaves
    // the part a person can use.
    expect([...(store.runs().get('w')?.events ?? [])].at(-1)).toMatchObject({ message: 'ENOSPC: disk full' });
    // The step that was open when the stream failed is closed too; its duration is 0 because the
    // clock hasn't moved.
    expect(usage('RunStep').at(-1)).toMatchObject({ state: 'failed', error_code: 'run_errored', duration_ms: 0 });
    expect(usage('Run')).toMatchObject([{ state: 'failed', errored: true, succeeded_files: 0 }]);
  });

  describe('the record of a run', () => {
    const saved: Untimed<RunEvent> = {
      type: 'fileCompleted',
      fileIndex: 0,
      fileName: 'a.pdf',
      success: true,
      outputPaths: ['/out-w/a.pdf'],
    };
    const fileResult = { fileIndex: 0, fileName: 'a.pdf', outcome: 'saved', outputPaths: ['/out-w/a.pdf'] };
    const rows = () => TestBed.inject(HistoryStore).entries();

    it('keeps to what was started, and gets its log afterwards', async () => {
      main.answer('log:write-run', '/logs/1.log');
      const { events } = start('w', { workflowName: '', trigger: 'watch' });
      // Both files get through the step, one of them locally, but only a.pdf is reported as saved.
      // Hence two succeeded step results, one local step, and b.pdf among the unfinished files.
      emit(events, completed(0, true), completed(1), saved);
      vi.setSystemTime(T0 + 5000);
      emit(events, ended(1, { failedFiles: 1 }));
      const [[entry, isLive] = []] = recorded.mock.calls;
      expect(isLive).toBe(true);
      expect(entry).toEqual({
        id: expect.any(String),
        workflowId: 'w',
        workflowName: 'Untitled Workflow',
        startedAt: '2026-08-01T10:00:00.000Z',
        completedAt: '2026-08-01T10:00:05.000Z',
        durationMs: 5000,
        sourceFolder: '/in',
        destFolder: '/out-w',
        filesProcessed: 2,
        succeeded: 1,
        failed: 1,
        skipped: 0,
        excluded: 0,
        creditsEstimate: 2,
        logPath: '',
        trigger: 'watch',
        executionMode: 'mixed',
        localSteps: 1,
        fileResults: [fileResult],
        stepResults: [{ stepIndex: 0, stepName: 'Rotate pages', succeeded: 2, failed: 0, skipped: 0 }],
        mergedToSingleFile: false,
        outputPaths: ['/out-w/a.pdf'],
        unfinishedFiles: { fileNames: ['b.pdf'], count: 1 },
      });
      expect([rows(), store.runs().get('w')?.unfinishedFiles]).toEqual([[entry], ['b.pdf']]);

      // The row is in History before its log is written, and gets the path when the main process
      // has answered.
      await vi.waitFor(() => expect(rows()).toEqual([{ ...entry, logPath: '/logs/1.log' }]));
      const lastLine = '2026-08-01T10:00:05.000Z  Run failed: 1 succeeded, 1 failed\n';
      expect(main.sent('log:write-run')).toEqual([
        { id: entry.id, content: expect.stringContaining(lastLine), from: 0 },
      ]);
    });

    it('is written once, also when the run dies or its log can’t be written', async () => {
      main.answer('log:write-run', new Error('disk full'));
      const { events } = start();
      emit(events, saved);
      events.error('gone');
      const second = start();
      emit(second.events, ended(2));
      // This run has already ended and left the map, so the late error is ignored; otherwise it
      // would be recorded and finished a second time.
      second.events.error('late');
      await vi.waitFor(() => expect(main.sent('log:write-run')).toHaveLength(2));
      // The newest run comes first. The one that died has no final event with totals, and its one
      // success comes from the saved file.
      expect(rows()).toMatchObject([
        { succeeded: 2, logPath: '' },
        { succeeded: 1, logPath: '', executionMode: 'cloud', fileResults: [fileResult] },
      ]);
      expect([recorded.mock.calls.length, finished.mock.calls.length]).toEqual([2, 2]);
    });
  });

  describe('a review', () => {
    const paused: Untimed<RunEvent> = {
      type: 'reviewPaused',
      ...step,
      outputFiles: ['a', 'b', 'c'].map((name) => ({ filePath: name, fileName: name, sizeBytes: 1 })),
    };
    // Plays the runner's part. The service doesn't look at the argument; the number of files in
    // the usage events comes from the `reviewPaused` event.
    const ask = (request: RunRequest) => request.reviewCallback?.({ ...step, outputFiles: [] });

    it('waits for the person’s decision, and takes it once', async () => {
      const { request, events } = start();
      emit(events, paused);
      // Has to come before the decision: until the runner asks, there is nothing to settle and
      // `resolveReview` does nothing.
      const answer = ask(request);
      vi.setSystemTime(T0 + 3400);
      service.resolveReview('w', { action: 'continue', excludedPaths: ['a'] });
      // The first decision has cleared the pending review, so this one neither changes the answer
      // nor adds a usage event.
      service.resolveReview('w', { action: 'cancel' });
      expect(await answer).toEqual({ action: 'continue', excludedPaths: ['a'] });
      const review = { review_type: 'output', step_index: 0, step_type: 'rotate-pdf', file_count: 3 };
      // 3400 ms are reported as 3 whole seconds, and one excluded path out of three files leaves
      // two included.
      expect(usage('RunReview')).toEqual([
        { state: 'requested', ...review },
        { state: 'succeeded', ...review, seconds_in_dialog: 3, included_count: 2, excluded_count: 1 },
      ]);
    });

    it('ends with a Stop, also with one that came before it', async () => {
      const { request, events } = start();
      emit(events, paused);
      const answer = ask(request);
      service.cancel('w');
      service.cancel('w');
      // The first answer was pending and is settled by the Stop; the second question comes after
      // it and is answered at once, as nobody would be there to decide.
      expect([(await answer)?.action, (await ask(request))?.action]).toEqual(['cancel', 'cancel']);
      expect(usage('RunReview').slice(1)).toMatchObject([{ state: 'cancelled', cancel_source: 'run_stop' }]);
    });
  });

  describe('usage events', () => {
    const identity = { step_index: 0, step_type: 'rotate-pdf' };

    it('time each file’s step by itself', () => {
      const { events } = start();
      emit(events, { type: 'runStarted', fileCount: 2, stepCount: 1 }, started(0));
      vi.setSystemTime(T0 + 1000);
      emit(events, started(1));
      vi.setSystemTime(T0 + 1400);
      emit(events, completed(1, true));
      vi.setSystemTime(T0 + 4000);
      emit(events, {
        type: 'stepFailed',
        ...step,
        fileIndex: 0,
        error: 'a.pdf broke',
        failureKind: 'cloud_api',
        reasonId: 'ostrel-failed',
      });
      // The merge of all files may end without having started.
      emit(events, completed(2), ended(1, { failedFiles: 1 }));
      // File 1 runs from 1000 to 1400 and takes 400 ms, while file 0 runs from 0 to 4000. The
      // completion with index 2 had no start and belongs to no source file, so it has neither a
      // duration nor a file index.
      expect(usage('RunStep')).toEqual([
        { state: 'requested', ...identity, file_index: 0 },
        { state: 'requested', ...identity, file_index: 1 },
        { state: 'succeeded', ...identity, file_index: 1, duration_ms: 400, executed_locally: true },
        { state: 'failed', ...identity, file_index: 0, duration_ms: 4000, error_code: 'cloud_api' },
        { state: 'succeeded', ...identity, executed_locally: false },
      ]);
      // Two steps completed, one local and one in the cloud, which gives "mixed"; the failed step
      // isn't among them.
      expect(usage('Run')).toEqual([
        { state: 'requested', file_count: 2, step_count: 1, has_naming_template: false, trigger: 'toolbar' },
        {
          state: 'failed',
          succeeded_files: 1,
          failed_files: 1,
          duration_ms: 4000,
          steps_completed: 2,
          derived_execution_mode: 'mixed',
        },
      ]);
    });

    it('tell a declined file from a step that was stopped', () => {
      const { events } = start();
      emit(events, started(0), started(1), {
        type: 'stepSkipped',
        ...step,
        fileIndex: 0,
        reason: 'No .docx',
        reasonKind: 'unsupported_format',
        reasonId: 'format-not-supported',
      });
      vi.setSystemTime(T0 + 2000);
      emit(events, ended(0, { cancelled: true }));
      // Both end as "cancelled", and `skipped` tells them apart. File 1 was still open when the
      // run ended, so its step is closed then, after 2000 ms.
      expect(usage('RunStep').slice(2)).toEqual([
        { state: 'cancelled', ...identity, file_index: 0, skipped: true, skip_reason: 'unsupported_format' },
        { state: 'cancelled', ...identity, file_index: 1, skipped: false, duration_ms: 2000 },
      ]);
      expect(usage('Run')).toMatchObject([{ state: 'cancelled', derived_execution_mode: 'cloud' }]);
    });

    it('count every time that the cloud took over', () => {
      const { request } = start();
      const info = { stepIndex: 0, blockId: 'rotate-pdf', localErrorCode: 'LOCAL_TIMEOUT' };
      // The same fallback is reported twice on purpose: equal ones must not be merged into one
      // event.
      request.onLocalFallback?.(info);
      request.onLocalFallback?.(info);
      const row = { state: undefined, ...identity, local_error_code: 'LOCAL_TIMEOUT' };
      expect(usage('RunLocalFallbackToCloud')).toEqual([row, row]);
    });
  });
});
