/*
 * Exercises a manual run from the request to its outcome, through the builder's own services and
 * with scripted replies from the main process. `desk` is shared state that `open` replaces, so
 * every test begins with workflows "a" and "b" loaded and "a" open. A test changes replies or
 * settings, performs an action, lets the asynchronous work settle, and then compares the started
 * runs with the reported refusals and the toasts. Reply changes must come before the action that
 * reads them. A started run stays active until the test ends it, and a further start is refused
 * until then.
 */
import { TestBed } from '@angular/core/testing';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunFixAction } from '@orvend/core-utils';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import { WorkflowStore } from '@orvend/workflow-data-access';
import type { Answers } from '../../../bridge/data-access/testing/main-process';
import { SIGNED_IN, SIGNED_OUT } from '../../../bridge/data-access/testing/main-process';
import { ended, failed, started, withTimes } from '../../../core/utils/outcomes/testing/run-events';
import { FixActions } from './fix-actions';
import { OpenWorkflow } from './open-workflow';
import { RunAnswers } from './run-answers';
import { RunBanner } from './run-banner';
import { RunControl } from './run-control';
import { RunMode } from './run-mode';
import { RunReadiness } from './run-readiness';
import { StepAdding } from './step-adding';
import { newStep, settle } from './testing/builder-desk';
import { FOLDERS_ARE_THERE, RunDesk, readyEntry } from './testing/run-desk';
import { WorkflowDeletion } from './workflow-deletion';
import { WorkflowFolders } from './workflow-folders';

const MB = 1024 * 1024;
const SKIP: RunFixAction = { kind: 'skip-files', label: 'Skip them', fileNames: ['a.pdf'] };
const keep = (choice: string): RunFixAction => ({ kind: 'keep-as-is', label: 'Keep it', choice });
/**
 * The listed folder holds `a.pdf` and `b.pdf`, so `gone.pdf` matches nothing there. The preflight
 * filters the listing by these names and goes on while at least one is found, so this fix runs
 * `b.pdf` alone.
 */
const THE_REST: RunFixAction = { kind: 'run-the-rest', label: 'Run the rest', fileNames: ['b.pdf', 'gone.pdf'] };

describe('a run by hand', () => {
  let desk: RunDesk;
  // Declared out here because the table of presses further down is built before any test runs. Its
  // closure reads the id only when pressed, after the test body has filled it in.
  let undoToast = '';

  // `answers` are in place before the workflows load, so they also apply to what the page looks up
  // on opening. Calling this again inside a test replaces the desk that `beforeEach` made,
  // together with its recorded runs, reports and toasts.
  const open = async (answers: Answers = {}, a = readyEntry('a')) => {
    desk = new RunDesk(answers);
    await desk.load(a, readyEntry('b'));
    desk.open('a');
    await settle();
  };
  const run = async () => {
    // `run` returns at once and leaves the preflight's promise unawaited, so without `settle` the
    // assertions would come before the outcome.
    desk.get(RunControl).run();
    await settle();
  };
  const perform = async (fix: RunFixAction) => {
    desk.get(FixActions).perform(fix);
    await settle();
  };
  // `ran` and `refusals` complement each other: an attempt that reaches the preflight adds either
  // one entry to `ran` or one reason to `refusals`. Comparing both shows that no attempt ended
  // twice or silently.
  const ran = () => desk.runs.map(({ request }) => request.sourceFiles);
  const refusals = () => desk.reported('RunBlocked').map(({ reason }) => reason);
  const setSession = async (status: typeof SIGNED_IN) => {
    TestBed.inject(AuthStore).setStatus(status);
    await settle();
  };

  beforeEach(() => open());

  it('takes the whole folder to the other one', async () => {
    await run();
    expect(desk.runs.map(({ request }) => request)).toMatchObject([
      { sourceFiles: ['/in-a/a.pdf', '/in-a/b.pdf'], destDir: '/out-a', concurrency: 3, steps: [{}] },
    ]);
    // The first run hasn't been finished, so `reserveStart` refuses the second attempt before any
    // folder is looked at. It is reported as `double_start` and the active run goes on untouched.
    await run();
    expect([ran().length, refusals()]).toEqual([1, ['double_start']]);
  });

  it("looks for the watermark's picture right before the run, and runs once it is back", async () => {
    const stamp = newStep('', 'watermark-pdf');
    desk.get(StepAdding).add({ ...stamp, parameterValues: { secondFilePath: '/logo.png' } }, 0);
    await settle();
    expect(desk.get(RunReadiness).hasBlockers()).toBe(false);
    // The page has already looked and found the picture, so this reply is news only to the
    // preflight. It looks again after measuring the files, because the step has a file of its own.
    desk.main.answer('folder:check-run', { ...FOLDERS_ARE_THERE, unreadableFiles: ['/logo.png'] });
    await run();
    // The reason is `validation_failed` although `validate` passed: the blocker turns up later, in
    // `needAnswers`, before the stage moves on to `choices_pending`.
    expect([ran(), refusals(), desk.get(RunAnswers).holdsRun()]).toEqual([[], ['validation_failed'], true]);
    expect(desk.get(RunReadiness).checks().blockers).toMatchObject([{ id: 'picture-unreadable' }]);
    desk.main.answer('folder:check-run', FOLDERS_ARE_THERE);
    await desk.get(WorkflowFolders).look();
    await run();
    expect(ran()).toHaveLength(1);
  });

  const NO_CLOUD = "This step requires the Ostrel cloud and can't run in Local only mode.";
  // A function, since the store belongs to the injector of the running test and can't be fetched
  // while the table is being built.
  const settings = () => TestBed.inject(SettingsStore);
  // The columns are the name, the replies, a change to the app's state, the expected properties of
  // the report, the sentence in the run's log and the toast. Leaving out the last two means that
  // none may appear. Questions and blockers in the checklist have neither, because the page itself
  // shows them. A request that fails is reported under the stage it broke off in, here
  // `no_supported_files`.
  it.each<[string, Answers, () => void, object, (string | undefined)?, string?]>([
    ['no documents folder', { 'folder:exists': false }, vi.fn(), { reason: 'source_missing' }],
    ['no results folder', { 'folder:exists': (path) => path !== '/out-a' }, vi.fn(), { reason: 'dest_missing' }],
    [
      'no session',
      {},
      () => TestBed.inject(AuthStore).setStatus(SIGNED_OUT),
      { reason: 'not_signed_in' },
      'Sign in to run this workflow.',
    ],
    [
      'no address',
      {},
      () => settings().loadSettings({ ...settings().settings(), apiBaseUrl: ' ' }),
      { reason: 'no_api_url' },
      'No API URL set. Set it in Settings before running.',
      'No API URL set. Set it in Settings before running.',
    ],
    [
      'no documents',
      { 'folder:list-supported': [] },
      vi.fn(),
      { reason: 'no_supported_files' },
      'No supported files found in the source folder.',
      'No supported files found in the source folder.',
    ],
    [
      'a step that must not use the cloud',
      {},
      () => settings().setExecutionMode('local'),
      { reason: 'validation_failed', error_count: 1, first_error_step_index: 0 },
      NO_CLOUD,
      `Step 1 · Optimize PDF: ${NO_CLOUD}`,
    ],
    [
      'nothing but large files',
      { 'folder:file-sizes': [200 * MB, 200 * MB] },
      vi.fn(),
      { reason: 'validation_failed', error_count: 1 },
    ],
    ['a large file', { 'folder:file-sizes': [200 * MB, 1] }, vi.fn(), { reason: 'choices_pending', choice_count: 1 }],
    [
      'a request that fails',
      { 'folder:list-supported': new Error('EIO') },
      vi.fn(),
      { reason: 'no_supported_files' },
      undefined,
      "Couldn't start the run. Try again.",
    ],
  ])('is refused for %s, says why, and shows the run before it', async (_, answers, change, why, sentence, toast) => {
    // A finished run comes first, so that there is a banner and a log that the refusal could
    // wrongly replace. The replies change only afterwards, or this run would be refused as well.
    await run();
    await desk.finish(desk.runs[0]!);
    const banner = desk.get(RunBanner).view();
    // `Object.entries` loses the link between a channel and the type of its reply. The casts name
    // one channel just to satisfy the compiler; the real `kind` is what is used.
    Object.entries(answers).forEach(([kind, answer]) => desk.main.answer(kind as 'folder:exists', answer as boolean));
    change();
    await run();
    expect(desk.reported('RunBlocked')).toEqual([{ workflow_id: 'a', trigger: 'toolbar', step_count: 1, ...why }]);
    // `isRunning` must be false on both ways out: `failReservation` when there is a sentence to
    // log, and `releaseReservation` when there is none.
    expect([ran().length, desk.get(OpenWorkflow).isRunning(), desk.toasts]).toEqual([1, false, toast ? [toast] : []]);
    const last = [...TestBed.inject(WorkflowStore).runs().get('a')!.events].at(-1);
    expect(last?.type === 'runLog' ? last.message : undefined).toBe(sentence);
    // Only the lack of a session sets `runStop`, which puts a banner of its own in place of the
    // last run's.
    if (sentence !== 'Sign in to run this workflow.') expect(desk.get(RunBanner).view()).toEqual(banner);
    else expect(desk.get(RunBanner).view()?.title).toBe(sentence);
  });

  it('asks for a folder that has gone, and goes on with the new one', async () => {
    // Only `/in-a` is gone. The folder picked next replaces it within the same attempt, so the
    // listing that follows already asks about `/new`.
    desk.main.answer('folder:exists', (folder) => folder !== '/in-a');
    desk.main.answer('dialog:open-folder', '/new');
    await run();
    expect([ran(), desk.manager.sourceFolder(), desk.stored('a')?.sourceFolder]).toEqual([
      [['/new/a.pdf', '/new/b.pdf']],
      '/new',
      '/new',
    ]);
    expect(desk.reported('SourceFolderChanged')).toHaveLength(1);
  });

  it('waits for the answers that it needs, and begins with the last one', async () => {
    // This raises two questions at once: one of the two files is too large, and the results folder
    // is the documents folder, as the comparison ignores case.
    await open({ 'folder:file-sizes': [200 * MB, 1] }, readyEntry('a', { destFolder: '/IN-a' }));
    await run();
    // Open choices hold the run but don't disable Run; only blockers do that.
    expect([desk.get(RunAnswers).holdsRun(), desk.get(RunReadiness).canRun()]).toEqual([true, true]);
    await perform(keep('results-in-source-folder'));
    expect(ran()).toEqual([]);
    // Skipping also accepts `files-over-limit`. That was the last open choice, so `accept` starts
    // the held run, now without `a.pdf`.
    await perform(SKIP);
    expect([ran(), desk.get(RunAnswers).holdsRun()]).toEqual([[['/in-a/b.pdf']], false]);
    await desk.finish(desk.runs[0]!);
    // A successful start clears the answers, so the same two questions come back. Each refusal is
    // reported once, however many choices it counts.
    await run();
    expect(refusals()).toEqual(['choices_pending', 'choices_pending']);
  });

  it('skips no file that fits by now', async () => {
    await open({ 'folder:file-sizes': [200 * MB, 1] }, readyEntry('a', { destFolder: '/IN-a' }));
    await run();
    await perform(SKIP);
    expect(ran()).toEqual([]);
    // The new sizes arrive between the choice to skip and the start. The preflight measures again
    // and leaves out only files that are both marked to skip and still too large, so `a.pdf` runs
    // after all.
    desk.main.answer('folder:file-sizes', [1, 1]);
    await perform(keep('results-in-source-folder'));
    expect(ran()).toEqual([['/in-a/a.pdf', '/in-a/b.pdf']]);
  });

  it('uses an answer that nobody was waiting for', async () => {
    await open({}, readyEntry('a', { destFolder: '/in-a' }));
    // No run is held, so `accept` only stores the answer. `run` resets the limit to certain files
    // but keeps accepted answers, which is why the next start asks nothing.
    await perform(keep('results-in-source-folder'));
    expect(ran()).toEqual([]);
    await run();
    expect([ran().length, refusals()]).toEqual([1, []]);
  });

  it('of the rest takes just those files, and the next one takes all', async () => {
    await perform(THE_REST);
    await desk.finish(desk.runs[0]!);
    // `run` drops the limit that the fix had set; otherwise this would again take `b.pdf` alone.
    await run();
    await desk.finish(desk.runs[1]!);
    desk.main.answer('folder:list-supported', ['/in-a/a.pdf']);
    await perform(THE_REST);
    // Workflow "b" has no run to take names from, so `runTheRest` warns and returns before the
    // preflight. That is why there are two toasts but only one reported refusal.
    desk.open('b');
    await perform({ kind: 'run-the-rest', label: 'Run the rest' });
    expect([ran(), refusals(), desk.toasts]).toEqual([
      [['/in-a/b.pdf'], ['/in-a/a.pdf', '/in-a/b.pdf']],
      ['no_supported_files'],
      [
        'Those files are no longer in the documents folder.',
        "There's no record of which files to run. Press Run to run them all.",
      ],
    ]);
  });

  it('of the rest takes the documents that failed, though another folder has others under their names', async () => {
    await run();
    await desk.finish(desk.runs[0]!, { succeededFiles: 0, failedFiles: 2 });
    desk.main.answer('dialog:open-folder', '/new');
    await desk.get(WorkflowFolders).pick('documents');
    // Without names, the fix takes the unfinished files of the last run and that run's folder, not
    // the one just picked. A folder named in the fix itself, like `/older` below, goes before
    // both.
    await perform({ kind: 'run-the-rest', label: 'Retry the 2 files' });
    await desk.finish(desk.runs[1]!);
    await perform({ ...THE_REST, sourceFolder: '/older' });
    await desk.finish(desk.runs[2]!);
    expect(ran().slice(1)).toEqual([['/in-a/a.pdf', '/in-a/b.pdf'], ['/older/b.pdf']]);

    // A limited run never asks for another folder, since files with the same names there could be
    // different documents. It ends with a toast instead.
    desk.main.answer('folder:exists', (folder) => folder !== '/older');
    await perform({ ...THE_REST, sourceFolder: '/older', label: 'Once more' });
    expect([ran().length, desk.toasts.at(-1)]).toEqual([3, 'Those files are no longer in the documents folder.']);
    await run();
    expect(ran()[3]).toEqual(['/new/a.pdf', '/new/b.pdf']);
  });

  it('of the rest is judged by its own documents and their folder', async () => {
    await open({}, readyEntry('a', { destFolder: '/in-a' }));
    await perform(keep('results-in-source-folder'));
    await run();
    await desk.finish(desk.runs[0]!, { succeededFiles: 0, failedFiles: 2 });
    desk.main.answer('dialog:open-folder', '/new');
    await desk.get(WorkflowFolders).pick('documents');
    // The workflow now reads from `/new`, so its own two folders no longer coincide. The retry
    // reads from `/in-a`, which is still the results folder, so the question belongs to it and
    // must be asked again.
    await perform({ kind: 'run-the-rest', label: 'Retry the 2 files' });
    expect([ran().length, refusals()]).toEqual([1, ['choices_pending']]);
    expect(desk.get(RunReadiness).checklist().choices).toMatchObject([{ id: 'results-in-source-folder' }]);
    await perform(keep('results-in-source-folder'));
    expect(ran()[1]).toEqual(['/in-a/a.pdf', '/in-a/b.pdf']);

    await open({
      'folder:check-run': { ...FOLDERS_ARE_THERE, source: { exists: true, supported: 40, unsupported: 0 } },
    });
    desk.get(StepAdding).add(newStep('', 'merge-pdfs'), 0);
    await settle();
    // Forty documents with a merge step keep the whole folder from running, while the rest is a
    // single document. Afterwards `canRun` judges the whole folder again and is false.
    await perform(THE_REST);
    expect([ran(), desk.get(RunReadiness).canRun()]).toEqual([[['/in-a/b.pdf']], false]);

    // The folder is empty by now, which isn't what keeps this run from starting.
    const emptied = { ...FOLDERS_ARE_THERE, source: { exists: true, supported: 0, unsupported: 0 } };
    await open({ 'folder:check-run': emptied });
    settings().setExecutionMode('local');
    await perform({ ...THE_REST, sourceFolder: '/older' });
    // The toast appears only when the page's checklist has no blocker to show. If the empty count
    // of the workflow's own folder were held against a run in `/older`, the checklist would seem
    // to explain the refusal and this toast would be left out.
    expect(desk.toasts).toEqual([`Step 1 · Optimize PDF: ${NO_CLOUD}`]);
  });

  it('of the rest finds the documents again in a folder that was renamed and chosen anew', async () => {
    await run();
    const gone = { exists: false, supported: 0, unsupported: 0 };
    desk.main.answer('folder:check-run', ({ sourceFolder }) =>
      sourceFolder === '/in-a' ? { ...FOLDERS_ARE_THERE, source: gone } : FOLDERS_ARE_THERE,
    );
    await desk.finish(desk.runs[0]!, { succeededFiles: 0, cancelled: true });
    desk.main.answer('folder:exists', (folder) => folder !== '/in-a');
    desk.main.answer('dialog:open-folder', '/renamed');
    await desk.get(WorkflowFolders).pick('documents');
    await settle();
    // `/in-a` no longer exists, and a limited run would end there rather than ask. The retry
    // therefore has to arrive with `/renamed` as its folder, unlike the case above where the old
    // folder was still there.
    await perform(desk.get(RunBanner).view()!.fix!);
    expect(ran()[1]).toEqual(['/renamed/a.pdf', '/renamed/b.pdf']);
  });

  it('of what failed takes the same documents and rows, though the workflow has changed since', async () => {
    desk.main.answer('folder:list-supported', (folder) => [`${folder}/a.pdf`]);
    await run();
    const [first] = desk.runs;
    // Index 0 is the document itself and the later ones are its data rows, so index 1 is row 0.
    // Row 0 succeeds, row 1 fails and row 2 only starts, which leaves rows 1 and 2 for the retry.
    for (const [fileIndex, success] of [undefined, true, false, undefined].entries()) {
      const row = { timestampUtc: '', fileIndex, fileName: fileIndex === 0 ? 'a.pdf' : `Row ${fileIndex}.pdf` };
      first!.events.next({ ...row, type: 'fileStarted' });
      if (success !== undefined) first!.events.next({ ...row, type: 'fileCompleted', success, outputPaths: [] });
    }
    await desk.finish(first!, { succeededFiles: 1, failedFiles: 1, cancelled: true });
    desk.main.answer('dialog:open-folder', '/new');
    await desk.get(WorkflowFolders).pick('documents');
    desk.get(StepAdding).add(newStep('', 'flatten-pdf'), 0);
    await settle();
    await perform(desk.get(RunBanner).view()!.fix!);
    expect(desk.runs[1]?.request).toMatchObject({ sourceFiles: ['/in-a/a.pdf'], dataRows: [1, 2] });
  });

  it('of rows that were left asks first whether they are still the same, if their file has changed', async () => {
    desk.main.answer('folder:list-supported', ['/in-a/form.pdf']);
    desk.main.answer('folder:check-run', {
      ...FOLDERS_ARE_THERE,
      source: { ...FOLDERS_ARE_THERE.source, supported: 1 },
    });
    desk.main.answer('file:read-text', 'name\nNew\nAnn\nBob\nCid\nDan\nEve\n');
    const data = newStep('', 'import-data');
    const parameterValues = { dataSourcePath: '/clients.csv', namingTemplate: 'For {{name}}' };
    desk.get(StepAdding).add({ ...data, parameterValues }, 0);
    // `file` is compared with the checksum of the data file as it is now. "before" can't match, so
    // the rows count as changed and the preflight asks about them.
    const left = (...rows: number[]) => ({ ...THE_REST, fileNames: ['form.pdf'], dataRows: { rows, file: 'before' } });
    // Rows count from zero below the header: New is 0, so 1 to 4 are Ann, Bob, Cid and Dan. The
    // question names three of them and counts the fourth as "1 more".
    await perform(left(1, 2, 3, 4));
    expect([ran(), desk.get(RunReadiness).checks().choices]).toMatchObject([
      [],
      [
        {
          explanation:
            'The rows that were left now make “For Ann”, “For Bob”, “For Cid” and 1 more. Select to run them.',
        },
      ],
    ]);
    const answer = () => desk.get(RunReadiness).checklist().choices[0]!.fix!;
    const sheet = (names: string) => desk.main.answer('file:read-text', `name\n${names}`);
    // The person looks into the file, and changes it once more.
    sheet('New\nAmy\nBob\nCid\nDan\nEve\n');
    desk.get(RunAnswers).forgetSizes();
    // This answer was given for rows that began with Ann. The preflight reads the file again,
    // finds Amy in that place and asks anew, so an answer holds only for the rows it was shown
    // with.
    await perform(answer());
    expect([ran(), desk.get(RunReadiness).checklist().choices]).toMatchObject([
      [],
      [{ explanation: expect.stringContaining('“For Amy”') }],
    ]);
    await perform(answer());
    expect(desk.runs.map(({ request }) => request.dataRows)).toEqual([[1, 2, 3, 4]]);
    await desk.finish(desk.runs[0]!);
    // The sheet has rows 0 to 5, so row 7 finds nothing and the attempt ends instead of running
    // without rows.
    await perform(left(7));
    expect([ran().length, desk.toasts.at(-1)]).toEqual([1, 'Those rows are no longer in the data file.']);
  });

  it('of what a merge lacks takes all, or it would become a document of its own', async () => {
    desk.get(StepAdding).add(newStep('', 'merge-pdfs'), 1);
    await run();
    const [first] = desk.runs;
    // `b.pdf` fails while the merge still produces a document, which therefore holds `a.pdf`
    // alone.
    const events = [...started('a.pdf', 'b.pdf'), failed(1), ended(2, { fileName: 'merged.pdf' })];
    for (const event of withTimes(events)) first!.events.next(event);
    await desk.finish(first!, { succeededFiles: 1, failedFiles: 1 });
    // Only `b.pdf` is asked for. `mergedWithout` adds the files that were merged without it, so
    // the retry makes the whole document again.
    await perform({ ...THE_REST, fileNames: ['b.pdf'] });
    expect(ran()[1]).toEqual(['/in-a/a.pdf', '/in-a/b.pdf']);
  });

  it('begins by itself after the sign-in that it waited for', async () => {
    await setSession(SIGNED_OUT);
    await perform(THE_REST);
    // Signing in triggers the effect in `RunControl`, which repeats the stored trigger. The limit
    // to certain files was never reset, so only `b.pdf` runs and not the whole folder.
    await setSession(SIGNED_IN);
    expect([ran(), refusals()]).toEqual([[['/in-a/b.pdf']], ['not_signed_in']]);
  });

  it.each<[string, () => void]>([
    ['closed its banner', () => desk.get(RunBanner).close()],
    ['made the workflow automatic', () => desk.get(RunMode).set('auto')],
  ])('begins no more after a sign-in once somebody has %s', async (_, change) => {
    await setSession(SIGNED_OUT);
    await run();
    // Both changes take away the "signed-out" stop that the effect requires, so the later sign-in
    // finds nothing to start.
    change();
    expect(desk.get(RunBanner).view()).toBeUndefined();
    await setSession(SIGNED_IN);
    expect(ran()).toEqual([]);
  });

  it.each<[string, () => unknown]>([
    ['Undo in a toast', () => TestBed.inject(NotificationStore).runAction(undoToast)],
    ['Run again in History', () => desk.manager.pendingFixAction.set(THE_REST)],
    ['Delete in an open question', () => TestBed.inject(WorkflowDeletion).delete('a')],
    ['a step in the open library', () => desk.get(StepAdding).add(newStep('', 'flatten-pdf'), 0)],
    ['another folder', () => desk.get(WorkflowFolders).browse('results')],
  ])('has %s say why it does nothing now', async (_, press) => {
    // Has to happen before the run, because the lock would refuse it afterwards and there would be
    // no toast with an Undo to press.
    desk.get(StepAdding).add(newStep('', 'flatten-pdf'), 0);
    undoToast = TestBed.inject(NotificationStore).notifications()[0]!.id;
    await run();
    const before = desk.get(OpenWorkflow).steps();
    press();
    await settle();
    expect(desk.toasts.at(-1)).toBe('"a" is running. Stop it, or try again when it has finished.');
    expect([desk.get(OpenWorkflow).steps(), ran().length, desk.main.sent('dialog:open-folder')]).toEqual([
      before,
      1,
      [],
    ]);
  });

  it('can be stopped while a drive is silent', async () => {
    // This promise never settles, so only `stop` can end the wait. The reservation already counts
    // as running, which is what makes stopping possible at this point.
    desk.main.answer('folder:exists', () => new Promise(() => undefined));
    await run();
    expect(desk.get(OpenWorkflow).isRunning()).toBe(true);
    desk.get(RunControl).stop();
    await settle();
    // A stopped attempt is still reported, under the stage it was waiting in, but without a toast,
    // since the person ended it. The run below shows that the reservation was given back.
    expect([desk.get(OpenWorkflow).isRunning(), refusals(), desk.toasts]).toEqual([false, ['source_missing'], []]);
    desk.main.answer('folder:exists', true);
    await run();
    expect(ran()).toHaveLength(1);
  });

  it('goes on when another workflow is opened, but asks nothing there', async () => {
    let answer: (sizes: number[]) => void = vi.fn();
    // Keeps the request for sizes open, so that the other workflow can be opened in the middle of
    // the preflight.
    desk.main.answer('folder:file-sizes', () => new Promise((resolve) => (answer = resolve)));
    for (const sizes of [
      [1, 1],
      [200 * MB, 1],
    ]) {
      desk.open('a');
      await run();
      desk.open('b');
      answer(sizes);
      await settle();
      // Ends the run of the first pass; otherwise the second pass would be refused as
      // `double_start`.
      for (const { events } of desk.runs) events.complete();
    }
    expect([ran(), refusals()]).toEqual([[['/in-a/a.pdf', '/in-a/b.pdf']], ['choices_pending']]);
    // `hold` checks that the workflow is still on the page before it marks a run as held. Without
    // that order, an answer given in "b" could start a run nobody asked for there.
    expect([desk.get(RunAnswers).holdsRun(), desk.get(RunReadiness).checklist().choices]).toEqual([false, []]);
    expect(desk.toasts).toEqual([`"a" didn't start. It has a question first. Open it and run it again.`]);
  });

  it('looks at the files again once the person was elsewhere', async () => {
    desk.main.answer('folder:file-sizes', [200 * MB, 200 * MB]);
    await run();
    expect(desk.get(RunReadiness).canRun()).toBe(false);
    // Sizes are measured only when a run starts. If the old result stayed, `canRun` would remain
    // false and the keyboard shortcut could never lead to a new measurement.
    desk.get(RunAnswers).forgetSizes();
    expect(desk.get(RunReadiness).canRun()).toBe(true);
  });
});
