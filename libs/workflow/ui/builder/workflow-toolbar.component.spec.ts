/*
 * Drives the builder's header through its inputs, buttons, pointer and keys, and checks the events
 * it raises, its tooltips and where the focus ends up. The header keeps no workflow of its own: a
 * press only raises an event, and the test plays the page by answering with `set`. The checklist's
 * tests build on one another's state within a single view, so the order of their steps matters.
 * The renaming is tested here too, through the header that contains it.
 */
import type { RunChecks } from '@orvend/workflow-utils';
import { checks } from '@orvend/workflow-utils';
import { render } from './testing/render';
import { step } from './testing/step';
import { WorkflowToolbarComponent } from './workflow-toolbar.component';

const NONE: RunChecks = { blockers: [], worthChecking: [], choices: [] };
const ONE_BLOCKER = checks(
  { steps: [step('flatten-pdf')], sourceFolder: '/in', sourceScan: null, destFolder: '', destExists: null },
  false,
);
/**
 * Scanned and not found, so the header takes its tooltip from this blocker's title. The "in" of
 * "Can't find in" is the folder's name.
 */
const NO_FOLDER = checks(
  {
    steps: [step('flatten-pdf')],
    sourceFolder: '/in',
    sourceScan: { exists: false, supported: 0, unsupported: 0 },
    destFolder: '',
    destExists: null,
  },
  false,
);
const READY = { workflowName: 'Invoices', sourceFolder: '/in', destFolder: '/out', hasSteps: true };
/**
 * `hasBlockers` keeps the run button from running, while `checks` gives the checklist its entries.
 * The header doesn't derive one from the other, so both are set.
 */
const HELD = { ...READY, hasBlockers: true, checks: ONE_BLOCKER };

const toolbar = async (inputs: object) => {
  const view = await render(WorkflowToolbarComponent, { ...inputs });
  // Reads the tooltip through the description it gives the control, with no need to hover. The
  // text is looked up in the whole document because Material keeps it outside the component.
  // Undefined means that there is no tooltip.
  const tooltip = () => {
    const ids = view.host.querySelector('.control [aria-describedby]')?.getAttribute('aria-describedby');
    return document.getElementById(ids ?? '')?.textContent;
  };
  return { ...view, tooltip, hasChecklist: () => view.host.querySelector('orvend-run-checklist') !== null };
};

describe('WorkflowToolbarComponent', () => {
  it('leads back, and shows a plain title without a workflow', async () => {
    const { events, button, texts } = await toolbar({});
    button('Workflows').click();
    expect(events).toEqual(['workflowsClicked']);
    expect(texts('h1')).toEqual(['Workflow Builder']);
    expect(texts('h1 button')).toEqual([]);
  });

  // Several rows lack two things at once, to fix which is named first: the documents folder, then
  // its files, the steps, the results folder and last the steps' issues. The shortcut appears only
  // when a run is possible, and its wording expects a platform other than a Mac.
  it.each([
    ['Run workflow (Ctrl+Enter)', { hasBlockers: false, sourceFolder: '' }],
    ['Choose the folder with your documents first', { sourceFolder: '', destFolder: '' }],
    ['The documents folder has no files Ostrel Orvend can read', { sourceUnreadable: true, hasSteps: false }],
    ["Can't find in", { sourceUnreadable: true, checks: NO_FOLDER }],
    ['Add a step first', { hasSteps: false, destFolder: '' }],
    ['Choose where to save results first', { destFolder: '', isValid: false }],
    ['Step 2 · OCR: broken', { isValid: false, blockerHint: 'Step 2 · OCR: broken' }],
    ['Fix the issues on the steps first', { isValid: false }],
    ['Run workflow', {}],
    ['Not ready to run automatically yet', { automatic: true }],
    ['Add a step first', { automatic: true, hasSteps: false }],
    ['Switch on to run this workflow whenever new files arrive', { automatic: true, watchAvailable: true }],
    ['Switch off to pause automatic runs', { automatic: true, watchOn: true }],
  ])('says "%s" for %j', async (words, inputs) => {
    const { tooltip } = await toolbar({ ...READY, hasBlockers: true, ...inputs });
    await vi.waitFor(() => expect(tooltip()).toBe(words));
  });

  it('leads on from an offer to run automatically, which is gone, to the switch', async () => {
    const { button, set } = await toolbar({ ...READY, watchAvailable: true });
    // The focus moves to the switch only if it rests on the body, as it does once a pressed button
    // has vanished. This makes sure of that starting point.
    expect(document.activeElement).toBe(document.body);
    await set({ automatic: true });
    expect(document.activeElement).toBe(button('Turn on automatic runs'));
  });

  it('runs a workflow that can run, and then offers to stop it, with the focus where it was', async () => {
    const { events, button, set } = await toolbar(READY);
    button('Run workflow').focus();
    button('Run workflow').click();
    // The focus is inside the control at this moment, which is the condition for handing it to the
    // new button.
    await set({ isRunning: true });
    expect(document.activeElement).toBe(button('Stop'));
    button('Stop').dispatchEvent(new MouseEvent('click', { detail: 2 }));
    expect(events).toEqual(['runClicked']);
    button('Stop').click();
    expect(events).toEqual(['runClicked', 'stopClicked']);
  });

  it('switches an automatic workflow on only when it could run, and off at any time', async () => {
    const { events, button, set } = await toolbar({ ...READY, automatic: true });
    button('Turn on automatic runs').click();
    expect(events).toEqual([]);
    // Being on is enough to make the switch usable; `watchAvailable` is still false here.
    await set({ watchOn: true });
    button('Pause automatic runs').click();
    expect(events).toEqual(['watchToggled']);
  });

  it('lists what holds a run: under the pointer, pinned by a press, or when the page says so', async () => {
    const { host, events, button, set, hasChecklist, settled } = await toolbar(HELD);
    const point = async (type: string) => {
      host.querySelector('.control')?.dispatchEvent(new Event(type));
      await settled();
      return hasChecklist();
    };
    const press = async () => {
      button('Run workflow').click();
      await settled();
      return hasChecklist();
    };
    // The list outlasts the pointer by 250 ms, so it is still there right after the leave and gone
    // only in the wait below.
    expect([await point('pointerenter'), await point('pointerleave')]).toEqual([true, true]);
    await vi.waitFor(() => expect(hasChecklist()).toBe(false));
    // The first press pins the list, so the leave no longer closes it; the second press unpins it.
    expect([await press(), await point('pointerleave'), await press()]).toEqual([true, true, false]);

    await press();
    host.querySelector<HTMLElement>('[role="menuitem"]')?.click();
    await settled();
    expect(hasChecklist()).toBe(false);
    expect(events).toMatchObject([['checklistFix', { kind: 'choose-folder' }]]);

    await press();
    // With nothing left to list, the pin is dropped for good, so a blocker that comes back doesn't
    // reopen the list.
    await set({ checks: NONE });
    await set({ checks: ONE_BLOCKER });
    expect(hasChecklist()).toBe(false);
    await set({ checklistOpen: true });
    expect(hasChecklist()).toBe(true);
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
    await settled();
    expect(hasChecklist()).toBe(false);
    // The next attempt, perhaps from the banner, is held as well.
    await set({ isRunning: true });
    // Escape closed the list although `checklistOpen` stayed true. The end of the run has that
    // input read afresh, which opens the list again.
    await set({ isRunning: false });
    expect(hasChecklist()).toBe(true);
  });
});

it('covers no checklist with a tooltip', async () => {
  const { button, tooltip } = await toolbar({ ...HELD, destFolder: '' });
  await vi.waitFor(() => expect(tooltip()).toBe('Choose where to save results first'));
  button('Run workflow').click();
  await vi.waitFor(() => expect(tooltip()).toBeUndefined());
});

describe('The workflow’s name', () => {
  const rename = async (typed: string) => {
    const view = await toolbar(READY);
    view.button('Rename workflow: Invoices').click();
    await view.settled();
    const box = view.host.querySelector('input')!;
    expect([document.activeElement, box.selectionStart, box.selectionEnd]).toEqual([box, 0, 'Invoices'.length]);
    // No input event is needed, since the text is read from the box only when the renaming ends.
    box.value = typed;
    return { ...view, box };
  };

  it.each([
    ['  March ', 'Enter', [['nameChanged', 'March']]],
    ['Invoices', 'Enter', []],
    ['  ', 'Enter', []],
    ['March', 'Escape', []],
  ])('"%s" and %s raise %j', async (typed, key, raised) => {
    const { box, events, press, button } = await rename(typed);
    await press(box, key);
    expect(events).toEqual(raised);
    // The button still carries the old name: the header only reports the new one and waits for its
    // input to change.
    expect(document.activeElement).toBe(button('Rename workflow: Invoices'));
  });

  it('is taken when the focus leaves the box, and never given to another workflow', async () => {
    const left = await rename('March');
    left.box.blur();
    expect(left.events).toEqual([['nameChanged', 'March']]);

    // The second case changes only the id, which must end the renaming even though the name stays
    // "Invoices".
    for (const other of [{ workflowName: 'Contracts' }, { workflowId: 'another' }]) {
      const switched = await rename('March');
      await switched.set(other);
      expect(switched.events).toEqual([]);
      expect(switched.texts('h1')).toEqual([other.workflowName ?? 'Invoices']);
    }
  });

  it('can be changed from the menu, which also exports and deletes', async () => {
    const { host, events, button, set, settled } = await toolbar(READY);
    const choose = async (text: string) => {
      button('More actions').click();
      await settled();
      // Searched in the whole document, so the items are found wherever the menu is drawn.
      const items = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')];
      items.find((item) => item.textContent.includes(text))?.click();
      await settled();
    };
    await choose('Rename');
    expect(document.activeElement).toBe(host.querySelector('h1 input'));
    await choose('Export workflow');
    await choose('Delete');
    await set({ isRunning: true });
    await choose('Delete');
    // A single "deleteClicked": the second Delete came during a run and was dropped. The box
    // opened by Rename raised nothing, as its text never changed.
    expect(events).toEqual(['exportClicked', 'deleteClicked']);
  });
});
