/*
 * Drives the injected store through its public methods and checks the step list, the findings,
 * Undo and the structure reports. Order is compared through the joined step ids, and object
 * identity is checked where the very same list or step has to survive. Reports come from an
 * effect, so those tests call `TestBed.tick()` before they read the events that `main` has
 * gathered.
 */
import { TestBed } from '@angular/core/testing';
import { getBlockById, IssueLevel } from '@orvend/core-utils';
import type { WorkflowStep } from '@orvend/core-utils';
import { WORKFLOW_STORAGE, WorkflowManagerService } from '@orvend/shared-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { StepUndoService } from './step-undo.service';
import { WorkflowStore } from './workflow-store';

const step = (id: string, block = 'optimize-pdf'): WorkflowStep => ({
  id,
  block: getBlockById(block)!,
  parameterValues: {},
});
const a = step('a');
const b = step('b', 'rotate-pdf');
const c = step('c');
/**
 * Has `blockMethod` and `blockName` where a known step has its `block`; `editStep` must hand it on
 * untouched.
 */
const unknown: OpenedStep = { id: 'u', blockMethod: 'teleport', blockName: 'Teleport PDF', parameterValues: {} };

let main: MainProcess;
let store: WorkflowStore;

beforeEach(() => {
  main = new MainProcess();
  TestBed.configureTestingModule({ providers: [{ provide: WORKFLOW_STORAGE, useValue: { save: async () => {} } }] });
  store = TestBed.inject(WorkflowStore);
});

/**
 * Reads the order as one word, which works because the ids are single letters.
 */
const ids = () =>
  store.builder
    .steps()
    .map(({ id }) => id)
    .join('');

describe('the open workflow', () => {
  // The changes are functions because the table is built before `beforeEach` has assigned `store`.
  // Places count among the steps that stay: moving index 0 to 2 takes out a, leaves bc and puts a
  // behind them, which gives bca.
  it.each<[string, () => unknown, string]>([
    ['a step at the end', () => store.addStep(step('x')), 'abcx'],
    ['a step at the front', () => store.addStep(step('x'), 0), 'xabc'],
    ['a step before the last', () => store.addStep(step('x'), 2), 'abxc'],
    ['a step beyond the end', () => store.addStep(step('x'), 99), 'abcx'],
    ['no first step', () => store.removeStep(0), 'bc'],
    ['the first step last', () => store.moveStep(0, 2), 'bca'],
    ['the last step first', () => store.moveStep(2, 0), 'cab'],
    ['a pair first', () => store.moveStep(1, 0, 2), 'bca'],
    ['what there is of a pair, beyond the end', () => store.moveStep(2, 9, 2), 'abc'],
  ])('gets %s', (_, change, steps) => {
    store.replaceSteps([a, b, c], 'load');
    change();
    expect(ids()).toBe(steps);
    // In the last row only c is left from index 2 on, and place 9 is the end, so the order stays
    // abc. `edit` then finds the same objects in the same places and doesn't touch the origin.
    expect(store.builder.stepsOrigin()).toBe(steps === 'abc' ? 'load' : 'edit');
  });

  it('changes one step and leaves the others the same objects', () => {
    store.replaceSteps([a, b], 'load');
    store.changeStepParameter(0, 'profile', 'web');
    store.changeStepParameter(0, 'extra', '1');
    store.changeStepParameter(0, 'profile', 'print');
    store.togglePauseForReview(0);
    // The flag is missing at first, so the first toggle makes it true and the second false; the
    // key stays, with `false` in it.
    store.toggleReviewMergeOrder(0);
    store.toggleReviewMergeOrder(0);
    expect(store.builder.steps()).toEqual([
      { ...a, parameterValues: { profile: 'print', extra: '1' }, pauseForReview: true, reviewMergeOrder: false },
      b,
    ]);
    // `toEqual` would also accept a copy of b; this shows that the object itself was handed on.
    expect(store.builder.steps()[1]).toBe(b);
  });

  it.each<[string, () => unknown]>([
    ['a move to the same place', () => store.moveStep(1, 1)],
    ['the value that a step has', () => store.changeStepParameter(0, 'profile', 'web')],
    ['a step that is not there', () => store.togglePauseForReview(7)],
    ['a step that this version does not know', () => store.changeStepParameter(1, 'profile', 'print')],
    ['a name', () => store.markSaved('Invoices')],
    ['a description', () => store.setWorkflowMeta({ description: 'All of them' })],
    ['findings', () => store.setValidationResults([])],
    ['a run', () => store.reserveStart('w')],
  ])('keeps the very same list for %s', (_, change) => {
    const steps = [{ ...a, parameterValues: { profile: 'web' } }, unknown];
    store.replaceSteps(steps, 'load');
    change();
    // `map` in `editStep` makes a new array even when no step differs. `edit` compares it item by
    // item and drops it, so the store still holds `steps` itself.
    expect([store.builder.steps() === steps, store.builder.stepsOrigin()]).toEqual([true, 'load']);
  });

  it('is cleared without touching findings and runs', () => {
    expect([store.hasSteps(), store.isValid()]).toEqual([false, true]);
    store.addStep(a);
    store.setWorkflowMeta({ name: 'Invoices', description: 'All' });
    // Only the name is given, so the description has to stay "All".
    store.setWorkflowMeta({ name: 'Bills' });
    expect([store.builder.name(), store.builder.description(), store.hasSteps()]).toEqual(['Bills', 'All', true]);
    store.setValidationResults([{ level: IssueLevel.WARNING, message: '', stepIndex: 0 }]);
    expect(store.isValid()).toBe(true);
    store.setValidationResults([{ level: IssueLevel.ERROR, message: '', stepIndex: 0 }]);
    store.reserveStart('w');
    store.clearWorkflow();
    expect(store.builder()).toEqual({ steps: [], name: '', description: '', stepsOrigin: 'load' });
    // The error and the reserved run outlast the clearing: still not valid, and one entry in
    // `runs`.
    expect([store.isValid(), store.runs().size]).toEqual([false, 1]);
    store.clearValidation();
    expect(store.isValid()).toBe(true);
  });
});

describe('Undo', () => {
  // Records a change the way Undo needs it, with the list before and the list after. If both are
  // the same list, as after a renaming, there is no record.
  const change = (act: () => unknown) => {
    const before = store.builder.steps();
    act();
    return TestBed.inject(StepUndoService).record('', before, store.builder.steps());
  };

  it('takes back the last change, once, and tells whoever wants to know', () => {
    const undo = TestBed.inject(StepUndoService);
    const told = vi.fn();
    const stop = undo.onUndo(told);
    const first = change(() => store.addStep(a))!;
    const second = change(() => store.addStep(b))!;
    expect(change(() => store.markSaved('Renamed'))).toBeUndefined();
    // Only the latest record can be undone; the second has taken the place of the first, whose id
    // is now unknown.
    expect([undo.canUndo(first.id), undo.undo(first.id), undo.canUndo(second.id)]).toEqual([false, 'unknown', true]);
    // Taking a step back counts as an edit too, not as a load.
    expect([undo.undo(second.id), ids(), store.builder.stepsOrigin()]).toEqual(['undone', 'a', 'edit']);
    expect([undo.undo(second.id), ids(), told.mock.calls.length]).toEqual(['unknown', 'a', 1]);
    stop();
    undo.undo(change(() => store.addStep(c))!.id);
    expect(told).toHaveBeenCalledTimes(1);
  });

  it('never costs a later change', () => {
    const undo = TestBed.inject(StepUndoService);
    const { id } = change(() => store.addStep(a))!;
    // Added without a record, so the list is no longer the one that the record ended with. Undo
    // answers "stale" and keeps b instead of restoring an older list over it.
    store.addStep(b);
    expect([undo.canUndo(id), undo.undo(id), ids()]).toEqual([false, 'stale', 'ab']);
    undo.clear();
    expect(undo.undo(id)).toBe('unknown');
  });
});

describe('what a workflow is made of', () => {
  let workflows: WorkflowManagerService;

  beforeEach(() => {
    workflows = TestBed.inject(WorkflowManagerService);
    workflows.ensureEntry(0);
    // Lets the effect run once with no steps and the workflow in the saved list. Later chains are
    // compared with that empty one, and the deletion test needs the workflow to have been seen
    // there.
    TestBed.tick();
  });

  /** The chains that were reported for the open workflow after a burst of changes. */
  const reported = (...changes: (() => unknown)[]) => {
    // Earlier events are cut off by their number, so only those of this burst are returned.
    const before = main.events().length;
    changes.forEach((change) => change());
    TestBed.tick();
    return (main.events().slice(before) as { name: string; properties: Record<string, unknown> }[]).map(
      ({ name, properties }) => {
        expect([name, properties['workflow_id']]).toEqual(['WorkflowStructureSaved', workflows.id()]);
        return properties['step_chain'];
      },
    );
  };

  it('is reported once for all that changes together, and only when it has changed', () => {
    expect(
      reported(
        () => store.addStep(a),
        () => store.addStep(b),
      ),
    ).toEqual(['optimize-pdf>rotate-pdf']);
    // The chain names the blocks, not their values: the list is another one, but its chain is the
    // same.
    expect(reported(() => store.changeStepParameter(0, 'profile', 'print'))).toEqual([]);
    expect(reported(() => store.moveStep(0, 1))).toEqual(['rotate-pdf>optimize-pdf']);
    expect(reported(() => store.replaceSteps([a], 'edit'))).toEqual(['optimize-pdf']);
    // An empty chain is reported as well, because it differs from the one before.
    expect(reported(() => store.removeStep(0))).toEqual(['']);
    expect(reported(() => workflows.markDirty())).toEqual([]);
  });

  it('is not reported when a workflow is opened or started, only after its next change', () => {
    reported(() => store.addStep(a));
    expect(reported(() => workflows.id.set('other'))).toEqual([]);
    // A load isn't reported, but its chain is remembered, so adding a to b afterwards is compared
    // with "rotate-pdf".
    expect(reported(() => store.replaceSteps([b], 'load'))).toEqual([]);
    expect(reported(() => store.addStep(a))).toEqual(['rotate-pdf>optimize-pdf']);
    expect(
      reported(
        () => workflows.createNew(),
        () => store.clearWorkflow(),
      ),
    ).toEqual([]);
  });

  it('is no longer reported once the workflow was deleted', () => {
    expect(
      reported(
        () => workflows.savedWorkflows.set([]),
        () => store.addStep(a),
      ),
    ).toEqual([]);
    // The id stays marked as once listed, so later edits of the deleted workflow are held back
    // too.
    expect(reported(() => store.removeStep(0))).toEqual([]);
    // Brings another id, which was never seen in the list and so may be reported. The builder is
    // empty by now, hence the chain of b alone.
    workflows.createNew();
    expect(reported(() => store.addStep(b))).toEqual(['rotate-pdf']);
  });
});
