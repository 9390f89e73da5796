import type { ParameterValues } from '@orvend/core-utils';
import { TOOL_CATALOG } from '@orvend/core-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { step } from '../builder/testing/step';
import type { StepSettingsDialogComponent } from '../index';
import type { Inputs } from './scenes';

const CLIENTS: DataSourcePreview = {
  columns: ['client_name', 'invoice_number', 'due_date', 'customer_reference_number'],
  rows: [
    'Acme Ltd',
    '株式会社みどり製作所',
    'Grünwald, Petersen & Partner Steuerberatungsgesellschaft mbB, Niederlassung Süd',
    ...Array.from({ length: 397 }, (_, i) => `Client ${i + 4}`),
  ].map((client, i) => ({
    client_name: client,
    invoice_number: `${1042 + i}`,
    due_date: '2026-06-30',
    customer_reference_number: `CR-${7000 + i}`,
  })),
  totalRowCount: 400,
  hasHeaders: true,
  fileName: 'clients.csv',
};

/** Reads a data file without a form of its own. */
const OTHER_DATA_STEP = (values: ParameterValues) => {
  const { block, ...other } = step('import-data', values);
  return { ...other, block: { ...block, id: 'other-data' } };
};

const DATA_STEP = step('import-data', {
  dataSourcePath: '/home/karin/Documents/clients.csv',
  namingTemplate: '{{client_name}}/Invoice {{invoice_number}}',
});

/** The settings window of every step as it is added, and what a data file, a run and a person change about it. */
export const SETTINGS_SCENES: Readonly<Record<string, Inputs<StepSettingsDialogComponent>>> = {
  ...Object.fromEntries(TOOL_CATALOG.map(({ id }) => [id, { step: step(id) }])),
  'with-columns': { step: step('set-pdf-properties', { title: 'Invoice {{invoice_no}}' }), dataPreview: CLIENTS },
  'password-with-columns': { step: step('protect-pdf', { userPassword: 'winter2031' }), dataPreview: CLIENTS },
  'during-run': { step: step('protect-pdf', { userPassword: 'winter2031' }), readonly: true },
  'data-file': { step: DATA_STEP, dataPreview: CLIENTS },
  'other-data-file': { step: OTHER_DATA_STEP(DATA_STEP.parameterValues), dataPreview: CLIENTS },
  'data-file-without-headers': {
    step: OTHER_DATA_STEP({ dataSourcePath: '/home/karin/clients.csv' }),
    dataPreview: { columns: ['Column1'], rows: [{ Column1: 'Acme' }], totalRowCount: 1, hasHeaders: false },
  },
  'long-path': {
    step: step('watermark-pdf', {
      secondFilePath: '/home/karin/Documents/Brand/2026/Stamps and signatures/Approved by the Kraków office.png',
    }),
  },
};
