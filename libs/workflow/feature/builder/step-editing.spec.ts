/*
 * Drives StepEditing and StepAdding on a BuilderDesk, with the application's own store, a settings
 * file in memory and a mocked question to the person. Each test starts with workflow a open, whose
 * steps include a Find and Redact pair, and with b as another one to switch to. Changes made
 * through the services are followed into the store, the stored entry and the toast with its Undo.
 * Changes made on the store directly bypass StepEditing, and so play the part of something else
 * altering the steps in the meantime.
 */
import { TestBed } from '@angular/core/testing';
import { NotificationStore } from '@orvend/core-data-access';
import { ConfirmService } from '@orvend/shared-ui';
import { stepName } from '@orvend/workflow-utils';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { OpenWorkflow } from './open-workflow';
import { StepAdding } from './step-adding';
import { StepEditing } from './step-editing';
import { BuilderDesk, documentOf, entryOf, newStep } from './testing/builder-desk';

const step = (blockMethod: string, blockName: string, parameterValues = {}) => ({
  blockMethod,
  blockName,
  parameterValues,
});
/**
 * The order matters: Find directly before Redact makes them a pair, so removing index 1 takes
 * both, while Rotate at index 0 stands outside it.
 */
const STEPS = [
  step('rotate', 'Rotate pages', { page_index: '0', amount: '90' }),
  step('pii-bounding-boxes', 'Find personal information'),
  step('redact', 'Redact PDF'),
];
const ROTATE = 'Rotate pages';
const FIND = 'Find personal information';
const REDACT = 'Redact PDF';

describe('a change of the steps', () => {
  const confirm = vi.fn<ConfirmService['confirm']>();
  let desk: BuilderDesk;
  let editing: StepEditing;

  const names = () => desk.store.builder.steps().map(stepName);
  const valuesOf = (index: number) => desk.store.builder.steps()[index]?.parameterValues;
  const toasts = () => TestBed.inject(NotificationStore).notifications();
  const pressUndo = () => TestBed.inject(NotificationStore).runAction(toasts().at(-1)!.id);
  // Looks for the quoted name anywhere in the serialized event, so it doesn't depend on where an
  // event keeps its name.
  const reported = (name: string) =>
    desk.main
      .events()
      .filter((event): event is { properties: object } => JSON.stringify(event).includes(`"${name}"`))
      .map(({ properties }) => properties);

  beforeEach(async () => {
    // The reset also drops calls and one-time answers of the previous test; after it, a question
    // is answered with yes unless a test says otherwise.
    confirm.mockReset().mockResolvedValue(true);
    desk = new BuilderDesk({}, { provide: ConfirmService, useValue: { confirm } });
    await desk.load(entryOf('a', { document: documentOf('a', ...STEPS) }), entryOf('b'));
    desk.open('a');
    editing = desk.get(StepEditing);
  });

  it.each<[string, () => unknown, (string | undefined)[], number]>([
    [
      'Added Flatten PDF',
      () => desk.get(StepAdding).add(newStep('', 'flatten-pdf'), 1),
      [ROTATE, 'Flatten PDF', FIND, REDACT],
      1,
    ],
    ['Removed Redact PDF', () => editing.remove(2), [ROTATE, FIND], 1],
    ['Removed Find personal information and Redact PDF', () => editing.remove(1), [ROTATE], 0],
    ['Moved Rotate pages', () => editing.move(0, 2), [FIND, REDACT, ROTATE], 2],
    ['Moved Find and redact', () => editing.move(1, 0, 2), [FIND, REDACT, ROTATE], 0],
  ])('is told as "%s", stored, and can be taken back', async (label, change, after, selected) => {
    // Puts the selection at 1, so that the last column shows what a change does to it: removing
    // index 2 leaves it there, removing the pair at 1 and 2 brings it to 0.
    editing.openSettings(1);
    await change();
    expect(toasts()).toMatchObject([{ kind: 'info', message: label }]);
    expect(names()).toEqual(after);
    expect(desk.stored('a')?.document?.steps.map(({ blockName }) => blockName)).toEqual(after);
    expect(desk.get(OpenWorkflow).selectedIndex()).toBe(selected);
    pressUndo();
    // The count of 3 comes from the stored entry, which shows that an Undo is saved too. No toast
    // is left, because a successful Undo dismisses its own and adds none.
    expect([names(), desk.stored('a')?.stepCount, toasts()]).toEqual([[ROTATE, FIND, REDACT], 3, []]);
  });

  it('is not taken back at the cost of a later one', async () => {
    await editing.remove(0);
    // Goes past StepEditing, so the last toast still belongs to the removal, while the steps are
    // no longer those that the removal left.
    desk.store.addStep(newStep('x', 'flatten-pdf'));
    pressUndo();
    expect(names()).toEqual([FIND, REDACT, 'Flatten PDF']);
    expect(toasts()).toMatchObject([{ kind: 'warning', message: "Can't undo: the workflow has changed since." }]);
  });

  it('asks before it removes half of a pair, and then acts on that pair or not at all', async () => {
    confirm.mockResolvedValueOnce(false);
    await editing.remove(1);
    expect(names()).toHaveLength(3);
    expect(confirm.mock.calls[0]?.[0].message).toMatch(/^Redact PDF blacks out what Find personal information finds, /);

    // Runs up to the open question, so the next line shifts the pair from 1 and 2 to 0 and 1.
    // Steps are matched by id afterwards; index 1 would now mean Redact alone.
    const removing = editing.remove(1);
    desk.store.removeStep(0);
    await removing;
    expect(names()).toEqual([]);

    pressUndo();
    // The Undo has brought the pair back, with Find at index 0. Once b is open, neither id is
    // found among its steps, and the removal is given up.
    const tooLate = editing.remove(0);
    desk.open('b');
    await tooLate;
    expect(names()).toEqual(['Optimize PDF']);
  });

  it('leaves a Redact step that has something else to black out', async () => {
    // The new step lands at index 2, between Find and Redact. Taking it away again leaves Find to
    // serve Redact, so there is nothing to ask.
    desk.store.addStep(newStep('', 'extract-text-bounding-boxes'), 2);
    await editing.remove(2);
    expect([names(), confirm.mock.calls]).toEqual([[ROTATE, FIND, REDACT], []]);
  });

  it('is refused while the workflow runs', async () => {
    desk.store.reserveStart('a');
    await editing.remove(0);
    editing.move(0, 1);
    desk.get(StepAdding).add(newStep('x'), 0);
    // Viewing is allowed during a run, so this opens the window. The save after it returns before
    // it would close the window, which is why Rotate is still open below.
    editing.openSettings(0);
    editing.saveSettings({ amount: '180' });
    expect([names(), toasts(), editing.opened()?.block.name]).toEqual([[ROTATE, FIND, REDACT], [], ROTATE]);
  });

  describe('in the settings window', () => {
    beforeEach(() => editing.openSettings(0));

    it('takes over only what was changed there, as one change', () => {
      // Both changes happen behind the open window. The save sends page_index as 0, the value it
      // had on opening, so 7 survives; the moved step is found by its id at index 2.
      desk.store.changeStepParameter(0, 'page_index', '7');
      desk.store.moveStep(0, 2);
      editing.saveSettings({ page_index: '0', amount: '180', extra: 'secret' });
      expect(valuesOf(2)).toEqual({ page_index: '7', amount: '180', extra: 'secret' });
      expect(reported('StepParameterChanged')).toMatchObject([
        { param_name: 'amount', became_non_empty: false, step_index: 2 },
        { param_name: 'extra', became_non_empty: true },
      ]);
      expect(JSON.stringify(desk.main.events())).not.toContain('secret');
      expect(toasts()).toMatchObject([{ message: 'Changed Rotate pages' }]);
      // The snapshot for Undo is taken at the save, so amount goes back to 90 and extra
      // disappears, but the earlier 7 stays.
      pressUndo();
      expect(valuesOf(2)).toEqual({ page_index: '7', amount: '90' });
    });

    it.each<[string, string, () => void, string[]]>([
      ['nothing was changed', '90', () => undefined, []],
      [
        'the step is gone',
        '180',
        () => desk.store.removeStep(0),
        ['"Rotate pages" is no longer a step of this workflow.'],
      ],
    ])('changes nothing when %s', (_, amount, happens, told) => {
      happens();
      // Taken after the step may have been removed, so the comparison covers the save alone.
      const steps = desk.store.builder.steps();
      editing.saveSettings({ page_index: '0', amount });
      expect([desk.store.builder.steps(), editing.opened()]).toEqual([steps, undefined]);
      expect(toasts().map(({ message }) => message)).toEqual(told);
    });

    it('is dropped when another workflow opens', () => {
      desk.open('b');
      editing.saveSettings({ profile: 'x' });
      expect([editing.opened(), valuesOf(0)]).toEqual([undefined, { profile: 'b' }]);
    });
  });
});
