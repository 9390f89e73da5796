/*
 * Drives the settings window through its rendered DOM and checks what reaches the host. A test
 * opens the window with `openSettings`, acts through helpers such as `press` and `type`, then
 * reads the alerts on screen and the recorded `events`. These keep the order of emission: an
 * output with a payload is a pair of name and payload, one without is its bare name. `set` plays
 * the host that passes in another step or a late preview while the window is open.
 */
import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { TOOL_CATALOG } from '@orvend/core-utils';
import { step } from '../builder/testing/step';
import { StepFormState } from './step-form-state';
import type { SettingsWindow } from './testing/open-settings';
import { openSettings } from './testing/open-settings';

const NO_REVIEWS = { pauseForReview: false, reviewMergeOrder: false };
const rotate = (values: ParameterValues): WorkflowStep => ({ ...step('rotate-pdf'), parameterValues: values });

describe('StepSettingsDialogComponent', () => {
  it.each(TOOL_CATALOG)('shows the settings of $id, or that it has none', async (block) => {
    const { dialog, texts } = await openSettings({ step: step(block.id) });
    expect(texts('h2')).toEqual([block.name]);
    // `every` is also true for an empty list, so a block without parameters counts as settled,
    // like one whose parameters are all hidden.
    const isSettled = block.parameters.every(({ isHidden }) => isHidden);
    expect(dialog.textContent.includes('This step has no settings.')).toBe(isSettled);
    expect(dialog.querySelector('.field') === null).toBe(isSettled);
  });

  it('hands back what it was given when nothing was changed, with flags that it never shows', async () => {
    // Both are true because the window falls back to false for absent flags; a dropped flag would
    // go unnoticed otherwise.
    const reviews = { pauseForReview: true, reviewMergeOrder: true };
    const { dialog, events, press } = await openSettings({
      step: { ...step('merge-pdfs'), parameterValues: {}, ...reviews },
    });
    // The default is on screen although no value is stored. The saved values below are still
    // empty, so showing a default must not write it into the draft.
    expect(dialog.textContent).toContain('By file name, A to Z');
    expect(dialog.textContent).not.toMatch(/pause|review/i);
    await press('Save');
    expect(events).toEqual([['saved', { parameterValues: {}, ...reviews }]]);
  });

  it.each<[string, (window: SettingsWindow) => unknown]>([
    ['Cancel', ({ press }) => press('Cancel')],
    ['the close button', ({ press }) => press('Close')],
    [
      'Escape',
      ({ dialog }) =>
        // eslint-disable-next-line @typescript-eslint/no-deprecated -- the kit reads nothing else
        dialog.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, bubbles: true })),
    ],
  ])('%s only asks to be closed; its owner closes it', async (_way, leave) => {
    // The draft is changed from 90 to 180 before leaving, so the test also shows that no way out
    // emits `saved`.
    const window = await openSettings({ step: rotate({ page_index: '-1', amount: '90' }) });
    await window.choose('180°');
    await leave(window);
    expect(window.events).toEqual(['cancelled']);
    expect(document.querySelector('mat-dialog-container')).toBeTruthy();
    // Destroying the component is how the owner closes the window. The last check makes sure that
    // this doesn't emit a second `cancelled`.
    window.fixture.destroy();
    await vi.waitFor(() => expect(document.querySelector('mat-dialog-container')).toBeNull());
    expect(window.events).toEqual(['cancelled']);
  });

  it('saves with Enter in a box, unless the box needs the key', async () => {
    // Must be cancelable, since `saveFromBox` calls `preventDefault` and skips events that were
    // already prevented. Each dispatch gets a new event.
    const enter = () => new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    const { box, dialog, events, set, type } = await openSettings({ step: step('unprotect-pdf') });
    await type('Current password', 'hazel');
    box('Current password').dispatchEvent(enter());
    expect(events).toEqual([['saved', { parameterValues: { password: 'hazel' }, ...NO_REVIEWS }]]);

    await set({ step: step('extract-text-bounding-boxes', { texts: 'draft' }) });
    dialog.querySelector('input')?.dispatchEvent(enter());
    // Still the one save from the password box; Enter in this form's input added none.
    expect(events).toHaveLength(1);
  });

  it('starts over with another step, and not with a preview that comes late', async () => {
    // Pages are stored from 0 but typed from 1: the 5 typed below is saved as "4".
    const { errors, events, set, press, type } = await openSettings({ step: rotate({ page_index: '1' }) });
    expect(document.activeElement?.closest('.option')?.textContent).toContain('One page');
    await type('Page number', '5');
    // The previews arrive after the typing. If they restarted the draft, the first save would hold
    // "1" instead of "4".
    await set({ dataPreview: { columns: ['a'], rows: [], totalRowCount: 0 }, imagePreview: 'data:,' });
    await press('Save');
    await type('Page number', 'x');
    const second = { page_index: '3', amount: '180' };
    // A new step calls `start`, which clears the live errors and replaces the values, so neither
    // the "x" nor the "4" may turn up in the second save.
    await set({ step: rotate(second) });
    expect(errors()).toEqual([]);
    await press('Save');
    expect(events).toEqual([
      ['saved', { parameterValues: { page_index: '4' }, ...NO_REVIEWS }],
      ['saved', { parameterValues: second, ...NO_REVIEWS }],
    ]);
  });

  it('knows nothing of the columns of a file that was just picked', async () => {
    const { errors, events, press, set, settled, texts, type, window } = await openSettings({
      step: step('import-data', { dataSourcePath: '/d/clients.csv', namingTemplate: '{{client}}' }),
    });
    await set({ dataPreview: { columns: ['client'], rows: [], totalRowCount: 42, fileName: 'clients.csv' } });
    expect(texts('.file p')).toEqual(['clients.csv', '42 rows · 1 column']);
    // Only the draft gets the new path. It now differs from the path in the step, so the dialog
    // drops the preview, and `{{order}}` isn't measured against the columns of clients.csv.
    window.setValue('dataSourcePath', '/d/orders.csv');
    await settled();
    await type('Name each file', '{{order}}');
    expect([texts('.file p'), errors()]).toEqual([['orders.csv'], []]);
    await press('Save');
    expect(events).toHaveLength(1);
  });

  it('shows what is missing only once Save was pressed, until it is there', async () => {
    const { dialog, events, errors, press, type } = await openSettings({ step: step('protect-pdf') });
    // A function, so that the attribute is read anew after each action: first the hint, then the
    // error that takes its place.
    const described = () => dialog.querySelectorAll('input')[1]?.getAttribute('aria-description');
    expect([errors(), described()]).toEqual([[], 'Needed for the permissions below.']);
    await press('Save');
    expect(errors()).toEqual(['Permissions need a password for permissions. Set one, or clear the permissions.']);
    expect(described()).toBe(errors()[0]);
    expect(events).toEqual([]);
    // No second press is needed, because the missing entries are computed from the current draft.
    await type('Password for permissions', 'own');
    expect(errors()).toEqual([]);
  });

  // Each row has the block, its starting values and the label or text of the element that must end
  // up with the focus.
  it.each([
    ['protect-pdf', {}, 'Password for permissions'],
    ['watermark-pdf', { pageIndices: '0' }, 'Choose image…'],
    ['pdf-to-image', { pageRange: 'three' }, 'Pages'],
  ])('takes a person who saves %s too early to what is missing', async (id, values, name) => {
    const { button, press } = await openSettings({ step: step(id, values) });
    // `click()` in a test doesn't move the focus, so it is put on Save first, as a real press
    // would.
    button('Save').focus();
    await press('Save');
    const { activeElement } = document;
    expect(activeElement?.getAttribute('aria-label') ?? activeElement?.textContent.trim()).toBe(name);
  });

  it('holds Save for what can’t be stored, yet takes the press', async () => {
    const { button, errors, events, press, fixture, settled } = await openSettings({ step: step('watermark-pdf') });
    // The dialog component provides the state itself, so it is taken from that component's
    // injector rather than from the root.
    const state = fixture.debugElement.injector.get(StepFormState);
    state.setLiveError('pageIndices', 'Pages start at 1.');
    await settled();
    // With `aria-disabled` the button still receives clicks, which lets the press below reveal the
    // missing image as well. A run uses the real `disabled` instead.
    expect(button('Save').getAttribute('aria-disabled')).toBe('true');
    expect(errors()).toEqual(['Pages start at 1.']);
    await press('Save');
    expect(errors()).toEqual(['Choose an image for the watermark.', 'Pages start at 1.']);
    expect(events).toEqual([]);
  });

  it('saves nothing during a run', async () => {
    const { button } = await openSettings({ step: step('merge-pdfs'), readonly: true });
    expect(button('Save').disabled).toBe(true);
  });
});
