/*
 * Reads the steps, name and description through the builder and turns them into an answer with
 * numbered steps, readable names and the validation issues. Each step is described on its own,
 * with passwords taken out before the values are joined into one text. Unlike the state that
 * `get_workflow_state` returns, the issues here are not limited to errors.
 */
import { PAUSE_FOR_REVIEW_ENABLED } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { stepName, validateWorkflow } from '@orvend/workflow-utils';
import type { AssistantToolResult } from './tool-result';
import { succeeded } from './tool-result';
import { valuesWithoutPasswords } from './workflow-snapshot';
import type { WorkflowStoreApi } from './workflow-store-api';

/** The workflow in a form that can be told to a person; nothing changes on the canvas. */
export function explainWorkflow({ builder }: WorkflowStoreApi): AssistantToolResult {
  const steps = builder.steps();
  const workflow = { name: builder.name(), description: builder.description() };
  return succeeded(
    'Explained workflow',
    steps.length === 0
      ? { ...workflow, summary: 'This workflow has no steps yet.', steps: [] }
      : {
          ...workflow,
          stepCount: steps.length,
          steps: steps.map(explainStep),
          validationIssues: validateWorkflow(steps).map(({ level, message }) => ({ level, message })),
        },
  );
}

/** Of a step of a later version only the name is known. */
function explainStep(step: OpenedStep, index: number): object {
  const { block, pauseForReview = false } = step;
  // An empty value says nothing to a reader and is dropped. If no value is left, the text becomes
  // 'defaults'.
  const values = valuesWithoutPasswords(step).filter(([, value]) => value !== '');
  // Positions count from 1, whereas the tools take indices from 0.
  return {
    position: index + 1,
    name: stepName(step),
    ...(block && {
      category: block.category,
      input: block.inputTypes,
      output: block.outputLabel,
      parameters: values.map(([name, value]) => `${name}=${value}`).join(', ') || 'defaults',
      ...(PAUSE_FOR_REVIEW_ENABLED && { pauseForReview }),
    }),
  };
}
