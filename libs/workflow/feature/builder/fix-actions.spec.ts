/*
 * These tests press fix buttons through one perform call and look at what changes: the order of
 * the steps, the settings window, the toasts or the messages sent to the main process. Each test
 * first opens a workflow built from a few named steps. Step numbers in a fix count from 1, while
 * the maps and lists of steps count from 0.
 */
import { TestBed } from '@angular/core/testing';
import { NotificationStore } from '@orvend/core-data-access';
import type { AuthStatus, RunFixAction } from '@orvend/core-utils';
import { SIGNED_OUT } from '../../../bridge/data-access/testing/main-process';
import { FixActions } from './fix-actions';
import { OpenWorkflow } from './open-workflow';
import { RunReadiness } from './run-readiness';
import { StepEditing } from './step-editing';
import { documentOf, settle } from './testing/builder-desk';
import { RunDesk, readyEntry } from './testing/run-desk';

const STEPS = {
  protect: { blockMethod: 'protect', blockName: 'Protect PDF', parameterValues: { ownerPassword: 'x' } },
  flatten: { blockMethod: 'flatten', blockName: 'Flatten PDF', parameterValues: {} },
  find: {
    blockMethod: 'pii-bounding-boxes',
    blockName: 'Find personal information',
    parameterValues: { piiTypes: 'NAME' },
  },
  redact: { blockMethod: 'redact', blockName: 'Redact PDF', parameterValues: {} },
};
type Name = keyof typeof STEPS;

describe('a fix', () => {
  let desk: RunDesk;
  // Makes a new desk each time, so it has to run before anything else in a test uses the desk.
  const open = async (...names: Name[]) => {
    desk = new RunDesk();
    await desk.load(readyEntry('a', { document: documentOf('a', ...names.map((name) => STEPS[name])) }));
    desk.open('a');
    await settle();
  };
  const perform = (fix: RunFixAction) => desk.get(FixActions).perform(fix);
  const methods = () =>
    desk
      .get(OpenWorkflow)
      .steps()
      .map(({ block }) => block?.method);

  // Without a target the step goes to the end. Find and Redact move as a pair whichever of them is
  // named, and nothing lands between them: Flatten sent before step 2 ends up before Find. A step
  // already in place, or a number such as 7 or 9 that no step has, changes nothing.
  it.each<[Name[], number, number | undefined, string[]]>([
    [['protect', 'flatten', 'flatten'], 1, undefined, ['flatten', 'flatten', 'protect']],
    [['flatten', 'find', 'redact'], 3, 1, ['find', 'redact', 'flatten']],
    [['find', 'redact', 'flatten'], 3, 2, ['flatten', 'find', 'redact']],
    [['find', 'redact', 'flatten'], 1, undefined, ['flatten', 'find', 'redact']],
    [['flatten', 'protect'], 2, undefined, ['flatten', 'protect']],
    [['flatten', 'protect'], 7, undefined, ['flatten', 'protect']],
    [['flatten', 'protect'], 1, 9, ['flatten', 'protect']],
  ])('moves of %j step %d before %s', async (names, stepNumber, beforeStepNumber, expected) => {
    await open(...names);
    const before = beforeStepNumber === undefined ? {} : { beforeStepNumber };
    perform({ kind: 'move-step', label: '', stepNumber, ...before });
    expect(methods().map((method) => method?.replace('pii-bounding-boxes', 'find'))).toEqual(expected);
  });

  // Before step 2 means index 1, between the two Flatten steps. The unknown name leaves the steps
  // alone and only gives a warning.
  it('adds the named step with nothing but its defaults and asks for its password, or says that there is none', async () => {
    await open('flatten', 'flatten');
    perform({ kind: 'add-step', label: '', blockName: 'Unprotect PDF', beforeStepNumber: 2 });
    perform({ kind: 'add-step', label: '', blockName: 'Iron PDF' });
    expect([methods(), desk.toasts]).toEqual([
      ['flatten', 'unprotect', 'flatten'],
      ['Added Unprotect PDF', '"Iron PDF" isn\'t in the step library.'],
    ]);
    expect(desk.get(StepEditing).opened()?.block.method).toBe('unprotect');
  });

  it('signs in once, however often it is pressed, and tells when that fails', async () => {
    await open();
    // Holds the login open, so that the second press meets a sign-in that is still under way. The
    // test ends it later with a failure.
    let end: (status: AuthStatus) => void = vi.fn();
    desk.main.answer('auth:login', () => new Promise((resolve) => (end = resolve)));
    perform({ kind: 'sign-in', label: 'Sign in' });
    perform({ kind: 'sign-in', label: 'Sign in' });
    expect(desk.main.sent('auth:login')).toHaveLength(1);
    end({ ...SIGNED_OUT, error: 'No browser was found.', reason: 'signin-failed' });
    await settle();
    const toasts = TestBed.inject(NotificationStore).notifications();
    expect(toasts.map(({ message }) => message)).toEqual([
      'Finish signing in in your browser.',
      'No browser was found.',
    ]);
  });

  it('shows the documents that gave no result where they are', async () => {
    await open('flatten');
    perform({ kind: 'show-in-folder', label: 'Show in folder' });
    expect(desk.main.sent('shell:show-in-folder')).toEqual([{ folder: '/in-a' }]);
  });

  // Step 2 is Redact, which has no settings of its own, so the window has to open for Find at
  // index 0.
  it('asks for what to look for where it is set', async () => {
    await open('find', 'redact');
    perform({ kind: 'open-setting', label: 'Check what step 2 looks for', stepNumber: 2 });
    expect(desk.get(StepEditing).opened()?.block.method).toBe('pii-bounding-boxes');
  });

  it('from another page waits until its workflow is there', async () => {
    await open('protect', 'flatten');
    desk.leave();
    // The action is set while the page is closed. Entering the page has to carry it out and also
    // clear it, or it would be performed again on a later visit.
    desk.manager.loadFromIndex(desk.stored('a')!);
    desk.manager.pendingFixAction.set({ kind: 'open-setting', label: '', stepNumber: 1 });
    desk.enter();
    await settle();
    expect([desk.get(StepEditing).opened()?.block.method, desk.manager.pendingFixAction()]).toEqual(['protect', null]);
  });

  it('stands beside the step that it is for', async () => {
    await open('protect', 'flatten');
    const readiness = desk.get(RunReadiness);
    // Key 1 is the second step, Flatten PDF: the callout stands there although its fix moves the
    // first step.
    expect([...readiness.stepIssues()]).toMatchObject([[1, [{ message: 'Runs after Protect PDF' }]]]);
    expect([...readiness.stepFixCallouts()]).toMatchObject([[1, { fix: { label: 'Move Protect PDF to the end' } }]]);
    expect(readiness.blockerHint()).toBe(
      "Step 2 · Flatten PDF: Can't change protected files. Move Protect PDF to the end.",
    );
    const { fix } = readiness.stepFixCallouts().get(1)!;
    // The same object is pressed twice, as on a button that hasn't been redrawn yet. Its step
    // number counts in the old order, so a second move would take hold of Flatten instead.
    perform(fix!);
    perform(fix!);
    expect([methods(), readiness.checks().blockers]).toEqual([['flatten', 'protect'], []]);
  });
});
