/*
 * Removes the requested pages from a single input and writes what remains to the resolved output
 * path. Input count and output path are settled before the document opens. All later steps run
 * inside withDocument, so a rejected page list still closes it.
 */
import { readInputBytes, toSdkPages, withDocument, writeDocument } from './documents';
import { requireSingleInput, unsupported } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath } from './outputs';
import { ProgressReporter } from './progress-reporter';

export const executeDelete: Executor<'delete'> = ({ sdk }, request, onProgress) => {
  const input = requireSingleInput(request);
  const outputPath = resolveOutputPath(request, input);
  const output = withDocument(sdk.openDocument(readInputBytes(input)), (document) => {
    const pageCount = document.getPageCount();
    // The set drops repeats: indices [0, 0, 2] become pages 1 and 3, so the check below counts
    // distinct pages.
    const pages = new Set(toSdkPages(request.params.pageIndices, pageCount, 'delete'));
    if (pages.size >= pageCount) {
      throw unsupported('delete would remove every page; at least one page must remain', {
        sentence: 'At least one page has to remain.',
      });
    }
    const progress = new ProgressReporter(request.requestId, pages.size, onProgress);
    // Deletes the last page first, since a deletion changes the numbers of all pages behind it.
    [...pages]
      .sort((a, b) => b - a)
      .forEach((page, done) => {
        document.deletePage(page);
        progress.report(done + 1);
      });
    return writeDocument(document, outputPath);
  });
  return [output];
};
