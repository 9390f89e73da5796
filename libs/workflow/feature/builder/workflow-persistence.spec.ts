/*
 * Checks what ends up in the list of workflows and in the store behind it while workflows are
 * opened, edited, left and deleted. A `BuilderDesk` stands for the app around the page, and
 * `Files` holds back each file read until a test answers it, so that late and failed answers can
 * be put anywhere in a sequence. The first tests cover one situation each. The last one lets a
 * `Person` do random things, who notes beside each action what the workflows should now contain,
 * and compares that record with the list after each step.
 */
import { TestBed } from '@angular/core/testing';
import type { FileArgument } from '@orvend/bridge-contract';
import { NotificationStore } from '@orvend/core-data-access';
import type { ParameterValues } from '@orvend/core-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import * as fc from 'fast-check';
import { beforeEach, describe, expect, it } from 'vitest';
import { OpenWorkflow } from './open-workflow';
import { StepAdding } from './step-adding';
import { StepEditing } from './step-editing';
import { BuilderDesk, documentOf, entryOf, marksOf, newStep, settle, storedStep } from './testing/builder-desk';
import { WorkflowPersistence } from './workflow-persistence';

/**
 * A string is handed over as the file's text, and null as a read that ended without any. An
 * `Error` makes the read fail.
 */
type FileAnswer = string | null | Error;

/** Workflow files; the test decides when reading each of them ends. */
class Files {
  /**
   * In the order in which the reads began. An entry stays here until a test takes it out, since
   * answering it doesn't remove it.
   */
  readonly waiting: { readonly filePath: string; answer(text: FileAnswer): void }[] = [];

  /**
   * An arrow function, since it is handed to the desk without its object and still has to find
   * `waiting`.
   */
  readonly read = (file: FileArgument) =>
    new Promise<string | null>((resolve, reject) => {
      this.waiting.push({
        filePath: typeof file === 'string' ? file : file.filePath,
        answer: (text) => (text instanceof Error ? reject(text) : resolve(text)),
      });
    });
}

/** An entry of an older version, which refers to a file. The id in that file belongs to another workflow. */
const fileEntryOf = (id: string): SavedWorkflowEntry => ({
  id,
  name: id,
  stepCount: 1,
  lastSavedAt: '2020-01-01T00:00:00.000Z',
  filePath: `/${id}`,
});
/**
 * For "/old" the text holds one step marked "old", but the document's id is "stranger". A test
 * that still finds the id "old" afterwards shows that the entry's id wins over the one in the
 * file.
 */
const textOf = (filePath: string) => JSON.stringify(documentOf('stranger', storedStep(filePath.slice(1))));

let files: Files;
/**
 * Replaced before each test and again within some of them. Functions that are built earlier, such
 * as those in the `it.each` table, must therefore read it only when they are called.
 */
let desk: BuilderDesk;

beforeEach(async () => {
  files = new Files();
  desk = new BuilderDesk({ 'file:read-text': files.read });
  await desk.load(entryOf('a', { mode: 'auto', watchEnabled: true }), entryOf('b'), fileEntryOf('old'));
});

describe('a workflow', () => {
  it('is stored with every change, and keeps the rest of its row', () => {
    desk.open('a');
    desk.get(StepAdding).add(newStep('more'), 1);
    expect(desk.stored('a')).toMatchObject({
      stepCount: 2,
      mode: 'auto',
      watchEnabled: true,
      document: { createdAt: '2020-01-01T00:00:00.000Z', steps: [storedStep('a'), storedStep('more')] },
    });
    // The time of creation has to survive the change, while this one has to move on.
    expect(desk.stored('a')?.document?.updatedAt).not.toBe('2020-01-01T00:00:00.000Z');
  });

  it.each<[string, () => void]>([
    ['step', () => desk.get(StepAdding).add(newStep('x'), 0)],
    ['name', () => desk.get(WorkflowPersistence).rename('x')],
    ['folder', () => desk.get(OpenWorkflow).setDestFolder('/x')],
  ])('is listed from its first %s on', (_, change) => {
    desk.manager.createNew({ sourceFolder: '/in' });
    desk.enter();
    // Gives effects the chance to run, so that a workflow which is listed merely because it was
    // opened would be noticed here.
    TestBed.tick();
    expect(desk.stored()).toBeUndefined();
    change();
    expect(desk.stored()).toMatchObject({ sourceFolder: '/in' });
  });

  it('gets the passwords that came only after it was opened, and keeps what was typed meanwhile', async () => {
    const protecting = (...passwords: string[]) => {
      const steps = passwords.map((userPassword) => ({
        ...{ blockMethod: 'protect', blockName: 'Protect PDF' },
        parameterValues: { permissions: 'print', userPassword },
      }));
      return entryOf('locked', { document: documentOf('locked', ...steps) });
    };
    // The promise's executor runs at once and puts the real function here, so `unlock` can be
    // called as soon as `latePasswords` is set.
    let unlock: (passwords: ReadonlyMap<string, string>) => void = () => undefined;
    desk = new BuilderDesk();
    desk.latePasswords = new Promise((resolve) => (unlock = resolve));
    await desk.load(protecting('orvend-sealed-1:a', 'orvend-boxed-1:b'));
    desk.open('locked');
    // Typed into the second step while the passwords are still awaited. The map that arrives later
    // knows only the first step's text, so the result must be "late" for the first and "typed" for
    // the second, both in the builder and in the store.
    desk.store.changeStepParameter(1, 'userPassword', 'typed');
    TestBed.tick();
    unlock(new Map([['orvend-sealed-1:a', 'late']]));
    await settle();
    const passwords = (steps?: readonly { parameterValues: ParameterValues }[]) =>
      steps?.map(({ parameterValues }) => parameterValues['userPassword']);
    expect(passwords(desk.store.builder.steps())).toEqual(['late', 'typed']);
    expect(passwords(desk.stored('locked')?.document?.steps)).toEqual(['late', 'typed']);
  });

  it('counts as edited when its steps or folders have changed, not when it is opened', () => {
    const before = desk.stored('a')?.lastSavedAt;
    desk.open('a');
    desk.get(WorkflowPersistence).save();
    expect(desk.stored('a')?.lastSavedAt).toBe(before);
    for (const edit of [
      () => desk.get(StepAdding).add(newStep('x'), 0),
      () => desk.get(OpenWorkflow).setSourceFolder('/x'),
    ]) {
      // Puts the time back before each edit. Otherwise the second edit would pass with the fresh
      // time that the first one left.
      desk.manager.changeEntry('a', { lastSavedAt: '2020' });
      edit();
      TestBed.tick();
      expect(Date.now() - Date.parse(desk.stored('a')?.lastSavedAt ?? '')).toBeLessThan(10_000);
    }
  });

  it('keeps steps that this version does not know', () => {
    const future = { blockMethod: 'teleport', blockName: 'Teleport PDF', parameterValues: { to: 'Mars' } };
    // The whole step is compared at the end, so its unknown method and its parameter `to` must
    // both come through the save that the added step causes.
    desk.manager.savedWorkflows.set([entryOf('a', { document: documentOf('a', future) })]);
    desk.open('a');
    desk.get(StepAdding).add(newStep('x'), 1);
    expect(desk.stored('a')?.document?.steps).toEqual([future, storedStep('x')]);
  });

  it('is not emptied when the assistant empties the builder for another', () => {
    desk.open('a');
    desk.store.clearWorkflow();
    // The builder is empty now while "a" is still the open workflow. Without this tick, an effect
    // that saves the empty steps to "a" would get no chance to show itself.
    TestBed.tick();
    const id = desk.manager.registerAssistantWorkflow('New', true);
    desk.store.addStep(newStep('n'));
    TestBed.tick();
    expect([marksOf(desk.stored('a')), marksOf(desk.stored(id))]).toEqual([['a'], ['n']]);
  });
});

describe('an entry that has only a file', () => {
  it.each<[string, FileAnswer]>([
    ['is gone', null],
    ['is refused', new Error('refused')],
    ['is no workflow', '{}'],
  ])('stays as it is when the file %s, and says so', async (_, answer) => {
    const before = desk.stored('old');
    desk.open('old');
    files.waiting[0]?.answer(answer);
    await settle();
    expect(TestBed.inject(NotificationStore).notifications()).toMatchObject([
      { kind: 'error', message: '"old" couldn\'t be opened. Its steps are missing or damaged.' },
    ]);
    // After the failure the builder has no steps to show. If this step were accepted, saving it
    // would replace the reference to the file, so the entry must equal the one from before.
    desk.get(StepAdding).add(newStep('x'), 0);
    expect([desk.get(OpenWorkflow).isLocked(), desk.stored('old')]).toEqual([true, before]);
  });

  it('is read again when its page comes back before the answer', async () => {
    desk.open('old');
    desk.leave();
    desk.enter();
    TestBed.tick();
    // The first read, at index 0, is never answered. Only the read that began on coming back can
    // deliver the steps, so the test fails if there is no second one.
    files.waiting[1]?.answer(textOf('/old'));
    await settle();
    expect([desk.manager.id(), desk.manager.name(), marksOf(desk.stored('old'))]).toEqual(['old', 'old', ['old']]);
  });
});

describe('whatever happens in whatever order', () => {
  interface Expected {
    marks: string[];
    name: string;
    folder: string;
  }

  /** A person who does random things, and what each workflow should contain afterwards. */
  class Person {
    /**
     * Matches the three entries that each run loads. "old" counts as having its step before its
     * file has been read, as `contentOf` sees it too.
     */
    readonly expected = new Map<string, Expected>(
      ['a', 'b', 'old'].map((id) => [id, { marks: [id], name: id, folder: '' }]),
    );
    /**
     * Folder pickers that are still open, the oldest first. Each remembers the workflow for which
     * it was opened, even if another one is open when the answer comes.
     */
    private readonly pickers: ((folder: string) => string | undefined)[] = [];
    private count = 0;

    /**
     * `which` is wrapped around the number of workflows: with three entries, 5 gives 5 % 3 = 2,
     * the third one. With an empty list the index is NaN, no entry is found and nothing happens.
     */
    readonly doings: Readonly<Record<string, (which: number) => void | Promise<void>>> = {
      open: (which) => {
        const entries = desk.manager.savedWorkflows();
        const entry = entries[which % entries.length];
        if (entry) desk.manager.loadFromIndex(entry);
      },
      // Expected in the list at once, unlike the workflow from `begin`, which `current` adds to
      // the record only with its first change.
      create: () => {
        desk.manager.createBlank();
        this.expected.set(desk.manager.id(), { marks: [], name: desk.manager.name(), folder: '' });
      },
      begin: () => desk.manager.createNew(),
      delete: (which) => {
        const id = [...this.expected.keys()][which % this.expected.size];
        if (id === undefined) return;
        desk.manager.deleteFromIndex(id);
        this.expected.delete(id);
      },
      enter: () => void desk.enter(),
      leave: () => desk.leave(),
      draw: () => TestBed.tick(),
      // Answers the oldest read, even if the person has left the page or opened something else
      // since. Waiting for `settle` lets the answer take effect before the comparison.
      readFile: () => {
        const file = files.waiting.shift();
        file?.answer(textOf(file.filePath));
        return settle();
      },
      failFile: () => {
        files.waiting.shift()?.answer(new Error('EIO'));
        return settle();
      },
      askForFolder: () => {
        if (!desk.isOnPage) return;
        const id = desk.manager.id();
        const workflow = desk.get(OpenWorkflow);
        this.pickers.push((folder) => {
          workflow.setSourceFolder(folder, id);
          // A workflow that isn't open is looked up without being added, so an answer for a
          // deleted one returns undefined, and the comparison then shows whether it has wrongly
          // come back.
          const expected = id === desk.manager.id() ? this.current() : this.expected.get(id);
          if (!expected) return undefined;
          expected.folder = folder;
          return id;
        });
      },
    };

    /** Each function returns the id of the workflow that it changed; undefined if there was nothing to change. */
    readonly changes: Readonly<Record<string, () => string | undefined>> = {
      add: () => {
        if (!this.canEdit()) return undefined;
        // `next` must come before `last`: it raises the count, and `last` repeats the same text.
        // With "a" open and a count of 3, both give "a 4".
        this.current().marks.push(this.next());
        desk.get(StepAdding).add(newStep(this.last()), desk.store.builder.steps().length);
        return desk.manager.id();
      },
      remove: () => {
        if (!this.canEdit() || !desk.store.hasSteps()) return undefined;
        this.current().marks.shift();
        void desk.get(StepEditing).remove(0);
        return desk.manager.id();
      },
      // Asks only for the page and not for `canEdit`, so a locked workflow is expected to take a
      // new name.
      rename: () => {
        if (!desk.isOnPage) return undefined;
        this.current().name = this.next();
        desk.get(WorkflowPersistence).rename(this.last());
        return desk.manager.id();
      },
      // Works away from the page as well. With no picker open, `next` isn't called either, and the
      // count stays.
      pickFolder: () => this.pickers.shift()?.(this.next()),
    };

    /** While the workflow is locked, an attempt to add a step must have no effect. */
    private canEdit(): boolean {
      if (!desk.isOnPage) return false;
      if (!desk.get(OpenWorkflow).isLocked()) return true;
      // The mark "refused" is never put into the record, so the next comparison fails if the step
      // gets in.
      desk.get(StepAdding).add(newStep('refused'), 0);
      return false;
    }

    private next = () => `${desk.manager.id()} ${++this.count}`;
    private last = () => `${desk.manager.id()} ${this.count}`;

    /** What the open workflow should contain. A new workflow is expected in the list from its first change on. */
    private current(): Expected {
      const id = desk.manager.id();
      const expected = this.expected.get(id) ?? { marks: [], name: desk.manager.name(), folder: '' };
      this.expected.set(id, expected);
      return expected;
    }
  }

  const contentOf = (entry: SavedWorkflowEntry): Expected => ({
    // An entry without a document still has the steps of its file.
    marks: marksOf(entry) ?? (entry.filePath ? [entry.id] : []),
    name: entry.name,
    folder: entry.sourceFolder ?? '',
  });

  it('each workflow has its own steps, name and folder, on the disk with every change', async () => {
    // This person only supplies the names of the actions. Its functions are never called, and each
    // sequence gets a person of its own.
    const { doings, changes } = new Person();
    const names = [...Object.keys(doings), ...Object.keys(changes)];
    const doing = fc.record({ name: fc.constantFrom(...names), which: fc.nat(5) });
    await fc.assert(
      fc.asyncProperty(fc.array(doing, { maxLength: 40 }), async (sequence) => {
        // Everything is made anew for each sequence, including the shorter ones that fast-check
        // tries after a failure. The files come first, because the desk takes its `read` from
        // them.
        files = new Files();
        desk = new BuilderDesk({ 'file:read-text': files.read });
        await desk.load(entryOf('a'), entryOf('b'), fileEntryOf('old'));
        const person = new Person();
        for (const { name, which } of sequence) {
          // Each name is in just one of the two records, so one of these two calls finds nothing
          // and does nothing.
          await person.doings[name]?.(which);
          const changed = person.changes[name]?.();
          const found = desk.manager.savedWorkflows().map((entry) => [entry.id, contentOf(entry)]);
          // Compares all workflows after each action, so that a change which reaches the wrong one
          // is noticed at the action that caused it.
          expect(Object.fromEntries(found)).toEqual(Object.fromEntries(person.expected));
          const stored = changed === undefined ? undefined : desk.stored(changed);
          // The list alone could be right in memory only. A changed workflow must therefore be in
          // the store too, with the same content, before the next action.
          if (changed !== undefined) expect(stored && contentOf(stored)).toEqual(person.expected.get(changed));
        }
        desk.leave();
      }),
      { numRuns: 150 },
    );
  });
});
