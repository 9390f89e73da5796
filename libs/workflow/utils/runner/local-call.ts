import type { ParameterValues, RunReasonId } from '@orvend/core-utils';
import { cleanErrorText, RunEventType, StepFailureKind, UNSEEN_REASONS } from '@orvend/core-utils';
import { canRunLocally, hasNoCloudFallback } from '../local-engine/local-capability';
import { classifyLocalFailure, describeLocalError } from '../local-engine/local-failure';
import { buildLocalOpRequest, withStamps } from '../local-engine/local-request';
import { methodOf } from '../local-engine/step-method';
import {
  CANCELLED_MESSAGE,
  classifyStepFailure,
  classifyStepReason,
  declaredReasonOf,
  isNotProtected,
  localSentenceOf,
  StepFailureError,
} from './failures';
import type { InputFile } from './file-access';
import { getFileName, joinPath } from './paths';
import type { Run, RunStep } from './run';

export interface LocalCall {
  /** For a watermark: the step's values, once for each place that it gets. */
  readonly places?: readonly ParameterValues[] | undefined;
  /** Everything that the operation reads, in the order that it needs. */
  readonly inputs: readonly InputFile[];
  readonly onProgress: (progress: number) => void;
}

/** Files that the run owns, in a folder that holds nothing else. */
export interface WorkFiles {
  readonly folder: string;
  readonly paths: readonly string[];
}

/** Does a step on this computer, as far as the run's mode and the step allow it, and otherwise in the cloud. */
export async function localFirst<CloudWork>(
  run: Run,
  step: RunStep,
  call: LocalCall,
  inCloud: () => Promise<CloudWork>,
): Promise<{ readonly work: WorkFiles | CloudWork; readonly executedLocally: boolean }> {
  const local = await tryLocally(run, step, call);
  if ('paths' in local) return { work: local, executedLocally: true };
  return { work: await withReason(local.reason, inCloud), executedLocally: false };
}

/** When the cloud is to take over: why the engine failed, if it named a reason. */
interface LocalRefusal {
  readonly reason?: RunReasonId | undefined;
}

async function tryLocally(run: Run, step: RunStep, call: LocalCall): Promise<WorkFiles | LocalRefusal> {
  const engine = run.host.localExec;
  if (!engine || run.mode === 'cloud') return {};
  const values = step.parameterValues;
  const sizes = call.inputs.map(({ size }) => size);
  const capability = canRunLocally(step, values, sizes);
  if (!capability.local) {
    if (run.mode === 'hybrid') return {};
    const isLocked = methodOf(step) === 'unprotect' && !values['password'];
    throw new StepFailureError(
      StepFailureKind.LOCAL_UNSUPPORTED,
      capability.reason,
      isLocked ? 'password-needed' : undefined,
    );
  }

  let folder: string | undefined;
  try {
    folder = await run.work.forEngine(engine);
    const id = run.newRequestId('local');
    const paths = call.inputs.map(({ path }) => path);
    // The request takes a second file from the step's values.
    const documents = step.block.requiresSecondFile ? paths.slice(0, 1) : paths;
    const { places = [values] } = call;
    const request = withStamps(buildLocalOpRequest(step, places[0] ?? {}, documents, folder, id), places);
    const { outputs } = await run.stop.during(() => engine.call(request, call.onProgress));
    // Of a merge, the cloud makes something all the same.
    if (outputs.length === 0 && methodOf(step) === 'merge') {
      throw new StepFailureError(StepFailureKind.LOCAL_NO_OUTPUT, 'Local merge produced no output file.');
    }
    return { folder, paths: outputs.map(({ path }) => path) };
  } catch (error) {
    const [document] = call.inputs;
    if (folder !== undefined && document && isNotProtected(error)) return copyInto(run, folder, document);
    // After a stop, the operation may still write into this folder, which the run's end then removes.
    if (!run.stop.isStopped()) run.work.remove(folder);
    return handleLocalStepFailure(run, step, error);
  }
}

/** Documents without a password may be among those to unprotect; they go on as they are. */
async function copyInto(run: Run, folder: string, { path }: InputFile): Promise<WorkFiles> {
  const copy = joinPath(folder, getFileName(path));
  await run.files.copy(path, copy);
  return { folder, paths: [copy] };
}

/** Returns when the cloud is to take over. */
function handleLocalStepFailure(run: Run, step: RunStep, error: unknown): LocalRefusal {
  const cause = classifyStepReason(error);
  // What the cloud would make needs the same room, and the whole document.
  const mode = cause === 'no-room-to-work' || cause === 'file-in-use' ? 'local' : run.mode;
  const { action, message } = classifyLocalFailure(error, mode, !hasNoCloudFallback(step, step.parameterValues));
  if (action === 'cancel' || run.stop.explains(error)) throw new Error(CANCELLED_MESSAGE);
  if (action === 'fail') {
    const sentence = localSentenceOf(error);
    throw new StepFailureError(classifyStepFailure(error), message, sentence ? undefined : cause, sentence);
  }

  const localErrorCode = describeLocalError(error).code;
  run.request.onLocalFallback?.({ stepIndex: step.index, blockId: step.block.id, localErrorCode });
  logFallback(run, step, localErrorCode, message);
  return { reason: declaredReasonOf(error) };
}

/** A thousand files that fail alike are worth one line. */
function logFallback(run: Run, step: RunStep, code: string, cause: string): void {
  const key = `${step.id}|${code}`;
  if (run.loggedFallbacks.has(key)) return;
  run.loggedFallbacks.add(key);
  const message = `Local execution of "${step.block.name}" failed (${cause}); retrying via the cloud.`;
  run.emit({ type: RunEventType.RUN_LOG, message });
}

/** The cloud refuses a protected and a damaged document alike; the engine, which failed before it, told them apart. */
async function withReason<T>(reason: RunReasonId | undefined, inCloud: () => Promise<T>): Promise<T> {
  try {
    return await inCloud();
  } catch (error) {
    // What has no kind happened to the cloud's result, so the cloud did what the engine couldn't.
    if (!reason || classifyStepFailure(error) === StepFailureKind.UNKNOWN) throw error;
    // It may be able to mend what the engine can't read, so another try is worth it.
    if (reason === 'damaged-file' && UNSEEN_REASONS.includes(classifyStepReason(error))) throw error;
    throw new StepFailureError(classifyStepFailure(error), cleanErrorText(error), reason);
  }
}
