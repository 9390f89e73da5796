import { join, parse } from 'node:path';
import { readInputBytes, saveDocument, toSdkPages, withDocument } from './documents';
import { requireSingleInput, unsupported } from './executor';
import type { Executor } from './executor';
import { writeOutputAtomic } from './outputs';
import { ProgressReporter } from './progress-reporter';

export const executeSplit: Executor<'split'> = ({ sdk }, request, onProgress) => {
  const input = requireSingleInput(request);
  const groups: unknown = request.params.groups;
  if (!Array.isArray(groups) || groups.length === 0) {
    throw unsupported('split requires a non-empty array of page-index groups');
  }
  const bytes = readInputBytes(input);
  const pageCount = withDocument(sdk.openDocument(bytes), (document) => document.getPageCount());
  // All of them are checked before the first part is written.
  const parts = groups.map(
    (group: unknown, index) => new Set(toSdkPages(group, pageCount, `split group ${index + 1}`)),
  );
  const progress = new ProgressReporter(request.requestId, parts.length, onProgress);
  return parts.map((keptPages, index) => {
    const saved = withDocument(sdk.openDocument(bytes), (document) => {
      for (let page = pageCount; page >= 1; page--) if (!keptPages.has(page)) document.deletePage(page);
      return saveDocument(document);
    });
    const output = writeOutputAtomic(join(request.outputDir, `${parse(input).name}_part${index + 1}.pdf`), saved);
    progress.report(index + 1);
    return output;
  });
};
