import type { PersistedStep, WorkflowDocument } from '@orvend/core-utils';
import { CURRENT_SCHEMA_VERSION, getBlockByMethod, isPasswordName, ParameterType } from '@orvend/core-utils';
import { MAX_NAME_LENGTH } from './read-workflow-file';

/**
 * The text of a workflow file. It is built member by member, so that whatever else a stored workflow carries (folders,
 * how it runs, what a later version adds) stays on this machine.
 */
export function serializeWorkflow(document: WorkflowDocument, now = new Date()): string {
  const { id, name, description, category, namingTemplate, steps, createdAt } = document;
  const file: WorkflowDocument = {
    id,
    // With a longer one, the file could never be imported.
    name: name.slice(0, MAX_NAME_LENGTH),
    description,
    ...(category !== undefined && { category }),
    ...(namingTemplate !== undefined && { namingTemplate }),
    steps: steps.map(toExportableStep),
    schemaVersion: CURRENT_SCHEMA_VERSION,
    createdAt,
    updatedAt: now.toISOString(),
  };
  return JSON.stringify(file, null, 2);
}

/** A stored step without its passwords and without the files that it names on this machine. */
export function toExportableStep(step: PersistedStep): PersistedStep {
  const { blockMethod, blockName, parameterValues } = step;
  const privateSettings = privateSettingsOf(step);
  return {
    blockMethod,
    blockName,
    parameterValues: Object.fromEntries(
      Object.entries(parameterValues).filter(([name]) => !isPasswordName(name) && !privateSettings.has(name)),
    ),
    ...(step.pauseForReview && { pauseForReview: true }),
    ...(step.reviewMergeOrder && { reviewMergeOrder: true }),
  };
}

function privateSettingsOf({ blockMethod, blockName }: PersistedStep): ReadonlySet<string> {
  // A step with an unknown name is found by its method, so that its passwords and files stay out as well.
  const block = getBlockByMethod(blockMethod, blockName) ?? getBlockByMethod(blockMethod);
  const hidden = block?.parameters.filter(
    ({ type }) => type === ParameterType.PASSWORD || type === ParameterType.FILE_PICKER,
  );
  return new Set(hidden?.map(({ name }) => name));
}
