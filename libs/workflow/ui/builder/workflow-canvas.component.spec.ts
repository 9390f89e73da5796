/*
 * Checks the canvas from outside: inputs go in, and the tests look at the drawn text, the focus
 * and the recorded events. The canvas only announces changes to the steps, so the tests play the
 * page's part and hand in the new steps or banner through `set`. Several depend on that happening
 * before the next render, because the canvas moves the focus after rendering. The table at the end
 * checks `fanOutLabels` alone, without a component.
 */
import { IssueLevel } from '@orvend/core-utils';
import type { RunBannerView } from '@orvend/workflow-utils';
import { INITIAL_RUN_STATE } from '@orvend/workflow-utils';
import { fanOutLabels } from './lane-items';
import { render } from './testing/render';
import { step } from './testing/step';
import { WorkflowCanvasComponent } from './workflow-canvas.component';

/**
 * Four steps but three items, since steps 2 and 3 are drawn as one pair. Events count steps from
 * 0, while the spoken positions count items from 1. Three items are also few enough to be drawn at
 * once. Tests that reorder copy the array first, as all share it.
 */
const PAIR = [step('flatten-pdf'), step('extract-pii'), step('redact-pdf'), step('protect-pdf')];
const canvas = (inputs: object = {}) => render(WorkflowCanvasComponent, { steps: PAIR, ...inputs });
/**
 * Has a fix, a second action, something to open and the automation offer, so that the banner shows
 * a button for each.
 */
const BANNER: RunBannerView = {
  tone: 'warning',
  title: 'Done',
  body: '',
  fix: { kind: 'run-the-rest', label: 'Retry' },
  secondary: { kind: 'see-details', label: 'See details' },
  open: 'folder',
  openLabel: 'Open folder',
  offerAutomation: true,
};

describe('WorkflowCanvasComponent', () => {
  it('reads as a sentence, and draws a pair as one', async () => {
    const { texts, all, set } = await canvas();
    expect(texts('h2')).toEqual([
      'Start with these documents',
      'Then, do these things',
      'Finally, save results to',
      'Run this workflow',
    ]);
    expect(all('ol > li').map((item) => item.querySelectorAll('orvend-workflow-step-card').length)).toEqual([1, 2, 1]);
    expect(texts('ol > li')[1]).toMatch(
      /^Find and redact2. Find personal information.*Blacks out what step 2 findsAdd step here$/,
    );
    // The order becomes find, redact, extract words, flatten, find, redact. The last step
    // therefore draws on steps 3 and 5, and not on step 1, whose finds the first redaction takes.
    // The repeated steps get new ids because the canvas finds cards by step id.
    const words = step('extract-text-bounding-boxes');
    await set({
      steps: [...PAIR.slice(1, 3), words, ...PAIR.slice(0, 3).map((each) => ({ ...each, id: `2 ${each.id}` }))],
    });
    expect(texts('ol > li').at(-1)).toContain('Blacks out what steps 3 and 5 find');
  });

  // A move jumps over a whole item. Protect PDF going up passes both halves of the pair, from
  // index 3 to 1, and Flatten PDF going down lands at 2. The last row presses the key on the
  // second half, index 2, yet both halves move, from index 1 with a count of 2.
  it.each([
    [3, 'up', { fromIndex: 3, toIndex: 1, count: 1 }, "Step 'Protect PDF' moved to position 2 of 3"],
    [0, 'down', { fromIndex: 0, toIndex: 2, count: 1 }, "Step 'Flatten PDF' moved to position 2 of 3"],
    [2, 'up', { fromIndex: 1, toIndex: 0, count: 2 }, 'Find and redact moved to position 1 of 3'],
  ])('moves step %i %s by keyboard, and the focus with it', async (index, direction, move, announcement) => {
    const { all, press, events, set, texts } = await canvas();
    const card = all('orvend-workflow-step-card')[index]!;
    card.focus();
    // Not awaited yet: the key is handled synchronously, and the new order must be in before the
    // next render. Otherwise the pending focus would be spent on the card in its old place.
    const isPressed = press(card, direction === 'up' ? 'ArrowUp' : 'ArrowDown', { altKey: true });
    // Do what the page does on `stepsReordered`: hand in the steps in their new order.
    const steps = [...PAIR];
    // The inner `splice` runs first, so `toIndex` counts in the list without the moved steps. For
    // 0 to 2, the other three remain and Flatten PDF goes in before Protect PDF.
    steps.splice(move.toIndex, 0, ...steps.splice(move.fromIndex, move.count));
    await set({ steps });
    expect(await isPressed).toBe(true);
    expect(events).toEqual([['stepsReordered', move]]);
    expect(texts('p[role="status"]')).toEqual([announcement]);
    const cards = all('orvend-workflow-step-card');
    // When a pair moves, its first half gets the focus, even if the key was pressed on the second.
    expect(document.activeElement).toBe(cards[move.toIndex]);
    // Exactly one card can be reached with Tab, and it is the one that moved.
    expect(cards.map((each) => each.tabIndex)).toEqual(cards.map((_, i) => (i === move.toIndex ? 0 : -1)));
  });

  it('moves the focus between cards, halves of a pair included, and on when its card is removed', async () => {
    const { all, button, press, events, set } = await canvas({ readonly: true });
    const cards = all('orvend-workflow-step-card');
    await press(cards[1]!, 'ArrowDown');
    expect(document.activeElement).toBe(cards[2]);
    // With `readonly` the plain arrows still move the focus, but Alt with an arrow raises nothing.
    await press(cards[2]!, 'ArrowDown', { altKey: true });
    expect(events).toEqual([]);

    await set({ readonly: false });
    // A scripted `click()` doesn't move the focus, so it is set first. The canvas moves it on only
    // if it fell back to the body when the card disappeared.
    cards[3]?.querySelector<HTMLElement>('.delete')?.focus();
    cards[3]?.querySelector<HTMLElement>('.delete')?.click();
    await set({ steps: PAIR.slice(0, 3) });
    expect(events).toEqual([['stepRemoved', 3]]);
    // Index 3 no longer exists among three steps, so it is cut down to 2, the new last card.
    expect(document.activeElement).toBe(cards[2]);

    await set({ steps: PAIR.slice(0, 1) });
    cards[0]?.querySelector<HTMLElement>('.delete')?.focus();
    cards[0]?.querySelector<HTMLElement>('.delete')?.click();
    await set({ steps: [] });
    expect(document.activeElement).toBe(button('Add step'));
  });

  it('offers a place for a step between any two items, and at the end', async () => {
    const { all, button, events, set } = await canvas();
    const places = () => all('.connector button').map((place) => place.getAttribute('aria-label'));
    // There is no place after step 2, because that would split the pair, and none after step 4,
    // which the button at the end serves.
    expect(places()).toEqual(['Add step here, after step 1', 'Add step here, after step 3']);
    button('Add step here, after step 3').click();
    button('Add step').click();
    button('describe it to the assistant').click();
    await set({ steps: PAIR.slice(0, 1) });
    expect(places()).toEqual([]);
    await set({ steps: [] });
    button('Add step').click();
    await set({ steps: PAIR, readonly: true });
    // With `readonly` these two presses raise nothing, so the list below ends with the press on
    // the empty workflow.
    for (const name of ['Add step', 'Add step here, after step 1']) button(name).click();
    expect(events).toEqual([['insertAt', 3], ['insertAt', 4], 'describeToAssistant', 'addFirstStep']);
  });

  it('takes nothing but steps of the library, and only at its places', async () => {
    const { all, events, set, settled } = await canvas();
    // Sends a plain event with a made-up `dataTransfer` and answers three things: whether the drag
    // was accepted, the drop effect, and the gaps lit up afterwards.
    const drag = async (type: string, target: Element | undefined, data: Record<string, string>) => {
      const dataTransfer = { types: Object.keys(data), getData: (format: string) => data[format], dropEffect: 'none' };
      const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), { dataTransfer });
      target!.dispatchEvent(event);
      await settled();
      return [event.defaultPrevented, dataTransfer.dropEffect, all('.lit').map((gap) => gap.dataset['gap'])];
    };
    const rotate = { 'application/x-ostrel-block': 'rotate-pdf', 'text/plain': 'Rotate pages' };
    const gap = all('[data-gap="3"]')[0];
    const refused = [false, 'none', []];
    expect(await drag('dragover', gap, { 'text/plain': 'Rotate pages' })).toEqual(refused);
    // The line between the halves of a pair takes no step, even one from the library.
    expect(await drag('dragover', all('.inner.connector')[0], rotate)).toEqual(refused);
    expect(await drag('dragover', gap, rotate)).toEqual([true, 'copy', ['3']]);
    // Each call has its own `dataTransfer`, so the effect is back at 'none'; the drop itself is
    // accepted and the light goes out.
    expect(await drag('drop', gap, rotate)).toEqual([true, 'none', []]);
    expect(events).toEqual([['blockDropped', { blockId: 'rotate-pdf', index: 3 }]]);
    // The line after the last step and the button below it are the same place.
    expect(await drag('dragover', all('.add-step')[0], rotate)).toEqual([true, 'copy', ['4', '4']]);
    await set({ readonly: true });
    expect(await drag('drop', gap, rotate)).toEqual(refused);
    expect(events).toHaveLength(1);
  });

  it('brings what a run came to into sight, wherever the page was scrolled', async () => {
    const run = { totalFiles: 1, succeededFiles: 1, failedFiles: 0, skippedFiles: 0, excludedFiles: 0 };
    const { set, all } = await canvas({ runSummary: { ...run, phase: 'running' } });
    const scroll = vi.spyOn(Element.prototype, 'scrollIntoView');
    await set({ steps: PAIR.slice(1) });
    expect(scroll).not.toHaveBeenCalled();
    await set({ runSummary: { ...run, phase: 'completed' }, runBanner: BANNER });
    // The contexts are the elements it was called on, so this proves that the banner, and nothing
    // else, was scrolled to.
    expect(scroll.mock.contexts).toEqual(all('orvend-app-banner'));
    // A new results folder alone scrolls to the banner again, with the run's state unchanged.
    await set({ destFolder: '/Rescued' });
    expect(scroll).toHaveBeenCalledTimes(2);
  });

  it('puts a fix under its step alone', async () => {
    const fix = { kind: 'move-step', label: 'Move it', stepNumber: 4 };
    const { all, events, button, set } = await canvas({
      issues: new Map([[3, [{ level: IssueLevel.ERROR, message: 'Too early', stepIndex: 3 }]]]),
      stepFixCallouts: new Map([[3, { consequence: 'Locks your files.', fix }]]),
    });
    expect(all('orvend-workflow-step-card').map((card) => card.textContent.includes('Locks'))).toEqual([
      false,
      false,
      false,
      true,
    ]);
    button('Move it').click();
    // No `stepSelected` beside it: the strip with the button keeps its clicks from reaching the
    // card.
    expect(events).toEqual([['stepFix', fix]]);
    // The pressed button disappears with the problem, so the focus goes to its step in the new place.
    await set({ steps: [PAIR[3], ...PAIR.slice(0, 3)], stepFixCallouts: new Map() });
    expect(document.activeElement?.getAttribute('aria-label')).toBe('Step 1 of 4: Protect PDF');
  });

  it('passes on what the banner of a run offers', async () => {
    const { events, button, set } = await canvas({ runBanner: BANNER, destFolder: '/out', destExists: true });
    // Nobody answers the events here, so the banner stays as it is and the buttons after 'Not now'
    // can still be pressed.
    for (const name of ['Retry', 'See details', 'Open folder', 'Not now', 'Turn on', 'Dismiss']) button(name).click();
    await set({
      runBanner: {
        ...BANNER,
        open: 'file',
        openLabel: 'Open merged PDF',
        secondary: { kind: 'sign-in', label: 'Sign in' },
      },
    });
    // A second action other than 'see-details' is raised through `bannerFix`, like the fix itself.
    for (const name of ['Sign in', 'Open merged PDF', 'Show in File Explorer']) button(name).click();
    expect(events).toEqual([
      ['bannerFix', BANNER.fix],
      'seeDetails',
      'openResults',
      'orvendDismissed',
      'orvendAccepted',
      'dismissSummary',
      ['bannerFix', { kind: 'sign-in', label: 'Sign in' }],
      'openResults',
      'openOutputFolder',
    ]);
  });

  it('keeps the focus in the banner when its offer is turned down', async () => {
    const { button, set } = await canvas({ runBanner: BANNER });
    button('Not now').focus();
    button('Not now').click();
    // Follows the click without a wait: the focus is looked after once, after the next render, and
    // that must be the one in which the pressed button is gone.
    await set({ runBanner: { ...BANNER, offerAutomation: false } });
    expect(document.activeElement).toBe(button('Retry'));
  });

  it.each([
    [{}, 'When I click Run', 'Runs once on the files in the folder'],
    [{ runMode: 'auto' }, 'When new files arrive', 'Nothing runs until you switch it on at the top'],
    [
      { runMode: 'auto', watchEnabled: true },
      'When new files arrive',
      'Runs by itself on files added to the folder while the app is open',
    ],
    [
      { runMode: 'auto', watchEnabled: true, watchPaused: true },
      'When new files arrive',
      'Watching is paused in Local only mode',
    ],
  ])('says for %j who starts a run', async (inputs, title, line) => {
    const { texts, all, button, events, set } = await canvas(inputs);
    expect(texts('orvend-run-mode-card :is(.name, .line)')).toEqual([title, line]);
    // The pill stays while watching is paused, and goes when the source folder is missing.
    expect(texts('.pill')).toEqual('watchEnabled' in inputs ? ['Watching'] : []);
    await set({ sourceFolder: '/gone', sourceScan: { exists: false, supported: 0, unsupported: 0 } });
    expect(texts('.pill')).toEqual([]);
    button('Manual').click();
    button('Automatic').click();
    // Two presses, one event: the button of the current mode raises nothing. `runMode` isn't
    // handed back in between, so the current mode stays the same for both.
    expect(events).toEqual([['runModeChanged', 'runMode' in inputs ? 'manual' : 'auto']]);
    await set({ readonly: true });
    expect(all('.segments button:disabled')).toHaveLength(2);
  });

  it('shows how far a live run is', async () => {
    const runSummary = { phase: 'running' };
    const { texts, all, set } = await canvas({ runSummary });
    expect(texts('orvend-live-run')).toEqual(['Starting…']);
    const { progress } = INITIAL_RUN_STATE;
    await set({ runProgress: { ...progress, stepCount: 3, stepName: 'OCR', filesInStep: 4, filesDone: 1 } });
    expect(texts('orvend-live-run')).toEqual(['Step 1 of 3 · OCR']);
    // One of four files in the first of three steps is a twelfth of the way, 0.083, shown as 8%.
    expect(all('orvend-live-run [role="progressbar"]')[0]?.getAttribute('aria-label')).toBe('Workflow progress: 8%');
    await set({ runSummary: { phase: 'completed' } });
    expect(texts('orvend-live-run')).toEqual([]);
  });

  it('draws all of a long workflow, by and by', async () => {
    // `step` would give all twenty the same id, so each gets its own.
    const steps = Array.from({ length: 20 }, (_, i) => ({ ...step('ocr-pdf'), id: `${i}` }));
    const { all } = await canvas({ steps });
    // Four items are drawn at first and four more after each timer, so 20 takes four further
    // rounds.
    expect(all('orvend-workflow-step-card').length).toBeLessThan(20);
    await vi.waitFor(() => expect(all('orvend-workflow-step-card')).toHaveLength(20));
  });
});

// One label for each step. Before the data comes in there is none, and in the first row the
// watermark step before the merge has none either. Without rows, or without a step that imports
// them, the list is empty rather than filled with `undefined`.
it.each([
  [
    ['import-data', 'watermark-pdf', 'merge-pdfs', 'protect-pdf'],
    5,
    ['5 rows → 5 outputs', undefined, 'merge → 5 outputs', '× per row'],
  ],
  [['flatten-pdf', 'import-data', 'watermark-pdf'], 5, [undefined, '5 rows → 5 outputs', '× per row']],
  [['import-data'], 0, []],
  [['merge-pdfs'], 5, []],
])('%j with %i rows of data are labelled %j', (ids, rows, labels) => {
  expect(
    fanOutLabels(
      ids.map((id) => step(id)),
      rows,
    ),
  ).toEqual(labels);
});
