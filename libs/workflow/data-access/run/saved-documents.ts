import type { RunEvent, StepCompletedEvent, StepFailedEvent } from '@orvend/core-utils';
import { isInformationalReason, pausesForReview, RunEventType, StepOutputType } from '@orvend/core-utils';
import type { WorkflowRunSnapshot } from './live-run';

/**
 * Whether an event means that all results of a source document are in the results folder. Documents that are merged, or
 * filled from data rows, are through only when the whole run is.
 */
export function savesDocument(
  event: RunEvent,
  { steps, sourceFiles }: WorkflowRunSnapshot,
): event is StepCompletedEvent | StepFailedEvent {
  const isDone =
    event.type === RunEventType.STEP_COMPLETED ||
    // Saved as it was.
    (event.type === RunEventType.STEP_FAILED && isInformationalReason(event.reasonId));
  if (!isDone || event.fileIndex >= sourceFiles.length) return false;
  const last = steps.findLastIndex(({ block }) => block.method !== 'import-data');
  const step = steps[last];
  return (
    event.stepIndex === last &&
    step !== undefined &&
    step.block.outputType !== StepOutputType.BOUNDING_BOXES &&
    !pausesForReview(step)
  );
}
