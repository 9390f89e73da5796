/*
 * Runs small step chains through validateForRun and checks both the merged list of issues and the
 * single line that firstBlockerLine makes of it. The cases pin down how the validator's issues and
 * the blockers share the work: which of the two speaks about a step, and in which order they come.
 * Two further tests cover the wording for automatic runs and the shipped templates.
 */
import { fromPersistedSteps } from '../documents/workflow-document';
import { getBlockByMethod, WORKFLOW_TEMPLATES } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import type { Steps } from '../runner/testing/run-fixture';
import { workflow } from '../runner/testing/run-fixture';
import { firstBlockerLine, stepBlockers, validateForRun } from './step-blockers';

const PROTECTED = "Can't change protected files. Move Protect PDF to the end.";
const NO_DATA_FILE =
  'Names in {{ }} stand for columns of a data file, and there is none. Type them without the braces.';
const CANT_OPEN = "This password can't be opened. Unlock your key ring, or type it again.";
/**
 * This prefix and the sealed one in the table below both have to count as a locked password.
 */
const CLOSED = 'orvend-boxed-1:eA==';
/**
 * Blocked only while no Import data step is in the chain; the table has it both ways.
 */
const FIND_PLACEHOLDER = ['extract-text-bounding-boxes', { texts: '{{client}}' }] as const;
const LOCKED = ['protect-pdf', { ownerPassword: 'x' }] as const;

// A row holds the chain, the expected issues as "index message", and the expected line. Indexes
// count from 0 and -1 means the workflow as a whole, while the line counts steps from 1: an issue
// "1 …" reads "Step 2 · …".
it.each<[Steps, string[], string]>([
  [[], ['-1 The workflow has no steps.'], 'The workflow has no steps.'],
  [['flatten-pdf', LOCKED], [], ''],
  [[LOCKED, ['unprotect-pdf', { password: 'x' }], 'flatten-pdf'], [], ''],
  [[LOCKED, 'flatten-pdf'], [`1 ${PROTECTED}`], `Step 2 · Flatten PDF: ${PROTECTED}`],
  // What the validator says of the two steps' settings, the blockers say better.
  [
    ['delete-pages', ['protect-pdf', { permissions: 'print' }]],
    ['0 Type at least one page number.', '1 Needs a password.'],
    'Step 1 · Delete pages: Type at least one page number.',
  ],
  [
    [LOCKED, 'watermark-pdf'],
    [
      '1 Watermark has no bounding box — placement may be unpredictable.',
      `1 ${PROTECTED}`,
      '1 Choose an image for the watermark.',
    ],
    `Step 2 · Watermark PDF: ${PROTECTED}`,
  ],
  // Without the one password, everybody could open the files.
  [
    [
      ['unprotect-pdf', { password: 'orvend-sealed-1:eA==' }],
      ['protect-pdf', { ...LOCKED[1], userPassword: CLOSED }],
    ],
    [`0 ${CANT_OPEN}`, `1 ${CANT_OPEN}`],
    `Step 1 · Unprotect PDF: ${CANT_OPEN}`,
  ],
  // Somebody wants a placeholder of a contract blacked out.
  [[FIND_PLACEHOLDER, 'redact-pdf'], [`0 ${NO_DATA_FILE}`], `Step 1 · Find words to redact: ${NO_DATA_FILE}`],
  [[['import-data', { dataSourcePath: '/a.csv', namingTemplate: 'a' }], FIND_PLACEHOLDER, 'redact-pdf'], [], ''],
  // The validator's issues come first, wherever they stand.
  [
    ['protect-pdf', 'redact-pdf'],
    ['1 Redact needs either an upstream Extract step or manual redactions.', '0 Needs a password.', `1 ${PROTECTED}`],
    'Step 2 · Redact PDF: Redact needs either an upstream Extract step or manual redactions.',
  ],
])('%j', (chain, messages, line) => {
  const steps = workflow(chain);
  // Without fileExists in the context, nobody asks whether an image is on the disk, so made-up
  // paths will do.
  const issues = validateForRun(steps, { sourceFileNames: [] }, false);
  expect(issues.map(({ stepIndex, message }) => `${stepIndex} ${message}`)).toEqual(messages);
  expect(firstBlockerLine(steps, issues)).toBe(line);
});

it('tells why an automatic run needs a password beforehand', () => {
  // One issue only: the password blocker takes the place of any settings error of the same step.
  expect(stepBlockers(workflow(['protect-pdf']), true)).toEqual([
    { level: 'error', message: "Needs a password. Automatic runs can't ask for one.", stepIndex: 0 },
  ]);
});

it.each(WORKFLOW_TEMPLATES)('the template "$name" runs once its passwords and its image are filled in', ({ steps }) => {
  // Each step gets both values, whether or not it has such parameters, so the test needn't know
  // which template holds a Protect or a Watermark step.
  const filled = fromPersistedSteps(steps, getBlockByMethod).map((step) => ({
    ...step,
    parameterValues: { ...step.parameterValues, ownerPassword: 'x', secondFilePath: '/logo.png' },
  }));
  // An empty list rules out warnings and hints as well as errors.
  expect(validateForRun(filled, { sourceFileNames: [] }, false)).toEqual([]);
});
