/*
 * Sends workflows through the writer, the reader and the import preview, and checks what survives
 * the trip and what has to drop out, above all passwords and file paths. Two small builders make
 * the steps and documents that the cases vary. The first suite follows documents out to text and
 * back in; the second starts from raw text, from broken JSON to readable files that can't be
 * imported, and ends with generated input. Blocks come from the real catalog through
 * `getBlockByMethod`, so expected names and defaults depend on it.
 */
import type { ParameterValues, PersistedStep, WorkflowDocument } from '@orvend/core-utils';
import { getBlockByMethod } from '@orvend/core-utils';
import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { isKnownStep } from '../validation/opened-step';
import { validateForRun } from '../validation/step-blockers';
import { deserializeWorkflow } from './read-workflow-file';
import { fromPersistedSteps } from './workflow-document';
import { importRenameNotice, NOT_A_WORKFLOW_MESSAGE, previewWorkflowFile } from './workflow-file-preview';
import { serializeWorkflow, toExportableStep } from './write-workflow-file';

const step = (blockMethod: string, blockName: string, parameterValues: ParameterValues = {}): PersistedStep => ({
  blockMethod,
  blockName,
  parameterValues,
});
const flatten = step('flatten', 'Flatten PDF');
/**
 * Two passwords beside one ordinary setting: an exported or imported copy has to come down to `{
 * permissions: 'print' }`.
 */
const protect = step('protect', 'Protect PDF', { userPassword: 'a', ownerPassword: 'b', permissions: 'print' });
/**
 * Version 1 is below what the writer stamps, so the tests can see it replaced by 3.
 */
const workflow = (...steps: PersistedStep[]): WorkflowDocument => ({
  id: 'w',
  name: 'Audit “Ünïcode” Flow',
  description: '',
  steps,
  schemaVersion: 1,
  createdAt: '2025-01-01T00:00:00.000Z',
  updatedAt: '2025-02-01T00:00:00.000Z',
});

describe('a workflow file', () => {
  it('holds what is listed and nothing else, in its order', () => {
    const here = { sourceFolder: '/in', destFolder: '/out', filePath: '/w.json', mode: 'auto' };
    // The extras stand both in a step and in the document, because the writer picks members by
    // name at both levels. A `pauseForReview` of false is left out as well: the flag is written
    // only when it is set.
    const document = { ...workflow({ ...flatten, pauseForReview: false, ...here }, protect), ...here };
    // Compared as text, so the order of members and the indentation count too. The fixed time
    // makes `updatedAt` predictable, and an undefined `category` or `namingTemplate` leaves no
    // member behind.
    expect(serializeWorkflow(document, new Date(0))).toBe(`{
  "id": "w",
  "name": "Audit “Ünïcode” Flow",
  "description": "",
  "steps": [
    {
      "blockMethod": "flatten",
      "blockName": "Flatten PDF",
      "parameterValues": {}
    },
    {
      "blockMethod": "protect",
      "blockName": "Protect PDF",
      "parameterValues": {
        "permissions": "print"
      }
    }
  ],
  "schemaVersion": 3,
  "createdAt": "2025-01-01T00:00:00.000Z",
  "updatedAt": "1970-01-01T00:00:00.000Z"
}`);
  });

  // No block exists for "teleport", so its passwords can only be caught by their names, in
  // whatever case. "A former name" matches no block either, but the method "import-data" still
  // leads to the one whose file setting has to go.
  it.each<[PersistedStep, ParameterValues]>([
    [step('teleport', 'Teleport PDF', { apiPassword: 'x', PASSWORDS: 'y', mode: 'fast' }), { mode: 'fast' }],
    [step('watermark', 'Watermark PDF', { secondFilePath: '/me.png', opacity: '1' }), { opacity: '1' }],
    [step('import-data', 'A former name', { dataSourcePath: '/me.csv', namingTemplate: 'a' }), { namingTemplate: 'a' }],
  ])('keeps private settings out of %j', (stored, exported) => {
    expect(toExportableStep(stored).parameterValues).toEqual(exported);
  });

  it('brings a workflow back, which runs once its passwords are filled in', () => {
    // The empty `category` is there on purpose: the writer skips only undefined, so an empty text
    // must come back as an empty text.
    const original = { ...workflow({ ...flatten, pauseForReview: true }, protect), category: '', namingTemplate: 'a' };
    const result = previewWorkflowFile(serializeWorkflow(original));
    // Narrows the result for the lines below, and shows the log's detail if the import was
    // refused.
    if (!result.ok) throw new Error(result.error.detail);
    const { document, steps } = result.preview;
    expect(document).toEqual({
      ...original,
      steps: [original.steps[0], { ...protect, parameterValues: { permissions: 'print' } }],
      schemaVersion: 3,
      updatedAt: expect.any(String),
    });
    expect(steps).toEqual([
      { name: 'Flatten PDF', needsPassword: false },
      { name: 'Protect PDF', needsPassword: true },
    ]);

    // Opening the steps adds the defaults of their blocks, which don't include a password, so
    // validation still has something to report.
    const opened = fromPersistedSteps(document.steps, getBlockByMethod);
    const errorsOf = (now: typeof opened) =>
      validateForRun(now, { sourceFileNames: [] }, false).filter(({ level }) => level === 'error');
    // An array has to match in length as well, so this also proves that the flatten step, at index
    // 0, has no error.
    expect(errorsOf(opened)).toMatchObject([{ stepIndex: 1, message: 'Needs a password.' }]);
    // An owner password alone is enough to run; the user password stays missing.
    const filled = opened
      .filter(isKnownStep)
      .map((one) => ({ ...one, parameterValues: { ...one.parameterValues, ownerPassword: 'new' } }));
    expect(errorsOf(filled)).toEqual([]);
  });

  it('takes no password and no file from a file that somebody wrote by hand', () => {
    const stamp = step('watermark', 'Watermark PDF', {
      secondFilePath: '/home/ana/Contracts/Signature.png',
      type: 'image',
    });
    // Bypasses `serializeWorkflow`, which would have removed the private settings already. Here
    // the preview itself has to do it.
    const result = previewWorkflowFile(JSON.stringify(workflow(stamp, protect)));
    expect(result).toMatchObject({ ok: true, preview: { steps: [{ needsPassword: false }, { needsPassword: true }] } });
    const steps = result.ok ? result.preview.document.steps : [];
    expect(steps.map(({ parameterValues }) => parameterValues)).toEqual([{ type: 'image' }, { permissions: 'print' }]);
  });

  it('keeps as much of a long name as can be imported', () => {
    // The writer shortens 300 characters to 200; the reader doesn't shorten but refuses a name of
    // 201.
    const result = previewWorkflowFile(serializeWorkflow({ ...workflow(flatten), name: 'x'.repeat(300) }));
    expect(result).toMatchObject({ ok: true, preview: { document: { name: 'x'.repeat(200) } } });
  });
});

describe('reading a workflow file', () => {
  // The members of a case come last in the spread, so they replace the valid ones and only the
  // point in question is wrong.
  const file = (members: object) => JSON.stringify({ id: 'w', name: 'W', steps: [], ...members });
  const withStep = (members: unknown) => file({ steps: [members] });
  const MISSING = 'Invalid workflow document: missing required fields (id, name, steps)';

  // Some rows fix the order of the checks. A million brackets aren't valid JSON either, yet the
  // limit on values is reported, so it must apply before parsing. Likewise, 101 unreadable steps
  // are refused for their number, not for the first of them. In the row about step 2, the empty
  // first step passes, as does the empty setting "a".
  it.each([
    ['{ nope', 'This file is not valid JSON, so it is not a workflow file'],
    ['', 'This file is not valid JSON, so it is not a workflow file'],
    ['{\u0000"\u0000i\u0000d\u0000', 'This file is not valid JSON, so it is not a workflow file'],
    ['['.repeat(1_000_000), 'The file has more than 3000 values'],
    [
      withStep(step('delete', 'Delete pages', { pageIndices: '0,'.repeat(20_001) })),
      'The settings have more than 20000 entries',
    ],
    ['null', MISSING],
    ['[]', MISSING],
    ['"text"', MISSING],
    [file({ id: 5 }), MISSING],
    [file({ id: '' }), MISSING],
    [file({ name: '   ' }), MISSING],
    [file({ steps: { length: 1 } }), MISSING],
    [file({ name: 'x'.repeat(201) }), 'The workflow name is longer than 200 characters'],
    [file({ steps: Array(101).fill('unread') }), 'The file has more than 100 steps'],
    [withStep('merge'), 'Step 1 is not a valid step'],
    [withStep([]), 'Step 1 is not a valid step'],
    [withStep(null), 'Step 1 is not a valid step'],
    [withStep({ blockMethod: 7, parameterValues: 7 }), 'Step 1 has an unreadable tool name'],
    [withStep({ parameterValues: [1] }), 'Step 1 has settings in an unexpected format'],
    [withStep({ parameterValues: 'a' }), 'Step 1 has settings in an unexpected format'],
    [file({ steps: [{}, { parameterValues: { a: '', b: {} } }] }), 'Step 2 has an unreadable setting "b"'],
    [withStep({ parameterValues: { a: null } }), 'Step 1 has an unreadable setting "a"'],
  ])('refuses %.60s', (content, detail) => {
    // An error object is compared by its whole message, where a plain string would accept a part
    // of it.
    expect(() => deserializeWorkflow(content)).toThrow(new Error(detail));
    expect(previewWorkflowFile(content)).toEqual({
      ok: false,
      error: { problem: 'not-a-workflow', message: NOT_A_WORKFLOW_MESSAGE, detail },
    });
  });

  it('takes over what a workflow has, and nothing else', () => {
    // The name has 1 + 198 + 1 = 200 characters, just within the limit, and keeps its spaces. The
    // setting "a" holds a quote and brackets inside a string, which must not be taken for
    // structure.
    const content = `\uFEFF{"id":"w","name":" ${'x'.repeat(198)} ","description":7,"category":7,"schemaVersion":4,
      "sourceFolder":"/etc","__proto__":{"polluted":true},"createdAt":null,
      "steps":[{"blockMethod":"compress","blockName":8,"pauseForReview":true,"reviewMergeOrder":"yes","filePath":"/etc"},
        {"parameterValues":{"__proto__":{"polluted":true},"constructor":null,"a":"\\"{[,","n":2.50,"b":false}}]}`;
    // Strict equality tells a missing member from an undefined one, so the unusable `category` has
    // to be absent. Numbers and booleans become text (2.50 gives "2.5"), "compress" is migrated to
    // "optimize" with a profile, and the higher version 4 stays. A null under `constructor` is
    // dropped silently, while under an ordinary name it refuses the file.
    expect(deserializeWorkflow(content)).toStrictEqual({
      id: 'w',
      name: ` ${'x'.repeat(198)} `,
      description: '',
      namingTemplate: '',
      steps: [
        { ...step('optimize', 'Optimize PDF', { profile: 'minimal-file-size' }), pauseForReview: true },
        step('', '', { a: '"{[,', n: '2.5', b: 'false' }),
      ],
      schemaVersion: 4,
      createdAt: '',
      updatedAt: '',
    });
  });

  // These files can be read, so the refusal comes from the preview. A step is named by its name,
  // else by its method, else "unnamed", and a long name is cut to 99 characters and an ellipsis.
  it.each([
    [file({}), 'no-steps', 'This workflow has no steps, so there is nothing to import.'],
    [withStep({}), 'unknown-step', "Step 1 (unnamed) isn't available in this version of Ostrel Orvend."],
    [withStep(step('merge', '')), 'unknown-step', "Step 1 (merge) isn't available in this version of Ostrel Orvend."],
    [
      file({ steps: [flatten, step('teleport', 'Teleport PDF')] }),
      'unknown-step',
      "Step 2 (Teleport PDF) isn't available in this version of Ostrel Orvend.",
    ],
    [
      withStep(step('convert', 'x'.repeat(900_000))),
      'unknown-step',
      `Step 1 (${'x'.repeat(99)}…) isn't available in this version of Ostrel Orvend.`,
    ],
  ])('refuses %.90s in words of its own', (content, problem, message) => {
    expect(previewWorkflowFile(content)).toMatchObject({ ok: false, error: { problem, message } });
  });

  it('never fails, whatever stands where', () => {
    const anything = fc.jsonValue({ maxDepth: 3 });
    // The usual value has weight 4 against 1 for anything else, so about four draws in five are
    // plausible and many files get past the first checks.
    const maybe = (usual: fc.Arbitrary<unknown>) => fc.oneof({ weight: 4, arbitrary: usual }, anything);
    const names = fc.constantFrom(...[flatten, protect].flatMap((one) => [one.blockMethod, one.blockName]));
    // Without required keys, a step may lack any of its members.
    const steps = fc.record(
      {
        blockMethod: maybe(names),
        blockName: maybe(names),
        parameterValues: maybe(fc.dictionary(fc.string(), anything)),
      },
      { requiredKeys: [] },
    );
    const files = fc.record({ id: maybe(fc.uuid()), name: maybe(fc.string()), steps: maybe(fc.array(maybe(steps))) });
    const check = (content: string) => {
      const result = previewWorkflowFile(content);
      // A preview without steps is refused earlier, so an accepted one must open to at least one
      // step.
      if (result.ok) expect(fromPersistedSteps(result.preview.document.steps, getBlockByMethod)).not.toEqual([]);
      else expect(result.error.message).toMatch(/\.$/);
    };
    fc.assert(
      fc.property(files, (value) => check(JSON.stringify(value))),
      { numRuns: 1000 },
    );
  });
});

it('tells a new name by both', () => {
  expect(importRenameNotice('Archive invoices (imported)', 'Archive invoices')).toBe(
    'A workflow called “Archive invoices” already exists, so this one will be added as “Archive invoices (imported)”.',
  );
  expect(importRenameNotice('Same', 'Same')).toBe('');
});
