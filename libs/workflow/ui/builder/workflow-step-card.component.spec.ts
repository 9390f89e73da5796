/*
 * Renders the step card alone and checks it from outside: the texts it shows, its ARIA attributes,
 * the events it raises and its reaction to keys. Each test starts from one OCR step and overrides
 * just the inputs it is about. Tables cover the cases that differ only in data, while the longer
 * tests change the inputs of a rendered card with `set` and then look again.
 */
import { IssueLevel } from '@orvend/core-utils';
import { render } from './testing/render';
import { step } from './testing/step';
import { WorkflowStepCardComponent } from './workflow-step-card.component';

/**
 * Index 1 of 3 is the middle card, labelled "Step 2 of 3", so both arrow keys have a neighbour to
 * go to unless a row changes the place.
 */
const OCR = { step: step('ocr-pdf', { language: 'english' }), index: 1, total: 3 };
const card = (inputs: object = {}) => render(WorkflowStepCardComponent, { ...OCR, ...inputs });
const issue = (message: string, level: IssueLevel = IssueLevel.ERROR) => ({ level, message, stepIndex: 1 });
const NO_PASSWORD = [issue('Needs a password.')];

describe('WorkflowStepCardComponent', () => {
  // Columns after the title: the inputs, the card's line, the label of its status sign and its
  // `data-tone`. A null stands for an absent sign or attribute. The last row sets an issue against
  // a run error: the line shows the issue, the status shows the error.
  it.each([
    ['says what it will do', {}, 'English', null, null],
    ['prefers the words it was given', { summary: 'Reads step 1' }, 'Reads step 1', null, null],
    [
      'names its output when there is nothing to say',
      { step: step('unprotect-pdf') },
      'Unprotected PDF output',
      null,
      null,
    ],
    [
      'shows the first problem',
      { issues: [...NO_PASSWORD, issue('Other')] },
      'Needs a password.',
      'Needs a password.',
      'warning',
    ],
    [
      'draws no frame for a remark',
      { issues: [issue('Nothing to do', IssueLevel.INFO)] },
      'Nothing to do',
      'Nothing to do',
      null,
    ],
    ['is running', { runState: { status: 'running' } }, 'English', 'Running...', 'info'],
    ['is done', { runState: { status: 'success' } }, 'English', 'Completed', null],
    [
      'found a word in no document, and another in one of them',
      {
        runState: {
          status: 'success',
          processedCount: 2,
          misses: new Map([
            ['Flacon', 2],
            ['Falcon', 1],
          ]),
        },
      },
      'Not found: Flacon',
      'Completed',
      null,
    ],
    [
      'was skipped',
      { runState: { status: 'skipped' } },
      'Skipped — no output produced',
      'Skipped — no output produced',
      'warning',
    ],
    ['failed', { runState: { status: 'failed', error: 'Broken' } }, 'Broken', 'Broken', 'error'],
    ['failed without a word', { runState: { status: 'failed' } }, 'English', 'Failed', 'error'],
    [
      'failed, and has a problem',
      { runState: { status: 'failed', error: 'Broken' }, issues: NO_PASSWORD },
      'Needs a password.',
      'Broken',
      'error',
    ],
  ])('%s', async (_, inputs, line, status, tone) => {
    const { host, texts, all } = await card(inputs);
    expect(texts('.line')).toEqual([line]);
    // Without a sign the lookup gives undefined, which `toBe(null)` would refuse, hence the
    // fallback.
    expect(all('.status')[0]?.getAttribute('aria-label') ?? null).toBe(status);
    expect(host.getAttribute('data-tone')).toBe(tone);
  });

  // A share is held between 0 and 1 before it is rounded to percent: 0.456 gives 45.6 and so 46,
  // and 1.7 counts as 1. The last row needs a bar without a value: a missing bar would give
  // undefined and fail.
  it.each([
    [0.456, '46'],
    [1.7, '100'],
    [-0.2, '0'],
    [undefined, null],
  ])('a progress of %s shows as %s', async (progress, value) => {
    const { all } = await card({ runState: { status: 'running', ...(progress !== undefined && { progress }) } });
    expect(all('[role="progressbar"]')[0]?.getAttribute('aria-valuenow')).toBe(value);
  });

  it('reports one thing for each press, and offers no change during a run', async () => {
    const { host, events, button, set, texts } = await card();
    expect(host.getAttribute('aria-label')).toBe('Step 2 of 3: OCR');
    host.click();
    button('Edit step 2: OCR').click();
    button('Delete step').click();
    // A `detail` of 2 marks the second click of a double click. It raises neither "removed" nor
    // the card's own "clicked", since the button's handler stops the event from bubbling.
    button('Delete step').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }));
    expect(events).toEqual(['clicked', 'edited', 'removed']);

    // During a run the step stays locked, even if it has failed already.
    await set({ total: 0, readonly: true, runState: { status: 'failed' } });
    // With a total of 0 the label leaves out "of".
    expect(host.getAttribute('aria-label')).toBe('Step 2: OCR');
    expect(button('Edit step 2: OCR')).toHaveProperty('disabled', true);
    // The edit button was found just above, so the one button left is that one and "Delete step"
    // is gone.
    expect(texts('button')).toHaveLength(1);
  });

  it('keeps a step that nobody knows, to be removed', async () => {
    const unknown = { id: 'x', blockMethod: 'translate', blockName: 'Translate PDF', parameterValues: {} };
    const { texts, button } = await card({ step: unknown });
    expect(texts('.name')).toEqual(['2. Translate PDF']);
    expect(button('Edit step 2: Translate PDF')).toHaveProperty('disabled', true);
    expect(button('Delete step')).toHaveProperty('disabled', false);
  });

  // Columns: key, modifiers, inputs, expected event. With a total of 0 the last place is unknown:
  // the card compares its index with -1, which never matches, so ArrowDown still navigates from
  // index 2.
  it.each([
    ['ArrowDown', {}, {}, ['navigate', 'down']],
    ['ArrowUp', { altKey: true }, {}, ['reorder', 'up']],
    ['ArrowUp', { metaKey: true }, {}, ['reorder', 'up']],
    ['ArrowUp', { ctrlKey: true }, { readonly: true }, undefined],
    ['ArrowUp', {}, { readonly: true }, ['navigate', 'up']],
    ['ArrowUp', {}, { index: 0 }, undefined],
    ['ArrowDown', {}, { index: 2 }, undefined],
    ['ArrowDown', {}, { index: 2, total: 0 }, ['navigate', 'down']],
    ['Enter', {}, {}, undefined],
  ])('%s with %j on %j raises %j', async (key, modifiers, inputs, event) => {
    const { host, events, press } = await card(inputs);
    expect(await press(host, key, modifiers)).toBe(event !== undefined);
    expect(events).toEqual(event ? [event] : []);
  });
});
