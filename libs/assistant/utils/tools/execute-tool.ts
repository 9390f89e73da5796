/*
 * Checks the build flags and then hands the call to the function for its name, which works on the
 * given workflow and answers in the same turn. The flags are parameters with the build's values as
 * defaults, so a caller can set them for a single call. Tools that have to be awaited are not
 * known here and end as unknown names, as does any misspelt one. A thrown error becomes a failed
 * result with the tool's name as its label.
 */
import {
  cleanErrorText,
  DATA_STEPS_ENABLED,
  MERGE_ORDER_REVIEW_ENABLED,
  PAUSE_FOR_REVIEW_ENABLED,
} from '@orvend/core-utils';
import { configureDataSource, setOutputNaming } from './data-tools';
import {
  addStep,
  moveStep,
  removeStep,
  setWorkflowMeta,
  startNewWorkflow,
  updateStepParameters,
} from './editing-tools';
import { explainWorkflow } from './explain-workflow';
import { SETTING_NOT_AVAILABLE, setPauseForReview } from './review-tool';
import { DATA_TOOLS, REVIEW_TOOL } from './tool-names';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { failed } from './tool-result';
import { answerWithWorkflow } from './workflow-snapshot';
import type { WorkflowStoreApi } from './workflow-store-api';

/** Carries out a call at once. It never throws, and a call that fails has changed nothing. */
export function executeAssistantTool(
  name: string,
  input: AssistantToolInput,
  workflow: WorkflowStoreApi,
  dataStepsEnabled = DATA_STEPS_ENABLED,
  pauseForReviewEnabled = PAUSE_FOR_REVIEW_ENABLED,
  mergeOrderReviewEnabled = MERGE_ORDER_REVIEW_ENABLED,
): AssistantToolResult {
  // Nobody offers these tools, but a stored conversation may still lead to a call.
  if (!dataStepsEnabled && DATA_TOOLS.has(name)) {
    return failed('Not available', 'Import data is not available in this version of the app.');
  }
  if (!pauseForReviewEnabled && name === REVIEW_TOOL) return failed('Not available', SETTING_NOT_AVAILABLE);
  try {
    switch (name) {
      case 'start_new_workflow':
        return startNewWorkflow(input, workflow);
      case 'add_step':
        // The flag goes along because a data step could also be asked for by its block id, which
        // the check by tool name above doesn't see.
        return addStep(input, workflow, dataStepsEnabled);
      case 'update_step_parameters':
        return updateStepParameters(input, workflow);
      case 'remove_step':
        return removeStep(input, workflow);
      case 'move_step':
        return moveStep(input, workflow);
      case 'set_pause_for_review':
        // Only the `reviewMergeOrder` part of the input depends on this flag, so the tool decides
        // about it, not the check above.
        return setPauseForReview(input, workflow, mergeOrderReviewEnabled);
      case 'set_workflow_meta':
        return setWorkflowMeta(input, workflow);
      case 'get_workflow_state':
        // Changes nothing: it gives the same kind of answer as a change does, but with the current
        // steps.
        return answerWithWorkflow('Read workflow', workflow);
      case 'configure_data_source':
        return configureDataSource(input, workflow);
      case 'set_output_naming':
        return setOutputNaming(input, workflow);
      case 'explain_workflow':
        return explainWorkflow(workflow);
      default:
        return failed('Unknown tool', `Unknown tool: ${name}`);
    }
  } catch (error) {
    return failed(name, cleanErrorText(error));
  }
}
