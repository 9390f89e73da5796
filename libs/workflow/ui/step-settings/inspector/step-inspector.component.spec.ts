import { MATERIAL_ANIMATIONS } from '@angular/material/core';
import { TestBed } from '@angular/core/testing';
import type { ApiBlock, ApiParameter, ParameterValues, WorkflowStep } from '@orvend/core-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { render } from '../../builder/testing/render';
import { step } from '../../builder/testing/step';
import { StepInspectorComponent } from './step-inspector.component';

const parameter = (type: ApiParameter['type'], name: string, details: Partial<ApiParameter> = {}): ApiParameter => ({
  name,
  label: name,
  type,
  defaultValue: '',
  isHidden: false,
  ...details,
});
const stepWith = (
  parameters: readonly ApiParameter[],
  parameterValues: ParameterValues = {},
  changes: Partial<ApiBlock> = {},
): WorkflowStep => {
  const { block } = step('flatten-pdf');
  return { id: 's', block: { ...block, parameters, ...changes }, parameterValues };
};
const preview = (rows: readonly ParameterValues[], changes: Partial<DataSourcePreview> = {}): DataSourcePreview => ({
  columns: ['Account', 'Tax'],
  rows,
  totalRowCount: rows.length,
  ...changes,
});
const ROW = { Account: 'Acme', Tax: '1/3' };

beforeEach(() => {
  TestBed.configureTestingModule({
    providers: [{ provide: MATERIAL_ANIMATIONS, useValue: { animationsDisabled: true } }],
  });
});

describe('StepInspectorComponent', () => {
  it.each([
    ['no parameters', []],
    ['only hidden ones', [parameter('text', 'a', { isHidden: true })]],
  ])('says that a step with %s has no settings', async (_what, parameters) => {
    const { host } = await render(StepInspectorComponent, { step: stepWith(parameters) });
    expect(host.textContent.trim()).toBe('This step has no settings.');
  });

  it('shows a default only where nothing is stored, and each error under its field', async () => {
    const parameters = ['a', 'b', 'c'].map((name) => parameter('text', name, { defaultValue: 'usual' }));
    const { all, texts } = await render(StepInspectorComponent, {
      step: stepWith(parameters, { a: '', b: 'own' }),
      fieldErrors: new Map([
        ['b', 'Not this.'],
        ['c', ''],
        ['gone', 'Unseen.'],
      ]),
    });
    expect(all('input').map((input) => (input as HTMLInputElement).value)).toEqual(['', 'own', 'usual']);
    expect(texts('[role=alert]')).toEqual(['Not this.']);
    expect(all('[aria-invalid]').map((input) => input.ariaLabel)).toEqual(['b']);
  });

  it('offers the columns of a data file for texts and passwords, but not for a file’s path', async () => {
    const parameters = [parameter('text', 'a'), parameter('password', 'b'), parameter('text', 'secondFilePath')];
    const { all, set } = await render(StepInspectorComponent, { step: stepWith(parameters) });
    expect(all('[aria-label="Insert variable"]')).toHaveLength(0);
    await set({ dataPreview: preview([]) });
    expect(all('[aria-label="Insert variable"]')).toHaveLength(2);
    await set({ dataPreview: preview([], { columns: [] }) });
    expect(all('[aria-label="Insert variable"]')).toHaveLength(0);
  });

  it('masks the passwords of another step again', async () => {
    const first = stepWith([parameter('password', 'a')]);
    const { all, button, set } = await render(StepInspectorComponent, { step: first });
    button('Show a').click();
    await set({ step: { ...first, id: 'another' } });
    expect(all('input[type=password]')).toHaveLength(1);
  });

  describe('for a step that reads a data file', () => {
    const dataStep = (namingTemplate?: string) =>
      stepWith(
        [parameter('text', 'namingTemplate'), parameter('text', 'other')],
        { dataSourcePath: 'C:\\data\\clients.csv', ...(namingTemplate !== undefined && { namingTemplate }) },
        { family: 'data' },
      );

    it('names the outputs of the first rows', async () => {
      const { texts, set } = await render(StepInspectorComponent, {
        step: dataStep('{{Account}}/{{Tax}}'),
        dataPreview: preview([ROW, ROW, ROW]),
      });
      // A slash that a value brings in makes no folder.
      expect(texts('.names p')).toEqual(['Acme/', '1_3.pdf', 'Acme/', '1_3.pdf', 'Acme/', '1_3.pdf']);
      await set({ step: dataStep('Form'), dataPreview: preview([ROW, ROW, ROW, ROW]) });
      expect(texts('.names p')).toEqual(['Form.pdf', 'Form.pdf', 'Form.pdf', '… and 1 more']);
      await set({ step: dataStep('  ') });
      expect(texts('.names p')).toEqual([]);
      expect(texts('[role=alert]')).toEqual(['An output naming template is required.']);
    });

    it('appends a column or a folder to the template', async () => {
      const { button, events, set } = await render(StepInspectorComponent, {
        step: dataStep('report-'),
        dataPreview: preview([ROW]),
      });
      button('Insert Tax variable').click();
      await set({ step: dataStep('report-{{Tax}}') });
      button('Insert subfolder separator').click();
      expect(events).toEqual([
        ['parameterChanged', { paramName: 'namingTemplate', value: 'report-{{Tax}}' }],
        ['parameterChanged', { paramName: 'namingTemplate', value: 'report-{{Tax}}/' }],
      ]);
    });

    it('shows five rows, and all of them in a window', async () => {
      const { all, button, settled } = await render(StepInspectorComponent, {
        step: dataStep(),
        dataPreview: preview(Array.from({ length: 12 }, () => ROW)),
      });
      expect(all('tbody tr')).toHaveLength(5);
      button('Expand data preview, 12 rows').click();
      await settled();
      const window = document.querySelector('mat-dialog-container');
      expect(window?.querySelector('h2')?.textContent).toBe('Data Preview — clients.csv (12 rows)');
      expect(window?.querySelectorAll('tbody tr')).toHaveLength(12);
    });

    it.each([undefined, preview([], { columns: [] })])('shows only its fields without one: %j', async (dataPreview) => {
      const { all, host } = await render(StepInspectorComponent, { step: dataStep(), dataPreview });
      expect(all('input').map(({ ariaLabel }) => ariaLabel)).toEqual(['other']);
      expect(host.textContent).not.toMatch(/Output Naming|Data Preview/);
    });
  });
});
