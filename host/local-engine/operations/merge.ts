import { readInputBytes, saveDocument, withDocument } from './documents';
import { unsupported } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath, writeOutputAtomic } from './outputs';
import { ProgressReporter } from './progress-reporter';

const EVERYTHING = {
  addRotation: true,
  copyLinks: true,
  copyAnnotations: true,
  copyWidgets: true,
  joinDuplicateWidgets: true,
};

/** In the order of the inputs. */
export const executeMerge: Executor<'merge'> = ({ sdk }, request, onProgress) => {
  const [first, ...others] = request.inputPaths;
  if (first === undefined || others.length === 0) throw unsupported('merge requires at least two input files');
  const outputPath = resolveOutputPath(request, 'merged.pdf');
  const progress = new ProgressReporter(request.requestId, request.inputPaths.length, onProgress);
  const saved = withDocument(sdk.openDocument(readInputBytes(first)), (target) => {
    progress.report(1);
    others.forEach((path, index) => {
      withDocument(sdk.openDocument(readInputBytes(path)), (source) => target.insertEntirePdf(source, EVERYTHING));
      progress.report(index + 2);
    });
    return saveDocument(target);
  });
  return [writeOutputAtomic(outputPath, saved)];
};
