import type { RunReasonId } from '@orvend/core-utils';
import { StepFailureKind } from '@orvend/core-utils';
import { classifyStepReason, StepFailureError } from './failures';
import { getFileName } from './paths';
import type { Run } from './run';

const ABOUT_A_FILE: readonly RunReasonId[] = [
  'file-missing',
  'file-unreadable',
  'linked-elsewhere',
  'documents-folder-missing',
];

/** Does work that also reads the step's own file, such as a watermark's picture; "" for none. Only one can be at fault. */
export async function withSecondFile<T>({ host, stop }: Run, path: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } catch (error) {
    if (!path || !ABOUT_A_FILE.includes(classifyStepReason(error))) throw error;
    const isReadable = await stop
      .during(() => host.fileRead(path))
      .then(
        () => true,
        () => false,
      );
    if (isReadable) throw error;
    const message = `“${getFileName(path)}” is gone or can't be read.`;
    throw new StepFailureError(StepFailureKind.CONFIG_INVALID, message, 'picture-unreadable');
  }
}
