/*
 * Tests the run history through its public store, against a fake main process that answers reads
 * of the settings and records what is sent. Each test sets the stored answer if it needs one,
 * loads or changes the history, then compares what the store shows with the lists that were
 * written. Rows come from two builders, one for finished runs and one for runs with an attempt.
 * The visible entries leave out running attempts, so several tests check these apart or see only
 * their effect on other rows.
 */
import { TestBed } from '@angular/core/testing';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunAttempt, RunHistoryEntry } from '@orvend/core-utils';
import { HISTORY_SAVE_FAILED } from '@orvend/core-utils';
import { WORKFLOW_STORAGE, WorkflowManagerService } from '@orvend/shared-utils';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { HistoryStore } from './history-store';

const run = (id: string, more: Partial<RunHistoryEntry> = {}): RunHistoryEntry => ({
  id,
  workflowId: 'w',
  workflowName: 'Invoices',
  startedAt: '2026-11-17T10:00:00.000Z',
  completedAt: '2026-11-17T10:00:00.000Z',
  durationMs: 0,
  sourceFolder: '/in',
  destFolder: '/out',
  filesProcessed: 0,
  succeeded: 0,
  failed: 0,
  creditsEstimate: 0,
  logPath: '',
  ...more,
});

/**
 * With no files and the status 'running', this also builds the hidden row that beginRun expects.
 */
const waiting = (id: string, files: string[], more: Partial<RunAttempt> = {}, workflowId = 'w'): RunHistoryEntry => {
  // The id goes into waitingSince so that a test can tell which row survived when two were folded
  // into one. Overrides come last, so waitingCount can differ from the number of listed files.
  const attempt: RunAttempt = {
    status: 'waiting',
    reason: 'signed-out',
    waitingFiles: files,
    waitingCount: files.length,
    waitingSince: `since ${id}`,
    sourceFolder: '/in',
    destFolder: '/out',
    ...more,
  };
  // Taken from the attempt and not from the files, so that an overridden waitingCount keeps both
  // numbers equal, as the store does when it changes an attempt.
  return run(id, { workflowId, filesProcessed: attempt.waitingCount, attempt });
};

describe('HistoryStore', () => {
  let main: MainProcess;
  let store: HistoryStore;

  beforeEach(() => {
    main = new MainProcess({ 'settings:get': [] });
    TestBed.configureTestingModule({ providers: [{ provide: WORKFLOW_STORAGE, useValue: {} }] });
    store = TestBed.inject(HistoryStore);
  });

  // Without an argument this reads the visible entries, so a running row is missing from the
  // result even though it is stored.
  const ids = (runs: readonly { readonly id: string }[] = store.entries()) => runs.map(({ id }) => id);
  /** The ids in each list that was stored. */
  const written = () =>
    main.sent('settings:set').map((sent) => ids((sent as { runHistory: RunHistoryEntry[] }).runHistory));
  const toasts = () =>
    TestBed.inject(NotificationStore)
      .notifications()
      .map(({ message }) => message);

  // The current name is only laid over the rows for display. After 'b' is deleted, 'a' is written
  // with 'Invoices' and not 'Invoices 2026', and the run whose workflow is gone shows its stored
  // name.
  it('calls every run by the name that its workflow has now, and stores the one that it had', async () => {
    main.answer('settings:get', [run('a'), waiting('b', ['/in/x.pdf']), run('c', { workflowId: 'gone' })]);
    await store.loadHistory();
    const entry = { id: 'w', name: 'Invoices 2026', stepCount: 1, lastSavedAt: '' };
    TestBed.inject(WorkflowManagerService).savedWorkflows.set([entry]);
    const names = (runs: readonly RunHistoryEntry[]) => runs.map(({ workflowName }) => workflowName);
    expect(names(store.entries())).toEqual(['Invoices 2026', 'Invoices 2026', 'Invoices']);
    expect(names(store.waitingAttempts())).toEqual(['Invoices 2026']);
    store.deleteRun('b');
    expect(main.sent('settings:set')).toMatchObject([{ runHistory: [{ workflowName: 'Invoices' }, { id: 'c' }] }]);
  });

  describe('with the stored runs', () => {
    // Unknown fields and unknown values such as 'sunspots' have to survive a load, and loading
    // alone must write nothing back.
    it('shows them as they are, whatever else a later version keeps in them', async () => {
      const fileResult = { fileIndex: 0, fileName: 'a', outcome: 'postponed', outputPaths: [], checksum: 7 };
      const stored = [
        run('b', { fileResults: [fileResult], mood: 'sunny' } as object),
        waiting('a', ['/in/a'], { reason: 'sunspots', since: 'later' } as object),
      ];
      main.answer('settings:get', stored);
      const loading = store.loadHistory();
      expect(store.isLoading()).toBe(true);
      await loading;
      expect([store.entries(), store.isLoading(), main.sent('settings:get')]).toEqual([stored, false, ['runHistory']]);
      expect([ids(store.waitingAttempts()), main.sent('settings:set')]).toEqual([['a'], []]);
    });

    // Entries that are no runs at all are dropped, while a damaged run loses only its bad fields.
    // A count below the number of listed names is raised, here from 0 to 1. The waiting row drops
    // the 7 from its files but keeps its count of 3.
    it('loses only what can’t be read', async () => {
      const damaged = { ...run('a', { outputCount: 3 }), workflowName: 7, fileResults: [{}], outputPaths: 'x' };
      main.answer('settings:get', [
        null,
        'x',
        {},
        damaged,
        run('b', { unfinishedFiles: { fileNames: ['b'], count: 0 } }),
        waiting('c', ['/in/c', 7, '/in/d'] as string[], { configId: null } as object),
      ]);
      await store.loadHistory();
      expect(store.entries()).toEqual([
        run('a', { workflowName: '', outputCount: 3 }),
        run('b', { unfinishedFiles: { fileNames: ['b'], count: 1 } }),
        { ...waiting('c', ['/in/c', '/in/d'], { waitingCount: 3 }), filesProcessed: 3 },
      ]);
    });

    it('has a long history at once', async () => {
      const failure = {
        stepIndex: 1,
        stepName: 'OCR',
        kind: 'cloud_api',
        reasonId: 'ostrel-failed',
        error: 'x'.repeat(300),
      } as const;
      const fileResults = Array.from({ length: 100 }, (_, fileIndex) => ({
        fileIndex,
        fileName: `document ${fileIndex}.pdf`,
        outcome: 'failed' as const,
        outputPaths: ['/out/1.pdf', '/out/2.pdf'],
        failure,
      }));
      main.answer(
        'settings:get',
        Array.from({ length: 200 }, (_, id) => run(`${id}`, { fileResults })),
      );
      // CPU time is measured in microseconds, so the limit is 100 ms for 200 runs with 100 file
      // results each. Unlike elapsed time, it leaves out time spent waiting.
      const start = process.cpuUsage();
      await store.loadHistory();
      const { user } = process.cpuUsage(start);
      expect([store.totalRuns(), user < 100_000]).toEqual([200, true]);
    });
  });

  describe('before the stored runs are there', () => {
    const stored = Array.from({ length: 200 }, (_, id) => run(`${id}`));
    const gone = new Error('no answer');

    // The first read stays open while any later one fails, so the load has to start before the
    // answer is replaced. The new run is kept in memory with a failure message, and is written
    // only once the first read has answered. The written list stops at 200 runs, the new one and
    // 199 stored ones, though 201 are in memory.
    it('keeps a run that ends during the load, and stores nothing before', async () => {
      let answer: (runs: object[]) => void = () => undefined;
      main.answer('settings:get', () => new Promise((resolve) => (answer = resolve)));
      const loading = store.loadHistory();
      main.answer('settings:get', gone);
      store.recordRun(run('new'));
      store.setLogPath('new', '/logs/new');
      await vi.waitFor(() => expect(toasts()).toEqual([HISTORY_SAVE_FAILED]));
      expect([ids(), written()]).toEqual([['new'], []]);
      answer(stored);
      await loading;
      expect(written()).toEqual([['new', ...ids(stored.slice(0, 199))]]);
      expect([store.entries()[0]?.logPath, store.totalRuns()]).toEqual(['/logs/new', 201]);
    });

    // A failed load shows no message. The next change reads again and is applied to what it finds:
    // the new attempt joins the stored row 'old', which keeps its id and waitingSince, and '/in/a'
    // is listed once.
    it('reads again after a failed load, and folds, changes and clears what it finds', async () => {
      main.answer('settings:get', gone);
      await store.loadHistory();
      expect([store.isLoading(), toasts()]).toEqual([false, []]);
      main.answer('settings:get', [waiting('old', ['/in/a']), ...stored]);
      store.upsertAttempt(waiting('new', ['/in/a', '/in/b']));
      await vi.waitFor(() => expect(written()).toEqual([['old', ...ids(stored.slice(0, 199))]]));
      expect(store.entries()[0]?.attempt).toMatchObject({
        waitingFiles: ['/in/a', '/in/b'],
        waitingSince: 'since old',
      });
    });

    // No load is started here, so the changes themselves cause the read. The clearing has to cover
    // the stored runs that arrive after it, and the one list written holds just the later run.
    it('doesn’t bring back what was cleared', async () => {
      main.answer('settings:get', stored);
      store.recordRun(run('cleared'));
      store.clearHistory();
      store.recordRun(run('new'));
      await vi.waitFor(() => expect(written()).toEqual([['new']]));
    });
  });

  describe('stores every change', () => {
    beforeEach(() => store.loadHistory());

    // Entries follow the order of recording, newest first, while recentRuns puts 'b' ahead because
    // 'a' started a day earlier. The three calls for 'gone' must write nothing, which is why only
    // five lists were stored.
    it('to a run, and does nothing for one that has gone', () => {
      const early = run('a', { startedAt: '2026-11-16T10:00:00.000Z', failed: 1 });
      store.recordRun(run('b'));
      store.recordRun(early);
      store.setLogPath('b', '/logs/b');
      store.setLogPath('gone', '/logs/gone');
      store.replaceEntry(run('gone'));
      store.settleAttempt('gone');
      expect([ids(), ids(store.recentRuns()), ids(store.failedRuns())]).toEqual([['a', 'b'], ['b', 'a'], ['a']]);
      expect(store.entries()).toEqual([early, run('b', { logPath: '/logs/b' })]);
      store.deleteRun('a');
      store.clearHistory();
      expect(written()).toEqual([['b'], ['a', 'b'], ['a', 'b'], ['b'], []]);
    });

    // Only '2.pdf' is both unfinished and taken by the new run, so it moves to merged and takenUp
    // becomes 1, while count stays at 2. The run from '/other' is untouched, since a bare file
    // name says nothing across folders. The second call names two files but raises takenUp by one,
    // as '0.pdf' was already merged.
    it('and leaves documents that run again to that run, whatever else the row says', () => {
      const unfinishedFiles = { fileNames: ['2.pdf', '3.pdf'], count: 2, merged: ['0.pdf'] };
      const partial = { filesProcessed: 4, succeeded: 2, failed: 2, unfinishedFiles };
      const elsewhere = run('elsewhere', { ...partial, sourceFolder: '/other' });
      const before = run('before', partial);
      store.recordRun(elsewhere);
      store.recordRun(before);
      store.beginRun(waiting('again', [], { status: 'running' }), ['/in/1.pdf', '/in/2.pdf']);
      const left = { fileNames: ['3.pdf'], count: 2, merged: ['0.pdf', '2.pdf'] };
      expect(store.entries()).toEqual([{ ...before, takenUp: 1, unfinishedFiles: left }, elsewhere]);
      store.takeUnfinished('before', new Set(['0.pdf', '3.pdf']));
      const none = { fileNames: [], count: 2, merged: [] };
      expect(store.entries()[0]).toEqual({ ...before, takenUp: 2, unfinishedFiles: none });
    });

    // The new run names no data rows, so it counts as making all of them. Taking the single
    // template therefore raises takenUp by 3, one for each row left, and not by 1.
    it('and leaves all rows of a data file to whoever runs their template again', () => {
      const dataRows = { rows: [6, 7, 8], file: '' };
      const filled = run('a', { succeeded: 6, unfinishedFiles: { fileNames: ['0.pdf'], count: 3, dataRows } });
      store.recordRun(filled);
      store.beginRun(waiting('again', [], { status: 'running' }), ['/in/0.pdf']);
      const unfinishedFiles = { fileNames: [], count: 3, dataRows: { rows: [], file: '' } };
      expect(store.entries()).toEqual([{ ...filled, takenUp: 3, unfinishedFiles }]);
    });

    it('and says when it couldn’t', async () => {
      main.answer('settings:set', new Error('ENOSPC'));
      store.recordRun(run('a'));
      await vi.waitFor(() => expect(toasts()).toEqual([HISTORY_SAVE_FAILED]));
      expect(ids()).toEqual(['a']);
    });

    // Of 28 runs, '0', '1' and '2' are the oldest and lose their fileResults. Their stepResults
    // stay.
    it('with the files of the newest 25 runs only', () => {
      for (let id = 0; id < 28; id++) store.recordRun(run(`${id}`, { fileResults: [], stepResults: [] }));
      expect(store.entries().filter(({ fileResults }) => fileResults)).toHaveLength(25);
      expect(store.entries().at(-1)).toEqual(run('0', { stepResults: [] }));
    });
  });

  describe('a waiting row', () => {
    const files = (count: number) => Array.from({ length: count }, (_, i) => `/in/${i}.pdf`);
    const rows = () =>
      store.entries().map(({ id, attempt }) => [id, attempt?.waitingFiles.length, attempt?.waitingCount]);

    beforeEach(() => store.loadHistory());

    // Both rows list '/in/0.pdf', so 1 and 251 files make 251 and not 252. The call answers 'a',
    // the id of the row that took the files in, and callers need that one because no row 'b'
    // exists.
    it('takes in every file that waits for the same, and keeps its place and time', () => {
      store.upsertAttempt(waiting('a', files(1)));
      store.recordRun(run('run'));
      expect(store.upsertAttempt(waiting('b', files(251), { blockerLine: 'x' }))).toBe('a');
      expect(rows()).toEqual([
        ['run', undefined, undefined],
        ['a', 251, 251],
      ]);
      expect(store.entries()[1]).toMatchObject({
        filesProcessed: 251,
        attempt: { waitingSince: 'since a', blockerLine: 'x' },
      });
    });

    // The count is the largest of 201 listed files, the earlier 300 and the joining 1. It stays at
    // 300 because nobody can tell whether the new file was among the 100 unlisted ones.
    it('counts the files that an earlier version didn’t list', () => {
      store.upsertAttempt(waiting('a', files(200), { waitingCount: 300 }));
      store.upsertAttempt(waiting('b', ['/in/new.pdf']));
      expect(rows()).toEqual([['a', 201, 300]]);
    });

    it('is another one for files that need all rows of a data file, not only some', () => {
      store.upsertAttempt(waiting('a', files(1), { dataRows: { rows: [4, 5], file: '' } }));
      expect(store.upsertAttempt(waiting('b', ['/in/new.pdf']))).toBe('b');
    });

    // Each row differs from those before it in one thing that findWaiting compares, so nothing is
    // folded. Row 'a' has the same cause as 'b' but no longer waits, so it can't take files in.
    it('is another one for another cause, workflow or folder, or once it gave up', () => {
      store.upsertAttempt(waiting('a', files(1), { status: 'didnt-run' }));
      store.upsertAttempt(waiting('b', files(1)));
      store.upsertAttempt(waiting('c', files(1), { reason: 'offline' }));
      expect(store.upsertAttempt(waiting('d', files(1), {}, 'x'))).toBe('d');
      store.upsertAttempt(waiting('e', files(1), { destFolder: '/chosen since' }));
      expect([ids(), ids(store.waitingAttempts())]).toEqual([
        ['e', 'd', 'c', 'b', 'a'],
        ['e', 'd', 'c', 'b'],
      ]);
    });

    // The caller's attempt still lists two files, but settling copies only its status, reason and
    // blocker line, so the late third file stays. The run then takes two, which leaves a count of
    // 1. A run of another workflow takes nothing, and the row goes when its own workflow takes the
    // last file.
    it('keeps the files that joined while others were started, or while their start failed', () => {
      const row = waiting('a', files(2));
      store.upsertAttempt(row);
      store.upsertAttempt(waiting('b', ['/in/late.pdf']));
      store.settleAttempt('a', { ...row.attempt!, reason: 'offline' });
      expect(rows()).toEqual([['a', 3, 3]]);
      store.beginRun(waiting('run', [], { status: 'running' }), files(2));
      expect(store.entries()).toMatchObject([
        { filesProcessed: 1, attempt: { reason: 'offline', waitingFiles: ['/in/late.pdf'], waitingCount: 1 } },
      ]);
      store.beginRun(waiting('another workflow', [], { status: 'running' }, 'x'), ['/in/late.pdf']);
      expect(rows()).toHaveLength(1);
      store.beginRun(waiting('last', [], { status: 'running' }), ['/in/late.pdf']);
      expect(rows()).toEqual([]);
    });

    // The run makes row 4 only. That covers all that 'some' had left, so its file is taken up, but
    // 'all' names no rows and thus needs every one, so it keeps the same file.
    it('keeps what it needs for all rows of a data file while a run makes some of them', () => {
      const dataRows = { rows: [4], file: '' };
      const unfinishedFiles = { fileNames: ['0.pdf'], count: 1, dataRows };
      store.upsertAttempt(waiting('all', files(1)));
      store.recordRun(run('some', { filesProcessed: 1, unfinishedFiles }));
      store.beginRun(waiting('again', [], { status: 'running', dataRows }), files(1));
      expect(store.entries().map(({ id, takenUp }) => [id, takenUp])).toEqual([
        ['some', 1],
        ['all', undefined],
      ]);
    });

    // The first call changes nothing, because '1.pdf' isn't in that folder and a row moves with
    // all its files or not at all. The second swaps the '/in' at the start of each path for
    // '/renamed'.
    it('finds its files again when their folder has another name', () => {
      store.upsertAttempt(waiting('a', files(2)));
      store.followFolder('w', '/in', '/elsewhere', new Set(['0.pdf']));
      store.followFolder('w', '/in', '/renamed', new Set(['0.pdf', '1.pdf']));
      const waitingFiles = ['/renamed/0.pdf', '/renamed/1.pdf'];
      expect(store.entries()).toMatchObject([{ attempt: { sourceFolder: '/renamed', waitingFiles } }]);
    });

    // Clearing spares a running row, as its files would otherwise be lost from the history. When
    // another run begins with the same files, the old row goes although it was running, so that
    // only one row holds them.
    it('is out of sight while a run has its files, but stored', () => {
      store.upsertAttempt(waiting('a', files(2)));
      store.settleAttempt('a', { status: 'running', reason: 'signed-out' });
      store.clearHistory();
      expect([ids(), store.totalRuns(), ids(store.runningAttempts()), written().at(-1)]).toEqual([[], 0, ['a'], ['a']]);
      store.beginRun(waiting('b', [], { status: 'running' }), files(2));
      expect(ids(store.runningAttempts())).toEqual(['b']);
    });

    // With an outcome the row stays and keeps its files, but is no longer among the waiting ones.
    // Without an outcome it is removed.
    it('ends as "didn’t run", or goes', () => {
      store.upsertAttempt(waiting('a', files(1)));
      store.settleAttempt('a', { status: 'didnt-run', reason: 'documents-folder-missing' });
      expect([rows(), store.waitingAttempts()]).toEqual([[['a', 1, 1]], []]);
      store.settleAttempt('a');
      expect(rows()).toEqual([]);
    });
  });
});
