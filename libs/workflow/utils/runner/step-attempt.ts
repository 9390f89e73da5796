import type { StepCompletedEvent } from '@orvend/core-utils';
import { cleanErrorText, RunEventType } from '@orvend/core-utils';
import { CANCELLED_MESSAGE, classifyStepFailure, classifyStepReason, isStepFailureError } from './failures';
import type { FileTracker } from './file-tracker';
import type { Run, RunStep } from './run';
import { eventFields } from './run';

export type StepReport = Pick<StepCompletedEvent, 'outputBytes' | 'executedLocally'>;

/**
 * Does a step's work on one document. True when it succeeded, false when the step has failed; only a stopped run ends
 * it with an error. Work without a report is part of a step that has reported already.
 */
export async function attempt(
  run: Run,
  step: RunStep,
  file: FileTracker,
  work: () => Promise<StepReport | undefined>,
): Promise<boolean> {
  const fields = eventFields(step, file.index);
  const isSaved = () => file.state === 'ended' && { isSaved: true };
  try {
    const report = await work();
    if (report) run.emit({ type: RunEventType.STEP_COMPLETED, ...fields, ...report, ...isSaved() });
    return true;
  } catch (error) {
    if (run.stop.explains(error)) throw new Error(CANCELLED_MESSAGE, { cause: error });
    const reasonId = classifyStepReason(error);
    const failureKind = classifyStepFailure(error);
    const sentence = cleanErrorText(error) || `${step.block.name} failed`;
    const serviceSentence = isStepFailureError(error) ? error.serviceSentence : undefined;
    run.emit({
      type: RunEventType.STEP_FAILED,
      ...fields,
      error: sentence,
      failureKind,
      reasonId,
      ...(serviceSentence && { serviceSentence }),
      ...isSaved(),
    });
    // As its reason says, such a document is saved unchanged.
    if (reasonId === 'nothing-to-redact') file.leftUnredacted = true;
    else file.state = 'failed';
    return false;
  }
}
