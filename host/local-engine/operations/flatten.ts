/*
 * Flattens the annotations on all pages of a single input and writes the result. Completion is
 * reported after withDocument has returned, so an error while opening, flattening or saving leaves
 * no report of success.
 */
import { allPages, readInputBytes, withDocument, writeDocument } from './documents';
import { requireSingleInput } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath } from './outputs';
import { reportDone } from './progress-reporter';

export const executeFlatten: Executor<'flatten'> = ({ sdk }, request, onProgress) => {
  const input = requireSingleInput(request);
  const outputPath = resolveOutputPath(request, input);
  const output = withDocument(sdk.openDocument(readInputBytes(input)), (document) => {
    document.flattenPageAnnotations(allPages(document));
    return writeDocument(document, outputPath);
  });
  reportDone(request.requestId, onProgress);
  return [output];
};
