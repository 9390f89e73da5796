/*
 * Follows the folders of a workflow from the person's choice to what is stored, sent to the main
 * process and shown. Each test starts with workflow a open in manual mode and with b stored as
 * automatic and watched. Answers of the main process are set per channel, and several tests hold
 * one back to act before it arrives. The stored mode, the watch switch and the reason for a
 * stopped watch are compared together, because a change of folder or mode can touch all three.
 */
import { TestBed } from '@angular/core/testing';
import type { RunFolderCheck } from '@orvend/bridge-contract';
import { NotificationStore } from '@orvend/core-data-access';
import { SettingsStore } from '@orvend/settings-data-access';
import { ConfirmService } from '@orvend/shared-ui';
import type { WorkflowMode } from '@orvend/shared-utils';
import { RunBanner } from './run-banner';
import { RunControl } from './run-control';
import { RunMode } from './run-mode';
import { RunReadiness } from './run-readiness';
import { settle } from './testing/builder-desk';
import { FOLDERS_ARE_THERE, RunDesk, readyEntry } from './testing/run-desk';
import { WorkflowFacts } from './workflow-facts';
import { WorkflowFolders } from './workflow-folders';
import { WorkflowMenu } from './workflow-menu';

describe('the folders of the open workflow', () => {
  let desk: RunDesk;

  // Can be called again within a test: a new desk resets the TestBed, so nothing of the earlier
  // one is carried over.
  const open = async (a = readyEntry('a')) => {
    desk = new RunDesk();
    await desk.load(a, readyEntry('b', { mode: 'auto', watchEnabled: true }));
    desk.open('a');
    await settle();
  };
  // The answer has to be set before the dialog is asked for. The first wait lets the chosen folder
  // arrive, the second gives the work that follows from it, such as a new check, time to end. A
  // null folder cancels the dialog.
  const pick = async (role: 'documents' | 'results', folder: string | null) => {
    desk.main.answer('dialog:open-folder', folder);
    desk.get(WorkflowFolders).browse(role);
    await settle();
    await settle();
  };
  const facts = () => desk.get(WorkflowFacts).folders();
  // Reads the settings file rather than the open workflow, so it also works for one that isn't
  // open. A missing switch counts as off.
  const entry = (id = 'a') => {
    const { mode, watchEnabled = false, watchStopped } = desk.stored(id)!;
    return [mode, watchEnabled, watchStopped];
  };
  const toggle = async () => {
    desk.get(RunMode).toggleWatch();
    await settle();
  };
  const status = () => desk.get(RunReadiness).status().label;

  // Wrapped in a function, because Vitest passes its context to the hook, and `open` would take
  // that for the entry of workflow a.
  beforeEach(() => open());

  it('are looked at together, and only the last answer counts', async () => {
    expect(desk.main.sent('folder:check-run')).toEqual([{ sourceFolder: '/in-a', destFolder: '/out-a' }]);
    const answers: ((check: RunFolderCheck) => void)[] = [];
    // Collects the resolvers instead of answering, so that the test can choose the order of the
    // answers.
    desk.main.answer('folder:check-run', () => new Promise((resolve) => answers.push(resolve)));
    await pick('documents', '/old');
    await pick('documents', '/new');
    // As long as no answer has come for the new folder, its contents are unknown, which must not
    // be mistaken for unreadable.
    expect([facts().sourceScan, desk.get(RunReadiness).isSourceUnreadable()]).toEqual([null, false]);
    const source = { exists: true, supported: 0, unsupported: 1 };
    // The newer check is answered first, with one file that isn't supported. The older answer then
    // reports two good files for /old and has to be ignored, or the wrong folder would look ready.
    answers[1]?.({ ...FOLDERS_ARE_THERE, source });
    answers[0]?.(FOLDERS_ARE_THERE);
    await settle();
    expect([facts().sourceScan, desk.get(RunReadiness).isSourceUnreadable(), status()]).toEqual([
      source,
      true,
      'Needs setup',
    ]);
    // What was known stays on screen while somebody looks again.
    void desk.get(WorkflowFolders).look();
    expect(facts().sourceScan).toEqual(source);
    // An Error as the answer makes the call reject. The facts then return to null, since the
    // earlier result may no longer hold.
    desk.main.answer('folder:check-run', new Error('EIO'));
    await desk.get(WorkflowFolders).look();
    expect(facts()).toEqual({ sourceScan: null, destExists: null, destReadable: null, wayBack: null });
  });

  it('say so when one of them has gone by the time it is to be shown', async () => {
    desk.main.answer('shell:show-in-folder', { ok: false, reason: 'not-found' });
    // Needed for the new check that follows the failed attempt to show the folder; without that
    // check, destExists would still be true from the opening.
    desk.main.answer('folder:check-run', { ...FOLDERS_ARE_THERE, destExists: false });
    await desk.get(WorkflowFolders).show('results');
    expect(desk.main.sent('shell:show-in-folder')).toEqual([{ folder: '/out-a' }]);
    expect(facts().destExists).toBe(false);
  });

  it('are reported without their names', async () => {
    await pick('documents', null);
    // Differs from the results folder /out-a in case alone and still counts as the same folder, as
    // the second event below shows.
    await pick('documents', '/OUT-a');
    await pick('results', '/elsewhere');
    expect(desk.reported('SourceFolderChanged')).toEqual([
      { workflow_id: 'a', cancelled: true, is_same_as_dest: false },
      { workflow_id: 'a', cancelled: false, is_same_as_dest: true },
    ]);
    expect(desk.reported('DestinationFolderChanged')).toEqual([
      { workflow_id: 'a', cancelled: false, is_same_as_source: false },
    ]);
    // Nothing finishes this run, so the next choice falls into it and the stored results folder
    // stays /elsewhere.
    desk.get(RunControl).run();
    await settle();
    await pick('results', '/during-the-run');
    expect(desk.stored('a')).toMatchObject({ sourceFolder: '/OUT-a', destFolder: '/elsewhere' });
  });

  it('keep mode and switch apart', async () => {
    const set = async (mode: WorkflowMode) => {
      desk.get(RunMode).set(mode);
      await settle();
    };
    const seen = [];
    // Choosing auto leaves the watch off until it is switched on. The last toggle switches it on
    // again, so that the return to manual has a live watch to end.
    for (const step of [() => set('auto'), toggle, toggle, toggle, () => set('manual')]) {
      await step();
      seen.push([...entry().slice(0, 2), status(), desk.get(RunReadiness).canRun()]);
    }
    expect(seen).toEqual([
      ['auto', false, 'Paused', false],
      ['auto', true, 'Runs automatically', false],
      ['auto', false, 'Paused', false],
      ['auto', true, 'Runs automatically', false],
      ['manual', false, 'Manual', true],
    ]);
    expect(desk.main.sent('watch:save')[0]).toMatchObject({
      id: 'a',
      watchPath: '/in-a',
      workflowId: 'a',
      workflowName: 'a',
      destPath: '/out-a',
      enabled: true,
      debounceMs: 3000,
    });
    // The watch was switched on twice, yet its message stands here once, and the end of the watch
    // through manual mode adds no message.
    expect(desk.toasts).toEqual([
      'Watching the source folder — "a" runs automatically when new files land while the app is open.',
      'Stopped watching the source folder for "a".',
    ]);
  });

  it('follow the person who goes on before the watch has ended', async () => {
    desk.open('b');
    let answer: () => void = vi.fn();
    // Keeps the removal of the watch waiting, so that the person can choose another folder and
    // mode before it is confirmed.
    desk.main.answer('watch:remove', () => new Promise((resolve) => (answer = resolve)));
    desk.get(RunMode).set('manual');
    await pick('documents', '/elsewhere');
    // The mode is stored as manual before the answer has come, so the new folder must not start a
    // watch again.
    expect([entry('b'), desk.main.sent('watch:save')]).toEqual([['manual', false, undefined], []]);
    desk.get(RunMode).set('auto');
    // This answer belongs to the change to manual, which is out of date by now. It must not undo
    // the later choice of auto.
    answer();
    await settle();
    expect(entry('b')).toEqual(['auto', false, undefined]);
  });

  it('can be watched before the first file is there', async () => {
    // An empty folder, unlike one with unsupported files alone. A manual run has nothing to
    // process there, but a watch can wait for the first file, so in auto mode the blocker goes
    // away.
    const source = { exists: true, supported: 0, unsupported: 0 };
    desk.main.answer('folder:check-run', { ...FOLDERS_ARE_THERE, source });
    await desk.get(WorkflowFolders).look();
    expect([status(), desk.get(RunReadiness).canRun()]).toEqual(['Needs setup', false]);
    desk.get(RunMode).set('auto');
    await settle();
    expect([status(), desk.get(RunReadiness).checklist().blockers]).toEqual(['Paused', []]);
    await toggle();
    // The single message comes from the toggle; choosing auto has sent none.
    expect([status(), desk.main.sent('watch:save').length]).toEqual(['Runs automatically', 1]);
  });

  it('are not watched when every result would start the next run', async () => {
    // The folders differ in case alone, so results would land in the watched folder. A run by hand
    // ends after its files and stays allowed, while a watch would pick up its own results.
    await open(readyEntry('a', { destFolder: '/IN-a' }));
    expect([desk.get(RunReadiness).canRun(), desk.get(RunReadiness).canWatch()]).toEqual([true, false]);
    await toggle();
    expect([entry(), desk.main.sent('watch:save')]).toEqual([['manual', false, undefined], []]);
    // The attempt is reported although it was refused: `enabled` is what the person asked for, and
    // the stored switch above stays off.
    expect(desk.reported('WatchToggled')).toEqual([
      {
        workflow_id: 'a',
        enabled: true,
        watch_available: false,
        watch_paused: false,
        folders_conflict: true,
        debounce_ms: 3000,
        step_count: 1,
      },
    ]);
  });

  it('take a live watch with them, and back', async () => {
    await toggle();
    await pick('documents', '/Users/me/Incoming');
    // Picked up before b opens, because its action has to remember that it belongs to a.
    const toast = TestBed.inject(NotificationStore)
      .notifications()
      .find(({ message }) => message === 'Now watching Incoming');
    // Undo works even if another workflow is open by then.
    desk.open('b');
    toast?.action?.run();
    await settle();
    expect([desk.stored('a')?.sourceFolder, desk.stored('b')?.sourceFolder]).toEqual(['/in-a', '/in-b']);
    // Switched on, moved and moved back: all three messages carry the id a, so they concern one
    // watch that changes its folder.
    expect(desk.main.sent('watch:save')).toMatchObject([
      { id: 'a', watchPath: '/in-a' },
      { id: 'a', watchPath: '/Users/me/Incoming' },
      { id: 'a', watchPath: '/in-a' },
    ]);
  });

  it.each<[string, () => Promise<void>, string]>([
    ['results go into the watched one', () => pick('results', '/in-a'), 'results-in-watched-folder'],
    [
      'another workflow brings the results back',
      () => {
        // Answers by results folder: /out-b leads back through b, any other is free. So the return
        // to /out-a further down clears this conflict without a new answer.
        desk.main.answer('watch:way-back', ({ destPath }) => (destPath === '/out-b' ? ['b'] : null));
        return pick('results', '/out-b');
      },
      'results-come-back',
    ],
    [
      'nobody can watch the new one',
      () => {
        // A regular answer that the watch couldn't start, not a rejected call. It stops the watch
        // with a stored reason, whereas an Error leaves the workflow as it was.
        desk.main.answer('watch:save', 'failed');
        return pick('documents', '/gone');
      },
      'watch-failed',
    ],
  ])('stop being watched when %s, which a banner explains', async (_, change, reason) => {
    // Starts from manual mode, and switching the watch on also makes the mode auto. The mode stays
    // auto when the watch is stopped, so the person sees what is to be resumed.
    await toggle();
    await change();
    expect([entry(), status(), desk.main.sent('watch:remove')]).toEqual([
      ['auto', false, reason],
      reason === 'watch-failed' ? 'Stopped' : 'Needs setup',
      ['a'],
    ]);
    expect(desk.get(RunBanner).view()?.title).toBe('a stopped running automatically.');
    // A watch that the main process answers as paused still counts as switched on, so the reason
    // and the banner go away below.
    desk.main.answer('watch:save', 'paused');
    await pick('results', '/out-a');
    await toggle();
    expect([entry(), desk.get(RunBanner).view()]).toEqual([['auto', true, undefined], undefined]);
  });

  it('aren’t watched while results would come back to them, and the checklist says through whom', async () => {
    desk.main.answer('watch:way-back', ['Archive', 'Sign']);
    await desk.get(WorkflowFolders).look();
    await toggle();
    desk.get(RunMode).set('auto');
    // No reason is stored, because no watch was running that could have been stopped. The obstacle
    // appears in the checklist instead.
    expect([entry(), desk.main.sent('watch:save'), desk.get(RunReadiness).blockerHint()]).toEqual([
      ['auto', false, undefined],
      [],
      '',
    ]);
    expect(desk.get(RunReadiness).checks().blockers).toMatchObject([
      {
        title: 'Results come back to in-a',
        explanation:
          'Archive and Sign would bring them there, and each would be processed again. Choose another folder for results.',
      },
    ]);
  });

  it('stay as they were when the main process fails', async () => {
    desk.main.answer('watch:save', new Error('EIO'));
    await toggle();
    expect(entry()).toEqual(['manual', false, undefined]);
    desk.open('b');
    // The removal is rejected, so b must stay automatic and watched: storing manual would hide a
    // watch that may still be running.
    desk.main.answer('watch:remove', new Error('EIO'));
    desk.get(RunMode).set('manual');
    await settle();
    expect(entry('b')).toEqual(['auto', true, undefined]);
    expect(desk.toasts).toEqual([
      "Couldn't update folder watching. Try again.",
      "Couldn't change how this workflow runs. Try again.",
    ]);
  });

  it('wait while their workflow may not use the cloud that it needs', async () => {
    desk.open('b');
    // Neither the switch nor the watch is touched here: the pause follows from the execution mode
    // and ends with it.
    TestBed.inject(SettingsStore).setExecutionMode('local');
    expect([desk.get(RunReadiness).isWatchPaused(), status()]).toEqual([true, 'Paused']);
    TestBed.inject(SettingsStore).setExecutionMode('hybrid');
    expect([desk.get(RunReadiness).isWatchPaused(), status()]).toEqual([false, 'Runs automatically']);
  });

  it('go with their workflow, unless it runs by the time of the answer', async () => {
    let answer: (isAgreed: boolean) => void = vi.fn();
    const confirm = vi
      .spyOn(TestBed.inject(ConfirmService), 'confirm')
      .mockImplementation(() => new Promise((resolve) => (answer = resolve)));
    // The deletion can't be awaited at once, since it waits for the answer given here. The first
    // wait lets the question be asked, and `meanwhile` then acts while it is open.
    const remove = async (isAgreed: boolean, meanwhile: () => void = vi.fn()) => {
      const deleting = desk.get(WorkflowMenu).delete();
      await settle();
      meanwhile();
      answer(isAgreed);
      await settle();
      await deleting;
    };
    const message = { id: 'm', role: 'user', parts: [{ type: 'text', text: 'Hi' }], createdAt: '' };
    const chat = { workflowId: 'b', title: '', createdAt: '', updatedAt: '', messages: [message], apiMessages: [] };
    const chats = ['1', '2'].map((id) => ({ ...chat, id }));
    desk.main.answer('settings:get', (key) => (key === 'assistantConversations' ? chats : null));
    desk.open('b');
    await remove(false);
    // The person agrees, but a run has begun by then, so b must stay. Its run has to finish before
    // the next attempt can succeed.
    await remove(true, () => desk.get(RunControl).run());
    expect([desk.stored('b')?.id, desk.runs.length]).toEqual(['b', 1]);
    await desk.finish(desk.runs[0]!);
    await remove(true);
    expect([desk.stored('b'), desk.stored('a')?.id, desk.manager.isActive()]).toEqual([undefined, 'a', false]);
    // One removal for three attempts: neither the declined one nor the one overtaken by a run has
    // ended the watch.
    expect(desk.main.sent('watch:remove')).toEqual(['b']);
    expect(desk.main.sent('settings:set').at(-1)).toEqual({ assistantConversations: [] });
    expect(confirm).toHaveBeenLastCalledWith({
      title: 'Delete workflow?',
      message: '"b" will be permanently deleted. Its 2 Assistant chats will go too. This cannot be undone.',
      confirmLabel: 'Delete',
      destructive: true,
    });
  });
});
