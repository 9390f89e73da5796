/*
 * Checks the messages that stepFieldErrors gives for single parameters, then holds its judgement
 * of page lists against the local engine, so that the form and the run agree on what is readable.
 * The last test lists the catalog blocks that have no settings and those that must end a chain.
 * Stored page numbers count from 0, unlike the ones a person types.
 */
import type { ParameterValues } from '@orvend/core-utils';
import { TOOL_CATALOG } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { canRunLocally } from '../local-engine/local-capability';
import { workflow } from '../runner/testing/run-fixture';
import { mustBeLastStep, stepFieldErrors, stepHasSettings } from './step-field-errors';

/**
 * The tail of the message for an unreadable page; the entry in question is quoted before it.
 */
const HINT = 'Use page numbers and ranges, like 1, 3–5.';
const data = (namingTemplate: string) => ({ dataSourcePath: '/a.csv', namingTemplate });
/**
 * The step is built only to get at its block. The values go to stepFieldErrors as they stand, so a
 * parameter left out of a row is really missing and no default fills it.
 */
const errorsOf = (id: string, values: ParameterValues) =>
  Object.fromEntries(workflow([id]).flatMap(({ block }) => [...stepFieldErrors(block, values)]));

// A row holds the block id, the stored values and the errors by parameter, where {} means that
// nothing is wrong. A missing value and a blank one can differ: rotate-pdf passes without
// page_index but fails with " ". In "0, 2-4" the first entry reads well and the second is no whole
// number, so "2-4" is the one quoted.
it.each<[string, ParameterValues, ParameterValues]>([
  ['delete-pages', {}, { pageIndices: 'Type at least one page number.' }],
  ['delete-pages', { pageIndices: ' , ' }, { pageIndices: 'Type at least one page number.' }],
  ['delete-pages', { pageIndices: '0, 2-4' }, { pageIndices: `“2-4” isn’t a page number. ${HINT}` }],
  ['delete-pages', { pageIndices: '1, 0' }, {}],
  ['rotate-pdf', { page_index: ' ' }, { page_index: 'Type one page number, like 1.' }],
  ['rotate-pdf', { page_index: '-2' }, { page_index: 'Type one page number, like 1.' }],
  ['rotate-pdf', {}, {}],
  ['split-pdf', { pageIndices: ' | ' }, { pageIndices: 'Type a range, like 1–3.' }],
  ['split-pdf', { pageIndices: '0|,' }, { pageIndices: 'Type a range, like 1–3.' }],
  ['split-pdf', { pageIndices: '0|1,x' }, { pageIndices: `“x” isn’t a page number. ${HINT}` }],
  ['split-pdf', { pageIndices: '0,1|{{Last}}' }, {}],
  [
    'protect-pdf',
    { permissions: 'print', userPassword: 'x', ownerPassword: ' ' },
    { ownerPassword: 'Permissions need a password for permissions. Set one, or clear the permissions.' },
  ],
  ['protect-pdf', { permissions: ' ', userPassword: 'x' }, {}],
  [
    'watermark-pdf',
    { pageIndices: '1;2' },
    { secondFilePath: 'Choose an image for the watermark.', pageIndices: `“1;2” isn’t a page number. ${HINT}` },
  ],
  ['watermark-pdf', { secondFilePath: '/a/logo.png', pageIndices: '' }, {}],
  ['extract-pii', {}, { piiTypes: 'Choose at least one type of information.' }],
  ['extract-text-bounding-boxes', {}, { texts: 'Add at least one word or phrase.' }],
  [
    'import-data',
    {},
    { dataSourcePath: 'Choose a CSV or JSON file.', namingTemplate: 'Type how each file should be named.' },
  ],
  ...['  ../{{name}}', '/x', 'a/..'].map((template): [string, ParameterValues, ParameterValues] => [
    'import-data',
    data(template),
    { namingTemplate: 'Use a name inside the results folder, without “..” or a leading /.' },
  ]),
  ['import-data', data('Acme..Ltd/./{{Name}}'), {}],
  ['pdf-to-image', { pageRange: 'two' }, { pageRange: `“two” isn’t a page number. ${HINT}` }],
  ['extract-tables', { pageRange: ' 2–4 ' }, {}],
])('%s with %j: %j', (id, values, errors) => {
  expect(errorsOf(id, values)).toEqual(errors);
});

it('finds an error in every page list that the run would refuse, and in no other', () => {
  // Image and box are filled in, so that the page list is the only thing left for watermark-pdf to
  // fail on.
  const image = { secondFilePath: '/logo.png', boundingBox: '1,2,3,4' };
  for (const id of ['delete-pages', 'split-pdf', 'rotate-pdf', 'watermark-pdf']) {
    // Thirteen lists for four blocks make 52 comparisons. Among them are signs, fractions, a digit
    // of another script, and empty entries at the start, in the middle and at the end.
    for (const pages of ['0', '-1', '1,2', '1|2', '+1', '1.5', '1-2', '٣', ' 7 ', '1,,2', '|1|', ',', 'x']) {
      // The list goes in under both names, because rotate-pdf reads page_index and the other three
      // read pageIndices.
      const [step] = workflow([[id, { ...image, pageIndices: pages, page_index: pages }]]);
      const { local } = canRunLocally(step!, step!.parameterValues, 1);
      // The id and the list stand on both sides only so that a failure shows which pair it was.
      expect([id, pages, stepFieldErrors(step!.block, step!.parameterValues).size === 0]).toEqual([id, pages, local]);
    }
  }
});

it('knows the blocks without settings and those that must come last', () => {
  // Both lists follow the order of the catalog, so adding or moving a block there can change them.
  expect(TOOL_CATALOG.filter((block) => !stepHasSettings(block)).map(({ id }) => id)).toEqual([
    'flatten-pdf',
    'redact-pdf',
    'office-to-pdf',
    'image-to-pdf',
    'misc-to-pdf',
    'extract-invoice',
    'extract-form-fields',
    'extract-pdf-properties',
  ]);
  // split-pdf is here for its method, the others for their JSON output.
  expect(TOOL_CATALOG.filter(mustBeLastStep).map(({ id }) => id)).toEqual([
    'split-pdf',
    'extract-invoice',
    'extract-tables',
    'extract-form-fields',
    'extract-pdf-properties',
  ]);
});
