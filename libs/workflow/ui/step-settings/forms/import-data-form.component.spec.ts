/*
 * Checks the import form through its rendered texts and its browse button, and `fillTemplate` on
 * its own. The form test drives one `StepFormState` from an empty step to a chosen file with a
 * loaded preview.
 */
import { TestBed } from '@angular/core/testing';
import { render } from '../../builder/testing/render';
import { step } from '../../builder/testing/step';
import { StepFormState } from '../step-form-state';
import { ImportDataFormComponent, fillTemplate } from './import-data-form.component';

it('asks for a file and a name, and shows what both lead to', async () => {
  TestBed.configureTestingModule({ providers: [StepFormState] });
  const state = TestBed.inject(StepFormState);
  const asked: string[] = [];
  // Keeps the setting name that each browse click passes on, so that the last check covers both
  // the first choice and the change.
  state.onBrowse = (name) => asked.push(name);
  state.start(step('import-data').block, {});
  const { button, settled, texts } = await render(ImportDataFormComponent, {});
  expect(texts('.help')).toEqual(['CSV or JSON', 'Use {{column}} for values and / for folders.']);
  state.showRequired.set(true);
  await settled();
  expect(texts('.help')).toEqual(['Choose a CSV or JSON file.', 'Type how each file should be named.']);
  button('Choose data file…').click();

  state.set('dataSourcePath', 'C:\\data\\clients.csv');
  state.set('namingTemplate', '{{client}} / Invoice');
  state.dataPreview.set({ columns: ['client'], rows: [{ client: 'Acme' }, { client: 'B' }], totalRowCount: 42 });
  await settled();
  // The preview holds 2 rows of 42, so 2 names are shown and 42 - 2 = 40 remain.
  expect(texts('.file p, .help, .result')).toEqual([
    'clients.csv',
    '42 rows · 1 column',
    'Use {{column}} for values and / for folders. Columns: client.',
    'Acme / Invoice',
    'B / Invoice',
    '…and 40 more',
  ]);
  button('Change').click();
  expect(asked).toEqual(['dataSourcePath', 'dataSourcePath']);
});

// `no` isn't a column of the row and leaves nothing behind. `constructor` is inherited by plain
// objects and must not count as a column.
it.each([
  ['{{ client }}/{{no}}', 'Acme/'],
  ['{{constructor}}{{}}', '{{}}'],
])('fills %s in as "%s"', (template, name) => {
  expect(fillTemplate(template, { client: 'Acme' })).toBe(name);
});
