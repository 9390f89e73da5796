import type { RunReasonId } from '@orvend/core-utils';
import { describeRunReason } from '@orvend/core-utils';
import type { FileTracker } from '../file-tracker';
import type { Run } from '../run';
import { documentProblem } from './document-problem';
import { classifyStepFailure, classifyStepReason, StepFailureError } from './step-failure';

/** These are found in single documents, whatever was to be made of them together. */
const ABOUT_ONE: readonly RunReasonId[] = ['password-protected', 'damaged-file', 'form-without-pages'];

/** The documents for which a step on all of them failed, with a failure for each; none when it wasn't for them. */
export async function unopenableAmong(run: Run, files: readonly FileTracker[], error: unknown) {
  if (!ABOUT_ONE.includes(classifyStepReason(error))) return [];
  const found = [];
  for (const file of files) {
    const problem = await documentProblem(run, file.currentPath);
    if (!problem) continue;
    // The error itself is about the first of them only.
    const { title } = describeRunReason(problem, {});
    found.push({ file, failure: new StepFailureError(classifyStepFailure(error), title, problem) });
  }
  return found;
}
