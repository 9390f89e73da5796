/*
 * Follows workflow steps from storage to the builder and back. `load` opens stored steps against
 * the real catalogue, `toPersistedSteps` writes them again, and `buildWorkflowDocument` wraps them
 * into a document. The common rule is that nothing stored gets lost: old steps are brought up to
 * date, while unknown steps and members pass through as they came.
 */
import type { ParameterValues, PersistedStep } from '@orvend/core-utils';
import { getBlockByMethod } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import type { OpenedStep } from '../validation/opened-step';
import { validateWorkflow } from '../validation/workflow-validator';
import { buildWorkflowDocument, fromPersistedSteps, toPersistedSteps } from './workflow-document';

const stored = (blockMethod: string, blockName: string, parameterValues: ParameterValues = {}): PersistedStep => ({
  blockMethod,
  blockName,
  parameterValues,
});
const load = (...steps: PersistedStep[]) => fromPersistedSteps(steps, getBlockByMethod);

describe('a stored step', () => {
  // Missing values are filled in and stored ones win. For `rotate`, a missing `page_index` becomes
  // "0", but an empty one counts as present and stays "". A `compress` step loses its `level`,
  // because migration replaces its values as a whole.
  it.each<[PersistedStep, ParameterValues]>([
    [stored('optimize', 'Optimize PDF'), { profile: 'web' }],
    [stored('optimize', 'Optimize PDF', { profile: 'print', extra: '1' }), { profile: 'print', extra: '1' }],
    [stored('protect', 'Protect PDF'), { permissions: 'print' }],
    [stored('rotate', 'Rotate pages', { page_index: '' }), { page_index: '', amount: '90' }],
    [stored('rotate', 'Rotate PDF', { amount: '270' }), { page_index: '0', amount: '270' }],
    [stored('rotate', 'Rotate pages', { page_index: '-1' }), { page_index: '-1', amount: '90' }],
    [stored('compress', 'Compress PDF', { level: '1' }), { profile: 'minimal-file-size' }],
    [stored('extract-expense-data', 'Extract Invoice'), {}],
  ])('%j opens with %j', (step, values) => {
    expect(load(step)).toMatchObject([{ pauseForReview: false, reviewMergeOrder: false }]);
    expect(load(step)[0]?.parameterValues).toEqual(values);
  });

  // A known method isn't enough to find a block: "merge" under a foreign name stays unknown. The
  // second case brings a `block` of its own, which must not be taken for one found in the
  // catalogue.
  it.each([
    { ...stored('merge', 'Merge videos', { order: 'asc' }), pauseForReview: true, writtenBy: 'a later version' },
    { ...stored('flatten', ''), block: { id: 'flatten-pdf' } },
    stored('convert', 'Never A Step'),
  ])('that this version does not know keeps its place and all that was stored: %j', (unknown) => {
    const opened = load(unknown, stored('flatten', 'Flatten PDF'));
    expect(opened.map(({ block }) => block?.id)).toEqual([undefined, 'flatten-pdf']);
    // `toEqual` treats an undefined key as absent, so this expects everything stored to come back
    // except a `block` from the file.
    expect(toPersistedSteps(opened)[0]).toEqual({ ...unknown, block: undefined });
    // The array must match in length too: one error for the unknown step, and none for the step
    // after it.
    expect(validateWorkflow(opened)).toMatchObject([{ level: 'error', stepIndex: 0 }]);
  });

  // The same object is loaded twice in one list and once more in another. Ids that came from the
  // stored content would collide here.
  it('gets an id of its own on every load', () => {
    const step = stored('flatten', 'Flatten PDF');
    const ids = [...load(step, step), ...load(step)].map((loaded) => loaded.id);
    expect(new Set(ids).size).toBe(3);
  });

  it('comes back as it was, under its present name and with only the flags that are set', () => {
    const steps = load(
      { ...stored('compress', 'Compress PDF'), pauseForReview: true },
      stored('convert', 'PDF to Image', { to: 'jpeg' }),
    );
    // The old method and the old name are both written back in their present form, so a saved step
    // needs no second migration.
    expect(toPersistedSteps(steps)).toEqual([
      { ...stored('optimize', 'Optimize PDF', { profile: 'minimal-file-size' }), pauseForReview: true },
      stored('convert', 'PDF to images', { to: 'jpeg' }),
    ]);
    // `toEqual` would overlook a flag written as undefined; looking at the keys does not.
    expect(Object.keys(toPersistedSteps(steps)[1] ?? {})).toEqual(['blockMethod', 'blockName', 'parameterValues']);
  });
});

describe('buildWorkflowDocument', () => {
  it('keeps the time of creation and the template’s group from save to save', () => {
    const first = buildWorkflowDocument({ id: 'w', name: ' W ', steps: [], category: 'Legal' }, new Date(0));
    const { updatedAt, ...previous } = first;
    expect(updatedAt).toBe('1970-01-01T00:00:00.000Z');
    // The second save gets the first document without its `updatedAt`. One second later that time
    // alone may differ, so `createdAt` and `category` must have been carried over.
    expect(buildWorkflowDocument({ ...previous, steps: [] }, new Date(1000))).toEqual({
      ...first,
      updatedAt: '1970-01-01T00:00:01.000Z',
    });
  });

  // `retries` and `tags` are unknown here and must survive, even on a step whose values and flag
  // have changed. The higher schema version 99 must not be lowered, and an `updatedAt` that is
  // handed in stays.
  it('keeps what a later version wrote into the document and its steps, also when a step changes', () => {
    const step = { ...stored('flatten', 'Flatten PDF'), retries: 3 };
    const later = { id: 'w', name: 'W', description: '', schemaVersion: 99, createdAt: '', tags: ['a'], steps: [step] };
    const [opened] = load(...later.steps);
    const steps = [{ ...opened!, parameterValues: { dpi: '300' }, pauseForReview: true } as OpenedStep];
    expect(buildWorkflowDocument({ ...later, steps, updatedAt: 'now' })).toEqual({
      ...later,
      updatedAt: 'now',
      steps: [{ ...step, parameterValues: { dpi: '300' }, pauseForReview: true }],
    });
  });

  it('writes no key for what a workflow does not have', () => {
    // `category` must be missing, while `description` and `createdAt` are written even when they
    // aren't given. Sorting makes the check independent of key order.
    expect(Object.keys(buildWorkflowDocument({ id: 'w', name: 'W', steps: [] })).sort()).toEqual([
      'createdAt',
      'description',
      'id',
      'name',
      'schemaVersion',
      'steps',
      'updatedAt',
    ]);
  });
});
