import { readInputBytes, withDocument, writeDocument } from './documents';
import { unsupported } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath } from './outputs';
import { ProgressReporter } from './progress-reporter';

const EVERYTHING = {
  addRotation: true,
  copyLinks: true,
  copyAnnotations: true,
  copyWidgets: true,
  joinDuplicateWidgets: true,
};

/** Joins the inputs in their order. A single input is accepted, since a folder may hold just one document. */
export const executeMerge: Executor<'merge'> = ({ sdk }, request, onProgress) => {
  const [first, ...others] = request.inputPaths;
  if (first === undefined) throw unsupported('merge requires at least one input file');
  const outputPath = resolveOutputPath(request, 'merged.pdf');
  const progress = new ProgressReporter(request.requestId, request.inputPaths.length, onProgress);
  const output = withDocument(sdk.openDocument(readInputBytes(first)), (target) => {
    progress.report(1);
    others.forEach((path, index) => {
      withDocument(sdk.openDocument(readInputBytes(path)), (source) => target.insertEntirePdf(source, EVERYTHING));
      progress.report(index + 2);
    });
    return writeDocument(target, outputPath);
  });
  return [output];
};
