/*
 * Handles the two tools for data-driven workflows, which both write to the step whose block method
 * is import-data. Setting the source creates that step or moves it to the front, while setting the
 * naming template needs it to exist already and fails otherwise.
 */
import { getBlockById } from '@orvend/core-utils';
import { buildDefaultParams } from '@orvend/workflow-utils';
import { textInput } from './tool-input';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { failed } from './tool-result';
import { answerWithWorkflow } from './workflow-snapshot';
import type { WorkflowStoreApi } from './workflow-store-api';

/** Sets the data file in the workflow's only Import data step, which is added as the first step if it is missing. */
export function configureDataSource(input: AssistantToolInput, workflow: WorkflowStoreApi): AssistantToolResult {
  const label = 'Configure data source';
  const path = textInput(input, 'dataSourcePath');
  if (!path) return failed(label, 'dataSourcePath is required.');
  const index = importDataIndex(workflow);
  // From here on the import step must be at index 0, where the path is written. One found at 2 is
  // moved there, one at 0 stays, and -1 leads to a new step inserted there.
  if (index > 0) workflow.moveStep(index, 0);
  if (index < 0) {
    const block = getBlockById('import-data');
    workflow.addStep({ id: crypto.randomUUID(), block, parameterValues: buildDefaultParams(block) }, 0);
  }
  workflow.changeStepParameter(0, 'dataSourcePath', path);
  return answerWithWorkflow('Configured data source', workflow);
}

export function setOutputNaming(input: AssistantToolInput, workflow: WorkflowStoreApi): AssistantToolResult {
  const label = 'Set output naming';
  const template = textInput(input, 'namingTemplate');
  if (!template) return failed(label, 'namingTemplate is required.');
  const index = importDataIndex(workflow);
  if (index < 0) return failed(label, 'No Import data step exists. Call configure_data_source first.');
  workflow.changeStepParameter(index, 'namingTemplate', template);
  return answerWithWorkflow(`Set naming: ${template}`, workflow);
}

/**
 * Gives -1 when there is none; steps without a block are passed over.
 */
function importDataIndex({ builder }: WorkflowStoreApi): number {
  return builder.steps().findIndex(({ block }) => block?.method === 'import-data');
}
