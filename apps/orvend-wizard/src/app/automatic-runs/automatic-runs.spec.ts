/*
 * Drives automatic runs from arrival to result against a scripted main process. A test opens a
 * TestWindow with stored data and canned answers, pushes arrivals or changes the session, the
 * connection or the workflows, and lets the pending work settle. It then compares the runs that
 * began (ran), the rows still waiting or refused (attempts) and the finished history (rows). The
 * stored object stands for the disk: opening a second window on the same one plays a restart.
 * Answers are looked up per request, so a test can swap one halfway to place a change exactly
 * between two steps of a start.
 */
import { TestBed } from '@angular/core/testing';
import { ConnectivityStore } from '@orvend/core-data-access';
import type { PersistedStep, RunHistoryEntry } from '@orvend/core-utils';
import { getFileName } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { EXPIRED, SIGNED_IN, SIGNED_OUT } from '../../../../../libs/bridge/data-access/testing/main-process';
import { markCutOffByQuit } from '../../../../../host/runs/runs-at-quit';
import { TopBannerService } from '../top-banner/top-banner.service';
import { attemptEntry } from './attempt-entry';
import { RunAttemptService, SWEEP_MS } from './run-attempt.service';
import { FLATTEN, FOLDERS_ARE_THERE, TestWindow, arrived, watchOf, workflow } from './testing/test-window';

const DAY_MS = 86_400_000;
/**
 * The numbering starts at 0, so a shorter list is the beginning of a longer one: files(1) holds
 * the first file of files(2). Tests rely on this to name single files of an earlier arrival.
 */
const files = (count: number, name = 'file') => Array.from({ length: count }, (_, i) => `/in-a/${name} ${i}.pdf`);
const step = (blockMethod: string, blockName: string, parameterValues = {}): PersistedStep => ({
  blockMethod,
  blockName,
  parameterValues,
});

/**
 * Puts the status straight into the store of the open window, as a change during the session. The
 * status at the opening comes from the answer to 'auth:status' instead.
 */
const sign = (status: typeof SIGNED_IN) => TestBed.inject(AuthStore).setStatus(status);
const connectivity = () => TestBed.inject(ConnectivityStore);
/**
 * Two reports in a row settle that the window is offline. Tests that need only a doubt about the
 * connection, which the answer to 'auth:verify-connection' then decides, call reportUnreachable()
 * once.
 */
const goOffline = () => [1, 2].forEach(() => connectivity().reportUnreachable());
const attempts = () => TestBed.inject(RunAttemptService);
/**
 * Hands out the signal itself, not its value, so that tests can write to it with set() and
 * update(). Reading therefore takes a second pair of brackets: workflows()().
 */
const workflows = () => TestBed.inject(WorkflowManagerService).savedWorkflows;
const act = (action: string) => TestBed.inject(TopBannerService).act(action, () => undefined);

/**
 * A function, since the window writes its changes into the object that it gets. A shared constant
 * would carry the rows of one test into the next.
 */
const oneWorkflow = () => ({ savedWorkflows: [workflow('a')], watchFolders: [watchOf('a')], runHistory: [] });
/**
 * The two save into different folders, so both can be at work at once. Tests about waiting for a
 * results folder have to give the watches a common one.
 */
const twoWorkflows = () => ({
  savedWorkflows: [workflow('a'), workflow('b')],
  watchFolders: [watchOf('a'), watchOf('b')],
  runHistory: [],
});

// Runs after failed tests too. Otherwise a test that stops halfway would leave its fake clock to
// the tests behind it.
afterEach(() => vi.useRealTimers());

describe('new files in a watched folder', () => {
  it('run by themselves, one run for all, with what the workflow is now', async () => {
    const window = await TestWindow.open(oneWorkflow());
    const started = vi.spyOn(TestBed.inject(WorkflowRunService), 'start');
    await window.arrive('a', '/in-a/1.pdf', '/in-a/2.pdf');
    // The starter also passes dataRows, which is undefined here. toEqual leaves undefined
    // properties out of account, so the key needs no mention; toStrictEqual would fail.
    expect(started.mock.calls).toEqual([
      [
        {
          rowId: expect.any(String),
          workflowId: 'a',
          workflowName: 'Flow a',
          steps: [expect.objectContaining({ block: expect.objectContaining({ id: 'flatten-pdf' }) })],
          sourceFiles: ['/in-a/1.pdf', '/in-a/2.pdf'],
          sourceFolder: '/in-a',
          destFolder: '/out-a',
          baseUrl: expect.stringMatching(/^https:/),
          creditsEstimate: 0,
          startedAt: expect.any(String),
          trigger: 'watch',
        },
      ],
    ]);
    // While the run is at work its row isn't among the visible ones. The message appears because
    // the cause is 'arrival'; files that have waited start without one.
    expect([window.toasts, window.rows]).toEqual([['Watched folder: running "Flow a" on 2 new file(s).'], []]);
    await window.finish(window.runs[0]!);
    expect(window.rows).toMatchObject([{ trigger: 'watch', succeeded: 2 }]);
    // The run gets the id of the row that noted the arrival, so its result goes into that row. A
    // second entry would mean that the arrival and its run were recorded apart.
    expect(window.stored['runHistory']).toHaveLength(1);
  });

  // The first state has nearly all obstacles at once, and each step removes just the one that was
  // reported. So every expectation also proves that this obstacle goes before those still in
  // place. A new check belongs at the place that it has in this order.
  it('are refused for the first thing that is in the way', async () => {
    const unready = [step('protect', 'Protect PDF'), step('merge', 'Merge PDFs'), step('merge', 'Merge PDFs')];
    const window = await TestWindow.open({
      savedWorkflows: [workflow('a', {}, unready)],
      watchFolders: [watchOf('a')],
      executionMode: 'local',
      apiBaseUrl: ' ',
    });
    const { main } = window;
    const settings = TestBed.inject(SettingsStore);
    // Changes only the named facts; all others say that the folders are in order. Each call starts
    // from there again, so facts of an earlier call don't linger.
    const look = (facts: object) => main.answer('folder:check-run', { ...FOLDERS_ARE_THERE, ...facts });
    // Puts a new entry under the same id, with the watch on. The starter looks workflows up by id
    // at each attempt, so the next arrival already meets these steps.
    const use = (...steps: PersistedStep[]) => workflows().set([workflow('a', {}, steps)]);
    const runs = TestBed.inject(WorkflowRunService);
    // Delivers one file and returns what came of it: status, reason and line of the recorded
    // attempt or, when nothing was recorded, the latest message. The second form is how the TOLD
    // results of the starter become visible.
    const refusal = async () => {
      // Without this, the same file could still be waiting in the row of the previous refusal, and
      // the first row wouldn't belong to this arrival alone.
      TestBed.inject(HistoryStore).clearHistory();
      // Some refusals have switched it off.
      workflows().update((entries) => entries.map((entry) => ({ ...entry, watchEnabled: true })));
      await window.arrive('a', '/in-a/1.pdf');
      // The default covers an empty history: attempt is then undefined, and the message is
      // returned instead.
      const [{ attempt } = {}] = window.rows;
      return attempt ? [attempt.status, attempt.reason, attempt.blockerLine] : window.toasts.at(-1);
    };

    const gone = { exists: false, supported: 0, unsupported: 0 };
    // All three folder problems at once. folderProblem() asks for the source first, then for the
    // results folder, then whether both are the same, and the steps below take them away in that
    // order.
    look({ source: gone, destExists: false, sameFolder: true });
    sign(EXPIRED);
    goOffline();
    // The lost session wins over the lost connection, because outOfReach asks isSignedIn() first.
    // It also wins over the blank address, which start() checks before it asks the gate, so this
    // answer must come before start() gets that far.
    expect(await refusal()).toEqual(['waiting', 'signed-out', undefined]);
    // Neither status is signed in, yet neither session is over: one waits for the network, the
    // other is being renewed. outOfReach maps both to 'offline' from the status alone, without
    // asking the connectivity store.
    for (const status of [
      { ...EXPIRED, reason: 'offline' },
      { ...SIGNED_OUT, state: 'refreshing' },
    ] as const) {
      sign(status);
      expect(await refusal()).toEqual(['waiting', 'offline', undefined]);
    }
    // The row of the last refusal still waits for a session. It has to go before the sign-in, or
    // its file would be tried at that moment, outside refusal().
    TestBed.inject(HistoryStore).clearHistory();
    sign(SIGNED_IN);
    connectivity().reportReachable();
    // A blank address counts as none. The starter shows its message and returns no reason, so
    // there is no row to read.
    expect(await refusal()).toBe('Watched folder has new files but no API URL is set.');
    // Spreading the current settings keeps the execution mode 'local', which the cloud check
    // further down depends on.
    settings.loadSettings({ ...settings.settings(), apiBaseUrl: 'https://api.example' });
    // From here on the causes don't pass by themselves. The attempt ends as 'didnt-run' instead of
    // waiting, since the next sign-in or the end of another run wouldn't help.
    expect(await refusal()).toEqual(['didnt-run', 'documents-folder-missing', undefined]);
    look({ destExists: false, sameFolder: true });
    expect(await refusal()).toEqual(['didnt-run', 'results-folder-missing', undefined]);
    look({ sameFolder: true });
    expect(await refusal()).toEqual(['didnt-run', 'results-in-watched-folder', undefined]);
    look({});
    // With the folders in order, the steps are next. Both the missing password and the doubled
    // merge stand in the way, and only the first blocker makes the line.
    expect(await refusal()).toEqual([
      'didnt-run',
      'needs-setup',
      "Step 1 · Protect PDF: Needs a password. Automatic runs can't ask for one.",
    ]);
    const stamp = { ...step('watermark', 'Watermark PDF'), parameterValues: { secondFilePath: '/logo.png' } };
    use(stamp);
    // The steps alone can't show this problem. The starter sends the files that they name along
    // with the folders, and the main process answers which of them can't be read.
    look({ unreadableFiles: ['/logo.png'] });
    expect(await refusal()).toEqual([
      'didnt-run',
      'needs-setup',
      "Step 1 · Watermark PDF: Ostrel Orvend can't read logo.png. Choose the picture again.",
    ]);
    use(step('merge', 'Merge PDFs'), step('merge', 'Merge PDFs'), step('ocr', 'OCR PDF'));
    expect(await refusal()).toEqual([
      'didnt-run',
      'needs-setup',
      "Step 2 · Merge PDFs: Two “Merge PDFs” steps can't stand in one workflow. " +
        'Remove one of them, and build another workflow for it.',
    ]);
    // The refusal has to come before start() keeps only the known steps. If this one got past the
    // checks, the filter would drop it and the run would go through with the flattening alone, as
    // if that were the whole workflow.
    use(FLATTEN, step('teleport', 'Teleport PDF'));
    expect(await refusal()).toEqual([
      'didnt-run',
      'needs-setup',
      "Step 2 · Teleport PDF: This version of Ostrel Orvend doesn't know this step. Remove it to run the workflow.",
    ]);
    // The steps themselves are fine; only the mode 'local' forbids them. That check comes after
    // the blockers and ends in a message without a row.
    use(step('optimize', 'Optimize PDF'));
    expect(await refusal()).toBe(
      'Watching paused for "Flow a" — it has steps that require the Ostrel cloud and can\'t run in Local only mode. ' +
        'It resumes automatically when you switch to Hybrid or Online only.',
    );
    use(FLATTEN);
    // Holds the workflow as a run that is just starting would. All earlier checks pass now, so the
    // attempt gets as far as its own reservation, which fails.
    runs.reserveStart('a');
    expect(await refusal()).toEqual(['waiting', 'run-in-progress', undefined]);
    // The event belongs to the failed reservation. When another run saves into the same results
    // folder, the reservation isn't tried, and the reason is 'run-in-progress' without this event.
    // The count is 1 for the single flatten step.
    expect(main.events()).toContainEqual({
      name: 'RunBlocked',
      properties: { workflow_id: 'a', trigger: 'watch', reason: 'double_start', step_count: 1 },
    });
    expect(window.runs).toEqual([]);
    TestBed.inject(HistoryStore).clearHistory();
    runs.releaseReservation('a');
    // lookAt() turns the error into undefined. folderProblem() is then skipped and the checklist
    // gets null for the folder facts, so nothing speaks against the run.
    main.answer('folder:check-run', new Error('no answer'));
    // Called only to deliver the file. What it returns doesn't matter, since this time a run
    // begins.
    await refusal();
    expect(window.ran).toEqual([['/in-a/1.pdf']]);
  });

  it('don’t run without rows to read in the data file', async () => {
    const data = step('import-data', 'Import data', { dataSourcePath: '/rows.csv', namingTemplate: '{{Name}}' });
    const window = await TestWindow.open({ ...oneWorkflow(), savedWorkflows: [workflow('a', {}, [data, FLATTEN])] });
    window.main.answer('folder:check-run', {
      ...FOLDERS_ARE_THERE,
      source: { exists: true, supported: 1, unsupported: 0 },
    });
    // A quotation mark that is never closed and a header without data both leave no row to fill
    // in, so the data file is named as the blocker. The third text has one row, and the run
    // begins.
    for (const text of ['Name\n"never closed\n', 'Name\n', 'Name\nAda\n']) {
      window.main.answer('file:read-text', text);
      // The number of visible rows gives each arrival a new name: 0.pdf and 1.pdf are refused and
      // stay, and 2.pdf runs. One name for all would let a later arrival take the place of an
      // earlier one.
      await window.arrive('a', `/in-a/${window.rows.length}.pdf`);
    }
    const lines = window.rows.map(({ attempt }) => attempt?.blockerLine);
    const line = "Step 1 · Import data: Ostrel Orvend can't read rows.csv.";
    expect([window.ran.length, lines]).toEqual([1, [line, line]]);
  });

  // Both requests are moments at which a start waits for the main process while the person can go
  // on working. What was checked before the wait may be wrong after it.
  describe.each(['run:begin', 'folder:check-run'] as const)('that wait for the answer to %s', (request) => {
    const arriveAnd = async (change: () => void): Promise<TestWindow> => {
      const window = await TestWindow.open(oneWorkflow());
      window.main.answer(request, () => {
        // The change may happen only once. start() begins again when it finds another workflow
        // object than before and then asks for the folders again. A change that sets a fresh
        // object at each answer would keep it going round without end.
        window.main.answer(request, FOLDERS_ARE_THERE);
        change();
        return FOLDERS_ARE_THERE;
      });
      await window.arrive('a', '/in-a/1.pdf');
      return window;
    };

    // The second column is the start of the expected attempt, to which the file is added. Signing
    // out and switching off can be undone, so the files wait. A deleted workflow can't come back,
    // so its files end as 'didnt-run'.
    it.each([
      ['signs out', ['waiting', 'signed-out'], () => sign(SIGNED_OUT)],
      ['switches it off', ['waiting', 'switched-off'], () => workflows().set([workflow('a', { watchEnabled: false })])],
      ['deletes it', ['didnt-run', 'needs-setup'], () => workflows().set([])],
    ])('don’t run once somebody %s', async (_, row, change) => {
      const window = await arriveAnd(change);
      expect([window.ran, window.attempts]).toEqual([[], [[...row, ['/in-a/1.pdf']]]]);
    });

    it('run with what somebody has changed meanwhile', async () => {
      // Made once, outside the change, so that the workflow in the store is this very object. Two
      // steps instead of one show that the run didn't start with the steps read before the wait.
      const edited = workflow('a', {}, [FLATTEN, step('rotate', 'Rotate PDF')]);
      const window = await arriveAnd(() => workflows().set([edited]));
      expect(window.runs.map(({ request }) => request.steps.length)).toEqual([2]);
    });
  });

  // A run that nobody could note would be forgotten if the application closed during it. So either
  // failure, that of storing or that of announcing the run, keeps the files waiting.
  it.each(['settings:set', 'run:begin'] as const)('wait while nobody could note their run: %s', async (request) => {
    const stored = oneWorkflow();
    const window = await TestWindow.open(stored);
    window.main.answer(request, new Error('ENOSPC'));
    await window.arrive('a', '/in-a/1.pdf');
    expect([window.ran, window.attempts]).toEqual([[], [['waiting', 'not-noted', ['/in-a/1.pdf']]]]);
    // Collects how many attempts are visible at the moment of each failing request. The single
    // value 1 proves that the row stays in sight during the retry and doesn't vanish and return.
    const rowsInSight = new Set<number>();
    window.main.answer(request, () => {
      rowsInSight.add(window.attempts.length);
      throw new Error('ENOSPC');
    });
    await attempts().settleAll();
    expect([...rowsInSight]).toEqual([1]);
    // The failure still lasts, so the new file joins the waiting row. Once the request succeeds,
    // both files go into one run.
    await window.arrive('a', '/in-a/2.pdf');
    expect([window.ran, window.attempts]).toEqual([[], [['waiting', 'not-noted', ['/in-a/1.pdf', '/in-a/2.pdf']]]]);
    window.main.answer(request, undefined);
    await attempts().settleAll();
    expect([window.ran, window.attempts]).toEqual([[['/in-a/1.pdf', '/in-a/2.pdf']], []]);
  });

  it('take turns where workflows save into one folder, the longest wait first', async () => {
    const ids = ['a', 'b', 'c'];
    const window = await TestWindow.open({
      savedWorkflows: ids.map((id) => workflow(id)),
      watchFolders: ids.map((id) => watchOf(id, { destPath: '/out' })),
    });
    // The order of these arrivals is the order in which the runs have to come: a, b, a again, c.
    // The second file of a must not overtake b, although a has just had its turn.
    for (const [id, file] of [
      ['a', 1],
      ['b', 1],
      ['a', 2],
      ['c', 1],
    ] as const) {
      // The event carries its own results folder, so the common one has to be set here as well as
      // in the watch.
      window.main.push('watch:triggered', { ...arrived(id, `/in-${id}/${file}.pdf`), destPath: '/out' });
      await window.settle();
    }
    // The newest attempt comes first, so the turn goes from the bottom to the top.
    expect(window.attempts).toEqual([
      ['waiting', 'run-in-progress', ['/in-c/1.pdf']],
      ['waiting', 'run-in-progress', ['/in-a/2.pdf']],
      ['waiting', 'run-in-progress', ['/in-b/1.pdf']],
    ]);
    // Only the first run exists when the loop starts. Each finish frees the folder and begins the
    // run that the next round finishes.
    for (let run = 0; run < 4; run++) await window.finish(window.runs[run]!);
    expect(window.ran).toEqual([['/in-a/1.pdf'], ['/in-b/1.pdf'], ['/in-a/2.pdf'], ['/in-c/1.pdf']]);
    expect(window.attempts).toEqual([]);
  });

  // The third row is no fact about folders. Its key only tells the test to have 'watch:way-back'
  // name another workflow, while the folder check finds nothing wrong.
  it.each([
    [{ source: { exists: false, supported: 0, unsupported: 0 } }, 'folder-missing'],
    [{ sameFolder: true }, 'results-in-watched-folder'],
    [{ wayBack: ['b'] }, 'results-come-back'],
  ])('end the watch when its folders are %j', async (folders: object, reason) => {
    const window = await TestWindow.open(oneWorkflow(), { 'folder:check-run': { ...FOLDERS_ARE_THERE, ...folders } });
    window.main.answer('watch:way-back', 'wayBack' in folders ? ['b'] : null);
    await window.arrive('a', '/in-a/1.pdf');
    expect(window.main.sent('watch:remove')).toEqual(['a']);
    // The workflow stays automatic but is switched off, and the cause is stored with it. The
    // stored word can differ from the reason of the attempt: 'folder-missing' here,
    // 'documents-folder-missing' there.
    expect(window.stored['savedWorkflows']).toMatchObject([
      { mode: 'auto', watchEnabled: false, watchStopped: reason },
    ]);
  });

  it('take the place of those that failed or waited under the same name', async () => {
    const window = await TestWindow.open(oneWorkflow());
    await window.arrive('a', '/in-a/1.pdf', '/in-a/2.pdf');
    await window.finish(window.runs[0]!, { '/in-a/1.pdf': 'damaged-file', '/in-a/2.pdf': 'damaged-file' });
    // The reason 'not-now' keeps this file waiting until the person decides, so the row is still
    // there when the same name arrives.
    attempts().record({ ...waitingFor('a', '/in-a/1.pdf'), reason: 'not-now' });
    await window.arrive('a', '/in-a/1.pdf');
    await window.finish(window.runs[1]!);
    const left = window.rows.map(({ succeeded, unfinishedFiles }) => [succeeded, unfinishedFiles?.fileNames]);
    // The new run has succeeded and stands first. The old one has lost 1.pdf from its unfinished
    // files and keeps 2.pdf, which nobody has run since. The waiting row is gone altogether.
    expect(left).toEqual([
      [1, undefined],
      [0, ['2.pdf']],
    ]);
  });

  it('are new no longer once somebody has run them by hand', async () => {
    const window = await TestWindow.open(oneWorkflow());
    await window.runByHand('a', ['/in-a/1.pdf']);
    // Tells the watcher that the file is taken. Otherwise it could report the file as new later,
    // and it would run twice.
    expect(window.main.sent('watch:take')).toEqual([{ id: 'a', files: ['/in-a/1.pdf'] }]);
  });

  // The automatic start has asked for the folders and gets no answer until the run by hand is
  // under way or over. It reads the files left in its row only after the checks, so 1.pdf is gone
  // by then and just 2.pdf remains.
  it.each(['is at work', 'has ended'])(
    'run once if somebody’s run of them %s when theirs could begin',
    async (then) => {
      const window = await TestWindow.open(oneWorkflow());
      // Gets the resolver once the request is made. Calling it releases the start that is being
      // held.
      let answer: (folders: typeof FOLDERS_ARE_THERE) => void = () => undefined;
      window.main.answer('folder:check-run', () => new Promise((resolve) => (answer = resolve)));
      await window.arrive('a', '/in-a/1.pdf', '/in-a/2.pdf');
      await window.runByHand('a', ['/in-a/1.pdf']);
      if (then === 'has ended') await window.finish(window.runs[0]!);
      // Set before the held answer is released, since a later attempt asks again and would
      // otherwise hang on a promise that nobody resolves.
      window.main.answer('folder:check-run', FOLDERS_ARE_THERE);
      answer(FOLDERS_ARE_THERE);
      await window.settle();
      // The workflow can't run twice at once, so 2.pdf waits here until the run by hand has ended.
      if (then === 'is at work') await window.finish(window.runs[0]!);
      expect([window.ran, window.attempts]).toEqual([[['/in-a/1.pdf'], ['/in-a/2.pdf']], []]);
    },
  );

  it('leave the watch of another folder alone that was picked meanwhile', async () => {
    const window = await TestWindow.open(oneWorkflow(), {
      'folder:check-run': () => {
        // Changes the workflow at the first look only and then returns the same object. A new
        // object at each look would make start() begin again every time.
        workflows().update(([first]) => [first?.sourceFolder ? first : workflow('a', { sourceFolder: '/in-new' })]);
        return { ...FOLDERS_ARE_THERE, source: { exists: false, supported: 0, unsupported: 0 } };
      },
    });
    await window.arrive('a', '/in-a/1.pdf');
    // The missing folder is the one that the file came from, which the row has kept. It says
    // nothing about the folder that is watched now, so only the attempt ends, not the watch.
    expect(window.attempts).toEqual([['didnt-run', 'documents-folder-missing', ['/in-a/1.pdf']]]);
    expect([window.main.sent('watch:remove'), workflows()()[0]?.watchEnabled]).toEqual([[], true]);
  });
});

describe('waiting files', () => {
  it('run together once the person is signed in, and once a run has ended', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'auth:status': SIGNED_OUT });
    await window.arrive('a', '/in-a/1.pdf');
    // 1.pdf arrives a second time while it waits. It is kept once, at its first place.
    await window.arrive('a', '/in-a/2.pdf', '/in-a/1.pdf');
    expect(window.attempts).toEqual([['waiting', 'signed-out', ['/in-a/1.pdf', '/in-a/2.pdf']]]);
    expect(attempts().waitingFileCount()).toBe(2);
    sign(SIGNED_IN);
    await window.settle();
    // These files start by the cause 'wait', so no message announces them.
    expect([window.attempts, window.toasts]).toEqual([[], []]);

    await window.arrive('a', '/in-a/3.pdf');
    await window.arrive('a', '/in-a/4.pdf');
    // The first run is still at work. Its workflow collects later arrivals in one row, and they go
    // together once it has ended.
    expect(window.attempts).toEqual([['waiting', 'run-in-progress', ['/in-a/3.pdf', '/in-a/4.pdf']]]);
    await window.finish(window.runs[0]!);
    expect([window.ran, window.attempts]).toEqual([
      [
        ['/in-a/1.pdf', '/in-a/2.pdf'],
        ['/in-a/3.pdf', '/in-a/4.pdf'],
      ],
      [],
    ]);
  });

  it('count as started when their run starts, however long they have waited', async () => {
    // Only the date is faked. Promises and timers go on as usual, or settle() could wait for ever.
    // The date also stands still, which makes the exact comparison of the start time below
    // possible.
    vi.useFakeTimers({ toFake: ['Date'] });
    const window = await TestWindow.open(oneWorkflow(), { 'auth:status': SIGNED_OUT });
    await window.arrive('a', '/in-a/1.pdf');
    vi.setSystemTime(Date.now() + DAY_MS);
    sign(SIGNED_IN);
    await window.settle();
    const startedAt = new Date().toISOString();
    expect(TestBed.inject(HistoryStore).runningAttempts()).toMatchObject([{ startedAt, attempt: { configId: 'a' } }]);
  });

  // Holds two rows of one workflow side by side: one that the person left for later and one that
  // only waits for its turn. Age may end the first but not the second.
  it('say what they wait for now, and give up after a day only when they were left for later', async () => {
    const window = await TestWindow.open(twoWorkflows());
    attempts().record({ ...waitingFor('a'), reason: 'not-now' });
    // Keeps the arrival from starting. Its first reason is therefore the busy workflow, and
    // signing out has to replace that reason with the current one.
    TestBed.inject(WorkflowRunService).reserveStart('a');
    await window.arrive('a', '/in-a/1.pdf');
    sign(SIGNED_OUT);
    // settleAll() takes the time as an argument, so no clock needs faking. Five seconds short of a
    // day nothing is given up yet; the call with the full day crosses the limit.
    await attempts().settleAll(Date.now() + DAY_MS - 5_000);
    expect(window.attempts).toEqual([
      ['waiting', 'signed-out', ['/in-a/1.pdf']],
      ['waiting', 'not-now', ['/in-a/old.pdf']],
    ]);
    await attempts().settleAll(Date.now() + DAY_MS);
    expect(window.attempts).toEqual([
      ['waiting', 'signed-out', ['/in-a/1.pdf']],
      ['didnt-run', 'not-now', ['/in-a/old.pdf']],
    ]);
    // The banner promises a run for these, and for no others.
    await window.arrive('b', '/in-b/1.pdf');
    expect(attempts().waitingFileCount()).toBe(2);
    // The count was 2, one file for each workflow, with the one left for later not included.
    // Switching b off takes its file out, since signing in would no longer start it.
    workflows().update(([a, b]) => [a!, { ...b!, watchEnabled: false }]);
    expect(attempts().waitingFileCount()).toBe(1);
  });

  it.each([1, 30])('run after %i days without a session', async (days) => {
    const stored = oneWorkflow();
    const first = await TestWindow.open(stored, { 'auth:status': SIGNED_OUT });
    await first.arrive('a', '/in-a/1.pdf');
    // The clock moves before the second window opens, so that its start already sees the old row.
    // Neither one day nor thirty may end a wait for the session.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + days * DAY_MS });
    const window = await TestWindow.open(stored, { 'auth:status': SIGNED_OUT });
    await attempts().settleAll();
    sign(SIGNED_IN);
    await window.settle();
    expect(window.ran).toEqual([['/in-a/1.pdf']]);
  });

  it('stay in History when their workflow has lost its steps, or never had them here', async () => {
    // The entry is there but has no document, so the starter refuses for unreadable steps, not for
    // a deleted workflow. The watch stays, as opening the workflow can bring the steps back.
    const withoutSteps = { ...workflow('a', { filePath: '/old/a.json' }), document: undefined };
    const window = await TestWindow.open({
      savedWorkflows: [withoutSteps],
      watchFolders: [watchOf('a')],
      runHistory: [],
    });
    await window.arrive('a', '/in-a/1.pdf');
    expect(window.attempts).toEqual([['didnt-run', 'needs-setup', ['/in-a/1.pdf']]]);
    expect([window.main.sent('watch:remove'), window.toasts]).toEqual([[], []]);
  });

  it('are saved once when something holds all of them', async () => {
    const window = await TestWindow.open(twoWorkflows(), { 'auth:status': SIGNED_OUT });
    await window.arrive('a', '/in-a/1.pdf');
    await window.arrive('b', '/in-b/1.pdf');
    const saves = () => window.main.sent('settings:set').length;
    const before = saves();
    // Still not signed in, but the reason now says 'offline', so the gate's answer changes for all
    // rows at once. Two rows change and one save follows; a save for each would write the history
    // as often as there are rows.
    sign({ ...SIGNED_OUT, reason: 'offline' });
    await window.settle();
    expect([saves() - before, window.attempts]).toEqual([
      1,
      [
        ['waiting', 'offline', ['/in-b/1.pdf']],
        ['waiting', 'offline', ['/in-a/1.pdf']],
      ],
    ]);
  });

  it('end as "didn’t run" when their workflow is deleted, or their start finds a lasting cause', async () => {
    const window = await TestWindow.open(twoWorkflows(), { 'auth:status': SIGNED_OUT });
    await window.arrive('a', '/in-a/1.pdf');
    await window.arrive('b', '/in-b/1.pdf');
    workflows().update((entries) => entries.filter(({ id }) => id !== 'b'));
    await window.settle();
    // b is gone and its file no longer counts. Its row is kept in the history with the line about
    // the deleted workflow.
    expect(attempts().waitingFileCount()).toBe(1);
    window.main.answer('folder:check-run', { ...FOLDERS_ARE_THERE, destExists: false });
    sign(SIGNED_IN);
    await window.settle();
    expect(window.rows.map(({ attempt }) => [attempt?.status, attempt?.reason, attempt?.blockerLine])).toEqual([
      ['didnt-run', 'needs-setup', 'This workflow no longer exists.'],
      ['didnt-run', 'results-folder-missing', undefined],
    ]);
    // A missing results folder ends the attempt but leaves the watch in place, unlike a missing
    // source folder.
    expect(window.main.sent('watch:remove')).toEqual([]);
  });

  it('stay where they are while their workflow is switched off or all are paused', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'auth:status': SIGNED_OUT });
    await window.arrive('a', '/in-a/1.pdf');
    window.main.push('watch:pause-changed', true);
    sign(SIGNED_IN);
    await window.settle();
    // Switched off before the pause ends, so there is no moment at which nothing holds the file.
    // That way the test shows that each of the two is enough by itself.
    workflows().set([workflow('a', { watchEnabled: false })]);
    await act('resume-all');
    await window.settle();
    expect([window.ran, window.attempts]).toEqual([[], [['waiting', 'switched-off', ['/in-a/1.pdf']]]]);
    workflows().set([workflow('a')]);
    await window.settle();
    expect(window.ran).toEqual([['/in-a/1.pdf']]);
  });

  // The file belongs to the old folder, while the workflow already names a new one. start() takes
  // both folders from the row and not from the workflow, so the file is looked for where it
  // arrived.
  it('that their folder was left with during a pause run from there once it ends', async () => {
    const window = await TestWindow.open(oneWorkflow());
    window.main.push('watch:pause-changed', true);
    workflows().set([workflow('a', { sourceFolder: '/in-new' })]);
    await window.arrive('a', '/in-a/1.pdf');
    expect([window.ran, window.attempts]).toEqual([[], [['waiting', 'switched-off', ['/in-a/1.pdf']]]]);
    await act('resume-all');
    await window.settle();
    expect(window.ran).toEqual([['/in-a/1.pdf']]);
  });

  it('run once when somebody runs them by hand before their workflow is automatic again', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'auth:status': SIGNED_OUT });
    await window.arrive('a', '/in-a/1.pdf', '/in-a/2.pdf');
    // Signing in removes the first obstacle, but a manual workflow starts nothing by itself. The
    // row stays and says 'switched-off'.
    workflows().set([workflow('a', { mode: 'manual', watchEnabled: false })]);
    sign(SIGNED_IN);
    await window.settle();
    await window.runByHand('a', ['/in-a/1.pdf']);
    expect(window.attempts).toEqual([['waiting', 'switched-off', ['/in-a/2.pdf']]]);
    workflows().set([workflow('a')]);
    await window.settle();
    // Automatic again, but the run by hand is still at work. The reason changes to that, and 2.pdf
    // starts when the run ends.
    expect(window.attempts).toEqual([['waiting', 'run-in-progress', ['/in-a/2.pdf']]]);
    await window.finish(window.runs[0]!);
    expect(window.ran).toEqual([['/in-a/1.pdf'], ['/in-a/2.pdf']]);
  });

  it('are looked at every five minutes, and again after an error', async () => {
    // Faked before the window opens, because the interval has to be created with the fake timers
    // for advanceTimersByTime() to reach it.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    const window = await TestWindow.open(oneWorkflow());
    // Only the first call throws; later calls go to the real method. The error stands for an
    // unexpected failure in the middle of a pass.
    const track = vi.spyOn(TestBed.inject(WorkflowRunService), 'reserveStart').mockImplementationOnce(() => {
      throw new Error('broken');
    });
    attempts().record({ ...waitingFor('a'), reason: 'offline' });
    await expect(attempts().settleAll()).rejects.toThrow('broken');
    // The row has survived the error unchanged. The next pass can take it up, and the interval has
    // to go on after a pass that failed.
    expect([track.mock.calls.length, window.attempts]).toEqual([1, [['waiting', 'offline', ['/in-a/old.pdf']]]]);
    vi.advanceTimersByTime(SWEEP_MS);
    await window.settle();
    expect(window.ran).toEqual([['/in-a/old.pdf']]);
  });

  it('run also when their turn comes while others are being started', async () => {
    const window = await TestWindow.open(twoWorkflows());
    // The first two arrivals start at once, as 0.pdf of a and 1.pdf of b. With two runs begun, the
    // other two are both called 2.pdf, and each waits behind the run of its own workflow.
    for (const id of ['a', 'b', 'a', 'b']) await window.arrive(id, `/in-${id}/${window.ran.length}.pdf`);
    let answer: (folders: typeof FOLDERS_ARE_THERE) => void = () => undefined;
    window.main.answer('folder:check-run', () => new Promise((resolve) => (answer = resolve)));
    // b's waiting file begins to start and hangs at the folder check. The end of a's run then
    // falls into that pass, and a's file must not be forgotten because a pass is already under
    // way.
    await window.finish(window.runs[1]!);
    window.main.answer('folder:check-run', FOLDERS_ARE_THERE);
    await window.finish(window.runs[0]!);
    answer(FOLDERS_ARE_THERE);
    await window.settle();
    expect(window.attempts).toEqual([]);
  });

  it('stay quick when there are 10,000 of them', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'auth:status': SIGNED_OUT });
    const many = files(10_000);
    // Measures processor time, not elapsed time, so a busy machine disturbs the result less.
    const start = process.cpuUsage();
    for (let from = 0; from < many.length; from += 500) {
      window.main.push('watch:triggered', arrived('a', ...many.slice(from, from + 500)));
    }
    sign(SIGNED_IN);
    await window.settle();
    const { user } = process.cpuUsage(start);
    expect(window.ran).toEqual([many]);
    // cpuUsage() counts microseconds, so dividing by 1,000 gives milliseconds, and the limit is
    // one second of work. The 10,000 files come in twenty packs of 500, so work that grows with
    // all the waiting files at each new one would show here.
    expect(user / 1000).toBeLessThan(1_000);
  });
});

describe('a run that lost the connection', () => {
  const cloud = (answered: boolean) => ({ success: answered, answered, error: null });

  it('runs once more on the files that the cloud never answered about, as soon as it is back', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'auth:verify-connection': cloud(false) });
    await window.arrive('a', ...files(4));
    // The first file is skipped and is the one that succeeds. finish() takes only the failures;
    // files that aren't named count as done.
    const [, lost, locked, alsoLost] = files(4) as [string, string, string, string];
    // One lost request alone doesn't make the window "offline".
    connectivity().reportUnreachable();
    await window.finish(window.runs[0]!, {
      [lost]: 'ostrel-failed',
      [locked]: 'password-protected',
      [alsoLost]: 'ostrel-timeout',
    });
    expect(window.attempts).toEqual([['waiting', 'offline', [lost, alsoLost]]]);
    // The count includes all three failures, but only the locked file is named. The two lost ones
    // have moved to the waiting row, which takenUp: 2 accounts for. A password doesn't come with
    // the connection, so running the locked file again would be of no use.
    const unfinishedFiles = { fileNames: [getFileName(locked)], count: 3 };
    expect(window.rows.at(-1)).toMatchObject({
      filesProcessed: 4,
      succeeded: 1,
      failed: 3,
      unfinishedFiles,
      takenUp: 2,
    });
    window.main.answer('auth:verify-connection', cloud(true));
    await act('try-again');
    await window.settle();
    expect([window.ran[1], window.attempts]).toEqual([[lost, alsoLost], []]);
  });

  it('is one also when the connection is back, and the clock set back, before it ends', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const window = await TestWindow.open(oneWorkflow(), { 'auth:verify-connection': cloud(false) });
    await window.arrive('a', ...files(2));
    // The outage now bears a time a day before the start of the run. Comparing the two times would
    // place it before the run, and the timeout would pass for an ordinary failure.
    vi.setSystemTime(Date.now() - DAY_MS);
    connectivity().reportUnreachable();
    await window.settle();
    connectivity().reportReachable();
    await window.settle();
    const [lost] = files(1) as [string];
    await window.finish(window.runs[0]!, { [lost]: 'ostrel-timeout' });
    expect(window.attempts).toEqual([['waiting', 'offline', [lost]]]);
  });

  it('leaves the rest of a data file that has changed since to somebody who can say which rows they are', async () => {
    const data = step('import-data', 'Import data', { dataSourcePath: '/rows.csv', namingTemplate: '{{Name}}' });
    const stored = { ...oneWorkflow(), savedWorkflows: [workflow('a', {}, [data, FLATTEN])] };
    const source = { exists: true, supported: 1, unsupported: 0 };
    const window = await TestWindow.open(stored, {
      'auth:verify-connection': cloud(false),
      'folder:check-run': { ...FOLDERS_ARE_THERE, source },
      'file:read-text': 'Name\nAda\nBob\n',
    });
    await window.arrive('a', '/in-a/form.pdf');
    connectivity().reportUnreachable();
    const about = { timestampUtc: '', message: '', dataFile: 'another' };
    // The run reports that it has read a data file with another checksum than the one the text
    // above gives. To the later attempt, the file has therefore changed.
    window.runs[0]?.events.next({ ...about, type: 'runLog' });
    // Two rows, one of them saved, so the row with index 1 is left, which is Bob in this text. In
    // a changed file index 1 may be somebody else, so the attempt is refused and keeps its row
    // numbers for the person.
    await window.finishRows(window.runs[0]!, 2, 1);
    window.main.answer('auth:verify-connection', cloud(true));
    await act('try-again');
    await window.settle();
    expect([window.ran.length, window.rows[0]?.attempt]).toMatchObject([
      1,
      {
        status: 'didnt-run',
        reason: 'needs-setup',
        dataRows: { rows: [1] },
        blockerLine: expect.stringMatching(/^rows.csv has changed/),
      },
    ]);
  });

  it('goes on with the rows of a data file that have no result yet', async () => {
    // This workflow has no step that names a data file, so the starter reads none and compares no
    // checksum. Only the handling of the rows is under test.
    const window = await TestWindow.open(oneWorkflow(), { 'auth:verify-connection': cloud(false) });
    await window.arrive('a', '/in-a/form.pdf');
    // Each pair holds the rows that this run saves and the indexes left after it. Of the five rows
    // 0 to 4 the first run saves two and leaves 2, 3 and 4; the second saves one more and leaves 3
    // and 4.
    for (const [saved, left] of [
      [2, [2, 3, 4]],
      [1, [3, 4]],
    ] as const) {
      connectivity().reportUnreachable();
      await window.finishRows(window.runs.at(-1)!, 5, saved);
      expect(window.attempts).toEqual([['waiting', 'offline', ['/in-a/form.pdf']]]);
      window.main.answer('auth:verify-connection', cloud(true));
      await act('try-again');
      await window.settle();
      expect(window.runs.at(-1)?.request).toMatchObject({ sourceFiles: ['/in-a/form.pdf'], dataRows: left });
      window.main.answer('auth:verify-connection', cloud(false));
    }
    await window.finishRows(window.runs.at(-1)!, 5, 2);
    const left = window.rows.map(({ succeeded, unfinishedFiles, takenUp }) => [
      succeeded,
      unfinishedFiles?.fileNames,
      takenUp,
    ]);
    // Newest first. The saved rows add up to five without overlap: 2 + 1 + 2. The earlier runs
    // name no unfinished file, since their rest has passed to the next run: three rows the first
    // time, two the second.
    expect(left).toEqual([
      [2, undefined, undefined],
      [1, [], 2],
      [2, [], 3],
    ]);

    // What arrives meanwhile needs all rows.
    await window.arrive('a', '/in-a/form.pdf');
    goOffline();
    await window.finishRows(window.runs.at(-1)!, 5, 1);
    await window.arrive('a', '/in-a/other.pdf');
    // The new file doesn't join the waiting row, because that row is limited to certain data rows.
    // Put together, other.pdf would be filled in for those rows only.
    expect(window.attempts).toEqual([
      ['waiting', 'offline', ['/in-a/other.pdf']],
      ['waiting', 'offline', ['/in-a/form.pdf']],
    ]);
  });

  it('is told of as it was, and leaves the documents that run again to their new run', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'auth:verify-connection': cloud(false) });
    // Makes the failures of a run: all files from the given index on. With 2 the last two are
    // lost, with 0 all four.
    const lost = (from: number) =>
      Object.fromEntries(
        files(4)
          .slice(from)
          .map((file) => [file, 'ostrel-failed'] as const),
      );
    for (const from of [2, 0]) {
      await window.arrive('a', ...files(4));
      connectivity().reportUnreachable();
      await window.finish(window.runs.at(-1)!, lost(from));
      window.main.answer('auth:verify-connection', cloud(true));
      await act('try-again');
      await window.settle();
      await window.finish(window.runs.at(-1)!);
      window.main.answer('auth:verify-connection', cloud(false));
    }
    const rows = window.rows.map(({ filesProcessed, failed, takenUp = 0 }) => [filesProcessed, failed, takenUp]);
    // reverse() turns the array itself, so from here on rows runs from the oldest to the newest,
    // as the notices do. The first pair of runs is 4 files with 2 lost, then those 2; the second
    // is 4 files with all lost, then all 4.
    expect(rows.reverse()).toEqual([
      [4, 2, 2],
      [2, 0, 0],
      [4, 4, 4],
      [4, 0, 0],
    ]);
    const notices = window.main.sent('notification:run-finished') as { runId: string; total: number; failed: number }[];
    // A notice gives the numbers of its own run. The files that were taken up still count as
    // failed there and aren't subtracted afterwards.
    expect(notices.map(({ total, failed }) => [total, failed])).toEqual(rows.map((row) => row.slice(0, 2)));
    expect(notices.map(({ runId }) => runId)).toEqual(window.rows.map(({ id }) => id).reverse());
  });

  it('keeps the merged document and what failed for good, though all others run again with the lost one', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'auth:verify-connection': cloud(false) });
    await window.arrive('a', ...files(6));
    const [lost, locked, ...merged] = files(6) as [string, string, ...string[]];
    connectivity().reportUnreachable();
    await window.finishMerge(window.runs[0]!, { [lost]: 'ostrel-timeout', [locked]: 'password-protected' });
    // The merged document lacks the lost file, so that file alone would be of no use. All the
    // inputs that went into the document run again with it; the locked one stays out.
    expect(window.attempts).toEqual([['waiting', 'offline', [lost, ...merged]]]);
    // Running it again makes the whole document.
    const others = [...merged, lost].map(getFileName);
    // The count is 2, the lost and the locked file. Only the lost one is taken up: the four merged
    // files had succeeded and run again merely to complete the document.
    const unfinishedFiles = { fileNames: [getFileName(locked)], count: 2, merged: others };
    expect(window.rows.at(-1)).toMatchObject({
      filesProcessed: 6,
      succeeded: 4,
      failed: 2,
      unfinishedFiles,
      takenUp: 1,
    });
  });

  // Each outage is confirmed by an answer that the cloud can't be reached, and each earns one more
  // run, even when the previous run had failed the same way.
  it('runs once more after each outage, also after one that outlasts the next run', async () => {
    const window = await TestWindow.open(twoWorkflows());
    await window.arrive('a', '/in-a/1.pdf');
    await window.arrive('b', '/in-b/1.pdf');
    for (const outage of [1, 2, 3]) {
      window.main.answer('auth:verify-connection', cloud(false));
      connectivity().reportUnreachable();
      await Promise.all(
        window.runs.slice(-2).map((run) => window.finish(run, { [run.request.sourceFiles[0]!]: 'ostrel-failed' })),
      );
      // Checked before the connection returns: two runs per outage so far, and both files wait.
      // Three outages make 2 + 3 × 2 = 8 runs in the end.
      expect([window.ran.length, window.attempts.length]).toEqual([2 * outage, 2]);
      window.main.answer('auth:verify-connection', cloud(true));
      await act('try-again');
      await window.settle();
    }
    expect([window.ran.length, window.attempts]).toEqual([8, []]);
  });

  // Here the second run starts without anybody's help, as the cloud answers. When that run loses
  // its document too, the cause isn't an outage that has passed, and a third try could go on for
  // ever.
  it('runs no third time when nothing came of the second', async () => {
    const window = await TestWindow.open(oneWorkflow());
    await window.arrive('a', '/in-a/1.pdf');
    for (const run of [0, 1]) {
      connectivity().reportUnreachable();
      await window.finish(window.runs[run]!, { '/in-a/1.pdf': 'ostrel-failed' });
    }
    expect([window.ran.length, window.attempts]).toEqual([2, []]);
    expect(window.rows[0]?.unfinishedFiles?.fileNames).toEqual(['1.pdf']);
  });

  it('runs no third time either when a firewall blocks its documents, and nothing else', async () => {
    const window = await TestWindow.open(oneWorkflow());
    await window.arrive('a', ...files(2));
    const blocked = Object.fromEntries(files(2).map((file) => [file, 'no-connection'] as const));
    // The bound is read again in each round, so the loop follows the runs that begin meanwhile.
    // The 5 only ends the test if the files kept starting again.
    for (let run = 0; run < Math.min(5, window.runs.length); run++) {
      goOffline();
      await window.finish(window.runs[run]!, blocked);
      await act('try-again');
      await window.settle();
    }
    expect([window.ran.length, window.attempts]).toEqual([2, []]);
  });

  it('waits for the answer of a cloud that is being asked already', async () => {
    const window = await TestWindow.open(oneWorkflow(), {
      'auth:verify-connection': () => new Promise(() => undefined),
    });
    await window.arrive('a', '/in-a/1.pdf');
    // Starts a check of the connection that gets no answer here. Whether the lost file may run
    // again depends on it, so no second run may begin before.
    connectivity().reportSilence();
    await window.settle();
    await window.finish(window.runs[0]!, { '/in-a/1.pdf': 'ostrel-timeout' });
    expect(window.ran).toHaveLength(1);
  });

  it('leaves alone what somebody has run again before the cloud answered', async () => {
    const window = await TestWindow.open(oneWorkflow());
    await window.arrive('a', ...files(3));
    const [, first, second] = files(3) as [string, string, string];
    let answer: (result: ReturnType<typeof cloud>) => void = () => undefined;
    window.main.answer('auth:verify-connection', () => new Promise((resolve) => (answer = resolve)));
    connectivity().reportUnreachable();
    await window.finish(window.runs[0]!, { [first]: 'ostrel-failed', [second]: 'ostrel-failed' });
    // The first lost file is run by hand while the answer is still open. When the cloud answers,
    // only the second one is left, and it starts after the run by hand has ended.
    await window.runByHand('a', [first]);
    answer(cloud(true));
    await window.settle();
    await window.finish(window.runs[1]!);
    expect(window.ran.slice(1)).toEqual([[first], [second]]);
  });

  it('merges nothing a second time that somebody has merged again before the cloud answered', async () => {
    const window = await TestWindow.open(oneWorkflow());
    await window.arrive('a', ...files(4));
    const [lost, locked, ...merged] = files(4) as [string, string, ...string[]];
    let answer: (result: ReturnType<typeof cloud>) => void = () => undefined;
    window.main.answer('auth:verify-connection', () => new Promise((resolve) => (answer = resolve)));
    connectivity().reportUnreachable();
    await window.finishMerge(window.runs[0]!, { [lost]: 'ostrel-timeout', [locked]: 'password-protected' });
    // This merge holds the lost file and all the inputs of the incomplete document, so nothing
    // remains to be made up for. A later automatic merge would only produce the same document
    // again.
    await window.runByHand('a', [lost, ...merged]);
    answer(cloud(true));
    await window.settle();
    await window.finish(window.runs[1]!);
    expect([window.ran.length, window.attempts]).toEqual([2, []]);
  });

  it('is over when the person has stopped it', async () => {
    const window = await TestWindow.open(oneWorkflow());
    await window.arrive('a', '/in-a/1.pdf');
    // The connection is lost and the file fails as in an outage, so only the cancellation keeps it
    // from waiting for another run.
    goOffline();
    await window.finish(window.runs[0]!, { '/in-a/1.pdf': 'ostrel-failed' }, { cancelled: true });
    expect(window.attempts).toEqual([]);
  });
});

/**
 * Declared below tests that use it, which works because their bodies run only once the whole
 * module has been evaluated. A table of it.each couldn't use it further up. The reason is left to
 * the caller.
 */
const waitingFor = (id: string, ...names: string[]) => ({
  workflowId: id,
  workflowName: `Flow ${id}`,
  files: names.length > 0 ? names : [`/in-${id}/old.pdf`],
  sourceFolder: `/in-${id}`,
  destFolder: `/out-${id}`,
});

describe('files that arrived while the application was closed', () => {
  const catchUpOf = (window: TestWindow) => window.main.sent('watch:catch-up').length;

  it('are asked for once, when somebody is signed in', async () => {
    // Twenty files for a are still few enough to run unasked; tests further down show that 21 are
    // not. The entry of b without files must not lead to a run.
    const window = await TestWindow.open(twoWorkflows(), {
      'auth:status': SIGNED_OUT,
      'watch:catch-up': [arrived('a', ...files(20)), arrived('b'), arrived('b', '/in-b/1.pdf')],
    });
    expect(catchUpOf(window)).toBe(0);
    // The second sign-in in the same window must not ask again, or the files would be reported
    // twice.
    for (const status of [SIGNED_IN, SIGNED_OUT, SIGNED_IN]) {
      sign(status);
      await window.settle();
    }
    expect([catchUpOf(window), window.ran]).toEqual([1, [files(20), ['/in-b/1.pdf']]]);
  });

  it('wait for the person when there are many, whatever else runs meanwhile', async () => {
    const window = await TestWindow.open(oneWorkflow(), { 'watch:catch-up': [arrived('a', ...files(300))] });
    const banner = () => TestBed.inject(TopBannerService).banner()?.view.title;
    const offer = '300 new files arrived in in-a while Ostrel Workflows was closed.';
    await attempts().settleAll();
    expect([window.ran, banner()]).toEqual([[], offer]);

    await window.arrive('a', '/in-a/new.pdf');
    // The run of new.pdf is still at work, so the 300 can't start yet. The offer has to outlast
    // both this attempt and the end of that run, or the person would have no way to start them.
    await act('run-them');
    await window.finish(window.runs[0]!);
    expect(banner()).toBe(offer);
    await act('run-them');
    expect([window.ran[1], banner(), window.attempts]).toEqual([files(300), undefined, []]);
  });

  it('wait as well when their drive was asleep and shows them late', async () => {
    const window = await TestWindow.open(oneWorkflow());
    // areMissed gives the event the same treatment as files found at the start: 21 are too many to
    // run unasked. Without the mark, files run however many come.
    window.main.push('watch:triggered', { ...arrived('a', ...files(21)), areMissed: true });
    await window.settle();
    expect([window.ran, window.attempts]).toEqual([[], [['waiting', 'not-now', files(21)]]]);
  });

  it('wait with all that a backup of the settings calls unfinished: it may have run since', async () => {
    // A row that was at work when the backup was made. The backup can't show how that run ended,
    // so it counts neither as cut off nor as done.
    const cutOff = (id: string, file: string, trigger: RunHistoryEntry['trigger']) => ({
      ...attemptEntry({ ...waitingFor(id, file), reason: 'run-in-progress' }, 'running'),
      trigger,
    });
    const waiting = attemptEntry({ ...waitingFor('b', '/in-b/offline.pdf'), reason: 'offline' }, 'waiting');
    const runHistory = [
      cutOff('a', '/in-a/at work.pdf', 'watch'),
      waiting,
      cutOff('b', '/in-b/run by hand.pdf', 'toolbar'),
    ];
    const window = await TestWindow.open(
      { ...twoWorkflows(), runHistory, mayBeOutdated: true },
      { 'watch:catch-up': [{ ...arrived('a', '/in-a/1.pdf'), mayHaveRun: true }] },
    );
    // The old reasons give way to 'may-have-run', also for the run that was started by hand. The
    // file that the catch-up marks with mayHaveRun joins the row of a, so one decision covers
    // both.
    expect([window.ran, window.attempts]).toEqual([
      [],
      [
        ['waiting', 'may-have-run', ['/in-a/at work.pdf', '/in-a/1.pdf']],
        ['waiting', 'may-have-run', ['/in-b/offline.pdf']],
        ['waiting', 'may-have-run', ['/in-b/run by hand.pdf']],
      ],
    ]);
    await window.arrive('b', '/in-b/new.pdf');
    await act('run-them');
    // The doubt concerns only the files from the backup. new.pdf runs at once, and the rows of b
    // stay back while b is at work on it.
    expect(window.ran).toEqual([['/in-b/new.pdf'], ['/in-a/at work.pdf', '/in-a/1.pdf']]);
  });

  it('stay in History after "Not now", until a run by hand has done them', async () => {
    const window = await TestWindow.open(twoWorkflows(), {
      'watch:catch-up': [arrived('a', ...files(21)), arrived('b', ...files(21))],
    });
    await act('not-now');
    expect([TestBed.inject(TopBannerService).banner(), window.attempts.length]).toEqual([undefined, 2]);
    const runs = TestBed.inject(WorkflowRunService);
    // Reserves before starting, in the same order as the starter. The run is begun directly on the
    // service, because it covers the 21 waiting files and one more.
    runs.reserveStart('a');
    runs.start({
      ...waitingFor('a'),
      steps: [],
      sourceFiles: [...files(21), '/in-a/other.pdf'],
      baseUrl: '',
      creditsEstimate: 0,
      startedAt: new Date().toISOString(),
      trigger: 'toolbar',
    });
    await window.finish(window.runs[0]!);
    // All files of a's waiting row are done, so the row has gone and the run by hand stands in its
    // place. The row of b is untouched.
    expect(window.rows.map(({ workflowId, trigger }) => [workflowId, trigger])).toEqual([
      ['a', 'toolbar'],
      ['b', 'watch'],
    ]);
  });

  it('don’t wait for each other, nor for a request that failed', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const window = await TestWindow.open(twoWorkflows(), { 'watch:catch-up': new Error('no answer') });
    // The request at the opening has failed. It doesn't count as the one request of this window,
    // so the next sign-in asks again and gets this answer.
    window.main.answer('watch:catch-up', [arrived('a', '/in-a/1.pdf'), arrived('b', '/in-b/1.pdf')]);
    // The check for a never ends, like that of a drive that doesn't respond. The start of b must
    // not queue behind it.
    window.main.answer('folder:check-run', ({ sourceFolder }) =>
      sourceFolder === '/in-a' ? new Promise(() => undefined) : FOLDERS_ARE_THERE,
    );
    sign(SIGNED_OUT);
    await window.settle();
    sign(SIGNED_IN);
    await window.settle();
    expect(window.ran).toEqual([['/in-b/1.pdf']]);
  });
});

describe('a run that was cut off', () => {
  it.each([0, 2 * DAY_MS])('is made up for at the next start, also %i ms later', async (laterMs) => {
    const stored = oneWorkflow();
    const first = await TestWindow.open(stored, { 'auth:status': SIGNED_OUT });
    await first.arrive('a', '/in-a/1.pdf');
    sign(SIGNED_IN);
    await first.settle();
    await first.arrive('a', '/in-a/2.pdf');
    expect([first.ran, first.attempts]).toEqual([[['/in-a/1.pdf']], [['waiting', 'run-in-progress', ['/in-a/2.pdf']]]]);

    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + laterMs });
    // The watcher had no time to note the second file.
    const second = await TestWindow.open(stored, { 'watch:catch-up': [arrived('a', '/in-a/2.pdf', '/in-a/3.pdf')] });
    for (const run of second.runs) await second.finish(run);
    // Each file occurs once, 2.pdf as well, although it came from two sources. The third opening
    // then proves that the files which were made up for leave nothing behind.
    expect(second.ran.flat().sort()).toEqual(['/in-a/1.pdf', '/in-a/2.pdf', '/in-a/3.pdf']);

    const third = await TestWindow.open(stored);
    expect(third.ran).toEqual([]);
  });

  it('is made up for as soon as the history can be read', async () => {
    const stored: Record<string, unknown> = oneWorkflow();
    const first = await TestWindow.open(stored);
    await first.arrive('a', '/in-a/1.pdf');
    const second = await TestWindow.open(stored, {
      'settings:get': (key) => {
        // Only the history fails; the workflows and settings load, so new files can run meanwhile.
        if (key === 'runHistory') throw new Error('EIO');
        return key ? stored[key] : stored;
      },
    });
    second.main.answer('settings:get', (key) => (key ? stored[key] : stored));
    await second.arrive('a', '/in-a/2.pdf');
    await second.finish(second.runs[0]!);
    // That 1.pdf still runs shows that noting the second file hasn't replaced the stored history
    // while it couldn't be read.
    expect(second.ran).toEqual([['/in-a/2.pdf'], ['/in-a/1.pdf']]);
  });

  // Each end leads to another opening on the same stored data. A file whose run has crashed twice
  // in a row may be what brings the application down, so it isn't tried again. In the second case
  // a quit lies between the crashes, and the last window runs the file once more.
  it.each([
    ['given up after two crashes', ['crash', 'crash'], [], [['didnt-run', 'needs-setup', ['/in-a/1.pdf']]]],
    ['not held responsible for a quit', ['crash', 'quit', 'crash'], [['/in-a/1.pdf']], []],
  ])('is %s', async (_, ends, ran, attempts) => {
    const stored: Record<string, unknown[]> = oneWorkflow();
    let window = await TestWindow.open(stored);
    await window.arrive('a', '/in-a/1.pdf');
    for (const end of ends) {
      // Marks the stored rows with the function that the host itself has for a quit. A crash
      // leaves them as they are, which is the only difference between the two ends.
      if (end === 'quit') stored['runHistory'] = [...markCutOffByQuit(stored['runHistory'] ?? [])];
      window = await TestWindow.open(stored);
    }
    expect([window.ran, window.attempts]).toEqual([ran, attempts]);
  });
});

describe('at the start', () => {
  it('watches that lead nowhere go, and workflows show which of them are watching', async () => {
    // What the stored workflow says and what its watch does disagree on purpose. a counts as off
    // but has a watch, off counts as on but its watch is disabled, and gone has a watch without a
    // workflow. The folders of endless differ only in upper and lower case and count as one.
    const window = await TestWindow.open({
      savedWorkflows: [
        workflow('a', { watchEnabled: false }),
        workflow('off'),
        workflow('endless'),
        workflow('manual', { mode: 'manual', watchEnabled: false }),
      ],
      watchFolders: [
        watchOf('a'),
        watchOf('gone'),
        watchOf('off', { enabled: false }),
        watchOf('endless', { watchPath: '/In', destPath: '/in' }),
      ],
    });
    expect(window.main.sent('watch:remove')).toEqual(['gone', 'off', 'endless']);
    // The watch decides, not the stored mark: a is shown as watching, off and endless no longer
    // are. The mode stays automatic, so they can be switched on again.
    expect(workflows()().map(({ id, mode, watchEnabled }) => [id, mode, watchEnabled])).toEqual([
      ['a', 'auto', true],
      ['off', 'auto', false],
      ['endless', 'auto', false],
      ['manual', 'manual', false],
    ]);
    // An event of the removed watch can still come in. It makes a message and no row, and the
    // removal is asked for again.
    await window.arrive('gone', '/in-gone/1.pdf');
    expect([window.toasts, window.rows]).toEqual([
      ['Stopped watching a folder because its workflow "Old name" no longer exists.'],
      [],
    ]);
    expect(window.main.sent('watch:remove').at(-1)).toBe('gone');
  });

  it('the last of two workflows that feed each other stops, as earlier versions let them', async () => {
    // Only b is told that its results come back. Stopping one of the two breaks the circle, so a
    // goes on watching.
    const window = await TestWindow.open(twoWorkflows(), {
      'watch:way-back': ({ id }) => (id === 'b' ? ['Flow a'] : null),
    });
    expect(workflows()().map(({ watchEnabled, watchStopped }) => [watchEnabled, watchStopped])).toEqual([
      [true, undefined],
      [false, 'results-come-back'],
    ]);
    expect(window.main.sent('watch:remove')).toEqual(['b']);
  });

  // The second column is the key of the failing request. Undefined stands for the request without
  // a key, which reads all settings at once.
  it.each([
    ['workflows', 'savedWorkflows'],
    ['settings', undefined],
  ])('nothing goes because the %s could not be read', async (_, unread) => {
    const stored: Record<string, unknown> = oneWorkflow();
    const window = await TestWindow.open(stored, {
      'settings:get': (key) => {
        if (key === unread) throw new Error('EIO');
        return key ? stored[key] : stored;
      },
    });
    await window.arrive('a', '/in-a/1.pdf');
    await attempts().settleAll();
    // An unread list of workflows looks like an empty one. Taken at its word, it would end every
    // watch and every waiting file as orphaned, so the file just waits until the data can be read.
    expect([window.main.sent('watch:remove'), window.ran, window.attempts]).toEqual([
      [],
      [],
      [['waiting', 'run-in-progress', ['/in-a/1.pdf']]],
    ]);
    window.main.answer('settings:get', (key) => (key ? stored[key] : stored));
    await TestBed.inject(WorkflowManagerService).loadIndex();
    await attempts().settleAll();
    expect([window.ran, window.attempts]).toEqual([[['/in-a/1.pdf']], []]);
  });
});
