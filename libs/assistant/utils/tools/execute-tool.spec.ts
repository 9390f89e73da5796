/*
 * Runs calls by name through `executeAssistantTool` on an offscreen workflow, and checks both the
 * answer and the steps that remain. Tables cover the plain calls and the refusals, and single
 * tests cover parameter values, unknown steps, passwords and the tools that depend on build flags.
 * The workflow is built anew for each case, because the calls change it in place. Many checks
 * compare objects by identity, which works because the offscreen store keeps its array and its
 * step objects when nothing has changed.
 */
import { DATA_STEP_IDS } from '@orvend/core-utils';
import { diffBuilderSteps, isKnownStep, toPersistedSteps, validateWorkflow } from '@orvend/workflow-utils';
import { describe, expect, it } from 'vitest';
import { executeAssistantTool } from './execute-tool';
import { OffscreenWorkflowApi } from './offscreen-workflow';
import { step, teleport, workflowOf } from './testing/workflow';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';

/**
 * A result carries its content as JSON text, so it has to be parsed before members can be
 * compared.
 */
const contentOf = ({ content }: AssistantToolResult) => JSON.parse(content);
/**
 * A step without a block gives `undefined` here, which `join` later turns into an empty piece.
 */
const idsOf = (workflow: OffscreenWorkflowApi) => workflow.builder.steps().map(({ block }) => block?.id);
/**
 * Narrows the list to steps with a known block, the type that the comparison of two lists below
 * works on.
 */
const knownSteps = (workflow: OffscreenWorkflowApi) => workflow.builder.steps().filter(isKnownStep);
const valuesOf = (workflow: OffscreenWorkflowApi, index: number) => workflow.builder.steps()[index]?.parameterValues;

describe('a call on a workflow of Optimize PDF and Merge PDFs', () => {
  // The columns are the tool, its input, the expected label and the ids that remain, in order. The
  // workflow has two steps, so index 9 lies past the end and the new step is appended. The text
  // '0' doesn't count as an index either, so that step also lands at the end and not in front.
  it.each<[string, AssistantToolInput, string, string]>([
    ['add_step', { blockId: 'ocr-pdf' }, 'Added step: OCR', 'optimize-pdf merge-pdfs ocr-pdf'],
    ['add_step', { blockId: 'ocr-pdf', index: 0 }, 'Added step: OCR', 'ocr-pdf optimize-pdf merge-pdfs'],
    ['add_step', { blockId: 'ocr-pdf', index: 9 }, 'Added step: OCR', 'optimize-pdf merge-pdfs ocr-pdf'],
    ['add_step', { blockId: 'ocr-pdf', index: '0' }, 'Added step: OCR', 'optimize-pdf merge-pdfs ocr-pdf'],
    ['remove_step', { stepIndex: 0 }, 'Removed step: Optimize PDF', 'merge-pdfs'],
    ['move_step', { fromIndex: 0, toIndex: 1 }, 'Moved step: Optimize PDF', 'merge-pdfs optimize-pdf'],
    ['update_step_parameters', { stepIndex: 1 }, 'Updated step: Merge PDFs', 'optimize-pdf merge-pdfs'],
    ['get_workflow_state', {}, 'Read workflow', 'optimize-pdf merge-pdfs'],
    ['set_workflow_meta', { name: 'Letters', description: 3 }, 'Updated workflow details', 'optimize-pdf merge-pdfs'],
    ['start_new_workflow', { name: 'Letters' }, 'New workflow: Letters', ''],
    ['start_new_workflow', {}, 'New workflow: Untitled', ''],
  ])('%s with %j answers "%s" and leaves "%s"', (name, input, label, steps) => {
    const workflow = workflowOf('optimize-pdf', 'merge-pdfs');
    const result = executeAssistantTool(name, input, workflow);
    // `toMatchObject` leaves the content out of this comparison; its steps are checked separately
    // below.
    expect(result).toMatchObject({ isError: false, label });
    expect(idsOf(workflow).join(' ')).toBe(steps);
    // The answer has to list the same steps as the store, because the assistant plans its next
    // call from the answer. A snapshot taken before the change would fail here.
    expect(
      contentOf(result)
        .steps.map(({ blockId }: { blockId: string }) => blockId)
        .join(' '),
    ).toBe(steps);
  });

  // The two tools treat a name of spaces differently: a new workflow gets the default name, while
  // a change of details keeps the name that is already there.
  it.each([
    ['start_new_workflow', 'Untitled workflow'],
    ['set_workflow_meta', 'Letters'],
  ])('%s takes no blank name, with which the next start would leave the workflow out', (tool, name) => {
    const workflow = workflowOf('optimize-pdf');
    // Gives the workflow a name of its own first, so that keeping the name ("Letters") can be told
    // apart from falling back to the default.
    workflow.setWorkflowMeta({ name: 'Letters' });
    expect(contentOf(executeAssistantTool(tool, { name: ' ' }, workflow)).name).toBe(name);
  });

  // The columns are the tool, its input, the label and the exact error sentence. The parameter
  // `constructor` is here because every plain object inherits a member of that name, so a lookup
  // that doesn't stick to own members would accept it. The index 2.5 is reported as `undefined`,
  // since a number that isn't an integer is dropped before the step is looked up.
  it.each<[string, AssistantToolInput, string, string]>([
    [
      'add_step',
      { blockId: 'OCR' },
      'Unknown block: OCR',
      'Unknown blockId "OCR". Use an id exactly as listed in the block catalog.',
    ],
    [
      'add_step',
      { blockId: 'merge-pdfs', parameters: { mergeOrder: 'desc', bogus: '1' } },
      'Add Merge PDFs',
      'Block "merge-pdfs" has no parameter "bogus". Valid parameters: mergeOrder.',
    ],
    [
      'add_step',
      { blockId: 'flatten-pdf', parameters: { constructor: '1' } },
      'Add Flatten PDF',
      'Block "flatten-pdf" has no parameter "constructor". Valid parameters: (none).',
    ],
    [
      'add_step',
      { blockId: 'rotate-pdf', parameters: { page_index: '1.5' } },
      'Add Rotate pages',
      'Parameter "page_index" expects an integer, got "1.5".',
    ],
    [
      'add_step',
      { blockId: 'protect-pdf', parameters: { userPassword: null } },
      'Add Protect PDF',
      'Parameter "userPassword" expects a text.',
    ],
    [
      'update_step_parameters',
      { stepIndex: 1, parameters: { mergeOrder: 'Natural' } },
      'Update Merge PDFs',
      'Invalid value "Natural" for parameter "mergeOrder". Allowed values: asc, desc, natural.',
    ],
    [
      'update_step_parameters',
      { stepIndex: 0, parameters: '{"profile":"print"}' },
      'Update Optimize PDF',
      '"parameters" has to be an object with a value for each parameter.',
    ],
    // Nothing may be changed, although the first value is valid.
    [
      'update_step_parameters',
      { stepIndex: 0, parameters: { profile: 'print', level: 'high' } },
      'Update Optimize PDF',
      'Block "optimize-pdf" has no parameter "level". Valid parameters: profile.',
    ],
    [
      'update_step_parameters',
      { stepIndex: 2.5 },
      'Update step',
      'Invalid stepIndex undefined. The workflow has 2 step(s), indices 0-1.',
    ],
    ['remove_step', { stepIndex: -1 }, 'Remove step', 'Invalid stepIndex -1. The workflow has 2 step(s), indices 0-1.'],
    [
      'move_step',
      { fromIndex: 2, toIndex: 0 },
      'Move step',
      'Invalid stepIndex 2. The workflow has 2 step(s), indices 0-1.',
    ],
    ['move_step', { fromIndex: 0, toIndex: 5 }, 'Move step', 'toIndex must be between 0 and 1.'],
    [
      'set_pause_for_review',
      { stepIndex: 0, pause: true },
      'Not available',
      'That setting is not available in this version of the app.',
    ],
    [
      'configure_data_source',
      { dataSourcePath: '/a.csv' },
      'Not available',
      'Import data is not available in this version of the app.',
    ],
    [
      'set_output_naming',
      { namingTemplate: '{{Name}}' },
      'Not available',
      'Import data is not available in this version of the app.',
    ],
    ['save_workflow', {}, 'Unknown tool', 'Unknown tool: save_workflow'],
  ])('%s with %j is refused and changes nothing', (name, input, label, error) => {
    const workflow = workflowOf('optimize-pdf', 'merge-pdfs');
    // Keeps the array itself and not a copy, for the identity check at the end.
    const before = workflow.builder.steps();
    // No flags are passed, so the rows that expect "Not available" rest on the defaults of the
    // build. `toEqual` also makes sure that the content holds nothing but the error.
    expect(executeAssistantTool(name, input, workflow)).toEqual({
      content: JSON.stringify({ error }),
      isError: true,
      label,
    });
    // `toBe` is stricter than comparing contents: the store swaps its array as soon as one step
    // object is replaced, even by an equal one. The same array therefore proves that no step was
    // touched.
    expect(workflow.builder.steps()).toBe(before);
  });
});

// With no steps the usual sentence would name the indices 0 to -1, so this case has wording of its
// own.
it('says that a workflow without steps has none', () => {
  const result = executeAssistantTool('update_step_parameters', { stepIndex: 3 }, workflowOf());
  expect(contentOf(result)).toEqual({ error: 'The workflow has no steps yet.' });
  // The explanation of an empty workflow counts as a success and has neither a step count nor
  // validation issues, which `toEqual` would report as extra members.
  expect(contentOf(executeAssistantTool('explain_workflow', {}, workflowOf()))).toEqual({
    name: 'Scans',
    description: 'Of June',
    summary: 'This workflow has no steps yet.',
    steps: [],
  });
});

// The columns are the block, the given parameters and the stored values. Given values lie over the
// defaults of the block: `amount` 270 replaces 90 and is stored as text. A list is joined with
// commas, the spaces in ' 3 ' stay, and an empty text counts as a given value, so it replaces a
// default too.
it.each<[string, unknown, object]>([
  ['rotate-pdf', undefined, { page_index: '-1', amount: '90' }],
  ['rotate-pdf', { amount: 270, page_index: ' 3 ' }, { page_index: ' 3 ', amount: '270' }],
  ['extract-pii', { piiTypes: ['Email', 'Phone'] }, { piiTypes: 'Email,Phone' }],
  ['watermark-pdf', { opacity: '' }, { boundingBox: '210,10,290,60', opacity: '', contentDepth: 'above_existing' }],
])('adds %s with %j as %j', (blockId, parameters, values) => {
  const workflow = workflowOf();
  executeAssistantTool('add_step', { blockId, parameters }, workflow);
  expect(valuesOf(workflow, 0)).toEqual(values);
});

it('adds the steps of this build only', () => {
  // Each id is tried twice, first with the default flag of the build and then with data steps
  // switched on. The refusal has to read like that for an id that doesn't exist.
  for (const blockId of DATA_STEP_IDS) {
    expect(executeAssistantTool('add_step', { blockId }, workflowOf()).content).toContain('Unknown blockId');
    expect(executeAssistantTool('add_step', { blockId }, workflowOf(), true).isError).toBe(false);
  }
});

it('changes a step so that the list from before shows what has changed', () => {
  const workflow = workflowOf('optimize-pdf', 'merge-pdfs');
  // Taken before the call and compared after it, which works only if the tool replaces the changed
  // step and leaves the old object alone.
  const before = knownSteps(workflow);
  const change = { stepIndex: 0, parameters: { profile: 'print' } };
  executeAssistantTool('update_step_parameters', change, workflow);
  const after = knownSteps(workflow);
  expect(diffBuilderSteps(before, after)).toMatchObject({
    added: [],
    parameterChanges: [{ stepIndex: 0, paramName: 'profile', before: 'web', after: 'print' }],
  });
  // The step that was not changed must stay the same object.
  expect(after[1]).toBe(before[1]);
  const changed = workflow.builder.steps();
  executeAssistantTool('update_step_parameters', change, workflow);
  // Writing 'print' over 'print' is no change, so the array must stay the same one.
  expect(workflow.builder.steps()).toBe(changed);
});

it('tells the service what is wrong, and not what is merely worth a thought', () => {
  const workflow = workflowOf('extract-pii', 'merge-pdfs', 'merge-pdfs', teleport);
  const { steps, validationIssues } = contentOf(executeAssistantTool('get_workflow_state', {}, workflow));
  // Reduces the issues to their distinct levels in a fixed order, so the test doesn't depend on
  // how many issues there are.
  const levels = (issues: readonly { level: string }[]) => [...new Set(issues.map(({ level }) => level))].sort();
  // Makes sure that this workflow really raises an issue of level 'info'. Without it, the next
  // line would pass even if nothing were filtered.
  expect(levels(validateWorkflow(workflow.builder.steps()))).toEqual(['error', 'info']);
  expect(levels(validationIssues)).toEqual(['error']);
  // A step with no known block is still listed, so that the indices match the store. It gets the
  // id 'unknown' and no parameters.
  expect(steps[3]).toEqual({
    index: 3,
    blockId: 'unknown',
    blockName: 'Teleport PDF',
    parameters: {},
    pauseForReview: false,
    reviewMergeOrder: false,
  });
});

it('keeps a step that this version does not know as it is', () => {
  const workflow = workflowOf('optimize-pdf', teleport);
  const change = { stepIndex: 1, parameters: { secret: '' } };
  // The name of a parameter can't be checked without a block, so a change of settings is refused.
  expect(executeAssistantTool('update_step_parameters', change, workflow).isError).toBe(true);
  executeAssistantTool('move_step', { fromIndex: 1, toIndex: 0 }, workflow);
  // Moving must carry the very same object along, since a rebuilt step could lose members that the
  // app doesn't know.
  expect(workflow.builder.steps()[0]).toBe(teleport);
  expect(executeAssistantTool('remove_step', { stepIndex: 0 }, workflow).label).toBe('Removed step: Teleport PDF');
});

it('never answers with a password', () => {
  // Puts the password under a second name as well, `formerPassword`. The explanation below lists
  // this step with 'defaults', so neither value may show up there.
  const workflow = workflowOf(teleport, step('unprotect-pdf', { password: 'hunter2', formerPassword: 'hunter2' }));
  const secrets = { userPassword: 'hunter2', ownerPassword: 'hunter2' };
  const results = [
    executeAssistantTool('add_step', { blockId: 'protect-pdf', parameters: secrets }, workflow),
    executeAssistantTool('update_step_parameters', { stepIndex: 2, parameters: secrets }, workflow),
    executeAssistantTool('get_workflow_state', {}, workflow),
    executeAssistantTool('explain_workflow', {}, workflow),
  ];
  // The passwords must still be stored, because only the answers leave them out. Without this
  // check, a tool that dropped them would pass.
  expect(valuesOf(workflow, 2)).toMatchObject(secrets);
  expect(results.map(({ isError }) => isError)).toEqual([false, false, false, false]);
  // Searches all answers as one text, labels included, so it doesn't matter in which member a
  // password would turn up.
  expect(JSON.stringify(results)).not.toContain('hunter2');
  expect(contentOf(executeAssistantTool('explain_workflow', {}, workflow))).toMatchObject({
    name: 'Scans',
    stepCount: 3,
    steps: [
      { position: 1, name: 'Teleport PDF' },
      { position: 2, name: 'Unprotect PDF', category: 'Protect', input: 'PDF', parameters: 'defaults' },
      { position: 3, name: 'Protect PDF', parameters: 'permissions=print' },
    ],
  });
});

describe('where a build has them', () => {
  // The fourth argument switches the data steps on, whatever the build says.
  const withData = (name: string, input: AssistantToolInput, workflow: OffscreenWorkflowApi) =>
    executeAssistantTool(name, input, workflow, true);

  // The order of the calls matters. Naming is refused while there is no Import data step, and so
  // is an empty path. After the attempted move, a second `configure_data_source` must update the
  // existing step, not add another, and leave it at index 0 with the path '/b.csv'.
  it('the data tools keep one Import data step, in front', () => {
    const workflow = workflowOf('optimize-pdf');
    const name = { namingTemplate: '{{Name}}/{{Name}}' };
    expect(withData('set_output_naming', name, workflow).content).toContain('Call configure_data_source first.');
    expect(withData('configure_data_source', { dataSourcePath: '' }, workflow).content).toContain('is required.');
    withData('configure_data_source', { dataSourcePath: '/a.csv' }, workflow);
    withData('move_step', { fromIndex: 0, toIndex: 1 }, workflow);
    withData('configure_data_source', { dataSourcePath: '/b.csv' }, workflow);
    expect(withData('set_output_naming', name, workflow).label).toBe('Set naming: {{Name}}/{{Name}}');
    expect(idsOf(workflow)).toEqual(['import-data', 'optimize-pdf']);
    expect(valuesOf(workflow, 0)).toEqual({ dataSourcePath: '/b.csv', ...name });
  });

  // The columns are the input, the flag for the merge order, the label and the members expected on
  // top of the old step. Only the boolean `true` switches a pause on, so the text 'true' leads to
  // "Disabled". In the fourth and fifth rows a refused `reviewMergeOrder` must also keep the valid
  // `pause` from being set.
  it.each<[AssistantToolInput, boolean, string, object]>([
    [{ stepIndex: 1, pause: true }, false, 'Enabled output review pause: Merge PDFs', { pauseForReview: true }],
    [{ stepIndex: 1, pause: 'true' }, false, 'Disabled output review pause: Merge PDFs', {}],
    [{ stepIndex: 1 }, false, 'No changes: Merge PDFs', {}],
    [{ stepIndex: 1, pause: true, reviewMergeOrder: true }, false, 'Not available', {}],
    [{ stepIndex: 0, pause: true, reviewMergeOrder: true }, true, 'Pause for review', {}],
    [
      { stepIndex: 1, pause: false, reviewMergeOrder: true },
      true,
      'Disabled output review pause; Enabled merge order review: Merge PDFs',
      { reviewMergeOrder: true },
    ],
  ])('%j sets the pauses of a step, twice as once (merge order: %s): %s', (input, mergeOrder, label, flags) => {
    const workflow = workflowOf('optimize-pdf', 'merge-pdfs');
    const before = workflow.builder.steps();
    // The store can only toggle a pause. A tool that toggled without looking at the current value
    // would undo its own work in the second call.
    for (let call = 0; call < 2; call++) {
      const result = executeAssistantTool('set_pause_for_review', input, workflow, false, true, mergeOrder);
      expect(result.label).toBe(label);
    }
    // Compares contents this time, because rows that switch something on do replace the step. The
    // first step must be as it was in every row.
    expect(workflow.builder.steps()).toEqual([before[0], { ...before[1], ...flags }]);
  });
});

it('opens a stored workflow with the defaults of its steps, and keeps what it does not know', () => {
  // One step has a known method and no stored values, and the other has a method without a block.
  const steps = [
    { blockMethod: 'optimize', blockName: 'Optimize PDF', parameterValues: {} },
    { blockMethod: 'teleport', blockName: 'Teleport PDF', parameterValues: { to: 'Mars' } },
  ];
  const document = { id: 'w', name: 'Scans', description: '', steps, schemaVersion: 3, createdAt: '', updatedAt: '' };
  // Goes from the stored form to the open one and back. The known step gains 'web' as its
  // `profile`, while the other comes out with its method and its value 'Mars' intact.
  expect(toPersistedSteps(OffscreenWorkflowApi.fromDocument(document).builder.steps())).toEqual([
    { ...steps[0], parameterValues: { profile: 'web' } },
    steps[1],
  ]);
});
