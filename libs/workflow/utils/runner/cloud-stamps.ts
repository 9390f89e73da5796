import type { ParameterValues } from '@orvend/core-utils';
import { StepFailureKind } from '@orvend/core-utils';
import { sendStep } from './cloud-call';
import { downloadDocuments } from './cloud-documents';
import { StepFailureError } from './failures';
import type { InputFile } from './file-access';
import type { FileTracker } from './file-tracker';
import type { WorkFiles } from './local-call';
import { joinPath } from './paths';
import { buildParamsJson } from './request';
import type { Run, RunStep } from './run';
import { progressOf } from './run';

/** Each place sends the whole document once more; a mix of formats and scans stays far below. */
const MOST_PLACES = 25;

const TOO_MANY = 'The pages of this document have too many different sizes to be stamped in the cloud.';
const WAY_OUT = ' Switch to Hybrid, and this computer does it.';

/** The service takes one box at a time, so a document whose pages need several goes there once for each. */
export async function stampInCloud(
  run: Run,
  step: RunStep,
  file: FileTracker,
  [document, ...images]: readonly InputFile[],
  places: readonly ParameterValues[],
): Promise<WorkFiles> {
  if (places.length > MOST_PLACES) {
    // In Hybrid, this computer has tried already.
    const sentence = run.mode === 'cloud' ? TOO_MANY + WAY_OUT : TOO_MANY;
    throw new StepFailureError(StepFailureKind.INPUT_UNUSABLE, sentence);
  }
  const folder = run.work.for(file.index, step.index);
  const report = progressOf(run, step, file.index);
  let paths: readonly string[] = [];
  let stamped = document;
  let former: string | undefined;
  for (const [i, parameterValues] of places.entries()) {
    const payload = await sendStep(run, step, {
      inputs: [...(stamped ? [stamped] : []), ...images],
      params: buildParamsJson({ ...step, parameterValues }, []).json,
      onProgress: (progress) => report((i + progress) / places.length),
    });
    // A folder for each, since a download may not replace what the run has measured already.
    const target = i === places.length - 1 ? folder : joinPath(folder, `stamp${i + 1}`);
    ({ paths } = await downloadDocuments(run, step, file, payload, target));
    run.work.remove(former);
    former = target;
    const [path] = paths;
    if (path !== undefined && document) stamped = await run.files.asInput(path, document.name);
  }
  return { folder, paths };
}
