/*
 * Picks and drops steps through StepAdding, saves their settings through StepEditing, and checks
 * the order, the reported events and the Undo. A step without settings goes in at once, while one
 * with settings goes in only when they are saved, so those cases need the extra call.
 */
import { TestBed } from '@angular/core/testing';
import { NotificationStore } from '@orvend/core-data-access';
import { getBlockById } from '@orvend/core-utils';
import { getStepPair, stepName } from '@orvend/workflow-utils';
import { StepAdding } from './step-adding';
import { StepEditing } from './step-editing';
import { BuilderDesk, documentOf, entryOf } from './testing/builder-desk';

const FLATTEN = { blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} };
/**
 * Shortens step names so that an order reads as a short list. A name that isn't here becomes
 * undefined and fails the comparison.
 */
const NAMES = new Map([
  ['Flatten PDF', 'F'],
  ['PDF to PDF/A', 'A'],
  ['Split PDF', 'S'],
  ['Rotate pages', 'R'],
  ['Find personal information', 'find'],
  ['Redact PDF', 'redact'],
]);

describe('a step from the library', () => {
  let desk: BuilderDesk;
  let adding: StepAdding;
  let editing: StepEditing;

  const steps = () => desk.store.builder.steps();
  const order = () => steps().map((step) => NAMES.get(stepName(step)));
  const block = (id: string) => getBlockById(id)!;
  // The quote after the name limits this to values that end in StepAdded, which takes in the extra
  // event for a workflow's first step.
  const added = () =>
    desk.main
      .events()
      .filter((event) => JSON.stringify(event).includes('StepAdded"'))
      .map((event) => (event as { properties: object }).properties);

  beforeEach(async () => {
    desk = new BuilderDesk();
    await desk.load(entryOf('a', { document: documentOf('a', FLATTEN, FLATTEN) }), entryOf('b'));
    desk.open('a');
    adding = desk.get(StepAdding);
    editing = desk.get(StepEditing);
  });

  it('is there at once where it has no settings, and stands out for a moment', () => {
    vi.useFakeTimers();
    desk.manager.createBlank();
    TestBed.tick();
    adding.openLibraryForFirstStep();
    adding.pick(block('flatten-pdf'));
    expect([order(), adding.isLibraryOpen(), editing.opened()]).toEqual([['F'], false, undefined]);
    expect(adding.highlightedStepId()).toBe(steps()[0]?.id);
    vi.advanceTimersByTime(1600);
    expect(adding.highlightedStepId()).toBeNull();
    vi.useRealTimers();
    // The first step of a workflow is reported twice, and just the second event says how the
    // library was opened.
    expect(added()).toMatchObject([{ step_count_after: 1 }, { step_count_after: 1, entry: 'empty_state_cta' }]);
  });

  it('waits for its settings, and goes before the step that it was meant to', () => {
    adding.openLibrary(1);
    adding.pick(block('rotate-pdf'));
    expect([order(), editing.opened()?.parameterValues]).toEqual([['F', 'F'], { page_index: '-1', amount: '90' }]);
    editing.closeSettings();
    expect(order()).toEqual(['F', 'F']);

    const assistantAdds = () => desk.store.addStep({ ...steps()[0]!, id: crypto.randomUUID() }, 0);
    adding.openLibrary(1);
    assistantAdds();
    adding.pick(block('rotate-pdf'));
    assistantAdds();
    // The new step was meant to go before the second one. Each step added in front moves that one
    // along, from index 1 to 2 and then 3, so the new step lands at 3.
    editing.saveSettings({ page_index: '2', amount: '180' });
    expect([order(), steps()[3]?.parameterValues]).toEqual([
      ['F', 'F', 'F', 'R', 'F'],
      { page_index: '2', amount: '180' },
    ]);
    expect(added()).toMatchObject([{ step_type: 'rotate-pdf', insert_index: 3, add_method: 'click' }]);
  });

  it.each<[string, () => void, string[]]>([
    ['a step that must be the last, dropped first', () => adding.drop('split-pdf', 0), ['F', 'F', 'S']],
    ['a step, dropped first', () => adding.drop('pdf-to-pdfa', 0), ['A', 'F', 'F']],
    ['a pair, dropped between', () => adding.drop('pair:redact-personal-information', 1), ['F', 'find', 'redact', 'F']],
    [
      'a pair, picked at the end',
      () => adding.pickPair(getStepPair('redact-personal-information')!),
      ['F', 'F', 'find', 'redact'],
    ],
  ])('%s: lands in its place, and one Undo takes it back', (_, add, after) => {
    // The second `add` acts like a double click: the first has closed the library, so it does
    // nothing. Split PDF goes to index 2, the end, although it was dropped at 0.
    adding.openLibrary(2);
    add();
    add();
    editing.saveSettings(editing.opened()!.parameterValues);
    expect(order()).toEqual(after);
    // One event for each added step: a pair turns two steps into four, so two events are due.
    expect(added()).toHaveLength(after.length - 2);
    const toasts = TestBed.inject(NotificationStore);
    toasts.runAction(toasts.notifications().at(-1)!.id);
    expect(order()).toEqual(['F', 'F']);
  });

  it('is neither added from an unknown drag, nor during a run, nor to another workflow', () => {
    adding.openLibrary(0);
    adding.drop('pair:unknown', 0);
    expect(adding.isLibraryOpen()).toBe(true);
    adding.pick(block('rotate-pdf'));
    // Opening another workflow while the settings are open must discard the pending step, so the
    // save that follows has nothing to add.
    desk.open('b');
    editing.saveSettings({});
    desk.open('a');
    // With a start reserved, the workflow may not change, so the library doesn't open and the pick
    // is ignored.
    desk.store.reserveStart('a');
    adding.openLibrary(0);
    adding.pick(block('flatten-pdf'));
    expect([order(), adding.isLibraryOpen()]).toEqual([['F', 'F'], false]);
  });
});
