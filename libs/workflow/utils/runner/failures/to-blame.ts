import type { RunReasonId } from '@orvend/core-utils';
import { describeRunReason, MAX_UPLOAD_BYTES } from '@orvend/core-utils';
import { LOCAL_MAX_FILE_BYTES } from '../../local-engine/local-capability';
import type { FileTracker } from '../file-tracker';
import { joinPath } from '../paths';
import type { Run } from '../run';
import { documentProblem } from './document-problem';
import { classifyStepFailure, classifyStepReason, isStepFailureError, StepFailureError } from './step-failure';

type FindProblem = (run: Run, file: FileTracker) => Promise<RunReasonId | null>;

const isLargerThan =
  (limit: number, reason: RunReasonId): FindProblem =>
  async ({ files }, { currentPath }) =>
    (await files.sizeOf(currentPath)) > limit ? reason : null;

const findInside: FindProblem = (run, { currentPath }) => documentProblem(run, currentPath);

/** Only a try to read a document tells why it can't be read. */
const tryToRead: FindProblem = async (run, { currentPath, index }) => {
  const folder = run.work.pathOf(`read${index}`);
  try {
    await run.files.copy(currentPath, joinPath(folder, 'copy'));
    return null;
  } catch (error) {
    const reason = classifyStepReason(error);
    return FINDINGS[reason] === tryToRead ? reason : null;
  } finally {
    run.work.remove(folder);
  }
};

/** What lies in single documents, whatever was to be made of them together, and how it is found there. */
const FINDINGS: { readonly [Reason in RunReasonId]?: FindProblem } = {
  'password-protected': findInside,
  'damaged-file': findInside,
  'file-in-use': findInside,
  'form-without-pages': findInside,
  'file-too-large': isLargerThan(MAX_UPLOAD_BYTES, 'file-too-large'),
  'file-missing': tryToRead,
  'file-unreadable': tryToRead,
  'linked-elsewhere': tryToRead,
  // The engine refuses a merge for nothing else that is about a single document.
  'step-refused': isLargerThan(LOCAL_MAX_FILE_BYTES, 'step-refused'),
};

/** The documents for which a step on all of them failed, with a failure for each; none when it wasn't for them. */
export async function toBlameAmong(run: Run, files: readonly FileTracker[], error: unknown) {
  const find = FINDINGS[classifyStepReason(error)];
  if (!find) return [];
  const found = [];
  for (const file of files) {
    const problem = await find(run, file);
    if (!problem) continue;
    const sentence = isStepFailureError(error) ? error.serviceSentence : undefined;
    // The error's message is about the first of them only.
    const message = sentence ?? describeRunReason(problem, {}).title;
    found.push({ file, failure: new StepFailureError(classifyStepFailure(error), message, problem, sentence) });
  }
  return found;
}
