/*
 * Switches the two review pauses of a step to the wanted state and answers with the workflow and a
 * note for each setting named in the input. All refusals come before the first toggle, so a call
 * with one valid and one refused setting leaves both alone.
 */
import { findKnownStep } from './find-step';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { failed } from './tool-result';
import { answerWithWorkflow } from './workflow-snapshot';
import type { WorkflowStoreApi } from './workflow-store-api';

export const SETTING_NOT_AVAILABLE = 'That setting is not available in this version of the app.';

const LABEL = 'Pause for review';

/** Sets the values in the input and leaves the others. A refused call changes nothing. */
export function setPauseForReview(
  input: AssistantToolInput,
  workflow: WorkflowStoreApi,
  mergeOrderReviewEnabled: boolean,
): AssistantToolResult {
  const found = findKnownStep(workflow, input);
  if ('error' in found) return failed(LABEL, found.error);
  const { index, step } = found;
  // Presence alone counts, so even `reviewMergeOrder: false` is refused where the setting isn't
  // offered.
  const setsMergeOrder = 'reviewMergeOrder' in input;
  if (setsMergeOrder && !mergeOrderReviewEnabled) return failed('Not available', SETTING_NOT_AVAILABLE);
  if (setsMergeOrder && step.block.id !== 'merge-pdfs') {
    return failed(LABEL, 'reviewMergeOrder is only available on merge steps.');
  }

  const notes: string[] = [];
  if ('pause' in input) {
    const wanted = input['pause'] === true;
    // The store can only toggle, so it is called just when the value differs. A missing value
    // counts as off. The note is written either way.
    if (wanted !== (step.pauseForReview ?? false)) workflow.togglePauseForReview(index);
    notes.push(`${wanted ? 'Enabled' : 'Disabled'} output review pause`);
  }
  if (setsMergeOrder) {
    const wanted = input['reviewMergeOrder'] === true;
    if (wanted !== (step.reviewMergeOrder ?? false)) workflow.toggleReviewMergeOrder(index);
    notes.push(`${wanted ? 'Enabled' : 'Disabled'} merge order review`);
  }
  return answerWithWorkflow(`${notes.join('; ') || 'No changes'}: ${step.block.name}`, workflow);
}
