import type { PdfProblem } from '@orvend/bridge-contract';
import { extensionOf, FALLBACK_REASON } from '@orvend/core-utils';
import type { Run } from '../run';
import { apiFailureMessage, COMBINED_FILE_SIZE_TOO_LARGE_ERROR_TYPE, problemSentence } from './api-error-text';
import type { FailedAnswer } from './cloud-failure';
import { cloudFailure, statusOf } from './cloud-failure';
import { documentProblem } from './document-problem';
import { readProblem } from './problem-body';
import { StepFailureError } from './step-failure';

/** What the service was asked to work on. */
export interface RefusedWork {
  readonly paths: readonly string[];
  /** For the step that unlocks documents; it may be empty. */
  readonly password: string | undefined;
}

/** By these the service refuses what it was sent. All others speak of the person, or of the service itself. */
const ABOUT_DOCUMENT: readonly number[] = [400, 415, 422];

/**
 * What to raise for a cloud call without a result. The service refuses a protected and a damaged document alike, so
 * whether it opens is found out on this computer; for anything else the service's own sentence says most.
 */
export async function refusalOf(run: Run, work: RefusedWork, answer: FailedAnswer): Promise<StepFailureError> {
  const failure = cloudFailure(answer, apiFailureMessage('API call failed', answer));
  if (readProblem(answer.body)?.type === COMBINED_FILE_SIZE_TOO_LARGE_ERROR_TYPE) {
    // Its status says that a file is too large, and each of them may be small.
    return new StepFailureError(failure.kind, failure.message, undefined, problemSentence(answer.body));
  }
  if (failure.reason !== FALLBACK_REASON || !ABOUT_DOCUMENT.includes(statusOf(answer))) return failure;
  const { kind, message } = failure;
  const problem = await findProblem(run, work);
  return problem
    ? new StepFailureError(kind, message, problem)
    : new StepFailureError(kind, message, undefined, problemSentence(answer.body));
}

async function findProblem(run: Run, { paths, password }: RefusedWork): Promise<PdfProblem | null> {
  for (const path of paths.filter((one) => extensionOf(one) === '.pdf')) {
    const problem = await documentProblem(run, path, password);
    if (problem) return problem;
  }
  return null;
}
