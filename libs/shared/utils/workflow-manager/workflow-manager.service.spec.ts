/*
 * Runs the workflow manager against a mocked storage and notifier, and checks the list, the
 * signals of the open workflow and the pending signals that tell the builder what to load or
 * clear. `open` feeds a stored list through `loadIndex`; the first group varies what loading
 * returns or when it ends, the second starts from an empty list that was read. The manager doesn't
 * wait for storing: while the list is unread a save has to load first, so those tests poll with
 * `vi.waitFor`.
 */
import { TestBed } from '@angular/core/testing';
import { WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import type { WorkflowDocument } from '@orvend/core-utils';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { APP_NOTIFIER } from '../notifier';
import type { SavedWorkflowEntry } from './saved-workflow';
import { WorkflowManagerService } from './workflow-manager.service';
import { WORKFLOW_STORAGE } from './workflow-tokens';

const template = WORKFLOW_TEMPLATES[0]!;
/**
 * Cloned, so that a test which changes a document can't alter the shared template.
 */
const documentOf = (id: string, name = id): WorkflowDocument => ({ ...structuredClone(template), id, name });
const runOnlyEntryOf = (id: string, more: Partial<SavedWorkflowEntry> = {}): SavedWorkflowEntry => ({
  id,
  name: id,
  stepCount: 1,
  lastSavedAt: '2026-01-01T00:00:00.000Z',
  ...more,
});
/**
 * `more` is spread last and may therefore replace the document as well.
 */
const entryOf = (id: string, more: Partial<SavedWorkflowEntry> = {}) =>
  runOnlyEntryOf(id, { document: documentOf(id), ...more });

describe('WorkflowManagerService', () => {
  const storage = { load: vi.fn(), loadLatePasswords: vi.fn(), save: vi.fn() };
  const notify = vi.fn();
  let manager: WorkflowManagerService;

  const ids = () => manager.savedWorkflows().map(({ id }) => id);
  const names = () => manager.savedWorkflows().map(({ name }) => name);
  // The default is evaluated at each call, so `entry()` finds whichever workflow is open at that
  // moment. An unlisted id gives undefined despite the assertion.
  const entry = (id = manager.id()) => manager.savedWorkflows().find((candidate) => candidate.id === id)!;
  const lastStored = () => storage.save.mock.lastCall?.[0] as SavedWorkflowEntry[];
  // Without arguments this loads an empty array, which counts as a list that was read; null would
  // not.
  const open = async (...stored: unknown[]) => {
    storage.load.mockResolvedValue(stored);
    await manager.loadIndex();
  };

  beforeEach(() => {
    // Also removes the mocks' return values, which is why the defaults are set again below before
    // the manager is created.
    vi.resetAllMocks();
    storage.load.mockResolvedValue(null);
    storage.loadLatePasswords.mockResolvedValue(new Map());
    storage.save.mockResolvedValue(undefined);
    TestBed.configureTestingModule({
      providers: [
        { provide: WORKFLOW_STORAGE, useValue: storage },
        { provide: APP_NOTIFIER, useValue: { notify } },
      ],
    });
    manager = TestBed.inject(WorkflowManagerService);
  });

  describe('reading the list', () => {
    it('puts the newest first and drops what has no id or no name', async () => {
      const times = { lastSavedAt: '2026-06-01T00:00:00.000Z' };
      // An entry without a time is kept: its time is read as empty text, which sorts behind every
      // date.
      await open(entryOf('january'), entryOf('june', times), entryOf(''), { id: 'x', name: '' }, null, 'text', {
        id: 'timeless',
        name: 'timeless',
      });
      expect(ids()).toEqual(['june', 'january', 'timeless']);
    });

    it('takes a damaged list for none that was read, and still stores what comes', async () => {
      // Loading gives null here. That marks the reading as done but not the list as loaded, so the
      // later save goes ahead without a second load.
      await manager.loadIndex();
      expect(manager.isIndexLoaded()).toBe(false);
      manager.createNew();
      manager.markDirty();
      await vi.waitFor(() => expect(storage.save).toHaveBeenCalled());
      expect(storage.load).toHaveBeenCalledTimes(1);
    });

    // A known mode wins over `watchEnabled`, so a paused automatic workflow stays automatic. A
    // missing or unknown mode is derived from the flag: true gives 'auto', false gives 'manual'.
    it.each([
      [{ watchEnabled: true }, { mode: 'auto', watchEnabled: true }],
      [{ watchEnabled: false }, { mode: 'manual' }],
      [{ mode: 'auto', watchEnabled: false }, { mode: 'auto' }],
      [{ mode: 'later', watchEnabled: true }, { mode: 'auto' }],
      [{ watchStopped: 'folder-missing' }, { watchStopped: 'folder-missing' }],
    ])('brings %j up to date', async (stored, expected) => {
      await open({ ...entryOf('a'), ...stored });
      expect(entry('a')).toMatchObject({ filePath: null, ...expected });
    });

    it('drops a stop reason that it does not know', async () => {
      await open({ ...entryOf('a'), watchStopped: 'sunspots' });
      expect(entry('a')).not.toHaveProperty('watchStopped');
    });

    it('keeps a workflow that was created while the list was on its way', async () => {
      // Deliberately not awaited: the blank workflow is listed while the load is still pending,
      // and the stored entries are then added behind it.
      const loading = open(entryOf('stored'));
      const { workflowId } = manager.createBlank();
      await loading;
      expect(ids()).toEqual([workflowId, 'stored']);
    });

    it('fills in passwords that come late, wherever their steps are by then', async () => {
      const protecting = (id: string, ...passwords: string[]) => {
        const steps = passwords.map((userPassword) => ({
          ...{ blockMethod: 'protect', blockName: 'Protect PDF' },
          parameterValues: { userPassword },
        }));
        return entryOf(id, { document: { ...documentOf(id), steps } });
      };
      let unlock: (passwords: ReadonlyMap<string, string>) => void = vi.fn();
      // The promise stays open until `unlock` is called, so the list can be changed before the
      // passwords arrive.
      storage.loadLatePasswords.mockReturnValue(new Promise((resolve) => (unlock = resolve)));
      await open(protecting('listed', 'locked a'), protecting('changed', 'locked a', 'locked b'));
      // Moves 'locked a' from the first step to the third. Passwords are matched by their locked
      // text and not by position, so the third step gets 'a', while 'new' and 'locked b' have no
      // match and stay.
      manager.markSaved(protecting('changed', 'new', 'locked b', 'locked a').document!, 3);
      const copy = manager.duplicateFromIndex('listed')!;

      unlock(new Map([['locked a', 'a']]));
      const passwords = (id: string) => entry(id).document?.steps.map((step) => step.parameterValues['userPassword']);
      await vi.waitFor(() => expect(passwords('listed')).toEqual(['a']));
      expect([passwords('changed'), passwords(copy)]).toEqual([['new', 'locked b', 'a'], ['a']]);
    });

    it('never replaces stored workflows that it could not read', async () => {
      storage.load.mockRejectedValueOnce(new Error('EIO'));
      await manager.loadIndex();
      expect(ids()).toEqual([]);

      // The first failure left the list unread, so storing the new workflow tries to load again.
      // This second failure must end in a message and not in a save, which would replace the
      // stored workflows with the one in memory.
      storage.load.mockRejectedValueOnce(new Error('EIO'));
      const { workflowId } = manager.createFromTemplate(template);
      await vi.waitFor(() =>
        expect(notify).toHaveBeenCalledExactlyOnceWith('error', 'Your workflow list couldn’t be saved.'),
      );
      expect(storage.save).not.toHaveBeenCalled();

      // Once loading works, the next change merges both lists before saving: the new workflow in
      // front, the stored one behind it.
      storage.load.mockResolvedValue([entryOf('stored')]);
      manager.markDirty();
      await vi.waitFor(() => expect(lastStored().map(({ id }) => id)).toEqual([workflowId, 'stored']));
    });
  });

  describe('with a list', () => {
    beforeEach(() => open());

    it('lists a blank workflow at once and leaves storing it to the builder', () => {
      manager.pendingAssistantPrompt.set('old');
      const created = manager.createBlank({ sourceFolder: '/in', destFolder: '/out' });
      expect(created).toEqual({ workflowId: manager.id(), librarySizeAfter: 1, inheritedFolders: true });
      expect(entry()).toMatchObject({ name: 'Untitled workflow', sourceFolder: '/in', stepCount: 0, mode: 'manual' });
      expect([manager.isActive(), manager.shouldClearBuilder()]).toEqual([true, true]);
      expect(manager.pendingAssistantPrompt()).toBeNull();
      // Empty paths don't count as inherited folders.
      expect(manager.createBlank({ sourceFolder: '', destFolder: '' }).inheritedFolders).toBe(false);
      expect(storage.save).not.toHaveBeenCalled();
    });

    it('makes a workflow from a template that shares nothing with it', () => {
      const { workflowId } = manager.createFromTemplate(template);
      const { document } = entry(workflowId);
      expect(workflowId).not.toBe(template.id);
      expect(document?.steps).toEqual(template.steps);
      // Equal content in a different object shows that the copy goes deeper than the list of
      // steps.
      expect(document?.steps[0]?.parameterValues).not.toBe(template.steps[0]?.parameterValues);
      expect(manager.pendingLoadDocument()).toEqual(document);
      // No waiting is needed here: once the list was read, `store` reaches `storage.save` before
      // it returns.
      expect(storage.save).toHaveBeenCalledOnce();
    });

    it('renames entry, document and open workflow together; a blank name changes nothing', () => {
      manager.createFromTemplate(template);
      manager.renameInIndex(manager.id(), '  Invoices  ');
      manager.renameInIndex(manager.id(), '  ');
      expect([entry().name, entry().document?.name, manager.name()]).toEqual(['Invoices', 'Invoices', 'Invoices']);
      // One save comes from creating and one from the first rename; the blank name returns before
      // storing.
      expect(storage.save).toHaveBeenCalledTimes(2);
    });

    it('saves steps without touching how the workflow runs, or what a later version has added', () => {
      const stopped = entryOf('a', { mode: 'auto', watchEnabled: false, watchStopped: 'watch-failed' });
      // Set directly, since `addedLater` stands for a member that the entry type doesn't know.
      manager.savedWorkflows.set([Object.assign(stopped, { addedLater: 1 }), entryOf('b')]);
      // The saved values contain the mode 'manual', so the manager has to put the entry's own mode
      // back after merging them. A listed entry keeps its place, while an unknown one such as 'c'
      // goes to the front.
      manager.markSaved(documentOf('a', 'New name'), 3);
      expect(ids()).toEqual(['a', 'b']);
      expect(entry('a')).toMatchObject({
        name: 'New name',
        stepCount: 3,
        mode: 'auto',
        watchEnabled: false,
        watchStopped: 'watch-failed',
        addedLater: 1,
      });
      manager.markSaved(documentOf('c'), 1);
      expect(ids()).toEqual(['c', 'a', 'b']);
    });

    it('hands the builder the document of an entry, or else its file', () => {
      manager.loadFromIndex(entryOf('a'));
      expect([manager.pendingLoadDocument()?.id, manager.pendingLoadPath()]).toEqual(['a', null]);
      // With no document the file path is handed over instead. The missing source folder becomes
      // empty text, so the folder of the workflow opened before can't linger.
      manager.loadFromIndex(runOnlyEntryOf('old', { filePath: '/old.json' }));
      expect([manager.pendingLoadDocument(), manager.pendingLoadPath()]).toEqual([null, '/old.json']);
      expect([manager.id(), manager.sourceFolder()]).toEqual(['old', '']);
      expect(manager.shouldClearBuilder()).toBe(false);
      // Two workflows are opened before the builder has loaded the first.
      manager.loadFromIndex(entryOf('a'));
      // An entry with nothing to load must still cancel the pending document of 'a', or the
      // builder would load it under the wrong workflow.
      manager.loadFromIndex(runOnlyEntryOf('empty'));
      expect([manager.pendingLoadDocument(), manager.pendingLoadPath()]).toEqual([null, null]);
    });

    it("never shows one workflow's steps under the name of another that has none", () => {
      manager.loadFromIndex(entryOf('a'));
      manager.loadFromIndex(runOnlyEntryOf('empty'));
      expect(manager.shouldClearBuilder()).toBe(true);
      // Plays the builder, which resets the signal once it has cleared itself. Opening the same
      // workflow again must not ask for another clearing, since the steps on screen are its own by
      // then.
      manager.shouldClearBuilder.set(false);
      manager.loadFromIndex(runOnlyEntryOf('empty'));
      expect(manager.shouldClearBuilder()).toBe(false);
    });

    it('leaves nothing of the open workflow on screen when it is deleted', () => {
      manager.savedWorkflows.set([entryOf('a'), entryOf('b', { sourceFolder: '/in' })]);
      manager.loadFromIndex(entry('b'));
      // Set after opening, because `loadFromIndex` clears a pending fix action itself.
      manager.pendingFixAction.set({ kind: 'run-the-rest', label: 'Run the rest' });
      manager.deleteFromIndex('a');
      expect([ids(), manager.id(), manager.isActive()]).toEqual([['b'], 'b', true]);
      manager.deleteFromIndex('b');
      expect([manager.isActive(), manager.sourceFolder(), manager.shouldClearBuilder()]).toEqual([false, '', true]);
      expect([manager.pendingLoadDocument(), manager.pendingFixAction()]).toEqual([null, null]);
      // The open workflow gets a fresh id, so a later save can't bring the deleted one back under
      // its old id.
      expect(manager.id()).not.toBe('b');
    });

    it('puts a manual copy behind its source', () => {
      manager.savedWorkflows.set([
        entryOf('a', { mode: 'auto', watchEnabled: true, sourceFolder: '/in' }),
        runOnlyEntryOf('empty'),
      ]);
      const copy = manager.duplicateFromIndex('a');
      expect(names()).toEqual(['a', 'Copy of a', 'empty']);
      expect(entry(copy!)).toMatchObject({
        mode: 'manual',
        sourceFolder: '/in',
        document: { id: copy, name: 'Copy of a' },
      });
      // The copy is built anew from the document and not spread from its source entry, so watching
      // isn't carried over.
      expect(entry(copy!)).not.toHaveProperty('watchEnabled');
      // The first has no document to copy, the second isn't listed.
      expect([manager.duplicateFromIndex('empty'), manager.duplicateFromIndex('none')]).toEqual([null, null]);
    });

    it('stores why watching stopped, and forgets it without a trace', () => {
      manager.savedWorkflows.set([entryOf('a')]);
      manager.setWatchStopped('a', 'watch-failed');
      // Repeating the same reason changes nothing and isn't stored, nor is a stop for an unknown
      // id. That leaves two saves: setting the reason and removing it.
      manager.setWatchStopped('a', 'watch-failed');
      manager.setWatchStopped('unknown', 'watch-failed');
      expect(entry('a').watchStopped).toBe('watch-failed');
      manager.setWatchStopped('a', null);
      expect(entry('a')).not.toHaveProperty('watchStopped');
      expect(storage.save).toHaveBeenCalledTimes(2);
    });

    it('reuses the open workflow for the assistant unless it is listed with steps', () => {
      manager.name.set('Invoices');
      const first = manager.id();
      // The open workflow isn't listed yet, so it is reused although it has content; this call
      // lists it.
      expect(manager.registerAssistantWorkflow(undefined, true)).toBe(first);
      expect(manager.registerAssistantWorkflow('  Redact contracts ', false)).toBe(first);
      expect(names()).toEqual(['Redact contracts']);
      manager.setSourceFolder('/in');
      // Now it is listed and has content, so a new id is started with empty folders. The builder
      // isn't told to clear itself, unlike with `createNew`.
      const second = manager.registerAssistantWorkflow('Merge', true);
      expect(second).not.toBe(first);
      expect(names()).toEqual(['Merge', 'Redact contracts']);
      expect([entry(second).sourceFolder, manager.shouldClearBuilder()]).toEqual(['', false]);
    });
  });
});
