/*
 * Tests the two text fields of a step's settings together with the `StepFormState` that they
 * share. A test starts a step with stored values, renders a field, types into it and then reads
 * the state, or changes the state and reads the field. The last group checks the state alone.
 */
import { TestBed } from '@angular/core/testing';
import type { ParameterValues } from '@orvend/core-utils';
import { render } from '../../builder/testing/render';
import { step } from '../../builder/testing/step';
import { StepFormState } from '../step-form-state';
import { PagesFieldComponent } from './pages-field.component';
import { VariableTextFieldComponent } from './variable-text-field.component';

let state: StepFormState;

// A new state for each test, so errors and values of one can't leak into the next. The rendered
// fields get this same instance by injection.
beforeEach(() => {
  TestBed.configureTestingModule({ providers: [StepFormState] });
  state = TestBed.inject(StepFormState);
});

const start = (id: string, values: ParameterValues) => state.start(step(id).block, values);

describe('PagesFieldComponent', () => {
  async function pagesField(id: string, name: string, stored: string, mode: string) {
    start(id, { secondFilePath: '/logo.png', [name]: stored });
    const field = await render(PagesFieldComponent, { name, mode, example: '2–4' });
    return {
      ...field,
      // Looked up at each call, because the box exists only while certain pages are chosen.
      box: () => field.all('input.box')[0] as HTMLInputElement | undefined,
      choose: async (title: string) => {
        field
          .all('label.option')
          .find(({ textContent }) => textContent.includes(title))
          ?.click();
        await field.settled();
      },
      type: async (text: string) => {
        const box = field.all('input.box')[0] as HTMLInputElement;
        box.value = text;
        // Setting `value` from code fires no event, so the field would not hear of the text
        // without this.
        box.dispatchEvent(new Event('input'));
        await field.settled();
      },
    };
  }

  // People count pages from 1 and indices count from 0, so "1, 3–5" becomes 0,2,3,4. In the second
  // row the typed order is stored and the repeated page 2 is dropped, while the text shown again
  // is sorted and joined into ranges. An expression is stored as typed, apart from the outer
  // spaces.
  it.each([
    ['indices', 'pageIndices', '1, 3–5', '0,2,3,4', '1, 3–5'],
    ['indices', 'pageIndices', '5, 1–3, 2', '4,0,1,2', '1–3, 5'],
    ['expression', 'pageRange', ' 1-4 ', '1-4', '1-4'],
  ])('as %s, %s takes "%s", stores "%s" and shows "%s" again', async (mode, name, typed, stored, shown) => {
    const id = mode === 'indices' ? 'watermark-pdf' : 'pdf-to-image';
    const { box, choose, type, texts, settled } = await pagesField(id, name, '', mode);
    // An empty stored value means all pages, so there is no box, just the example.
    expect([box(), texts('.line')]).toEqual([undefined, ['e.g. 2–4']]);
    await choose('Specific pages');
    expect(texts('.line')).toEqual([]);
    await type(typed);
    expect(state.value(name)).toBe(stored);
    // Starting the step again with the stored value makes the field build its text from that value
    // instead of keeping what was typed.
    start(id, { [name]: stored });
    await settled();
    expect(box()?.value).toBe(shown);
    await choose('All pages');
    expect(state.value(name)).toBe('');
  });

  it('keeps the last good pages while the text can’t be read, and forgets both with the next step', async () => {
    const { box, type, texts, settled } = await pagesField('extract-tables', 'pageRange', '2-3', 'expression');
    await type('1, three');
    expect(texts('[role=alert]')).toEqual(['“three” isn’t a page number. Use page numbers and ranges, like 1, 3–5.']);
    // The unreadable text never reaches the state; the live error is what tells that box and value
    // differ.
    expect([state.value('pageRange'), state.hasLiveError()]).toEqual(['2-3', true]);
    start('extract-tables', { pageRange: '7' });
    await settled();
    expect([box()?.value, state.hasLiveError()]).toEqual(['7', false]);
  });

  it('stays on certain pages when its box is emptied, and asks for them after Save', async () => {
    const { box, type, texts, settled } = await pagesField('extract-tables', 'pageRange', '2-3', 'expression');
    await type('');
    // The stored value is now the same as for all pages, yet the box stays and no error shows
    // before `showRequired` is set.
    expect([box()?.value, state.value('pageRange'), texts('[role=alert]')]).toEqual(['', '', []]);
    state.showRequired.set(true);
    await settled();
    expect(texts('[role=alert]')).toEqual(['Type the pages, or choose All pages.']);
    // A lone comma names no page, so it is treated like an empty box and not as a wrong page
    // number.
    await type(' ,');
    expect(texts('[role=alert]')).toEqual(['Type the pages, or choose All pages.']);
  });
});

describe('VariableTextFieldComponent', () => {
  it('stores what is typed, and checks it against a data file that may come later', async () => {
    // Without a data file there are no columns to compare with, so the placeholder raises no error
    // and no insert button is offered.
    start('set-pdf-properties', { title: 'No. {{invoice_no}}' });
    const { all, texts, settled } = await render(VariableTextFieldComponent, { name: 'title', label: 'Title' });
    expect([texts('[role=alert]'), all('button')]).toEqual([[], []]);

    state.dataPreview.set({ columns: ['invoice_number'], rows: [], totalRowCount: 0, fileName: 'clients.csv' });
    await settled();
    expect(texts('[role=alert]')).toEqual([
      'clients.csv has no column called invoice_no. Did you mean {{invoice_number}}?',
    ]);
    expect(all('button').map(({ ariaLabel }) => ariaLabel)).toEqual(['Insert a column from clients.csv']);

    const box = all('input')[0] as HTMLInputElement;
    box.value = ' {{nothing}}';
    box.dispatchEvent(new Event('input'));
    await settled();
    // Unlike the pages field, this one stores the text even when it has an error, and keeps the
    // leading space.
    expect([state.value('title'), state.hasLiveError()]).toEqual([' {{nothing}}', true]);
    // The change comes from the state and not from typing, and must clear the error as well.
    // Spaces inside the braces don't matter.
    state.set('title', '{{ invoice_number }}');
    await settled();
    expect(state.hasLiveError()).toBe(false);
  });
});

describe('StepFormState', () => {
  it('changes no map of errors where nothing changes', () => {
    state.setLiveError('pageIndices:1', 'Wrong.');
    const before = state.liveErrors();
    state.setLiveError('pageIndices:1', 'Wrong.');
    state.setLiveError('title');
    state.clearErrors('title');
    // Compares identity, not content: repeating a message or clearing an absent error must keep
    // the same map, so that signals reading it aren't notified.
    expect(state.liveErrors()).toBe(before);
    // The argument works as a prefix: "pageIndices:" removes the error stored under
    // "pageIndices:1".
    state.clearErrors('pageIndices:');
    expect(state.liveErrors().size).toBe(0);
  });

  it('lists the options of a parameter', () => {
    // Before a step has started there are no options to list; a parameter without options, like
    // the title below, gives an empty list too.
    expect(state.optionsOf('amount')).toEqual([]);
    start('merge-pdfs', {});
    expect(state.optionsOf('mergeOrder')[0]).toEqual({ value: 'asc', label: 'Alphabetical A→Z' });
    expect(state.optionsOf('title')).toEqual([]);
  });
});
