/*
 * Takes an opened run from its first event to its last. It imports the data if a step asks for
 * that, tries out the results folder, and picks the path that the documents follow: merged,
 * separate, or blocked when that trial failed. A stop travels as an error up to runWorkflow, which
 * turns it into a normal end marked as cancelled; other errors pass through to the caller.
 */
import type { WorkflowStep } from '@orvend/core-utils';
import { RunEventType, StepFailureKind } from '@orvend/core-utils';
import { getCloudOnlyReason } from '../local-engine/local-capability';
import { methodOf } from '../local-engine/step-method';
import type { RunnerTransport } from './contract';
import { NO_FILES } from './completions';
import { importData } from './data-documents';
import { findImportDataStep } from './data-source';
import { StepFailureError } from './failures';
import { MergePath } from './merge-path';
import type { Run, RunStep } from './run';
import type { RunPath } from './run-path';
import { BlockedPath, SeparatePath } from './run-path';

/** Fails before the run begins if a step needs the cloud, since the run could only stop half-way. */
export function assertRunsLocally(steps: readonly WorkflowStep[], engine: RunnerTransport['localExec']): void {
  if (!engine) {
    throw new StepFailureError(
      StepFailureKind.LOCAL_UNAVAILABLE,
      'Local-only mode is enabled but the local engine is not available.',
    );
  }
  const refused = steps
    .filter((step) => methodOf(step) !== 'import-data')
    .flatMap((step) => {
      const reason = getCloudOnlyReason(step);
      return reason ? `${step.block.name} (${reason})` : [];
    });
  // All refused steps are gathered first, so that one error names them together.
  if (refused.length === 0) return;
  throw new StepFailureError(
    StepFailureKind.LOCAL_UNSUPPORTED,
    'This workflow cannot run in local-only mode — the following steps require the cloud: ' + refused.join('; '),
  );
}

/** From the first event to the last. A run that was stopped ends like any other. */
export async function runWorkflow(run: Run): Promise<void> {
  let path: RunPath | undefined;
  let cancelled = false;
  try {
    path = await choosePath(run);
    // A stopped path has two seconds to finish by itself before it is left behind.
    await run.stop.unwinding(path.follow());
  } catch (error) {
    if (!run.stop.explains(error)) throw error;
    cancelled = true;
  }
  // Without a path, the run was stopped while it was still being chosen, and no document had
  // begun.
  const { succeeded, failed, excluded, skipped } = path?.complete(cancelled) ?? NO_FILES;
  run.emit({
    type: RunEventType.RUN_COMPLETED,
    succeededFiles: succeeded,
    failedFiles: failed,
    cancelled,
    excludedFiles: excluded,
    skippedFiles: skipped,
  });
  // Set only after the last event, for whatever still arrives from calls that were left behind.
  run.stop.isOver = true;
}

async function choosePath(run: Run): Promise<RunPath> {
  const { steps, sourceFiles } = run.request;
  const dataStep = findImportDataStep(steps);
  const plan = planSteps(steps, dataStep?.index);
  // Comes before the started event, so an import that fails ends the stream without one. It is
  // never the final step, since it makes no document.
  const data = dataStep && (await importData(run, { ...dataStep.step, index: dataStep.index, isFinal: false }));
  run.emit({ type: RunEventType.RUN_STARTED, fileCount: sourceFiles.length, stepCount: steps.length });

  const [first] = plan;
  try {
    await run.stop.during(() => run.results.tryOut());
  } catch (error) {
    // A stop during the trial says nothing about the folder, so it mustn't become a blocked path.
    if (run.stop.explains(error)) throw error;
    if (first) return new BlockedPath(run, first, error);
  }
  const merge = plan.find((step) => methodOf(step) === 'merge');
  return merge ? new MergePath(run, plan, merge, data) : new SeparatePath(run, plan, data);
}

/** The steps that work on documents, each with its index in the whole workflow. */
function planSteps(steps: readonly WorkflowStep[], dataIndex: number | undefined): RunStep[] {
  // With the import at index 0 of three steps, the indices are 1 and 2, and step 2 is final. An
  // import in last place leaves the step before it as final.
  const indices = steps.map((_, index) => index).filter((index) => index !== dataIndex);
  return steps.flatMap((step, index) =>
    index === dataIndex ? [] : { ...step, index, isFinal: index === indices.at(-1) },
  );
}
