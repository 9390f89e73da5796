/*
 * Plays runs against a fake desk and checks what the banner offers after each of them. Tests start
 * runs through `RunControl`, feed events into the run that the desk has captured, finish it, and
 * read the view again. Closing, leaving, reopening and changing the workflow in between show which
 * source wins: a stopped watch, then a refused run, then the finished run or one recorded in
 * History. The order of steps matters, since `settle` lets a run start before its events are sent,
 * and `TestBed.tick` flushes effects before the next assertion.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { ConnectivityStore } from '@orvend/core-data-access';
import type { RunCompletedEvent, RunEvent, RunReasonId } from '@orvend/core-utils';
import { RunEventType } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { AuthStore } from '@orvend/settings-data-access';
import { editedNow } from '@orvend/shared-utils';
import type { Subject } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { SIGNED_IN, SIGNED_OUT } from '../../../bridge/data-access/testing/main-process';
import { RunBanner } from './run-banner';
import { RunControl } from './run-control';
import { FixActions } from './fix-actions';
import { StepAdding } from './step-adding';
import { documentOf, newStep, settle } from './testing/builder-desk';
import { RunDesk, readyEntry } from './testing/run-desk';
import { WorkflowFolders } from './workflow-folders';

const MERGE = { blockMethod: 'merge', blockName: 'Merge PDFs', parameterValues: {} };

describe('the banner', () => {
  let desk: RunDesk;

  // A function and not a value, so that each assertion reads the computed view as it is at that
  // moment.
  const shown = () => desk.get(RunBanner).view();
  // Plays one whole run; `outcome` overrides counts of the completion event, and without it both
  // documents succeed. It expects an empty banner while the run goes on, so it can't be used while
  // a stopped watch is shown, which stays visible during runs.
  const run = async (outcome: Partial<RunCompletedEvent> = {}) => {
    desk.get(RunControl).run();
    await settle();
    expect(shown()).toBeUndefined();
    await desk.finish(desk.runs.at(-1)!, outcome);
  };

  beforeEach(async () => {
    desk = new RunDesk();
    await desk.load(readyEntry('a'), readyEntry('b'), readyEntry('merge', { document: documentOf('merge', MERGE) }));
    desk.open('a');
    await settle();
  });

  // An offer needs a run without failures and a documents folder that isn't in `manualRunFolders`
  // yet. The first run has one failure, so it neither offers anything nor uses up the folder's
  // single chance.
  it('offers automatic runs once for each folder, after a run without any trouble', async () => {
    await run({ succeededFiles: 1, failedFiles: 1 });
    expect(shown()).toMatchObject({ tone: 'warning', offerAutomation: false });
    await run();
    expect(shown()).toMatchObject({
      tone: 'success',
      title: '2 documents processed · Saved to out-a',
      offerAutomation: true,
    });
    // The folder is stored as soon as the clean run completes, not when the offer is answered.
    // That is why the third run offers nothing, even though withdrawing the offer by itself stores
    // nothing.
    expect(desk.stored('a')?.manualRunFolders).toEqual(['/in-a']);
    desk.get(RunBanner).withdrawOffer();
    expect(shown()).toMatchObject({ offerAutomation: false });
    await run();
    expect(shown()).toMatchObject({ tone: 'success', offerAutomation: false });
    // The page now points to `/new`, but the retry runs a file from `/older`. Its success says
    // nothing about `/new`, so that folder must not be remembered, or its own first run would come
    // without the offer.
    desk.manager.setSourceFolder('/new');
    desk.get(RunControl).runTheRest({ fileNames: ['a.pdf'], sourceFolder: '/older' });
    await settle();
    await desk.finish(desk.runs.at(-1)!);
    expect(shown()).toMatchObject({ tone: 'success', offerAutomation: false });
    expect(desk.stored('a')?.manualRunFolders).toEqual(['/in-a']);
  });

  it('offers the failed documents again once the workflow has changed', async () => {
    await run({ succeededFiles: 0, failedFiles: 2 });
    desk.get(StepAdding).add(newStep('x'), 0);
    TestBed.tick();
    const fix = { kind: 'run-the-rest', label: 'Retry the 2 files', fileNames: ['a.pdf', 'b.pdf'] };
    expect(shown()).toMatchObject({ title: 'Nothing was saved. All 2 documents failed.', fix });
    // The result belongs to workflow `a`, so opening another workflow must not carry it over.
    desk.open('b');
    expect(shown()).toBeUndefined();

    desk.open('a');
    await run({ succeededFiles: 1, failedFiles: 1 });
    desk.get(StepAdding).add(newStep('y'), 0);
    TestBed.tick();
    desk.get(RunBanner).close();
    expect(shown()).toBeUndefined();
    // After this clean run and one more change, the earlier runs with failures must not come back.
    // Without a run opened in History, `mended` considers just the last one, which has nothing
    // left to retry.
    await run();
    desk.get(StepAdding).add(newStep('z'), 0);
    TestBed.tick();
    expect(shown()).toBeUndefined();
  });

  it('offers them also when the workflow was changed elsewhere, first those of the run that was opened in History', async () => {
    // Changes the entry while the page is closed, so the banner can learn of it only by comparing
    // the entry's `lastSavedAt` with the run's `completedAt`.
    const changeElsewhere = () => {
      desk.leave();
      desk.manager.changeEntry('a', editedNow());
      desk.open('a');
    };
    await run({ succeededFiles: 1, failedFiles: 1 });
    const history = TestBed.inject(HistoryStore);
    const [first] = history.entries();
    desk.leave();
    desk.open('b');
    desk.open('a');
    // With a completion time in the far future, the workflow counts as unchanged since the run, so
    // its failure alone brings no banner after reopening.
    history.replaceEntry({ ...first!, completedAt: '2999-01-01T00:00:00.000Z' });
    expect(shown()).toBeUndefined();

    // Spreading `first` again also restores the real completion time, so the next change counts as
    // later than the run.
    history.replaceEntry({ ...first!, unfinishedFiles: { fileNames: ['b.pdf'], count: 1 } });
    changeElsewhere();
    expect(shown()).toMatchObject({
      title: '1 of 2 documents processed. 1 failed.',
      fix: { kind: 'run-the-rest', label: 'Retry this file', fileNames: ['b.pdf'], sourceFolder: '/in-a' },
    });

    // A newer run without failures becomes the last one and hides the older run, although that one
    // still has an unfinished document.
    history.recordRun({ ...first!, id: 'later', failed: 0, startedAt: new Date().toISOString() });
    changeElsewhere();
    expect(shown()).toBeUndefined();
    // The run opened in History is looked at before the last one, so `b.pdf` is offered again.
    // Closing then marks this older row, and the search falls through to the newer run, which has
    // nothing to offer.
    history.markOpened(first!.id);
    expect(shown()?.fix).toMatchObject({ fileNames: ['b.pdf'] });
    desk.get(RunBanner).close();
    expect(shown()).toBeUndefined();
  });

  // Reports a failed step for one document. The error text is empty, so what the banner says has
  // to come from `reasonId`. The run itself goes on until the test finishes it.
  const failAt = (events: Subject<RunEvent>, fileIndex: number, reasonId: RunReasonId) => {
    const step = { stepIndex: 0, stepName: 'Optimize PDF', blockId: 'optimize-pdf' };
    const reason = { failureKind: 'unknown', error: '', reasonId } as const;
    events.next({ type: 'stepFailed', timestampUtc: '', fileIndex, ...step, ...reason });
  };

  it('offers documents of a format that no step took, once one takes them', async () => {
    desk.get(RunControl).run();
    await settle();
    const { events } = desk.runs[0]!;
    const about = { timestampUtc: '', fileIndex: 1 };
    const step = { stepIndex: 0, stepName: 'Optimize PDF', blockId: 'optimize-pdf' };
    const declined = { reason: 'No', reasonKind: 'unsupported_format', reasonId: 'format-not-supported' } as const;
    const saved = { success: true, outputPaths: ['/out-a/a.pdf'] };
    events.next({ type: 'fileCompleted', timestampUtc: '', fileIndex: 0, fileName: 'a.pdf', ...saved });
    events.next({ ...about, type: 'fileStarted', fileName: 'letter.docx' });
    events.next({ ...about, ...step, ...declined, type: 'stepSkipped' });
    // The completion event has an empty file name, so the name in the later retry has to come from
    // the `fileStarted` event with the same index.
    events.next({ ...about, type: 'fileCompleted', fileName: '', success: false, skipped: true, outputPaths: [] });
    await desk.finish(desk.runs[0]!, { succeededFiles: 1, skippedFiles: 1 });
    // Kept in a variable, because the banner disappears after the next change while the test still
    // needs its fix.
    const fix = shown()?.fix;
    expect(fix).toMatchObject({ kind: 'add-step', blockName: 'Word, Excel or PowerPoint to PDF' });
    // This step doesn't take Word files either. No document failed, and `takenNow` finds none, so
    // the change alone doesn't make the run worth repeating.
    desk.get(StepAdding).add(newStep('x'), 0);
    TestBed.tick();
    expect(shown()).toBeUndefined();
    // Adds the step that converts Word files. Now `takenNow` yields `letter.docx`, and one file in
    // total gives the label "Retry this file".
    desk.get(FixActions).perform(fix!);
    TestBed.tick();
    const retry = { kind: 'run-the-rest', label: 'Retry this file', fileNames: ['letter.docx'] };
    expect(shown()).toMatchObject({ title: '1 of 2 documents processed. 1 skipped.', fix: retry });
    desk.get(RunBanner).close();
    expect(shown()).toBeUndefined();
  });

  it('offers no retry of documents that run again by themselves, and says of them what History says', async () => {
    desk.get(RunControl).run();
    await settle();
    failAt(desk.runs[0]!.events, 1, 'signed-out');
    await desk.finish(desk.runs[0]!, { succeededFiles: 1, failedFiles: 1 });
    // `toEqual` is exact here: the fix must carry no further fields, such as file names.
    expect(shown()?.fix).toEqual({ kind: 'run-the-rest', label: 'Sign in and retry', signsIn: true });
    const history = TestBed.inject(HistoryStore);
    const waiting = {
      status: 'waiting',
      reason: 'signed-out',
      waitingFiles: ['/in-a/b.pdf'],
      waitingCount: 1,
    } as const;
    // An entry with `attempt` stands for documents that wait to run, not for a finished run, and
    // `RecordedRuns` filters it out. The banner still has to take account of it, and drops its own
    // retry because these documents run without the person.
    const attempt = { ...waiting, waitingSince: '', sourceFolder: '/in-a', destFolder: '/out-a' };
    history.recordRun({ ...history.entries()[0]!, id: 'waits', attempt });
    expect(shown()).toMatchObject({
      title: '1 of 2 documents processed.',
      body: "1 file are waiting and will run once you're signed back in.",
    });
    expect([shown()?.fix, shown()?.secondary]).toEqual([undefined, undefined]);
  });

  it('goes on with what a sign-out has cost as soon as somebody is signed in', async () => {
    await run({ succeededFiles: 1, failedFiles: 1 });
    const session = TestBed.inject(AuthStore);
    session.setStatus(SIGNED_OUT);
    // The sign-in is answered with "signed out", so the retry has to be held back: one login
    // request is sent, but no second run starts until the session changes below.
    desk.main.answer('auth:login', SIGNED_OUT);
    desk.get(FixActions).perform({ kind: 'run-the-rest', label: '', fileNames: ['b.pdf'], signsIn: true });
    await settle();
    expect([desk.runs.length, desk.main.sent('auth:login').length]).toEqual([1, 1]);
    session.setStatus(SIGNED_IN);
    await settle();
    expect(desk.runs[1]?.request.sourceFiles).toEqual(['/in-a/b.pdf']);
  });

  it('tells of a run that has failed by itself that it stopped, here and in History', async () => {
    desk.get(RunControl).run();
    await settle();
    // The event stream breaks off with an error instead of a completion event. A run that was cut
    // off this way can be offered again without any change to the workflow.
    desk.runs[0]!.events.error(new Error('No room for temporary files'));
    await settle();
    expect(shown()).toMatchObject({
      title: 'The run stopped unexpectedly after 0 of 2 documents.',
      fix: { label: 'Run the other 2' },
      secondary: { kind: 'export-diagnostics' },
    });
    expect(TestBed.inject(HistoryStore).entries()).toMatchObject([{ unfinishedFiles: { cutOffBy: 'crash' } }]);
  });

  it('offers what a lost results folder has cost, in the folder that is chosen then', async () => {
    desk.get(RunControl).run();
    await settle();
    const { events } = desk.runs[0]!;
    const about = { timestampUtc: '', fileIndex: 1, fileName: 'b.pdf' };
    const step = { stepIndex: 0, stepName: 'Optimize PDF', blockId: 'optimize-pdf' };
    const reason = { failureKind: 'unknown', error: '', reasonId: 'results-folder-missing' } as const;
    // The failure of the second document arrives before the first one completes, so results have
    // to be matched by `fileIndex` and not by order of arrival.
    events.next({ ...about, ...step, ...reason, type: 'stepFailed' });
    events.next({
      ...{ type: 'fileCompleted', timestampUtc: '', fileIndex: 0, fileName: 'a.pdf' },
      ...{ success: true, outputPaths: ['/out-a/a.pdf'] },
    });
    // Although `a.pdf` is already reported as saved, the note waits until the run has ended.
    expect(desk.get(RunBanner).savedNote()).toBe('');
    await desk.finish(desk.runs[0]!, { succeededFiles: 1, failedFiles: 1 });
    expect(shown()).toMatchObject({
      title: '1 of 2 documents processed. 1 failed.',
      body: 'out-a may have been moved or renamed, or its drive is disconnected.',
      fix: { kind: 'run-the-rest', label: 'Retry this file' },
      openLabel: '',
    });
    expect(desk.get(RunBanner).savedNote()).toBe('1 file saved');

    desk.main.answer('dialog:open-folder', '/rescued');
    desk.get(WorkflowFolders).browse('results');
    await settle();
    // The note counts files in the folder that the card shows. The run saved to `/out-a` and the
    // card now shows `/rescued`, so the count no longer applies.
    expect(desk.get(RunBanner).savedNote()).toBe('');
    expect(shown()).toMatchObject({
      body: expect.stringMatching(/disconnected\. Results now go to rescued\.$/),
      fix: { fileNames: ['b.pdf'] },
    });
    // The retry reads `b.pdf` from the run's documents folder but saves to the folder chosen since
    // then.
    desk.get(FixActions).perform(shown()!.fix!);
    await settle();
    expect(desk.runs[1]?.request).toMatchObject({ sourceFiles: ['/in-a/b.pdf'], destDir: '/rescued' });
  });

  it('stays closed, also after a change of the workflow and a restart', async () => {
    await run({ succeededFiles: 1, failedFiles: 1 });
    desk.get(RunBanner).close();
    desk.get(StepAdding).add(newStep('x'), 0);
    TestBed.tick();
    expect(shown()).toBeUndefined();
    // A stopped watch is a separate banner with its own closed mark, so it appears although the
    // run's banner was closed.
    desk.manager.setWatchStopped('a', 'folder-missing');
    expect(shown()).toBeDefined();
    desk.get(RunBanner).close();
    desk.leave();
    desk.open('a');
    expect(shown()).toBeUndefined();
    const [stored] = (desk.main.sent('settings:set').at(-1) as { runHistory: unknown[] }).runHistory;
    // Both marks have to be in the stored data, since a restart has nothing else to go by.
    expect([stored, desk.stored('a')]).toMatchObject([{ bannerClosed: true }, { watchStopClosed: true }]);
    // Closing applies to one stop. When watching stops anew, the person has to be told again.
    desk.manager.setWatchStopped('a', 'folder-missing');
    expect(shown()).toBeDefined();
  });

  it('first says why watching stopped; closed, it shows the run until the page is left', async () => {
    await run();
    desk.manager.setWatchStopped('a', 'folder-missing');
    expect(shown()).toMatchObject({
      title: 'a stopped running automatically.',
      fix: { target: 'source' },
      openLabel: '',
    });
    desk.get(RunBanner).close();
    expect(shown()?.tone).toBe('success');
    // Closing hides the message but keeps the reason, so the workflow still counts as stopped.
    expect(desk.manager.savedWorkflows()[0]?.watchStopped).toBe('folder-missing');
    desk.manager.setWatchStopped('a', null);
    TestBed.tick();
    expect(shown()?.tone).toBe('success');
    desk.manager.setWatchStopped('a', 'folder-missing');
    expect(shown()?.tone).toBe('warning');

    // With the stop closed, the run's result is the visible banner, so leaving the page drops it
    // from the store. Behind an open stop it would be kept.
    desk.get(RunBanner).close();
    desk.leave();
    expect(desk.store.runs().has('a')).toBe(false);
  });

  it('asks to sign in, and shows the last run again when it is closed', async () => {
    await run();
    TestBed.inject(AuthStore).setStatus(SIGNED_OUT);
    desk.get(RunControl).run();
    await settle();
    expect(shown()).toMatchObject({ tone: 'error', title: 'Sign in to run this workflow.', fix: { kind: 'sign-in' } });
    // Clears just the refusal, which uncovers the earlier result; it takes a second close to
    // dismiss that one.
    desk.get(RunBanner).close();
    expect(shown()?.tone).toBe('success');
    desk.get(RunBanner).close();
    expect(shown()).toBeUndefined();
  });

  it('blames the connection only while there is none, and for nothing else that went wrong', async () => {
    const connectivity = TestBed.inject(ConnectivityStore);
    const titleOffline = async (reasonId: RunReasonId) => {
      desk.get(RunControl).run();
      await settle();
      const started = desk.runs.at(-1)!;
      failAt(started.events, 1, reasonId);
      await desk.finish(started, { succeededFiles: 1, failedFiles: 1 });
      // The connection is reported lost after the run has ended, so the title has to follow the
      // connectivity state and not a snapshot taken at completion.
      [1, 2].forEach(() => connectivity.reportUnreachable());
      return shown()?.title;
    };
    expect(await titleOffline('no-connection')).toBe('The connection to Ostrel was lost after 1 of 2 documents.');
    connectivity.reportReachable();
    expect(shown()?.title).not.toContain('connection');
    // Offline again, but the document failed for another reason, so the title must stay the
    // ordinary one.
    expect(await titleOffline('wrong-password')).toBe('1 of 2 documents processed. 1 failed.');
  });

  it('opens the one merged file', async () => {
    desk.open('merge');
    await settle();
    desk.get(RunControl).run();
    await settle();
    const [started] = desk.runs;
    started?.events.next({
      type: RunEventType.FILE_COMPLETED,
      timestampUtc: '',
      fileIndex: 2,
      fileName: 'merged.pdf',
      success: true,
      outputPaths: ['/out-merge/merged.pdf'],
    });
    await desk.finish(started!);
    expect(shown()).toMatchObject({ openLabel: 'Open merged PDF', open: 'file' });
    expect(desk.get(RunBanner).savedNote()).toBe('1 file saved');
    // Since `open` is `file`, this opens the merged file itself and doesn't show the results
    // folder.
    await desk.get(RunBanner).openResults();
    expect(desk.main.sent('shell:open-file')).toEqual(['/out-merge/merged.pdf']);
  });

  it("leads to the workflow's newest run, or to all of them", async () => {
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    // Before any run there is no row to point to, so this leads to the whole list.
    desk.get(RunBanner).seeDetails();
    await run();
    await run();
    desk.get(RunBanner).seeDetails();
    expect(navigate.mock.calls.map(([path]) => path)).toEqual([['/history'], ['/history', expect.any(String)]]);
  });
});
