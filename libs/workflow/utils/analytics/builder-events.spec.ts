/*
 * Checks what is reported about changes in the workflow builder. Two step lists are first turned
 * into a diff of added steps and changed values, then single changes become flat event properties,
 * and a whole list becomes a snapshot of its structure. The steps use blocks from the real
 * catalogue, so the expected ids, categories and parameter types depend on it.
 */
import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { diffBuilderSteps, parameterChangedPayload, stepAddedPayload } from './builder-events';
import { structureSnapshot } from './structure-snapshot';

const step = (id: string, parameterValues: ParameterValues = {}, block = 'optimize-pdf'): WorkflowStep => ({
  id,
  block: getBlockById(block)!,
  parameterValues,
});
const a = step('a');
const b = step('b');

describe('the difference between two step lists', () => {
  // Steps are matched by id, so moving or removing one reports nothing. A new step is reported
  // with its index in the later list, and its starting values don't count as changes.
  it.each<[string, WorkflowStep[], WorkflowStep[], [string, number][]]>([
    ['nothing', [a, b], [a, b], []],
    ['a new step', [a], [a, b], [['b', 1]]],
    ['a new step with values of its own', [], [step('c', { profile: 'web', extra: '1' })], [['c', 0]]],
    ['a new order', [a, b], [b, a], []],
    ['a removal', [a, b], [b], []],
  ])('of %s', (_, before, after, added) => {
    const diff = diffBuilderSteps(before, after);
    expect(diff.added.map((addition) => [addition.step.id, addition.insertIndex])).toEqual(added);
    expect(diff.parameterChanges).toEqual([]);
  });

  // The moved step is reported at index 1, its place in the later list. `same` drops out as equal,
  // and `empty` because "" and a missing value count alike. Names from the former step come first,
  // then new ones.
  it('names each changed value where its step stands now', () => {
    const before = [step('a', { profile: 'web', gone: 'x', same: '1', empty: '' }), b];
    // `constructor` exists on every plain object by inheritance. Its former value must still be
    // "", which holds because the values are compared through maps of own entries.
    const moved = step('a', { profile: 'print', same: '1', constructor: 'y' });
    expect(diffBuilderSteps(before, [b, moved])).toEqual({
      added: [],
      parameterChanges: [
        { stepIndex: 1, step: moved, paramName: 'profile', before: 'web', after: 'print' },
        { stepIndex: 1, step: moved, paramName: 'gone', before: 'x', after: '' },
        { stepIndex: 1, step: moved, paramName: 'constructor', before: '', after: 'y' },
      ],
    });
  });
});

describe('what a builder event says', () => {
  it('of an added step', () => {
    const input = { workflowId: 'w', step: step('c', {}, 'merge-pdfs'), insertIndex: 2, stepCountAfter: 3 } as const;
    const properties = stepAddedPayload({ ...input, addMethod: 'assistant', source: 'assistant' });
    // Comparing entries also fixes the order of the properties and shows that no further one slips
    // in.
    expect(Object.entries(properties)).toEqual([
      ['workflow_id', 'w'],
      ['step_type', 'merge-pdfs'],
      ['block_method', 'merge'],
      ['tool_category', 'organize'],
      ['family', 'transformations'],
      ['insert_index', 2],
      ['step_count_after', 3],
      ['add_method', 'assistant'],
      ['source', 'assistant'],
    ]);
  });

  // Both sides are trimmed: " " to "web" becomes non-empty, while "" to "   " does not. A name the
  // block doesn't declare has no type, yet the `param_type` key stays, with undefined. The values
  // themselves must not appear.
  it.each([
    ['profile', '', 'web', 'dropdown', true],
    ['profile', ' ', 'web', 'dropdown', true],
    ['profile', 'web', 'print', 'dropdown', false],
    ['profile', '', '   ', 'dropdown', false],
    ['unheard-of', 'x', '', undefined, false],
  ])('of %s changed from "%s" to "%s", never the value', (paramName, before, after, type, becameNonEmpty) => {
    const change = { stepIndex: 4, step: a, paramName, before, after };
    expect(Object.entries(parameterChangedPayload({ workflowId: 'w', change, source: 'user' }))).toEqual([
      ['workflow_id', 'w'],
      ['step_index', 4],
      ['step_type', 'optimize-pdf'],
      ['param_name', paramName],
      ['param_type', type],
      ['became_non_empty', becameNonEmpty],
      ['source', 'user'],
    ]);
  });
});

describe('the structure of a workflow', () => {
  // With 45 steps the chain text stops after 40 ids, while `step_count` still says 45 and
  // `chain_truncated` turns true. In the last case the first step writes docx, which the second
  // can't read; the index reported is that of the reading step, 1.
  it.each([
    [[], { step_count: 0, step_chain: '', chain_truncated: false, chain_compatible: true }],
    [
      [a, step('c', {}, 'rotate-pdf')],
      { step_count: 2, step_chain: 'optimize-pdf>rotate-pdf', chain_truncated: false, chain_compatible: true },
    ],
    [
      Array.from({ length: 45 }, () => a),
      {
        step_count: 45,
        step_chain: Array(40).fill('optimize-pdf').join('>'),
        chain_truncated: true,
        chain_compatible: true,
      },
    ],
    [
      [step('c', { to: 'docx' }, 'pdf-to-office'), a],
      {
        step_count: 2,
        step_chain: 'pdf-to-office>optimize-pdf',
        chain_truncated: false,
        chain_compatible: false,
        incompatible_step_index: 1,
        incompatible_reason: 'unsupported_format',
      },
    ],
  ])('%#', (steps, properties) => {
    const snapshot = structureSnapshot('w', steps);
    // `toStrictEqual` tells a missing key from one that is undefined, so a chain that fits must
    // not carry the `incompatible_` keys at all.
    expect(snapshot).toStrictEqual({
      properties: { workflow_id: 'w', ...properties },
      chain: properties.step_chain,
    });
  });
});
