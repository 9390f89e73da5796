import { allPages, readInputBytes, saveDocument, withDocument } from './documents';
import { requireSingleInput } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath, writeOutputAtomic } from './outputs';
import { reportDone } from './progress-reporter';

export const executeFlatten: Executor<'flatten'> = ({ sdk }, request, onProgress) => {
  const input = requireSingleInput(request);
  const outputPath = resolveOutputPath(request, input);
  const saved = withDocument(sdk.openDocument(readInputBytes(input)), (document) => {
    document.flattenPageAnnotations(allPages(document));
    return saveDocument(document);
  });
  const output = writeOutputAtomic(outputPath, saved);
  reportDone(request.requestId, onProgress);
  return [output];
};
