/*
 * Collects input values for the step settings window, keyed by scene name. Each catalogue entry
 * first gets a scene under its own id, with a step as `step` makes it; the named scenes follow and
 * would replace an entry with the same key. The data scenes combine a step with a preview, and the
 * two needn't agree: one title uses `invoice_no`, which isn't a column of the sample data.
 */
import type { BlockId, ParameterValues } from '@orvend/core-utils';
import { TOOL_CATALOG } from '@orvend/core-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { step } from '../builder/testing/step';
import type { StepSettingsDialogComponent } from '../index';
import type { Inputs } from './scenes';

/**
 * The three written names and 397 generated ones make up the 400 of `totalRowCount`, so change
 * them together. Numbering continues from the written rows: the fourth row is "Client 4" with
 * invoice 1045 and reference CR-7003.
 */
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

/**
 * Has 4 + 296 = 300 columns over the same rows. The rows hold no values for the added columns.
 */
const WIDE: DataSourcePreview = {
  ...CLIENTS,
  columns: [...CLIENTS.columns, ...Array.from({ length: 296 }, (_, i) => `Umsatz_${i + 1}_Vorjahr`)],
};

/** An id without a form of its own, so that the window shows the fields of the catalogue. */
const OTHER_DATA_ID: string = 'other-data';
const OTHER_DATA_STEP = (values: ParameterValues) => {
  // Takes `block` out and puts back a copy with the other id, so that neither the step nor its
  // block is modified.
  const { block, ...other } = step('import-data', values);
  return { ...other, block: { ...block, id: OTHER_DATA_ID as BlockId } };
};

/**
 * Both placeholders in the template are columns of `CLIENTS`.
 */
const DATA_STEP = step('import-data', {
  dataSourcePath: '/home/karin/Documents/clients.csv',
  namingTemplate: '{{client_name}}/Invoice {{invoice_number}}',
});

/**
 * Kept as readable markup and encoded where it is used. Unencoded, the `#` of a colour would begin
 * the fragment of the data URL and cut the picture off.
 */
const STAMP = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 46 15">
  <rect x=".75" y=".75" width="44.5" height="13.5" rx="2" fill="none" stroke="#b3261e" stroke-width="1.5"/>
  <path d="M9 4v7m0-7h3v4H9m8 3 2-7 2 7m5-7v7m4-7v7h3V4z" fill="none" stroke="#b3261e" stroke-width="1.5"/>
</svg>`;

/** The settings window of every new step, and in the states that a data file, a run or the person's input lead to. */
export const SETTINGS_SCENES: Readonly<Record<string, Inputs<StepSettingsDialogComponent>>> = {
  ...Object.fromEntries(TOOL_CATALOG.map(({ id }) => [id, { step: step(id) }])),
  'with-columns': { step: step('set-pdf-properties', { title: 'Invoice {{invoice_no}}' }), dataPreview: CLIENTS },
  'password-with-columns': { step: step('protect-pdf', { userPassword: 'winter2031' }), dataPreview: CLIENTS },
  'during-run': { step: step('protect-pdf', { userPassword: 'winter2031' }), readonly: true },
  'data-file': { step: DATA_STEP, dataPreview: CLIENTS },
  'wide-data-file': { step: DATA_STEP, dataPreview: WIDE },
  'other-data-file': { step: OTHER_DATA_STEP(DATA_STEP.parameterValues), dataPreview: CLIENTS },
  'data-file-without-headers': {
    step: OTHER_DATA_STEP({ dataSourcePath: '/home/karin/clients.csv' }),
    dataPreview: { columns: ['Column1'], rows: [{ Column1: 'Acme' }], totalRowCount: 1, hasHeaders: false },
  },
  watermark: {
    step: step('watermark-pdf', {
      secondFilePath: '/home/karin/Documents/Brand/Stempel „Bezahlt“ Buchhaltung Niederlassung Süd, Fassung 3.png',
      boundingBox: '391,714,571,768',
      opacity: '0.75',
      pageIndices: '0,2,3,4',
    }),
    imagePreview: `data:image/svg+xml,${encodeURIComponent(STAMP)}`,
  },
  'personal-chosen': {
    step: step('extract-pii', { piiTypes: 'NAME,AGE,EMAIL,PHONE,ADDRESS,URL,CREDIT_DEBIT_NUMBER,IBAN' }),
  },
  'words-chosen': {
    step: step('extract-text-bounding-boxes', {
      texts: `confidential,draft copy,Żółkiewska,Совершенно секретно,4471-0092,${'Project Meridian steering committee '.repeat(3)}`,
    }),
  },
};
