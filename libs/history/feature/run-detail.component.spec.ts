/*
 * Drives the run page as a person would: a run is read from a stood-in main process, opened
 * through the real router, and checked by its visible text, its buttons and the address. `open`
 * sets up a test by filling `main`, `manager`, `harness` and `page`, which the other helpers read,
 * so it has to come first. Tests that open a second page reset the TestBed in between. Fixes are
 * checked where the page leaves them for the builder, in `pendingFixAction`. One test skips the
 * page and checks the wording of the assistant's question directly.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { AssistantStore } from '@orvend/assistant-data-access';
import type { LlmStreamRequest } from '@orvend/bridge-contract';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunFileResult, RunHistoryEntry, RunReasonId } from '@orvend/core-utils';
import { groupRunFailures } from '@orvend/core-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { WORKFLOW_STORAGE, WorkflowManagerService } from '@orvend/shared-utils';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { failedRunQuestion, fixOfferFor } from './failed-run-question';
import { RunDetailComponent } from './run-detail.component';
import { attemptOf, failedFile, run } from './testing/runs';

/**
 * Carries no step, so a test that needs one spreads this and replaces `skip`.
 */
const skippedFile = (fileName: string, reason = ''): RunFileResult => ({
  fileIndex: 0,
  fileName,
  outcome: 'skipped',
  outputPaths: [],
  skip: { reason },
});
/**
 * Just the name is filled in, because a recorded step is matched to the workflow by block name.
 */
const step = (blockName: string) => ({ blockMethod: '', blockName, parameterValues: {} });
/**
 * The step count follows from the names given. The id `w` is what tests look for in the manager
 * and in the assistant's conversation.
 */
const workflowWith = (...blockNames: string[]): SavedWorkflowEntry => ({
  id: 'w',
  name: 'Invoices',
  stepCount: blockNames.length,
  lastSavedAt: '',
  document: {
    id: 'w',
    name: 'Invoices',
    description: '',
    steps: blockNames.map(step),
    schemaVersion: 3,
    createdAt: '',
    updatedAt: '',
  },
});
/**
 * `failedFile` records step index 1, "Optimize PDF", unless told otherwise, and that is where this
 * workflow has it. A fix for it therefore speaks of step 2.
 */
const WORKFLOW = workflowWith('Flatten PDF', 'Optimize PDF');

describe('RunDetailComponent', () => {
  let main: MainProcess;
  let manager: WorkflowManagerService;
  let harness: RouterTestingHarness;
  // Replaced by each `open`, so an element kept from an earlier page is stale.
  let page: HTMLElement;

  // Queries afresh on each call, so what it finds follows the latest rendering.
  const all = (selector: string) => [...page.querySelectorAll<HTMLElement>(selector)];
  // Line breaks in a template don't matter here, but neighbouring elements without a space between
  // them run together: a label "Documents" and its figure 110 read as "Documents110".
  const texts = (selector: string) => all(selector).map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim());
  const address = () => TestBed.inject(Router).url;
  const toasts = () =>
    TestBed.inject(NotificationStore)
      .notifications()
      .map(({ message }) => message);
  // Takes the first button with exactly this label. When there is none, the click throws and the
  // test fails there.
  const press = async (text: string) => {
    all('button')
      .find((button) => button.textContent.trim() === text)!
      .click();
    // A click may start a navigation or a call to the main process, and the checks that follow
    // need the page as it is afterwards.
    await harness.fixture.whenStable();
  };
  // `id` differs from the entry's own only when a test visits a run that the history doesn't hold.
  // An empty `workflows` makes the run's workflow count as gone.
  const open = async (entry: RunHistoryEntry, workflows: readonly SavedWorkflowEntry[] = [WORKFLOW], id = entry.id) => {
    // The history is a list with this one run.
    main = new MainProcess({ 'settings:get': [entry] });
    // Loads what the test passed in and saves nothing.
    const storage = { load: async () => workflows, loadLatePasswords: async () => new Map(), save: async () => {} };
    // The wildcard route lets the page leave for `/history` or `/build` without their components;
    // the router would reject an address that no route matches.
    TestBed.configureTestingModule({
      providers: [
        provideRouter([
          { path: 'history/:runId', component: RunDetailComponent },
          { path: '**', children: [] },
        ]),
        { provide: WORKFLOW_STORAGE, useValue: storage },
      ],
    });
    manager = TestBed.inject(WorkflowManagerService);
    // Awaited before the page exists, so its workflow is already known when the page first looks
    // for it.
    await manager.loadIndex();
    harness = await RouterTestingHarness.create('/history');
    // The history is read by the page itself, as after a reload.
    await harness.navigateByUrl(`/history/${id}`);
    // Reading the history is asynchronous, and until it is done the page has no run to show.
    await harness.fixture.whenStable();
    page = harness.fixture.nativeElement as HTMLElement;
  };

  // The history holds `a` while the address asks for `b`. The page can tell only after reading the
  // history, hence the polling; the missing `h1` shows that it has been left.
  it('leads back to the list for a run that the history, once read, does not hold', async () => {
    await open(run('a'), [], 'b');
    await expect.poll(() => [address(), texts('h1')]).toEqual(['/history', []]);
  });

  // 110 documents are 103 processed and 7 failed. Three failures have a row, so 7 - 3 = 4 are
  // reported as not listed, although 10 results were omitted: the other omitted ones weren't
  // failures.
  it('shows what became of each document', async () => {
    await open(
      run('Monthly', {
        trigger: 'watch',
        filesProcessed: 110,
        succeeded: 103,
        failed: 7,
        fileResults: [
          failedFile('c.pdf', 'folder-not-writable'),
          failedFile('a.pdf', 'ostrel-timeout', 'Make searchable (OCR)'),
          failedFile('b.pdf', 'ostrel-timeout', 'Make searchable (OCR)'),
        ],
        fileResultsOmitted: 10,
        stepResults: [
          { stepIndex: 0, stepName: 'Make searchable (OCR)', succeeded: 7, failed: 3, skipped: 0 },
          { stepIndex: 1, stepName: 'Optimize PDF', succeeded: 0, failed: 2, skipped: 1 },
          { stepIndex: 2, stepName: 'Merge PDFs', succeeded: 5, failed: 0, skipped: 2 },
        ],
      }),
    );
    expect(texts('[pageStatus]')).toEqual(['Mon 3 Jan 2000, 16:10 · Automatic run']);
    expect(texts('dl > div')).toEqual(['Documents110', 'Processed103', 'Failed7', 'Saved toProcessed']);
    expect(texts('ol > li')).toEqual([
      '1. OCR7 done · 3 failed',
      '2. Optimize PDF0 done · 2 failed · 1 skipped',
      '3. Merge PDFs5 done · 2 skipped',
    ]);
    // A step with nothing done and failures is an error; one that got some documents through but
    // failed or skipped others is a warning.
    expect(all('.tally').map(({ dataset }) => dataset['tone'])).toEqual(['warning', 'error', 'warning']);
    expect(texts('h2')).toEqual(['Steps', 'Failed files (7)']);
    // The larger group comes first, although the file of the smaller one was recorded first.
    expect(texts('orvend-failure-group header')).toEqual([
      "Ostrel didn't respond in time · 2 files listed Retry these 2",
      'Not allowed to save in Processed · 1 file listed Choose another folder',
    ]);
    // The recorded step name "Make searchable (OCR)" is shown under its current name, and index 1
    // as step 2.
    expect(texts('orvend-failure-group li')[0]).toBe('a.pdfStep 2 · OCR');
    expect(texts('.remark')).toEqual(['4 more files are not listed.']);
  });

  it.each<['quit' | 'crash', string, string]>([
    ['quit', 'You stopped the run. 8 of 30 documents were processed.', "The other 22 weren't touched."],
    ['crash', 'The run stopped unexpectedly after 8 of 30 documents.', 'Run the rest again; if it keeps happening,'],
  ])('says why a run that a %s cut off has no end, and offers the rest', async (cutOffBy, title, body) => {
    // The 22 names are what is left of 30 documents after 8 were processed.
    const unfinishedFiles = { fileNames: Array.from({ length: 22 }, (_, i) => `${i}.pdf`), count: 22, cutOffBy };
    await open(run('a', { filesProcessed: 30, succeeded: 8, unfinishedFiles }));
    expect(texts('h2')).toEqual([title]);
    expect(texts('.why')[0]).toContain(body);
    await press('Run the other 22');
    expect(manager.pendingFixAction()).toMatchObject({ kind: 'run-the-rest', fileNames: unfinishedFiles.fileNames });
  });

  // Three documents failed, and `left` holds those that no newer run took up. With `b.pdf` left,
  // `takenUp` is 3 - 1 = 2. Its group then offers a retry of that one file, not of both that timed
  // out, and the password group of `c.pdf` offers nothing.
  it.each([
    [[], '3 documents are in a newer run.', []],
    [
      ['b.pdf'],
      '2 documents are in a newer run.',
      ['Run again for the failed file', 'Ask Ostrel Assistant to help fix this', 'Retry this one'],
    ],
  ])('tells what became of each document, and offers those that no newer run has: %j', async (left, note, offers) => {
    const late = ['a.pdf', 'b.pdf'].map((name) => failedFile(name, 'ostrel-timeout'));
    await open(
      run('a', {
        ...{ filesProcessed: 5, succeeded: 2, failed: 3, takenUp: 3 - left.length },
        unfinishedFiles: { fileNames: left, count: 3 },
        fileResults: [...late, failedFile('c.pdf', 'password-protected')],
      }),
    );
    expect(texts('dl > div').slice(0, 3)).toEqual(['Documents5', 'Processed2', 'Failed3']);
    expect(texts('.note')).toEqual([note]);
    // Drops the buttons that open something or lead back to the history, so that just the offers
    // to mend or retry remain.
    expect(texts('button').filter((label) => !/^(Open|History)/.test(label))).toEqual(offers);
  });

  // Such a run succeeded in full, so this list is the one sign that a word wasn't found.
  it('names the documents that lack a word which was to be hidden', async () => {
    await open(run('a', { filesProcessed: 2, succeeded: 2, missingWords: [{ fileName: 'b.pdf', words: ['Falcon'] }] }));
    expect(texts('orvend-file-list li')).toEqual(['b.pdf“Falcon”']);
  });

  // Two documents were skipped but no row tells which, so the page admits the gap instead of
  // showing an empty list. The folder's name is found despite the trailing backslash.
  it('says that nothing is known of the documents', async () => {
    await open(run('a', { filesProcessed: 2, skipped: 2, destFolder: 'C:\\Work\\Invoices\\' }));
    expect(texts('dl > div')).toEqual(['Documents2', 'Processed0', 'Skipped2', 'Saved toInvoices']);
    expect([texts('h2'), texts('.remark')]).toEqual([[], ['The per-file detail for this run was not recorded.']]);
  });

  // Opening depends on saved documents: a single merged output opens itself, two fall back to the
  // folder, and none saved offers nothing. The retry label depends on whether the unfinished count
  // equals the failed one: 2 against 0 gives "the other 2", 9 against 9 gives "failed". With 9
  // failed but two names kept, two can run again.
  it.each<[Partial<RunHistoryEntry>, string[]]>([
    [{}, ['Open folder']],
    [{ mergedToSingleFile: true, outputPaths: ['/m.pdf'] }, ['Open merged PDF']],
    [{ mergedToSingleFile: true, outputPaths: ['/m.xlsx'] }, ['Open merged file']],
    [{ mergedToSingleFile: true, outputPaths: ['/m.pdf', '/n.pdf'] }, ['Open folder']],
    [{ succeeded: 0 }, []],
    [{ unfinishedFiles: { fileNames: ['e.pdf', 'f.pdf'], count: 2 } }, ['Open folder', 'Run the other 2']],
    [{ failed: 1, unfinishedFiles: { fileNames: ['e'], count: 1 } }, ['Open folder', 'Run again for the failed file']],
    [{ failed: 9, unfinishedFiles: { fileNames: ['e', 'f'], count: 9 } }, ['Open folder', 'Run again for 2 failed']],
    [{ failed: 9, unfinishedFiles: { fileNames: [], count: 9 } }, ['Open folder']],
  ])('offers for %j: %j', async (more, labels) => {
    // `more` is spread last, so a case can set `succeeded` back to 0.
    await open(run('a', { succeeded: 7, ...more }));
    // "Open workflow" is left out because it is there in each case and would only pad the table.
    expect(texts('.run button').filter((label) => label !== 'Open workflow')).toEqual(labels);
  });

  // Loading a workflow drops a pending fix, so finding both the workflow and the fix here shows
  // that the fix was set after the load.
  it('hands the unfinished documents to the builder, after it has opened their workflow', async () => {
    await open(run('a', { unfinishedFiles: { fileNames: ['e.pdf', 'f.pdf'], count: 2 } }));
    await press('Run the other 2');
    expect([address(), manager.id(), manager.pendingFixAction()]).toEqual([
      '/build',
      'w',
      { kind: 'run-the-rest', label: 'Run the other 2', fileNames: ['e.pdf', 'f.pdf'], sourceFolder: '/in' },
    ]);
  });

  // The failure was recorded at index 1, "Optimize PDF". If the workflow now has that step alone,
  // it is found at index 0 and the fix names step 1; behind two OCR steps it is at index 2, so
  // step 3. `null` stands for a step that is gone.
  it.each<[RunReasonId, string, SavedWorkflowEntry, object | null]>([
    ['ostrel-timeout', 'Retry this one', WORKFLOW, { kind: 'run-the-rest', fileNames: ['a.pdf'] }],
    ['folder-not-writable', 'Choose another folder', WORKFLOW, { kind: 'choose-folder', target: 'output' }],
    ['password-protected', 'Add Unprotect PDF', WORKFLOW, { kind: 'add-step', beforeStepNumber: 2 }],
    // Since the run, the step has moved or gone.
    [
      'password-protected',
      'Add Unprotect PDF',
      workflowWith('Optimize PDF'),
      { kind: 'add-step', beforeStepNumber: 1 },
    ],
    ['wrong-password', 'Change the password', workflowWith('OCR', 'OCR', 'Optimize PDF'), { stepNumber: 3 }],
    ['wrong-password', 'Change the password', workflowWith('OCR', 'Flatten PDF'), null],
  ])('hands the fix for %s to the builder: %s', async (reasonId, label, workflow, fix) => {
    await open(run('a', { failed: 1, fileResults: [failedFile('a.pdf', reasonId)] }), [workflow]);
    await press(label);
    if (fix) expect(manager.pendingFixAction()).toMatchObject(fix);
    else expect(toasts()).toEqual(['"Optimize PDF" is no longer a step of this workflow.']);
    // When the step is gone, the person stays on the run and no builder opens.
    expect(address()).toBe(fix ? '/build' : '/history/a');
  });

  // One failed file is pointed out by name, while for two only the folder is opened. The second
  // page has no workflow at all, since showing a folder doesn't need one.
  it('shows a failed document where it stands, or says that its folder is gone', async () => {
    const one = failedFile('a.pdf', 'damaged-file');
    const other = failedFile('b.pdf', 'damaged-file');
    await open(run('a', { failed: 1, fileResults: [one] }));
    main.answer('shell:show-in-folder', { ok: true });
    await press('Show in folder');
    // The folder was found, so no warning may appear.
    expect([main.sent('shell:show-in-folder'), toasts()]).toEqual([[{ folder: '/in', fileName: 'a.pdf' }], []]);

    // `open` configures the TestBed again, which Angular refuses once something has been injected
    // from it.
    TestBed.resetTestingModule();
    await open(run('a', { failed: 2, fileResults: [one, other] }), []);
    await press('Show in folder');
    await expect.poll(toasts).toEqual(["Can't find that folder. It may have been moved or deleted."]);
    expect(main.sent('shell:show-in-folder')).toEqual([{ folder: '/in' }]);
  });

  // The workflow's name still matches, but no saved workflow has the id `gone`, and the name alone
  // isn't enough. A plain retry is disabled, whereas adding a step stays clickable and explains
  // itself with a message.
  it('offers nothing that needs a workflow which is gone', async () => {
    const fileResults = [failedFile('a.pdf', 'ostrel-timeout'), failedFile('b.pdf', 'password-protected')];
    const unfinishedFiles = { fileNames: ['a.pdf'], count: 1 };
    await open(run('a', { workflowName: 'Invoices', workflowId: 'gone', fileResults, unfinishedFiles }));
    expect(texts('.run button')).toEqual([]);
    expect(texts('button:disabled')).toEqual(['Retry this one']);
    expect(texts('.note')).toEqual(['This workflow no longer exists.']);
    await press('Add Unprotect PDF');
    expect(toasts()).toEqual(['This workflow no longer exists.']);
  });

  describe('asked about by the assistant', () => {
    // Keeps step index 1 under another name, so these two and `late` failed at "step 2" of
    // differently named blocks.
    const locked = ['a.pdf', 'b.pdf'].map((name) => failedFile(name, 'password-protected', 'Make searchable (OCR)'));
    const late = failedFile('c.pdf', 'ostrel-timeout');
    // A request carries the whole conversation; its last message is the question just asked.
    const sent = () => (main.sent('llm:stream') as LlmStreamRequest[]).map(({ messages }) => messages.at(-1)?.content);
    const ask = () => press('Ask Ostrel Assistant to help fix this');

    // The two locked files outnumber the late one, so their group leads the question and supplies
    // the offered fix. OCR is second in this workflow, hence "before step 2".
    it('tells it all reasons, and offers the step that mends most of them, until the page is left', async () => {
      const workflow = workflowWith('Flatten PDF', 'OCR');
      await open(run('Monthly', { failed: 3, logPath: '/1.log', fileResults: [late, ...locked] }), [workflow]);
      const assistant = TestBed.inject(AssistantStore);
      // An answer that never ends keeps the first question in progress while the second click
      // comes.
      main.answer('llm:stream', () => new Promise(() => {}));
      await ask();
      // Asked twice on purpose: the check on `sent` expects a single request.
      await ask();
      expect([address(), assistant.isOpen()]).toEqual(['/history/Monthly', true]);
      const lines = [
        'My workflow "Invoices" had files that didn\'t go through:',
        '- 2 files failed at step 2 (OCR): Files are password protected.',
        "- 1 file failed at step 2 (Optimize PDF): Ostrel didn't respond in time.",
        'Can you explain why, and tell me how to fix it?',
      ];
      await expect.poll(sent).toEqual([[{ type: 'text', text: lines.join('\n') }]]);
      expect(assistant.runContext()).toMatchObject({ runId: 'Monthly', workflowId: 'w', logPath: '/1.log' });
      const offer = { title: 'Add Unprotect PDF before step 2', detail: "You'll need their password" };
      expect(assistant.pendingFix()).toMatchObject(offer);
      expect(assistant.activeConversation()?.workflowId).toBe('w');

      // Leaving the page must take back both the context and the offer.
      await harness.navigateByUrl('/history');
      expect([assistant.runContext(), assistant.pendingFix()]).toEqual([null, null]);
    });

    // The question has to outlive the page, because the person may leave while the chats are still
    // loading.
    it('is asked also when the page is left before the chats are read', async () => {
      await open(run('a', { failed: 2, fileResults: locked }), [workflowWith('Flatten PDF', 'OCR')]);
      let read: (chats: unknown) => void = () => undefined;
      // Set only after `open`, as the history is read over the same channel and would hang as
      // well.
      main.answer('settings:get', () => new Promise((resolve) => (read = resolve)));
      await ask();
      await harness.navigateByUrl('/history');
      // Lets the chats arrive, empty, once the page is gone.
      read([]);
      await expect.poll(sent).toHaveLength(1);
      expect(TestBed.inject(AssistantStore).activeConversation()?.workflowId).toBe('w');
    });
  });

  // A recorded message is quoted when there is one. The same reason at two steps gives two lines,
  // with index 1 worded as step 2.
  it.each<[string, readonly RunFileResult[], string]>([
    ['one skipped', [skippedFile('a.png', 'No PDF')], '- 1 file was skipped: X. The recorded message was: "No PDF"'],
    ['several skipped', [skippedFile('a.png'), skippedFile('b.png')], '- 2 files were skipped: X.'],
    [
      'one reason at two steps',
      [1, 2, 2].map((stepIndex) => ({ ...skippedFile('a.png'), skip: { reason: '', stepIndex } })),
      '- 1 file was skipped at step 2: X.\n- 2 files were skipped at step 3: X.',
    ],
  ])('words the question for %s', (_, files, lines) => {
    // The title is replaced so that the wording around it is tested and not the title itself.
    const groups = groupRunFailures(files).map((group) => ({ ...group, title: 'X' }));
    // Cuts off the opening and closing sentences, which leaves the lines of the groups.
    expect(failedRunQuestion(run('a'), groups).split('\n').slice(1, -1).join('\n')).toBe(lines);
    // A skipped document has no fix to offer.
    expect(groups.map((group) => fixOfferFor(group, 'w', []))).toEqual([null]);
  });

  // Three files wait but two paths were kept, so 3 - 2 = 1 is reported as not listed. A waiting
  // run offers no retry, as it still starts by itself.
  it('says why a run never started, also in the words of a later version', async () => {
    const attempt = attemptOf({ waitingFiles: ['/in/a.pdf', 'C:\\in\\b.pdf'], waitingCount: 3 });
    await open(run('a', { attempt }));
    expect(texts('[pageStatus]')).toEqual(['Mon 3 Jan 2000, 16:10 · Waiting']);
    expect(texts('h2')).toEqual(['Signed out', '3 files waiting']);
    expect(texts('.message')).toEqual(["3 files are waiting and will run once you're signed back in."]);
    expect(texts('.run button')).toEqual(['Open workflow']);
    expect(texts('li')).toEqual(['a.pdf', 'b.pdf']);
    expect(texts('.remark')).toEqual(['1 more file is not listed.']);

    TestBed.resetTestingModule();
    // The cast lets an unknown reason past the type check, and the page must fall back to a
    // general title.
    await open(run('a', { attempt: { ...attempt, reason: 'eclipse' as 'offline' } }));
    expect(texts('h2')).toEqual(['The run didn’t start', '3 files waiting']);
  });

  // The reason alone would promise that the files will still run, so its explanation gives way to
  // the one for a run that was given up. The builder gets bare file names; the folder travels
  // separately.
  it('runs the files of an automatic run that nothing starts anymore', async () => {
    const attempt = attemptOf({ waitingFiles: ['/in/a.pdf', '/in/b.pdf'], waitingCount: 2 });
    await open(run('a', { attempt: { ...attempt, status: 'didnt-run' } }));
    expect(texts('.message')).toEqual(['Nothing ran within 24 hours, and nothing will start by itself anymore.']);
    await press('Retry the 2 files');
    expect(manager.pendingFixAction()).toMatchObject({ kind: 'run-the-rest', fileNames: ['a.pdf', 'b.pdf'] });
  });
});
