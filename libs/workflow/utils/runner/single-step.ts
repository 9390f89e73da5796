/*
 * Takes one document through one step and tells the batch how it ended. A format that doesn't fit
 * is declined before any work; otherwise attempt wraps processFile and turns its errors into a
 * failed step. There the row's values are filled in, the parameters and inputs are prepared, and
 * localFirst gets the work together with a callback for the cloud. What comes back either goes to
 * keepDocuments or is null, because the tracker has been brought up to date on the way.
 */
import {
  extensionOf,
  reasonForSkip,
  RunEventType,
  StepConsumesType,
  StepFailureKind,
  StepOutputType,
} from '@orvend/core-utils';
import { methodOf, watermarkImagePath } from '../local-engine/step-method';
import type { FormatRejection } from '../validation/format-compatibility';
import { formatRejection } from '../validation/format-compatibility';
import { sendStep } from './cloud-call';
import { countAsked, downloadDocuments, refuseSeveral } from './cloud-documents';
import { stampInCloud } from './cloud-stamps';
import { StepFailureError } from './failures';
import type { InputFile } from './file-access';
import type { FileTracker } from './file-tracker';
import { readFoundBoxes } from './found-boxes';
import type { WorkFiles } from './local-call';
import { localFirst } from './local-call';
import { reportMissingTerms } from './missing-terms';
import { valuesForPages } from './pages';
import type { EncodedParams } from './request';
import { buildParamsJson, resolveStepValues } from './request';
import type { Run, RunStep } from './run';
import { eventFields, progressOf } from './run';
import { withSecondFile } from './second-file';
import type { StepReport } from './step-attempt';
import { attempt } from './step-attempt';
import { keepDocuments, keepUnchanged, saveData } from './step-results';

/** One step on one document, which ends in exactly one of the three ways unless the run is stopped. */
export async function runSingleStep(
  run: Run,
  step: RunStep,
  file: FileTracker,
): Promise<'succeeded' | 'failed' | 'skipped'> {
  run.emit({ type: RunEventType.STEP_STARTED, ...eventFields(step, file.index) });
  // Cleared before anything can go wrong, so that a review after a skipped or failed step doesn't
  // offer the files of an earlier one.
  file.lastProduced = [];
  const rejection = formatRejection(step.block, step.parameterValues, extensionOf(file.currentPath));
  if (rejection) {
    declineFile(run, step, file, rejection);
    return 'skipped';
  }
  // A redaction that finds nothing also counts as 'failed' here, although attempt leaves such a
  // document's state alone, and a live one goes on to the next step.
  return (await attempt(run, step, file, () => processFile(run, step, file))) ? 'succeeded' : 'failed';
}

export function declineFile(run: Run, step: RunStep, file: FileTracker, { kind, message }: FormatRejection): void {
  run.emit({
    type: RunEventType.STEP_SKIPPED,
    ...eventFields(step, file.index),
    reason: message,
    reasonKind: kind,
    reasonId: reasonForSkip(kind),
  });
  // The first reason stays when later steps skip the document too.
  file.skipReason ??= message;
  // A document that was never searched must not pass for one in which nothing was found.
  if (step.block.outputType === StepOutputType.BOUNDING_BOXES) file.search = 'outdated';
}

/** Everything below works with the values of the document's own data row. */
async function processFile(run: Run, unfilled: RunStep, file: FileTracker): Promise<StepReport> {
  // A copy, because the same step object serves the other documents, whose rows may hold other
  // values.
  const step = { ...unfilled, parameterValues: resolveStepValues(unfilled, file.variables) };
  // Has to come before the calls below: a service may quote a password in its error, and only
  // learned ones are taken out of the events.
  run.hidePasswords(step.parameterValues);
  const secondFile = step.block.requiresSecondFile ? watermarkImagePath(step.parameterValues) : '';
  return withSecondFile(run, secondFile, async () => {
    // Built even when the engine does the step, so that unreadable settings fail alike everywhere.
    const params = buildParamsJson(step, file.boxes);
    // The document comes first and the second file after it; the filter drops the "" that stands
    // for no second file. Page sizes are read only for a watermark, so places stays undefined for
    // other methods and decides which cloud function is used.
    const [inputs, pages] = await Promise.all([
      Promise.all([file.currentPath, secondFile].filter(Boolean).map((path) => run.files.asInput(path))),
      methodOf(step) === 'watermark' ? run.files.pageSizesOf(file.currentPath, 'shown') : undefined,
    ]);
    const places = pages && valuesForPages(step.parameterValues, pages);
    const call = { inputs, places, onProgress: progressOf(run, step, file.index) };
    const { work, executedLocally } = await localFirst(run, step, call, () =>
      places ? stampInCloud(run, step, file, inputs, places) : processInCloud(run, step, file, inputs, params),
    );
    // Null work skips keepDocuments and is reported as null bytes: the step has saved data or only
    // noted boxes.
    return { outputBytes: work && (await keepDocuments(run, step, file, work)), executedLocally };
  });
}

/** Answers null for a step that leaves the document as it is. */
async function processInCloud(
  run: Run,
  step: RunStep,
  file: FileTracker,
  inputs: readonly InputFile[],
  params: EncodedParams,
): Promise<WorkFiles | null> {
  const { outputType, consumesType } = step.block;
  if (consumesType === StepConsumesType.BOUNDING_BOXES && file.search === 'outdated') throw searchOutdated(step);
  // The parameters were built from these boxes already, so emptying the list doesn't affect this
  // call, but keeps a later step from using them again.
  if (params.consumedBoxes) file.boxes = [];
  if (methodOf(step) === 'redact' && !params.json) {
    // Before the throw, because attempt reads the state when it reports the failure: after a final
    // step's copy has been saved, the event carries isSaved. Before a further step nothing is
    // copied.
    await keepUnchanged(run, step, file);
    throw new StepFailureError(StepFailureKind.INPUT_UNUSABLE, NOTHING_TO_REDACT, 'nothing-to-redact');
  }

  // Afterwards, the document would have been paid for.
  if (!step.isFinal) refuseSeveral(step, await countAsked(run, step, file));
  const payload = await sendStep(run, step, {
    inputs,
    params: params.json,
    onProgress: progressOf(run, step, file.index),
  });
  // saveData ends the document's way, so no later step takes it up.
  if (outputType === StepOutputType.JSON) {
    await saveData(run, step, file, payload);
    return null;
  }
  // Covers box searches and also any type that gives boxes together with a document; the latter
  // goes on to the download below.
  if (outputType !== StepOutputType.FILE) {
    // Two Find steps in a row search for different things, and a Redact step behind them removes both.
    file.boxes = [...file.boxes, ...(await readFoundBoxes(run, step, file.currentPath, payload))];
    // Makes up for an earlier 'outdated', so that a following step that consumes boxes is let
    // through.
    file.search = 'valid';
    reportMissingTerms(run, step, file, payload);
  }
  // The search made no new document, so currentPath stays and the next step reads the same file.
  if (outputType === StepOutputType.BOUNDING_BOXES) return null;
  return downloadDocuments(run, step, file, payload);
}

const NOTHING_TO_REDACT =
  'Redact found nothing to remove — the upstream Extract step detected no matching content in this document. ' +
  'Check the types Find personal information looks for (or the Find words to redact search terms) ' +
  'and confirm the document actually contains that content.';

function searchOutdated({ block }: RunStep): StepFailureError {
  return new StepFailureError(
    StepFailureKind.CONFIG_INVALID,
    `"${block.name}" needs a search of the document as it is now. Move the Find step right before it.`,
  );
}
