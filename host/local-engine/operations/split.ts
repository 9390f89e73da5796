import { join, parse } from 'node:path';
import { readInputBytes, toSdkPages, withDocument, writeDocument } from './documents';
import { requireSingleInput, unsupported } from './executor';
import type { Executor } from './executor';
import { ProgressReporter } from './progress-reporter';

/** The longest file name that Linux allows. */
const MAX_NAME_BYTES = 255;

export const executeSplit: Executor<'split'> = ({ sdk }, request, onProgress) => {
  const input = requireSingleInput(request);
  const groups: unknown = request.params.groups;
  if (!Array.isArray(groups) || groups.length === 0) {
    throw unsupported('split requires a non-empty array of page-index groups');
  }
  return withDocument(sdk.openDocument(readInputBytes(input)), (document) => {
    const pageCount = document.getPageCount();
    // All groups are checked before the first part is written. Within a part, pages keep the document's order.
    const parts = groups.map((group: unknown, index) =>
      [...new Set(toSdkPages(group, pageCount, `split group ${index + 1}`))].sort((a, b) => a - b),
    );
    const progress = new ProgressReporter(request.requestId, parts.length, onProgress);
    return parts.map((pages, index) => {
      const path = join(request.outputDir, partName(parse(input).name, index + 1));
      const output = writeDocument(document, path, pages);
      progress.report(index + 1);
      return output;
    });
  });
};

/** A valid name for a part; the caller renames the parts afterwards. */
function partName(document: string, number: number): string {
  const name = `${document}_part${number}.pdf`;
  return Buffer.byteLength(name) <= MAX_NAME_BYTES ? name : `part${number}.pdf`;
}
