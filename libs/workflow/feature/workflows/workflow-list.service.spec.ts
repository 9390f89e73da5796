/*
 * Checks the list of workflows: what each row tells, and what opening, deleting and switching to
 * automatic do. The tests run against a `BuilderDesk`, which answers for the main process and
 * records what it was sent. A test first sets `history` where it needs runs, then calls `has` to
 * load workflows and history, and only then reads rows or acts. Results are read from the rows,
 * the notifications, the sent messages and the reported events.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunAttempt, RunHistoryEntry } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { SettingsStore } from '@orvend/settings-data-access';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { WorkflowRunStatusService } from '@orvend/shared-utils';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import { beforeEach, describe, expect, it } from 'vitest';
import { BuilderDesk, documentOf, entryOf, settle } from '../builder/testing/builder-desk';
import { WorkflowListService } from './workflow-list.service';

/**
 * A step with no parameter set; for some blocks, such as Protect PDF, that leaves it unfinished.
 */
const step = (blockMethod: string, blockName: string) => ({ blockMethod, blockName, parameterValues: {} });
const PROTECT = step('protect', 'Protect PDF');
const OCR = step('ocr', 'OCR');

/**
 * A workflow with two different folders that is started by hand. Each test overrides just what it
 * is about.
 */
const ready = (id: string, more: Partial<SavedWorkflowEntry> = {}) =>
  entryOf(id, { sourceFolder: '/in', destFolder: '/out', mode: 'manual', ...more });
/**
 * A run without failures on the given day of January 2026. A day past the end rolls over: 32 is
 * the first of February.
 */
const runOf = (day: number, run: Partial<RunHistoryEntry>) => ({
  id: crypto.randomUUID(),
  startedAt: new Date(Date.UTC(2026, 0, day)).toISOString(),
  failed: 0,
  ...run,
});

describe('WorkflowListService', () => {
  let desk: BuilderDesk;
  let list: WorkflowListService;
  // Read when the history is requested, not when the desk is built, so a test can assign it before
  // it calls `has`.
  let history: object[];

  // Looks the row up afresh each time, because rows are replaced when something changes.
  const row = (id: string) => list.rows().find(({ entry }) => entry.id === id);
  const toasts = () =>
    TestBed.inject(NotificationStore)
      .notifications()
      .map(({ message }) => message);
  const reported = () => desk.main.events();
  // Loads the workflows, then the history, and returns when both are there.
  const has = async (...entries: SavedWorkflowEntry[]) => {
    await desk.load(...entries);
    await TestBed.inject(HistoryStore).loadHistory();
  };

  beforeEach(() => {
    history = [];
    // Answers the run history for that one key and null for other settings. A watch that is saved
    // counts as started.
    desk = new BuilderDesk(
      { 'settings:get': (key) => (key === 'runHistory' ? history : null), 'watch:save': 'started' },
      provideRouter([{ path: '**', children: [] }]),
    );
    list = TestBed.inject(WorkflowListService);
  });

  describe('rows', () => {
    it('know their last run by its workflow, and by the name only where no id was kept', async () => {
      // For `a` the newer of two runs counts, though the workflow had another name then. For `b`
      // the run of day 7 belongs to the id `gone` and is passed over despite its name, so day 5
      // remains. For `c` a run found by name (day 4) is newer than the one found by id (day 3),
      // and wins.
      history = [
        runOf(9, { workflowId: 'a', workflowName: 'earlier name', failed: 1 }),
        runOf(8, { workflowId: 'a', workflowName: 'earlier name' }),
        runOf(7, { workflowId: 'gone', workflowName: 'b' }),
        runOf(5, { workflowName: 'b', failed: 2 }),
        runOf(3, { workflowId: 'c', workflowName: 'c' }),
        runOf(4, { workflowName: 'c', failed: 1 }),
      ];
      await has(ready('a'), ready('b'), ready('c'), ready('d'));
      // Characters 8 and 9 of an ISO date are the day, so the ninth of January gives "09".
      const lastRuns = ['a', 'b', 'c', 'd'].map((id) => [row(id)?.lastRunAt?.slice(8, 10), row(id)?.lastRunFailed]);
      expect(lastRuns).toEqual([
        ['09', true],
        ['05', true],
        ['04', true],
        [undefined, false],
      ]);
    });

    it('say that a workflow is at work from the first moment on, and take no waiting files for a run', async () => {
      // Files that wait for a sign-in: the entry is in the history, but nothing has run.
      const attempt = { status: 'waiting', reason: 'signed-out', waitingFiles: ['/in/a.pdf'], waitingCount: 1 };
      const waiting = { ...attempt, waitingSince: '', sourceFolder: '/in', destFolder: '/out' };
      history = [
        runOf(9, { workflowId: 'a', attempt: waiting as RunAttempt }),
        runOf(3, { workflowId: 'a', failed: 1 }),
      ];
      await has(ready('a'), ready('b'));
      // The waiting entry of day 9 is newer, yet the failed run of day 3 is still the last one.
      expect(row('a')).toMatchObject({ running: false, lastRunFailed: true });
      expect(row('a')?.lastRunAt).toMatch(/^2026-01-03/);
      // Reserving a start is enough to count as running, before the run itself reports anything.
      TestBed.inject(WorkflowRunService).reserveStart('a');
      expect(['a', 'b'].map((id) => row(id)?.running)).toEqual([true, false]);
    });

    it('begin with what was used last', async () => {
      // Day 32 is the first of February. That run puts `ran` between `edited`, saved in March, and
      // `old`, saved in January, although `ran` itself was also saved in January.
      history = [runOf(32, { workflowId: 'ran' })];
      const savedIn = (month: number) => ({ lastSavedAt: new Date(Date.UTC(2026, month)).toISOString() });
      await has(ready('old', savedIn(0)), ready('edited', savedIn(2)), ready('ran', savedIn(0)));
      expect(list.rows().map(({ entry }) => entry.id)).toEqual(['edited', 'ran', 'old']);
    });

    it('judge what is stored, and look at no folder', async () => {
      // Has a step count but no document, so its steps can't be judged: the answer is undefined,
      // neither true nor false.
      const bare = { id: 'bare', name: 'bare', stepCount: 1, lastSavedAt: '', sourceFolder: '/in', destFolder: '/out' };
      // Differs from `/in` only in case and is still taken for the same folder. That blocks an
      // automatic workflow, whose results would become its next documents, but not one started by
      // hand.
      const sameFolder = { destFolder: '/IN' };
      await has(
        ready('fine'),
        ready('open', { document: documentOf('open', PROTECT) }),
        ready('same', sameFolder),
        ready('endless', { ...sameFolder, mode: 'auto' }),
        bare,
      );
      const blockers = ['fine', 'open', 'same', 'endless', 'bare'].map((id) => row(id)?.hasBlockers);
      expect(blockers).toEqual([false, true, false, true, undefined]);
      // Rows are computed for the whole list, so they must not ask the disk about each folder.
      expect(desk.main.received.filter(({ kind }) => kind.startsWith('folder:'))).toEqual([]);
    });

    it('say that a watched folder is gone, until it is back', async () => {
      await has(ready('a'), ready('b'));
      // Pushes a status as the main process would and reads both rows at once. The status names
      // only `a`, so `b` must stay as it was.
      const tell = (outOfReach: boolean) => {
        desk.main.push('watch:statuses-changed', [{ id: 'a', active: !outOfReach, outOfReach }]);
        return ['a', 'b'].map((id) => row(id)?.sourceUnreadable);
      };
      expect([tell(true), tell(false)]).toEqual([
        [true, false],
        [false, false],
      ]);
    });

    it('say that watching is held back only where a step needs the cloud that may not be used', async () => {
      // Three workflows that each lack one condition or none: `local` is watched but needs no
      // cloud, `manual` needs it but isn't watched, and `cloud` meets both.
      const watching = { mode: 'auto', watchEnabled: true } as const;
      const cloud = { document: documentOf('x', OCR) };
      const local = { document: documentOf('x', step('rotate', 'Rotate PDF')) };
      await has(
        ready('local', { ...watching, ...local }),
        ready('cloud', { ...watching, ...cloud }),
        ready('manual', cloud),
      );
      const heldBack = () =>
        list
          .rows()
          .filter(({ watchPaused }) => watchPaused)
          .map(({ entry }) => entry.id);
      // While the cloud may be used, nothing is held back; the next line takes that away.
      expect(heldBack()).toEqual([]);
      TestBed.inject(SettingsStore).setExecutionMode('local');
      expect(heldBack()).toEqual(['cloud']);
    });
  });

  it('opens a workflow in the builder, and leaves the one that is open there as it is', async () => {
    await has(ready('a'));
    const badges = TestBed.inject(WorkflowRunStatusService);
    // A finished run has left a badge. Opening the workflow must remove it, and the report must
    // still name its phase.
    badges.set('a', { phase: 'completed', stepIndex: 0, stepCount: 1 });
    list.open({ entry: ready('a'), openMethod: 'keyboard' });
    await settle();
    expect(TestBed.inject(Router).url).toBe('/build');
    expect([desk.manager.id(), desk.manager.pendingLoadDocument()?.id, badges.badgeFor('a')]).toEqual([
      'a',
      'a',
      undefined,
    ]);

    // Stands for the builder having taken the document. A second opening must not queue it again,
    // or it would replace the steps on screen.
    desk.manager.pendingLoadDocument.set(null);
    list.open({ entry: ready('a'), openMethod: 'click' });
    expect(desk.manager.pendingLoadDocument()).toBeNull();
    const facts = { workflow_id: 'a', step_count: 1, watch_enabled: false };
    // The second report has no `run_phase`, because the first opening cleared the badge.
    expect(reported()).toEqual([
      {
        name: 'WorkflowOpened',
        properties: { ...facts, run_phase: 'completed', open_method: 'keyboard', was_active: false },
      },
      { name: 'WorkflowOpened', properties: { ...facts, open_method: 'click', was_active: true } },
    ]);
  });

  it('deletes a workflow with its watch and its chats, unless a run began meanwhile', async () => {
    await has(ready('a'), ready('b'));
    // The run of `a` is reserved before the removal, so `a` has to stay on disk while `b` goes.
    TestBed.inject(WorkflowRunService).reserveStart('a');
    list.remove(ready('a'));
    list.remove(ready('b'));
    await settle();
    expect(desk.disk.map(({ id }) => id)).toEqual(['a']);
    // The watch is removed for `b` alone; `a` keeps its own.
    expect(desk.main.sent('watch:remove')).toEqual(['b']);
    expect(desk.main.sent('settings:set')).toEqual([{ assistantConversations: [] }]);
  });

  describe('the automatic switch', () => {
    // Each row gives a case, the change that causes it and the start of the expected message. The
    // last one has a file path in place of a document, so its steps are unknown and the message
    // names what is needed in general.
    it.each<[string, Partial<SavedWorkflowEntry>, string]>([
      ['without a step', { stepCount: 0, document: documentOf('a') }, '"a" can\'t run automatically yet — '],
      ['with results among the documents', { destFolder: '/IN' }, '"a" can\'t run automatically yet — '],
      ['that nobody can judge', { filePath: '/a.json', sourceFolder: ' ' }, '"a" needs a source folder, an output '],
    ])('watches no workflow %s, and says why', async (_, more, reason) => {
      // Leaves the `document` key out entirely where the entry has a file path.
      const { document, ...bare } = ready('a', more);
      const entry = more.filePath || !document ? bare : { ...bare, document };
      await has(entry);
      await list.toggleAutomatic({ entry, enabled: true });
      expect(toasts()).toEqual([expect.stringContaining(reason)]);
      // The refusal comes before the main process is asked to watch anything.
      expect(desk.main.sent('watch:save')).toEqual([]);
      // A refused attempt is reported too, with `watch_available` false to tell it from one that
      // worked.
      expect(reported()).toEqual([
        {
          name: 'WatchToggled',
          properties: expect.objectContaining({ enabled: true, watch_available: false, debounce_ms: 3000 }),
        },
      ]);
    });

    it('says why a workflow can’t be watched', async () => {
      await has(ready('a', { mode: 'auto' }));
      // Names a workflow that would carry the results back into the source folder. The watch must
      // then not be saved, since the files would go round in circles.
      desk.main.answer('watch:way-back', ['b']);
      await list.toggleAutomatic({ entry: row('a')!.entry, enabled: true });
      expect([desk.main.sent('watch:save'), toasts()]).toEqual([
        [],
        [
          expect.stringMatching(
            /^a stopped running automatically. Other automatic workflows would bring its results back/,
          ),
        ],
      ]);
    });

    it('watches, stops watching, and keeps the workflow automatic', async () => {
      await has(ready('a', { mode: 'auto' }));
      // Takes the entry from the row at each call, because the first flip has already changed what
      // is stored.
      const flip = (enabled: boolean) => list.toggleAutomatic({ entry: row('a')!.entry, enabled });
      await flip(true);
      expect(row('a')?.entry).toMatchObject({ mode: 'auto', watchEnabled: true });
      expect(desk.main.sent('watch:save')).toMatchObject([{ id: 'a', watchPath: '/in', destPath: '/out' }]);
      await flip(false);
      // Only the watch is off. The mode stays `auto`, so switching it on again needs no new setup.
      expect(row('a')?.entry).toMatchObject({ mode: 'auto', watchEnabled: false });
      expect(toasts()).toEqual([
        'Watching the source folder — "a" runs automatically when new files land while the app is open.',
        'Stopped watching the source folder for "a".',
      ]);
    });
  });
});
