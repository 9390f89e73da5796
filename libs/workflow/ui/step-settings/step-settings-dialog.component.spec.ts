import { TestBed } from '@angular/core/testing';
import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import type { ApiParameter, ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { TOOL_CATALOG, isStepOffered } from '@orvend/core-utils';
import { render } from '../builder/testing/render';
import { step } from '../builder/testing/step';
import { StepFormState } from './step-form-state';
import { StepSettingsDialogComponent } from './step-settings-dialog.component';

const NO_REVIEWS = { pauseForReview: false, reviewMergeOrder: false };
const rotate = (values: ParameterValues): WorkflowStep => ({ ...step('rotate-pdf'), parameterValues: values });

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [{ provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } }],
  });
  // The test's document has no layout to scroll.
  Element.prototype.scrollIntoView = () => undefined;
});

async function open(inputs: Readonly<Record<string, unknown>>) {
  const { fixture, ...rendered } = await render(StepSettingsDialogComponent, inputs);
  await rendered.settled();
  const dialog = document.querySelector<HTMLElement>('mat-dialog-container');
  if (!dialog) throw new Error('No window');
  const find = (selector: string) => {
    const found = document.querySelector<HTMLElement>(`.cdk-overlay-container ${selector}`);
    if (!found) throw new Error(`No ${selector}`);
    return found;
  };
  const button = (name: string) => {
    const buttons = [...dialog.querySelectorAll('button')];
    const found = buttons.find((one) => one.getAttribute('aria-label') === name || one.textContent.trim() === name);
    if (!found) throw new Error(`No button "${name}"`);
    return found;
  };
  const press = async (name: string) => {
    button(name).click();
    await rendered.settled();
  };
  const type = async (label: string, text: string) => {
    const box = find(`input[aria-label="${label}"]`) as HTMLInputElement;
    box.value = text;
    box.dispatchEvent(new Event('input'));
    await rendered.settled();
  };
  const errors = () => [...dialog.querySelectorAll('[role=alert]')].map((error) => error.textContent.trim());
  return { ...rendered, window: fixture.componentInstance, fixture, dialog, find, button, press, type, errors };
}

describe('StepSettingsDialogComponent', () => {
  /** Another value than the default, for each parameter of the steps on offer. */
  const VALUES: Readonly<Record<string, ParameterValues>> = {
    'optimize-pdf': { profile: 'print' },
    'ocr-pdf': { language: 'german' },
    'rotate-pdf': { page_index: '2', amount: '270' },
    'delete-pages': { pageIndices: '0,2' },
    'split-pdf': { pageIndices: '0|1' },
    'merge-pdfs': { mergeOrder: 'natural' },
    'set-pdf-properties': { title: 'A', author: 'B', subject: 'C', keywords: 'D' },
    'protect-pdf': { userPassword: 'open', ownerPassword: 'own', permissions: 'print,copy' },
    'unprotect-pdf': { password: 'open' },
    'watermark-pdf': {
      secondFilePath: '/logo.png',
      boundingBox: '1,2,3,4',
      opacity: '0.5',
      contentDepth: 'below_existing',
      pageIndices: '0',
    },
    'pdf-to-pdfa': { conformance: '3b' },
    'pdf-to-office': { to: 'xlsx' },
    'pdf-to-image': { to: 'jpeg', pageRange: '1-4' },
    'extract-pii': { piiTypes: 'NAME' },
    'extract-text-bounding-boxes': { texts: 'secret' },
  };

  it.each(TOOL_CATALOG.filter(({ id }) => isStepOffered(id)))('sets every parameter of $id', async (block) => {
    const shown = block.parameters.filter(({ isHidden }) => !isHidden);
    const values = VALUES[block.id] ?? {};
    expect(shown.map(({ name }) => name)).toEqual(Object.keys(values));

    const { dialog, events, find, press, type, window, settled } = await open({
      step: { id: 'new', block, parameterValues: {} },
    });
    expect(dialog.querySelector('h2')?.textContent).toBe(block.name);
    const pick = async (option: string) => {
      const options = [...document.querySelectorAll<HTMLElement>('mat-option, .tick')];
      options.find(({ textContent }) => textContent.trim() === option)?.click();
      await settled();
    };
    const set = async ({ type: kind, name, label, options = [], optionLabels = [] }: ApiParameter, value: string) => {
      if (kind === 'dropdown') {
        find(`mat-select[aria-label="${label}"] .mat-mdc-select-trigger`).click();
        await settled();
        await pick(optionLabels[options.indexOf(value)] ?? '');
      } else if (kind === 'checkboxList') {
        await pick('Copy text / graphics');
      } else if (kind === 'piiTypeSelector') {
        await pick('Name');
      } else if (kind === 'filePicker') {
        await press(`Browse for ${label}`);
        expect(events.pop()).toEqual(['fileBrowseRequested', name]);
        window.setValue(name, value);
      } else {
        await type(label, value);
      }
    };
    for (const parameter of shown) await set(parameter, values[parameter.name] ?? '');
    await press('Save');
    expect(events).toEqual([['saved', { parameterValues: values, ...NO_REVIEWS }]]);
  });

  it('hands back what it was given when nothing was changed, with flags that it never shows', async () => {
    const reviews = { pauseForReview: true, reviewMergeOrder: true };
    const { dialog, events, press } = await open({ step: { ...step('merge-pdfs'), parameterValues: {}, ...reviews } });
    expect(dialog.textContent).toContain('Alphabetical A→Z');
    expect(dialog.textContent).not.toMatch(/pause|review/i);
    await press('Save');
    expect(events).toEqual([['saved', { parameterValues: {}, ...reviews }]]);
  });

  it.each<[string, (window: Awaited<ReturnType<typeof open>>) => unknown]>([
    ['Cancel', ({ press }) => press('Cancel')],
    ['the close button', ({ press }) => press('Close')],
    [
      'Escape',
      ({ dialog }) =>
        // eslint-disable-next-line @typescript-eslint/no-deprecated -- the kit reads nothing else
        dialog.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode: 27, bubbles: true })),
    ],
  ])('%s only asks to be closed; its owner closes it', async (_way, leave) => {
    const window = await open({ step: rotate({ page_index: '-1', amount: '90' }) });
    await window.type('Page Index (0-based, -1 for all pages)', '4');
    await leave(window);
    expect(window.events).toEqual(['cancelled']);
    expect(document.querySelector('mat-dialog-container')).toBeTruthy();
    window.fixture.destroy();
    await vi.waitFor(() => expect(document.querySelector('mat-dialog-container')).toBeNull());
    expect(window.events).toEqual(['cancelled']);
  });

  it('starts over with another step, and not with a preview that comes late', async () => {
    const { events, set, press, type } = await open({ step: rotate({ page_index: '-1', amount: '90' }) });
    await type('Page Index (0-based, -1 for all pages)', '4');
    await set({ dataPreview: { columns: ['a'], rows: [], totalRowCount: 0 }, imagePreview: 'data:,' });
    await press('Save');
    const second = { page_index: '3', amount: '180' };
    await set({ step: rotate(second) });
    await press('Save');
    expect(events).toEqual([
      ['saved', { parameterValues: { page_index: '4', amount: '90' }, ...NO_REVIEWS }],
      ['saved', { parameterValues: second, ...NO_REVIEWS }],
    ]);
  });

  it('shows what is missing only once Save was pressed, until it is there', async () => {
    const { events, errors, press, type } = await open({ step: step('protect-pdf') });
    expect(errors()).toEqual([]);
    await press('Save');
    expect(errors()).toEqual(['Permissions need a password for permissions. Set one, or clear the permissions.']);
    expect(events).toEqual([]);
    await type('Owner Password (permissions)', 'own');
    expect(errors()).toEqual([]);
  });

  it('holds Save for what can’t be stored, yet takes the press', async () => {
    const { button, errors, events, press, fixture, settled } = await open({ step: step('watermark-pdf') });
    const state = fixture.debugElement.injector.get(StepFormState);
    state.setLiveError('pageIndices', 'Pages start at 1.');
    await settled();
    expect(button('Save').getAttribute('aria-disabled')).toBe('true');
    expect(errors()).toEqual(['Pages start at 1.']);
    await press('Save');
    expect(errors()).toEqual(['Choose an image for the watermark.', 'Pages start at 1.']);
    expect(events).toEqual([]);
  });

  it('masks the passwords of another step again', async () => {
    const { dialog, press, set } = await open({ step: step('protect-pdf', { userPassword: 'a' }) });
    await press('Show User Password (open)');
    expect(dialog.querySelectorAll('input[type=password]')).toHaveLength(1);
    await set({ step: { ...step('protect-pdf', { userPassword: 'b' }), id: 'another' } });
    expect(dialog.querySelectorAll('input[type=password]')).toHaveLength(2);
  });

  it('only shows during a run', async () => {
    const { button, dialog } = await open({ step: step('protect-pdf', { ownerPassword: 'x' }), readonly: true });
    expect(button('Save').disabled).toBe(true);
    expect(dialog.querySelectorAll('input:enabled')).toHaveLength(0);
  });
});
